#include <engine/inner/TabOrder.h>

#include <engine/PDFDoc.h>
#include <geometry/Polygon2D.h>

#include <algorithm>

namespace rudu::inner {

namespace {

constexpr int deepest = 100;

struct Placed {
    Rectangle2D box; // y down, turned so that what is read first comes first in both directions
    Annot field;
};

// Fields beside each other are a row, also where a box of several lines begins there.
void sortByRows(std::vector<Placed>& fields)
{
    std::ranges::sort(fields, {}, [](const Placed& placed) { return placed.box.minY(); });
    for (auto row = fields.begin(); row != fields.end();) {
        auto end = row;
        for (double lowest = row->box.maxY(); end != fields.end() && end->box.center().y <= lowest; ++end)
            lowest = std::min(lowest, end->box.maxY());
        std::ranges::sort(row, end, {}, [](const Placed& placed) { return placed.box.minX(); });
        row = end;
    }
}

Obj findNumber(Obj node, int number)
{
    Obj kids = node.find("Kids");
    for (int depth = 0; depth < deepest && kids.size() > 0; ++depth, kids = node.find("Kids")) {
        int index = 0;
        while (index < kids.size() - 1 && kids.at(index).find("Limits").at(1).asInt().value_or(number) < number)
            ++index;
        node = kids.at(index);
    }
    const Obj pairs = node.find("Nums");
    for (int i = 0, count = pairs.size(); i < count; i += 2)
        if (pairs.at(i).asInt() == number)
            return pairs.at(i + 1);
    return {};
}

// Which part of the structure it belongs to, from the root down. What belongs to none comes last.
std::vector<int> placeInStructure(const Annot& field)
{
    constexpr int nowhere = 1 << 30;
    const auto key = field.obj().find("StructParent").asInt();
    const Obj root = field.obj().document()->catalog().find("StructTreeRoot");
    Obj element = key ? findNumber(root.find("ParentTree"), *key) : Obj();
    if (!element.isDict())
        return {nowhere};
    std::vector<int> place;
    for (Obj parent = element.find("P"); parent.isDict() && int(place.size()) < deepest; parent = element.find("P")) {
        const Obj kids = parent.find("K");
        int index = 0;
        for (const int count = kids.size(); index < count && kids.at(index) != element;)
            ++index;
        place.insert(place.begin(), index);
        element = parent;
    }
    return place;
}

} // namespace

void sortByTabs(const Page& page, std::vector<Annot>& fields)
{
    const QByteArray order = page.obj().find("Tabs").asName().value_or(QByteArray());
    if (order == "S") {
        std::vector<std::pair<std::vector<int>, std::size_t>> places;
        for (const Annot& field : fields)
            places.emplace_back(placeInStructure(field), places.size());
        std::ranges::sort(places);
        std::vector<Annot> sorted;
        for (const auto& [place, index] : places)
            sorted.push_back(fields[index]);
        fields = std::move(sorted);
    }
    if (order != "R" && order != "C")
        return;
    const Obj catalog = page.obj().document()->catalog();
    const bool isFromTheRight = catalog.find("ViewerPreferences").find("Direction").asName() == QByteArray("R2L");
    Matrix2D turn = page.defaultMatrix(true) * Matrix2D::createScale(isFromTheRight ? -1 : 1, 1);
    if (order == "C")
        turn = turn * Matrix2D{0, 1, 1, 0, 0, 0};
    std::vector<Placed> placed;
    for (const Annot& field : fields)
        placed.push_back({field.bounds().transform(turn).bounds(), field});
    sortByRows(placed);
    std::ranges::transform(placed, fields.begin(), &Placed::field);
}

} // namespace rudu::inner

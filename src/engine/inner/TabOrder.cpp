#include <engine/inner/TabOrder.h>

#include <engine/inner/Document.h>
#include <geometry/Polygon2D.h>

#include <algorithm>
#include <map>

namespace rudu::inner {

namespace {

constexpr int deepest = 100;

struct Placed {
    Rectangle2D box; // transformed so that the first field in tab order has the smallest coordinates
    Annot field;
};

// Fields beside each other are a row. A box of several lines belongs to the row where it begins.
void sortByRows(std::vector<Placed>& fields)
{
    std::ranges::sort(fields, {}, [](const Placed& placed) { return placed.box.minY(); });
    for (auto row = fields.begin(); row != fields.end();) {
        auto end = row;
        double lowest = row->box.maxY();
        double line = row->box.height(); // of the field with the fewest lines
        for (; end != fields.end() && end->box.minY() + std::min(line, end->box.height()) / 2 <= lowest; ++end) {
            lowest = std::min(lowest, end->box.maxY());
            line = std::min(line, end->box.height());
        }
        std::ranges::sort(row, end, {}, [](const Placed& placed) { return placed.box.minX(); });
        row = end;
    }
}

// Finds fields in the structure tree. Reads each array only once, because it may contain thousands of fields.
class Structure {
public:
    explicit Structure(const PDFDoc& document) : _numbers(document.catalog().find("StructTreeRoot").find("ParentTree"))
    {
    }

    // Returns the position of the field's structure element: its index at each level from the root down. Fields without
    // one come last.
    std::vector<int> placeOf(const Annot& field)
    {
        constexpr int nowhere = 1 << 30;
        const auto key = field.obj().find("StructParent").asInt();
        Obj element = key ? findNumber(*key) : Obj();
        if (!element.isDict())
            return {nowhere};
        std::vector<int> place;
        for (Obj parent = element.find("P"); parent.isDict() && int(place.size()) < deepest;
            parent = element.find("P")) {
            place.insert(place.begin(), placeBelow(parent, element));
            element = parent;
        }
        return place;
    }

private:
    Obj findNumber(int number)
    {
        Obj node = _numbers;
        Obj kids = node.find("Kids");
        for (int depth = 0; depth < deepest && kids.size() > 0; ++depth, kids = node.find("Kids")) {
            int low = 0;
            for (int high = kids.size() - 1; low < high;) {
                const int middle = (low + high) / 2;
                const bool isBehind = kids.at(middle).find("Limits").at(1).asInt().value_or(number) < number;
                (isBehind ? low : high) = isBehind ? middle + 1 : middle;
            }
            node = kids.at(low);
        }
        const auto [found, isNew] = _elements.try_emplace(inner::placeOf(node));
        const Obj pairs = isNew ? node.find("Nums") : Obj();
        for (int i = 0, count = pairs.size(); i < count; i += 2)
            found->second.try_emplace(pairs.at(i).asInt().value_or(-1), pairs.at(i + 1));
        return found->second[number];
    }

    int placeBelow(const Obj& parent, const Obj& element)
    {
        const auto [found, isNew] = _places.try_emplace(inner::placeOf(parent));
        const Obj kids = isNew ? parent.find("K") : Obj();
        for (int i = 0, count = kids.size(); i < count; ++i)
            found->second.try_emplace(inner::placeOf(kids.at(i)), i);
        const auto place = found->second.find(inner::placeOf(element));
        return place == found->second.end() ? int(found->second.size()) : place->second;
    }

    const Obj _numbers;
    std::map<Place, std::map<int, Obj>> _elements; // by leaf of the parent tree, then by /StructParent
    std::map<Place, std::map<Place, int>> _places; // index of each element, by parent element
};

} // namespace

void sortByTabs(const Page& page, std::vector<Annot>& fields)
{
    const QByteArray order = page.obj().find("Tabs").asName().value_or(QByteArray());
    if (order == "S") {
        std::vector<std::pair<std::vector<int>, std::size_t>> places;
        Structure structure(*page.obj().document());
        for (const Annot& field : fields)
            places.emplace_back(structure.placeOf(field), places.size());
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

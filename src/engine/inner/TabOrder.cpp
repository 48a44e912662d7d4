#include <engine/inner/TabOrder.h>

#include <engine/inner/Document.h>
#include <geometry/Polygon2D.h>

#include <algorithm>
#include <map>

namespace rudu::inner {

namespace {

constexpr int maxDepth = 100;

struct PlacedField {
    Rectangle2D box; // transformed so that the first field in tab order has the smallest coordinates
    Annot field;
};

// Sorts the fields row by row. A field with several lines belongs to the row of its first line.
void sortByRows(std::vector<PlacedField>& fields)
{
    std::ranges::sort(fields, {}, [](const PlacedField& placed) { return placed.box.minY(); });
    for (auto row = fields.begin(); row != fields.end();) {
        auto end = row;
        double lowest = row->box.maxY(); // largest y coordinate that all fields of the row reach
        double line = row->box.height(); // smallest height in the row, probably that of a single line
        for (; end != fields.end() && end->box.minY() + std::min(line, end->box.height()) / 2 <= lowest; ++end) {
            lowest = std::min(lowest, end->box.maxY());
            line = std::min(line, end->box.height());
        }
        std::ranges::sort(row, end, {}, [](const PlacedField& placed) { return placed.box.minX(); });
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
    // a structure element come last.
    std::vector<int> pathTo(const Annot& field)
    {
        constexpr int last = 1 << 30;
        const auto key = field.obj().find("StructParent").asInt();
        Obj element = key ? findElement(*key) : Obj();
        if (!element.isDict())
            return {last};
        std::vector<int> path;
        for (Obj parent = element.find("P"); parent.isDict() && int(path.size()) < maxDepth;
            parent = element.find("P")) {
            path.insert(path.begin(), indexBelow(parent, element));
            element = parent;
        }
        return path;
    }

private:
    Obj findElement(int number)
    {
        Obj node = _numbers;
        Obj kids = node.find("Kids");
        for (int depth = 0; depth < maxDepth && kids.size() > 0; ++depth, kids = node.find("Kids")) {
            int low = 0;
            for (int high = kids.size() - 1; low < high;) {
                const int middle = (low + high) / 2;
                const bool isAfter = kids.at(middle).find("Limits").at(1).asInt().value_or(number) < number;
                (isAfter ? low : high) = isAfter ? middle + 1 : middle;
            }
            node = kids.at(low);
        }
        const auto [found, isNew] = _elements.try_emplace(inner::idOf(node));
        const Obj pairs = isNew ? node.find("Nums") : Obj();
        for (int i = 0, count = pairs.size(); i < count; i += 2)
            found->second.try_emplace(pairs.at(i).asInt().value_or(-1), pairs.at(i + 1));
        return found->second[number];
    }

    int indexBelow(const Obj& parent, const Obj& element)
    {
        const auto [found, isNew] = _indices.try_emplace(inner::idOf(parent));
        const Obj kids = isNew ? parent.find("K") : Obj();
        for (int i = 0, count = kids.size(); i < count; ++i)
            found->second.try_emplace(inner::idOf(kids.at(i)), i);
        const auto index = found->second.find(inner::idOf(element));
        return index == found->second.end() ? int(found->second.size()) : index->second;
    }

    const Obj _numbers;
    std::map<ObjectId, std::map<int, Obj>> _elements; // by leaf of the parent tree, then by /StructParent
    std::map<ObjectId, std::map<ObjectId, int>> _indices; // by parent and child element: index within the parent
};

} // namespace

void sortByTabOrder(const Page& page, std::vector<Annot>& fields)
{
    const QByteArray order = page.obj().find("Tabs").asName().value_or(QByteArray());
    if (order == "S") {
        std::vector<std::pair<std::vector<int>, std::size_t>> paths;
        Structure structure(*page.obj().document());
        for (const Annot& field : fields)
            paths.emplace_back(structure.pathTo(field), paths.size());
        std::ranges::sort(paths);
        std::vector<Annot> sorted;
        for (const auto& [path, index] : paths)
            sorted.push_back(fields[index]);
        fields = std::move(sorted);
    }
    if (order != "R" && order != "C")
        return;
    const Obj catalog = page.obj().document()->catalog();
    const bool isRightToLeft = catalog.find("ViewerPreferences").find("Direction").asName() == QByteArray("R2L");
    Matrix2D toSortOrder = page.defaultMatrix(true) * Matrix2D::createScale(isRightToLeft ? -1 : 1, 1);
    if (order == "C")
        toSortOrder = toSortOrder * Matrix2D{0, 1, 1, 0, 0, 0};
    std::vector<PlacedField> placed;
    for (const Annot& field : fields)
        placed.push_back({field.bounds().transform(toSortOrder).bounds(), field});
    sortByRows(placed);
    std::ranges::transform(placed, fields.begin(), &PlacedField::field);
}

} // namespace rudu::inner

#include <engine/inner/NameTree.h>

namespace rudu::inner {

namespace {

constexpr int maxDepth = 50;

QByteArray bytesAt(const Obj& array, int index)
{
    return array.at(index).asBytes().value_or(QByteArray());
}

// Searches the children one by one, because some software sorts them in another order, for example case-insensitively.
Obj childContaining(const Obj& kids, const QByteArray& name)
{
    constexpr int maxKids = 100; // limits the time, because this may run for each link
    for (int i = 0, count = std::min(kids.size(), maxKids); i < count; ++i)
        if (const Obj limits = kids.at(i).find("Limits"); bytesAt(limits, 0) <= name && name <= bytesAt(limits, 1))
            return kids.at(i);
    return {};
}

// Returns the child that the name belongs to: the first child whose last name is not less than `name`, or the last
// child.
Obj childFor(const Obj& kids, const QByteArray& name, int depth)
{
    int low = 0;
    int high = std::max(0, kids.size() - 1);
    while (low < high) {
        const int middle = (low + high) / 2;
        if (bytesAt(kids.at(middle).find("Limits"), 1) < name)
            low = middle + 1;
        else
            high = middle;
    }
    const Obj found = kids.at(low);
    // The slow `childContaining` only searches the upper levels, because only malicious files have more.
    constexpr int usualDepth = 4;
    const bool isElsewhere = depth < usualDepth && name < bytesAt(found.find("Limits"), 0);
    const Obj other = isElsewhere ? childContaining(kids, name) : Obj();
    return other ? other : found;
}

// Returns the index of the first name in the array that is not less than `name`. The names are sorted, and each is
// followed by its value.
int lowerBoundOf(const Obj& names, const QByteArray& name)
{
    int low = 0;
    int high = names.size() / 2;
    while (low < high) {
        const int middle = (low + high) / 2;
        if (bytesAt(names, middle * 2) < name)
            low = middle + 1;
        else
            high = middle;
    }
    return low * 2;
}

} // namespace

Obj findDestination(const PDFDoc& document, const QByteArray& name)
{
    const ReadLock lock(document);
    Obj node = document.catalog().find("Names").find("Dests");
    for (int depth = 0; depth < maxDepth && node.find("Kids").size() > 0; ++depth)
        node = childFor(node.find("Kids"), name, depth);
    const Obj names = node.find("Names");
    const int index = lowerBoundOf(names, name);
    if (bytesAt(names, index) == name)
        return names.at(index + 1);
    return document.catalog().find("Dests").find(name.constData()); // place of named destinations in PDF 1.1
}

void addDestination(PDFDoc& document, const QByteArray& name, const Obj& destination)
{
    const EditLock lock(document);
    Obj node = dictAt(dictAt(document.catalog(), "Names"), "Dests");
    std::vector<Obj> path;
    for (Obj child = node; child.isDict() && int(path.size()) < maxDepth;
        child = childFor(node.find("Kids"), name, int(path.size()) - 1))
        path.push_back(node = child);

    Obj names = node.find("Names");
    if (!names.isArray())
        names = node.put("Names", NewArray());
    const int index = lowerBoundOf(names, name);
    names.insert(index, name);
    names.insert(index + 1, destination);

    for (std::size_t i = 1; i < path.size(); ++i) {
        const Obj limits = path[i].find("Limits");
        const QByteArray first = limits.size() == 2 ? std::min(bytesAt(limits, 0), name) : name;
        const QByteArray last = limits.size() == 2 ? std::max(bytesAt(limits, 1), name) : name;
        Obj newLimits = path[i].put("Limits", NewArray());
        newLimits.append(first);
        newLimits.append(last);
    }
}

} // namespace rudu::inner

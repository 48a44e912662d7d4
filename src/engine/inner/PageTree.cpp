#include <engine/inner/PageTree.h>

#include <algorithm>
#include <map>
#include <unordered_set>

namespace rudu::inner {

namespace {

using Pages = std::vector<ObjPtr>;

constexpr int maxDepth = 200; // levels of a tree; only malicious files have more

bool isDict(pdf_obj* object)
{
    return call([&](fz_context* context) { return pdf_is_dict(context, object) != 0; });
}

bool isNode(pdf_obj* object)
{
    return call([&](fz_context* context) {
        return pdf_is_array(context, pdf_dict_get(context, object, PDF_NAME(Kids)))
            && !pdf_name_eq(context, pdf_dict_get(context, object, PDF_NAME(Type)), PDF_NAME(Page));
    });
}

bool isPage(pdf_obj* object)
{
    return numberOf(object) > 0 && isDict(object) && !isNode(object);
}

// Turns an entry of the page tree into a valid page. In damaged files, pages may be direct objects or missing. A
// missing page becomes a blank one, so that the others keep their page numbers.
ObjPtr toPage(pdf_document* pdf, pdf_obj* object)
{
    const bool isLost = !isDict(object);
    const bool isNumbered = numberOf(object) > 0;
    return ObjPtr(call([&](fz_context* context) {
        return isLost    ? pdf_add_new_dict(context, pdf, 2)
            : isNumbered ? pdf_keep_obj(context, object)
                         : pdf_add_object(context, pdf, object);
    }));
}

// Whether the page is missing, or refers to missing content.
bool isLost(pdf_obj* page)
{
    return call([&](fz_context* context) {
        if (!pdf_is_dict(context, page))
            return true;
        const int count = pdf_dict_len(context, page);
        for (int i = 0; i < count; ++i)
            if (pdf_name_eq(context, pdf_dict_get_key(context, page, i), PDF_NAME(Contents)))
                return pdf_is_null(context, pdf_resolve_indirect(context, pdf_dict_get_val(context, page, i))) != 0;
        return false;
    });
}

// Collects the references to all pages below a node.
class PageCollector {
public:
    // With `trustsCounts`, all children of a node count as pages if their number equals the page count of the node.
    // They are not read, which saves most of the time in a long document.
    explicit PageCollector(bool trustsCounts) : _trustsCounts(trustsCounts) { }

    void visit(pdf_obj* node, int depth = 0)
    {
        if (depth > maxDepth || !_seen.insert(numberOf(node)).second)
            return;
        pdf_obj* const kids = call([&](fz_context* context) { return pdf_dict_get(context, node, PDF_NAME(Kids)); });
        if (const int list = numberOf(kids); list > 0 && !_seen.insert(list).second)
            return; // if thousands of nodes shared one array, the pages would exhaust the memory
        constexpr std::size_t maxPages = 1'000'000; // malicious files refer to the same page ten million times
        const int remaining = int(maxPages - pages.size());
        const int count = std::min(remaining, call([&](fz_context* context) { return pdf_array_len(context, kids); }));
        const int pageCount =
            call([&](fz_context* context) { return pdf_dict_get_int(context, node, PDF_NAME(Count)); });
        if (_trustsCounts && pageCount == count) {
            const std::size_t first = pages.size();
            pages.resize(first + std::size_t(count));
            const bool containsItself = call([&](fz_context* context) {
                bool isFound = false;
                for (int i = 0; i < count; ++i) {
                    pdf_obj* const kid = pdf_array_get(context, kids, i);
                    pages[first + std::size_t(i)].reset(pdf_keep_obj(context, kid));
                    isFound |= pdf_to_num(context, kid) == pdf_to_num(context, node);
                }
                return isFound;
            });
            if (!containsItself)
                return;
            pages.resize(first);
        }
        for (int i = 0; i < count && pages.size() < maxPages; ++i) {
            pdf_obj* const kid = call([&](fz_context* context) { return pdf_array_get(context, kids, i); });
            if (isNode(kid))
                visit(kid, depth + 1);
            else if (isDict(kid) || numberOf(kid) > 0)
                pages.emplace_back(pdf_keep_obj(context(), kid));
        }
    }

    Pages pages;

private:
    bool _trustsCounts;
    std::unordered_set<int> _seen;
};

// Copies inherited attributes to the page itself, except those that it inherits from the root.
void copyInheritedAttributes(Obj& page, const Obj& root)
{
    Obj node = page.find("Parent");
    for (int depth = 0; depth < maxDepth && node.isDict() && !(node == root); ++depth, node = node.find("Parent"))
        for (const char* key : {"Resources", "MediaBox", "CropBox", "Rotate"}) {
            Obj value = node.find(key);
            if (!value || page.find(key))
                continue;
            const bool isLarge = value.isDict() || value.size() > Obj::defaultNumberLimit;
            if (isLarge && value.number() == 0) // one object for all pages, instead of a copy for each
                value = node.put(key, page.document()->createObject(value));
            page.put(key, value);
        }
}

// Collects the page label dictionaries, by index of the first page to which each applies.
void collectLabels(const Obj& node, std::map<int, Obj>& labels, std::unordered_set<int>& seen, int depth = 0)
{
    if (const int number = node.number(); number > 0 && !seen.insert(number).second)
        return;
    const Obj pairs = node.find("Nums");
    for (int i = 0; i + 1 < pairs.size(); i += 2)
        labels[pairs.at(i).asInt().value_or(0)] = pairs.at(i + 1);
    const Obj kids = node.find("Kids");
    for (int i = 0; i < kids.size() && depth < maxDepth; ++i)
        collectLabels(kids.at(i), labels, seen, depth + 1);
}

// Returns null if there are no page labels. Malicious files use the page tree as the label tree, and a change of the
// labels would destroy it.
Obj labelTree(const PDFDoc& document)
{
    const Obj tree = document.catalog().find("PageLabels");
    return tree.isDict() && !(tree == document.catalog().find("Pages")) ? tree : Obj();
}

std::map<int, Obj> readLabels(const Obj& tree)
{
    std::map<int, Obj> labels;
    std::unordered_set<int> seen; // the tree of a damaged file may contain cycles
    collectLabels(tree, labels, seen);
    return labels;
}

void writeLabels(Obj tree, const std::map<int, Obj>& labels)
{
    tree.erase("Kids");
    Obj pairs = tree.put("Nums", NewArray());
    for (const auto& [index, label] : labels) {
        pairs.append(index);
        pairs.append(label);
    }
}

// The label of a single page (ISO 32000-1, 12.4.2).
struct PageLabel {
    PageLabel() = default;
    explicit PageLabel(const Obj& range)
        : style(range.find("S").asName().value_or(QByteArray())),
          prefix(range.find("P").asBytes().value_or(QByteArray())),
          number(std::clamp(range.find("St").asInt().value_or(1), 1, highestNumber))
    {
    }

    Obj createRange(const PDFDoc& document) const
    {
        Obj range = Access::adopt(document, makeObject(document, NewDict()).release());
        if (!style.isEmpty())
            range.put("S", Name{style});
        if (!prefix.isEmpty())
            range.put("P", prefix);
        if (number != 1)
            range.put("St", number);
        return range;
    }
    bool operator==(const PageLabel&) const = default;

    static constexpr int highestNumber = 1'000'000'000; // leaves room in an int for the numbers of the following pages
    QByteArray style;
    QByteArray prefix;
    int number = 1;
};

void requireNumber(int number, int highest)
{
    if (number < 1 || number > highest)
        throw ArgumentOutOfRangeError(QStringLiteral("number"),
            QStringLiteral("Page %1 is not within range [1, %2]").arg(number).arg(highest), QString::number(number));
}

} // namespace

PageTree::PageTree(const PDFDoc& document) : _lock(document), _document(document), _state(Access::state(document))
{
    if (_state.pages)
        return;
    _state.pages = read(document, /*trustsCounts=*/!document.wasRepaired());
    const Obj root = document.catalog().find("Pages");
    const bool isOnlyPage =
        _state.pages->empty() && isPage(raw(root)) && root.find("Type").asName() == QByteArray("Page");
    if (isOnlyPage)
        _state.pages->emplace_back(pdf_keep_obj(context(), raw(root)));
    const bool isDamaged =
        document.wasRepaired() || isOnlyPage || (!_state.pages->empty() && !isPage(_state.pages->front().get()));
    _state.hasReadablePages = (isDamaged ? lostPages() : 0) < _state.pages->size();
    if (isDamaged && _state.hasReadablePages) {
        normalize();
        _state.hasReadablePages = count() > 0; // `trustsCounts` may have taken a node without pages for a page
    }
}

std::vector<ObjPtr> PageTree::read(const PDFDoc& document, bool trustsCounts)
{
    PageCollector collector(trustsCounts);
    collector.visit(raw(document.catalog().find("Pages")));
    return std::move(collector.pages);
}

std::size_t PageTree::lostPages() const
{
    return std::size_t(std::ranges::count_if(*_state.pages, [](const ObjPtr& page) { return isLost(page.get()); }));
}

void PageTree::normalize()
{
    // Reads the tree again if `trustsCounts` has taken an inner node for a page. Otherwise, keeps the known page
    // objects, because they are in use.
    if (std::ranges::any_of(*_state.pages, [](const ObjPtr& page) { return isNode(page.get()); }))
        _state.pages = read(_document);
    const int declaredCount = _document.catalog().find("Pages").find("Count").asInt().value_or(0);
    if (_document.wasRepaired() && (lostPages() > 0 || declaredCount > count()))
        _state.hasLostPages = true;
    for (ObjPtr& page : *_state.pages)
        page = toPage(_state.pdf, page.get());
    _state.pageNumbers.clear();
    _state.isPageTreeFlat = false;
    const quint64 revision = _state.revision;
    flattenTree();
    _state.revision = revision;
}

Page PageTree::page(int number)
{
    requireNumber(number, count());
    if (!isPage((*_state.pages)[std::size_t(number - 1)].get()))
        normalize();
    requireNumber(number, count());
    return Page(Access::share(_document, (*_state.pages)[std::size_t(number - 1)].get()));
}

int PageTree::numberOf(const Page& page)
{
    if (_state.pageNumbers.empty())
        for (int i = 0; i < count(); ++i)
            _state.pageNumbers.emplace(inner::numberOf((*_state.pages)[std::size_t(i)].get()), i + 1);
    const auto found = _state.pageNumbers.find(inner::numberOf(raw(page)));
    return found == _state.pageNumbers.end() ? 0 : found->second;
}

// Makes all pages direct children of the root, and returns the root.
Obj PageTree::flattenTree()
{
    Obj root = _document.catalog().find("Pages");
    if (_state.isPageTreeFlat)
        return root;
    auto& document = const_cast<PDFDoc&>(_document);
    if (!_document.catalog().isDict()) {
        // Creates the catalog before calling `trailer`, because MuPDF replaces the trailer when it creates the first
        // new object.
        const Obj created = document.createObject(NewDict());
        _document.trailer().put("Root", created).put("Type", Name{"Catalog"});
    }
    if (!isNode(raw(root))) // the catalog of a damaged file may refer to its only page instead of a page tree
        root = _document.catalog().put("Pages", document.createObject(NewDict()));

    Obj kids = document.createObject(NewArray());
    for (const ObjPtr& reference : *_state.pages) {
        Obj page = Access::share(_document, reference.get());
        copyInheritedAttributes(page, root);
        page.put("Type", Name{"Page"});
        page.put("Parent", root);
        kids.append(page);
    }
    root.put("Type", Name{"Pages"});
    root.erase("Parent");
    root.put("Kids", kids);
    root.put("Count", count());
    _state.isPageTreeFlat = true;
    return root;
}

// Moves the ranges of page labels, so that each range still begins at the same page.
void PageTree::moveLabels(int firstIndex, int offset)
{
    const Obj tree = labelTree(_document);
    if (!tree)
        return;
    std::map<int, Obj> moved;
    for (const auto& [index, label] : readLabels(tree))
        moved[index < firstIndex ? index : index + offset] = label;
    writeLabels(tree, moved);
}

// Moves the page labels together with the pages. But if each page stays within its range of consecutive labels, the
// labels stay where they are, so that a misplaced scan gets the number of its new position. Call this before reordering
// the pages.
void PageTree::reorderLabels(int first, const std::vector<int>& numbers)
{
    const Obj tree = labelTree(_document);
    const std::map<int, Obj> listed = tree ? readLabels(tree) : std::map<int, Obj>();
    if (!listed.contains(0)) // the standard requires a label for the first page
        return;
    std::vector<PageLabel> labels;
    // For each page, the index of the first page in its range of consecutive labels. Such a range may have several
    // entries in the file: Apache FOP writes one for each chapter.
    std::vector<int> ranges;
    PageLabel next;
    for (int index = 0; index < count(); ++index) {
        const auto found = listed.find(index);
        const PageLabel label = found == listed.end() ? next : PageLabel(found->second);
        ranges.push_back(index > 0 && label == next ? ranges.back() : index);
        labels.push_back(label);
        next = label;
        ++next.number;
    }
    bool isWithinRanges = true;
    State::LabelMove move;
    for (std::size_t i = 0; i < numbers.size(); ++i) {
        const std::size_t from = std::size_t(numbers[i] - 1);
        const std::size_t to = std::size_t(first - 1) + i;
        isWithinRanges &= ranges[from] == ranges[to];
        move.before.push_back(inner::numberOf((*_state.pages)[to].get()));
        move.after.push_back(inner::numberOf((*_state.pages)[from].get()));
    }
    // Undo must move the labels back even if each page stays within its range, because moved labels may be consecutive
    // by chance.
    if (!_state.labelMoves.empty() && _state.labelMoves.back() == State::LabelMove{move.after, move.before})
        _state.labelMoves.pop_back();
    else if (isWithinRanges)
        return;
    else
        _state.labelMoves.push_back(std::move(move));

    std::vector<PageLabel> reordered = labels;
    for (std::size_t i = 0; i < numbers.size(); ++i)
        reordered[std::size_t(first - 1) + i] = labels[std::size_t(numbers[i] - 1)];
    std::map<int, Obj> newRanges;
    for (int index = 0; index < count(); ++index) {
        const PageLabel& label = reordered[std::size_t(index)];
        if (index == 0 || label != next)
            newRanges[index] = label.createRange(_document);
        next = label;
        ++next.number;
    }
    writeLabels(tree, newRanges);
}

void PageTree::insert(int before, const Page& page)
{
    const EditLock lock(_document);
    requireNumber(before, count() + 1);
    if (numberOf(page) > 0 || page.obj().document().get() != &_document)
        throw ArgumentError(
            QStringLiteral("The page is already in the document, or belongs to another one. Copy or import it."),
            "page");
    Obj root = flattenTree();
    root.find("Kids").insert(before - 1, page.obj());
    root.put("Count", count() + 1);
    page.obj().put("Parent", root);
    _state.pages->emplace(_state.pages->begin() + (before - 1), pdf_keep_obj(context(), raw(page)));
    _state.removed.erase(inner::numberOf(raw(page)));
    _state.removedStructure.reset();
    moveLabels(std::max(before - 1, 1), 1); // the first range must begin at the first page
    _state.pageNumbers.clear();
}

void PageTree::remove(int number)
{
    const EditLock lock(_document);
    requireNumber(number, count());
    Obj root = flattenTree();
    root.find("Kids").eraseAt(number - 1);
    root.put("Count", count() - 1);
    _state.removed.insert(inner::numberOf((*_state.pages)[std::size_t(number - 1)].get()));
    _state.removedStructure.reset();
    moveLabels(number, -1);
    _state.pages->erase(_state.pages->begin() + (number - 1));
    _state.pageNumbers.clear();
}

void PageTree::reorder(int first, const std::vector<int>& numbers)
{
    const EditLock lock(_document);
    std::vector<int> sorted = numbers;
    std::ranges::sort(sorted);
    for (std::size_t i = 0; i < sorted.size(); ++i)
        if (sorted[i] != first + int(i))
            throw ArgumentError(QStringLiteral("The new order does not contain each of the pages once."), "numbers");
    requireNumber(first, count());
    requireNumber(first + int(numbers.size()) - 1, count());

    Obj kids = flattenTree().find("Kids");
    reorderLabels(first, numbers);
    Pages moved;
    for (const int number : numbers)
        moved.emplace_back(pdf_keep_obj(context(), (*_state.pages)[std::size_t(number - 1)].get()));
    for (std::size_t i = 0; i < moved.size(); ++i) {
        const int index = first - 1 + int(i);
        kids.eraseAt(index);
        kids.insert(index, Access::share(_document, moved[i].get()));
        (*_state.pages)[std::size_t(index)] = std::move(moved[i]);
    }
    _state.pageNumbers.clear();
}

} // namespace rudu::inner

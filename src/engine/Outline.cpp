#include <engine/Outline.h>

#include <engine/inner/NameTree.h>

#include <algorithm>
#include <array>
#include <ranges>
#include <unordered_set>

namespace rudu {

namespace {

// In the order of Destination::Fit.
constexpr std::array<const char*, 8> fitNames = {"XYZ", "Fit", "FitH", "FitV", "FitR", "FitB", "FitBH", "FitBV"};

Obj newArray(const Page& page, const char* fit)
{
    Obj array = page.obj().document()->createObject(NewArray());
    array.append(page.obj());
    array.append(Name{fit});
    return array;
}

// Number of lines that an entry takes in the outline, with its visible descendants.
int visibleLines(const Obj& entry)
{
    return 1 + std::max(0, entry.find("Count").asInt().value_or(0));
}

// Adds `change` to the number of visible descendants (/Count) of an entry and its ancestors. The number is negative for
// a collapsed entry, whose descendants do not count for its ancestors.
void updateCounts(Obj parent, int change)
{
    for (int level = 0; level < 100 && parent.isDict(); ++level, parent = parent.find("Parent")) {
        const int count = parent.find("Count").asInt().value_or(0);
        parent.put("Count", count < 0 ? count - change : count + change);
        if (count < 0)
            return;
    }
}

void putOrErase(Obj dictionary, const char* key, const Obj& value)
{
    if (value)
        dictionary.put(key, value);
    else
        dictionary.erase(key);
}

// Links two entries as siblings. If one of them is null, the other becomes the first or last child of the parent.
void linkSiblings(const Obj& parent, const Obj& previous, const Obj& next)
{
    putOrErase(previous ? previous : parent, previous ? "Next" : "First", next);
    putOrErase(next ? next : parent, next ? "Prev" : "Last", previous);
}

void attach(Obj entry, const Obj& parent, const Obj& previous, const Obj& next)
{
    entry.put("Parent", parent);
    linkSiblings(parent, previous, entry);
    linkSiblings(parent, entry, next);
    updateCounts(parent, visibleLines(entry));
}

} // namespace

Destination::Destination(const Obj& destination) : _array(destination)
{
    if (const auto name = _array.asBytes() ? _array.asBytes() : _array.asName())
        _array = inner::findDestination(*_array.document(), *name);
    if (_array.isDict())
        _array = _array.find("D");
}

Destination Destination::createXYZ(const Page& page, double left, double top, double zoom)
{
    Obj array = newArray(page, "XYZ");
    for (const double number : {left, top, zoom})
        array.append(number);
    return Destination(array);
}

Destination Destination::createFit(const Page& page)
{
    return Destination(newArray(page, "Fit"));
}

Page Destination::page() const
{
    const Obj target = _array.at(0);
    if (target.isDict())
        return Page(target);
    // Some programs write the page's index instead of a reference.
    const int number = target.asInt().value_or(-1) + 1;
    return number > 0 && number <= target.document()->pageCount() ? target.document()->page(number) : Page();
}

Destination::Fit Destination::fit() const
{
    const auto found = std::ranges::find(fitNames, _array.at(1).asName().value_or("Fit"));
    return found == fitNames.end() ? Fit::Fit : Fit(found - fitNames.begin());
}

Action Action::createGoTo(const QString& name, const Destination& destination)
{
    const std::shared_ptr<PDFDoc> document = destination.obj().document();
    // Wraps the array in a dictionary. Otherwise, Ghostscript 10.0 drops the bookmark and all that follow.
    Obj value = document->createObject(NewDict());
    value.put("D", destination.obj());
    inner::addDestination(*document, name.toUtf8(), value);
    Obj action = document->createObject(NewDict());
    action.put("S", Name{"GoTo"});
    action.put("D", name.toUtf8());
    return Action(action);
}

Action::Type Action::type() const
{
    if (!_action)
        return Type::None;
    if (!_action.isDict())
        return Type::GoTo;
    const QByteArray kind = _action.find("S").asName().value_or(QByteArray());
    return kind == "GoTo" ? Type::GoTo : kind == "URI" ? Type::Uri : Type::Other;
}

Destination Action::destination() const
{
    return type() == Type::GoTo ? Destination(_action.isDict() ? _action.find("D") : _action) : Destination();
}

QString Action::uri() const
{
    return type() == Type::Uri ? QString::fromUtf8(_action.find("URI").asBytes().value_or(QByteArray())) : QString();
}

Action Bookmark::action() const
{
    const Obj action = _dictionary.find("A");
    return Action(action ? action : _dictionary.find("Dest"));
}

void Bookmark::setAction(const Action& action)
{
    const inner::EditLock lock(*_dictionary.document());
    _dictionary.erase("Dest");
    _dictionary.put("A", action.obj());
}

void Bookmark::setTargetPage(const Page& page)
{
    const inner::EditLock lock(*_dictionary.document());
    if (!page) {
        _dictionary.erase("A");
        _dictionary.erase("Dest");
        return;
    }
    // Creates a new array, because the old one may be a named destination that links use, too.
    const Obj old = action().destination().obj();
    Obj array = page.obj().document()->createObject(NewArray());
    array.append(page.obj());
    constexpr int maxEntries = 6;
    for (int i = 1; i < std::min(old.size(), maxEntries); ++i)
        array.append(old.at(i));
    if (array.size() == 1)
        array.append(Name{"Fit"});
    _dictionary.erase("A");
    _dictionary.put("Dest", array);
}

void Bookmark::remove()
{
    const inner::EditLock lock(*_dictionary.document());
    const Obj parent = _dictionary.find("Parent");
    if (!parent.isDict())
        return;
    linkSiblings(parent, _dictionary.find("Prev"), _dictionary.find("Next"));
    updateCounts(parent, -visibleLines(_dictionary));
    for (const char* key : {"Parent", "Prev", "Next"})
        _dictionary.erase(key);
}

std::vector<Bookmark> PDFDoc::bookmarks(const Bookmark& parent) const
{
    const inner::ReadLock lock(*this);
    const Obj parentNode = parent.isValid() ? parent.obj() : catalog().find("Outlines");
    // Damaged outlines may contain cycles: entries that are their own ancestor or sibling.
    std::unordered_set<int> seen;
    const auto isNew = [&](const Obj& entry) { return entry.isDict() && seen.insert(entry.number()).second; };
    for (Obj entry = parentNode; isNew(entry);)
        entry = entry.find("Parent");
    std::vector<Bookmark> found;
    for (Obj entry = parentNode.find("First"); isNew(entry); entry = entry.find("Next"))
        found.emplace_back(entry);
    return found;
}

Bookmark PDFDoc::addBookmark(const QString& title, const Bookmark& parent, int index)
{
    const inner::EditLock lock(*this);
    Bookmark bookmark(createObject(NewDict()));
    bookmark.setTitle(title);
    attachBookmark(bookmark, parent, index);
    return bookmark;
}

void PDFDoc::attachBookmark(Bookmark removed, const Bookmark& parent, int index)
{
    const inner::EditLock lock(*this);
    Obj parentNode = parent.isValid() ? parent.obj() : catalog().find("Outlines");
    if (!parentNode.isDict()) {
        parentNode = createObject(NewDict());
        parentNode.put("Type", Name{"Outlines"});
        catalog().put("Outlines", parentNode);
    }
    const std::vector<Bookmark> siblings = bookmarks(parent);
    const bool isLast = index < 0 || index >= int(siblings.size());
    const Obj next = isLast ? Obj() : siblings[std::size_t(index)].obj();
    const Obj previous = isLast ? (siblings.empty() ? Obj() : siblings.back().obj()) : next.find("Prev");
    attach(removed.obj(), parentNode, previous, next);
}

void PDFDoc::attachBookmarkAfter(const Bookmark& previous, const Bookmark& removed)
{
    const inner::EditLock lock(*this);
    attach(removed.obj(), previous.obj().find("Parent"), previous.obj(), previous.obj().find("Next"));
}

void PDFDoc::removeBookmarksOf(const std::set<int>& pageNumbers)
{
    const inner::EditLock lock(*this);
    struct Entry {
        Bookmark bookmark;
        bool hasChildren;
    };
    std::vector<Entry> entries;
    std::unordered_set<int> seen; // a damaged outline may contain cycles
    const auto addChildren = [&](const Obj& parent) {
        for (Bookmark next(parent.find("First")); next.isValid() && seen.insert(next.number()).second;
            next = Bookmark(next.obj().find("Next")))
            entries.emplace_back(next, next.hasChildren());
    };
    addChildren(catalog().find("Outlines"));
    for (std::size_t i = 0; i < entries.size(); ++i)
        addChildren(entries[i].bookmark.obj());

    for (auto& [bookmark, hadChildren] : entries | std::views::reverse) { // children before their parents
        const Action action = bookmark.action();
        const Obj page = action.destination().obj().at(0); // ignores page indices, which may be outdated
        const bool leadsToGivenPage = page.isDict() && pageNumbers.contains(Page(page).number());
        if (bookmark.hasChildren()) {
            if (leadsToGivenPage)
                bookmark.setTargetPage({}); // Ghostscript 10.0 drops all bookmarks if one leads to a removed page
        } else if (leadsToGivenPage || (hadChildren && !action.isValid())) {
            bookmark.remove();
        }
    }
}

} // namespace rudu

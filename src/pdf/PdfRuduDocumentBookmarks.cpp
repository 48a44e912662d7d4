#include <pdf/PdfRuduDocument.h>

#include <algorithm>
#include <pdf/DocumentChanges.h>
#include <pdf/PdfRuduBookmark.h>
#include <pdf/PdfRuduPage.h>
#include <pdf/RuduExtensions.h>
#include <QUuid>

namespace {

PdfRuduBookmark& liveBookmark(const rudu::PDFDoc& engine, const std::shared_ptr<IPdfBookmark>& bookmark)
{
    auto* const live = dynamic_cast<PdfRuduBookmark*>(bookmark.get());
    if (!live || live->ruduObject().document().get() != &engine)
        throw ArgumentError(QStringLiteral("The bookmark is not one of this document."), QStringLiteral("bookmark"));
    return *live;
}

// Returns the outline entry of a parent, or an invalid one for the top level.
rudu::Bookmark entryOf(const rudu::PDFDoc& engine, const std::shared_ptr<IPdfBookmark>& parent)
{
    return parent ? liveBookmark(engine, parent).ruduBookmark() : rudu::Bookmark();
}

// Returns the outline entry of a bookmark that was removed from this document, or an invalid one for other records.
rudu::Bookmark removedEntry(const rudu::PDFDoc& engine, const std::shared_ptr<IPdfBookmark>& record)
{
    if (!std::dynamic_pointer_cast<PdfRuduBookmark>(record))
        return {};
    const rudu::Bookmark entry = liveBookmark(engine, record).ruduBookmark();
    return entry.obj().find("Parent").isDict() ? rudu::Bookmark() : entry;
}

// Returns the index at which a new bookmark is inserted into the children of `parent`, or -1 to append it. The index
// also counts children that are not displayed.
int outlineIndexOf(
    const rudu::PDFDoc& engine, const std::shared_ptr<IPdfBookmark>& record, const rudu::Bookmark& parent)
{
    const auto data = std::dynamic_pointer_cast<DataBookmark>(record);
    if (!data || !data->previous())
        return record->index();
    const std::vector<rudu::Bookmark> siblings = engine.bookmarks(parent);
    const auto previous = std::ranges::find(siblings, liveBookmark(engine, data->previous()).ruduBookmark());
    return previous == siblings.end() ? -1 : int(previous - siblings.begin()) + 1;
}

rudu::Destination destinationOf(const IPdfBookmark& record, const rudu::Page& page)
{
    return record.scale() > 0 ? rudu::Destination::createXYZ(page, record.offset().x, record.offset().y, record.scale())
                              : rudu::Destination::createFit(page);
}

} // namespace

std::shared_ptr<IPdfBookmark> PdfRuduDocument::add(const std::shared_ptr<IPdfBookmark>& record)
{
    std::shared_ptr<IPdfBookmark> added;
    edit([&](rudu::PDFDoc& engine, DocumentChanges& changes) {
        const rudu::Page page = livePage(record->targetPage())->ruduPage();
        const rudu::Bookmark parent = entryOf(engine, record->parent());
        const int index = outlineIndexOf(engine, record, parent);
        rudu::Bookmark bookmark = removedEntry(engine, record);
        if (bookmark.isValid())
            engine.attachBookmark(bookmark, parent, index);
        else {
            bookmark = engine.addBookmark(record->title(), parent, index);
            bookmark.setColor({});
            bookmark.setAction(rudu::Action::createGoTo(
                QUuid::createUuid().toString(QUuid::WithoutBraces), destinationOf(*record, page)));
        }
        added = bookmarkOf(bookmark, index, record->parent());
        changes.bookmark(bookmarkAdded, added);
    });
    return added;
}

DataBookmark PdfRuduDocument::update(const std::shared_ptr<IPdfBookmark>& bookmark, const DataBookmark& data)
{
    DataBookmark replaced;
    edit([&](rudu::PDFDoc& engine, DocumentChanges& changes) {
        PdfRuduBookmark& live = liveBookmark(engine, bookmark);
        replaced = DataBookmark(bookmark);
        live.update(data);
        changes.bookmark(bookmarkModified, bookmark);
    });
    return replaced;
}

void PdfRuduDocument::remove(const std::shared_ptr<IPdfBookmark>& bookmark)
{
    edit([&](rudu::PDFDoc& engine, DocumentChanges& changes) {
        PdfRuduBookmark& live = liveBookmark(engine, bookmark);
        const std::vector<rudu::Bookmark> siblings = engine.bookmarks(entryOf(engine, bookmark->parent()));
        const auto found = std::ranges::find(siblings, live.ruduBookmark());
        if (found != siblings.end())
            live.setIndex(int(found - siblings.begin())); // current index, at which undo restores it
        live.ruduBookmark().remove();
        changes.bookmark(bookmarkRemoved, bookmark);
    });
}

std::vector<std::shared_ptr<IPdfBookmark>> PdfRuduDocument::searchBookmarks(const std::shared_ptr<IPdfBookmark>& parent)
{
    const EngineLock engine = lockEngine();
    const std::vector<rudu::Bookmark> siblings = engine->bookmarks(entryOf(*engine, parent));
    std::vector<std::shared_ptr<IPdfBookmark>> bookmarks;
    for (std::size_t i = 0; i < siblings.size(); ++i) {
        try {
            if (auto bookmark = bookmarkOf(siblings[i], int(i), parent))
                bookmarks.push_back(std::move(bookmark));
        } catch (...) {
            RuduExtensions::log(std::current_exception());
        }
    }
    return bookmarks;
}

std::shared_ptr<IPdfBookmark> PdfRuduDocument::bookmarkOf(
    const rudu::Bookmark& entry, int index, const std::shared_ptr<IPdfBookmark>& parent)
{
    auto values = PdfRuduBookmark::read(entry, index, parent, *this);
    if (!values)
        return nullptr;
    const int number = entry.number();
    if (number == 0)
        return std::make_shared<PdfRuduBookmark>(entry, std::move(values));
    std::weak_ptr<PdfRuduBookmark>& known = _bookmarks[number];
    if (auto bookmark = known.lock()) {
        bookmark->setValues(std::move(values));
        return bookmark;
    }
    const auto bookmark = std::make_shared<PdfRuduBookmark>(entry, std::move(values));
    known = bookmark;
    return bookmark;
}

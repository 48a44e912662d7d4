#pragma once

#include <engine/EngineError.h>
#include <engine/Outline.h>

#include <mutex>
#include <QIODevice>
#include <set>

namespace rudu {

class Field;

namespace inner {
struct State;
}

enum class Unused { Keep, Remove };

// One PDF document. Every operation, also of its pages and objects, takes the document's mutex by itself, so it may be
// called from any thread. A locked document (one that still waits for its password) has no pages and is not saved.
//
// However often it is saved, the open document keeps working on the bytes that it was opened from. So everything that
// is held outside stays valid: an annotation taken off its page can be put back after any number of saves.
class PDFDoc : public std::enable_shared_from_this<PDFDoc> {
public:
    static std::shared_ptr<PDFDoc> create();
    static std::shared_ptr<PDFDoc> open(const QString& path);
    static std::shared_ptr<PDFDoc> open(const QByteArray& content);
    // The device must be seekable.
    static std::shared_ptr<PDFDoc> open(std::shared_ptr<QIODevice> device);
    ~PDFDoc();

    // Recursive. Take it for a group of calls that belong together, and of two documents with one std::scoped_lock.
    std::recursive_timed_mutex& mutex() const;

    bool isLocked() const;
    // Answers whether this is one of the document's passwords; a wrong one changes nothing.
    bool unlock(const QString& password);

    bool wasRepaired() const; // the file was damaged and had to be mended while reading it
    // The first change reads the whole document and repairs what it finds; so does this, without a change. What stands
    // inside a numbered object is another object after a repair: whoever holds such parts has to read them again.
    // In a large document that takes seconds. Called without the mutex in hand, it lets others draw pages meanwhile.
    void prepareChanges();
    quint64 revision() const; // grows with every change
    bool isModified() const; // since it was opened or saved

    // Writes the whole document, encrypted as it was, to a new file that then takes the old one's place. Objects that
    // nothing leads to are left out; `Unused::Remove` also joins equal ones, unless the document is encrypted.
    // Not with the mutex in hand: another save may be waiting for it.
    void saveAs(const QString& path, Unused unused = Unused::Keep);
    // A copy for the user, which does not count as a save. It begins with the bytes that the document was opened from,
    // and has what was added behind them. But nothing that was taken away since can be read there, so then it is
    // written whole, unless the document is signed: a signature ends when the bytes before it change.
    void write(QIODevice& device, Unused unused = Unused::Keep) const;
    // Whether `write` leaves something out that other programs may be able to read.
    bool losesContent(Unused unused = Unused::Keep) const;
    bool endsSignature(Unused unused = Unused::Keep) const; // whether `write` does, for a valid one
    bool leavesRemains() const; // whether `write` leaves something readable for the signature's sake
    QByteArray saveToBuffer(Unused unused = Unused::Keep) const;
    // Brings a working copy up to date, at the cost of what has changed: the file grows by that. The disk has it when
    // this returns. Nobody else may write the file, and the document counts as modified as before. False: this document
    // can only be written whole.
    bool saveChanges(const QString& path);
    void followFile(const QString& path); // the working copy has moved. Waits for nobody
    static void cutTornChanges(const QString& path); // drops the end of a working copy that a crash has torn
    // The file has grown by changes since it was written whole, also before it was opened.
    bool hasGrown() const;
    // For a file from elsewhere. It may call next to nothing of itself what was there before, and a save keeps no more.
    void disbelieveGrowth();
    bool hasLongHistory() const; // so many updates in one file that it opens slowly

    Obj info() const; // "Title", "Author", …; null when the document has none
    void setInfo(const char* key, const Value& value);

    // Pages are numbered from 1. A page that is created, copied or imported belongs to the document, but has no place
    // in it before it is inserted.
    int pageCount() const;
    // A damaged file may have lost pages, or what stood on them; the rest can be read all the same.
    bool hasReadablePages() const; // as it was opened
    bool hasLostPages() const; // the first change may bring it to light
    Page page(int number) const;
    Page createPage(const Rectangle2D& mediaBox);
    Page copyPage(const Page& page); // independent, with annotations and fields of its own
    std::vector<Page> importPages(PDFDoc& source, const std::vector<int>& numbers, bool withBookmarks);
    void insertPage(int before, const Page& page);
    void appendPage(const Page& page);
    void removePage(int number);
    // Before these pages are removed: what they alone show leaves the lists that others have in common with them.
    void removePartsOf(const std::set<int>& pageNumbers);
    // The pages from `first` on take the order of `numbers`, which are their present ones.
    void reorderPages(int first, const std::vector<int>& numbers);

    Obj trailer() const;
    Obj catalog() const;
    Obj createObject(const Value& value); // a new one that nothing leads to yet
    Obj createStream(const QByteArray& data);
    // With everything it leads to, except pages. Pictures and fonts of this document are not doubled. Whoever holds
    // this document already must hold the original's, too.
    Obj copyObject(const Obj& original);
    Annot createAnnot(AnnotType type, const Rectangle2D& bounds);

    // The outline, one level at a time; without a parent it is the highest one. An index that is negative or too high
    // means the end.
    std::vector<Bookmark> bookmarks(const Bookmark& parent = {}) const;
    Bookmark addBookmark(const QString& title, const Bookmark& parent = {}, int index = -1);
    void attachBookmark(Bookmark removed, const Bookmark& parent, int index); // with everything below it
    void attachBookmarkBehind(const Bookmark& previous, const Bookmark& removed);
    // Before these pages go: their headings would stay readable. A bookmark above others that stay stays, too.
    void removeBookmarksOf(const std::set<int>& pageNumbers);

    std::vector<Field> fields() const; // one for each widget, in the order of the form

private:
    friend struct inner::Access;
    bool isAppended(Unused unused) const; // by `write`
    explicit PDFDoc(std::unique_ptr<inner::State> state);

    std::unique_ptr<inner::State> _state;
};

} // namespace rudu

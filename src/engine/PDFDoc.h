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

enum class Compaction { Off, On };

// A PDF document. All operations on it, its pages and its objects lock its mutex, so they may be called from any
// thread. A locked document, which still needs its password, cannot be saved.
//
// Saving does not reload the document, which keeps reading the bytes that it was opened from. Handles therefore stay
// valid: a removed annotation can be put back after any number of saves.
class PDFDoc : public std::enable_shared_from_this<PDFDoc> {
public:
    static std::shared_ptr<PDFDoc> create();
    static std::shared_ptr<PDFDoc> open(const QString& path);
    static std::shared_ptr<PDFDoc> open(const QByteArray& content);
    // The device must be seekable.
    static std::shared_ptr<PDFDoc> open(std::shared_ptr<QIODevice> device);
    ~PDFDoc();

    // Recursive. Lock it for a group of related calls. Lock the mutexes of two documents with one std::scoped_lock,
    // which avoids deadlocks.
    std::recursive_timed_mutex& mutex() const;

    bool isLocked() const;
    // Returns whether the password is correct. A wrong one has no effect.
    bool unlock(const QString& password);

    bool wasRepaired() const; // the file was damaged, and repaired while reading it
    // Reads the whole document and repairs any damage, which takes seconds for a large document. Otherwise the first
    // change does this. Other threads can draw pages meanwhile, unless the caller holds the mutex. A repair replaces
    // direct objects, so their handles have to be fetched again.
    void prepareChanges();
    quint64 revision() const; // grows with every change
    bool isModified() const; // since it was opened, or saved with `saveAs`

    // Writes the whole document to a new file, which then replaces the old one. Keeps the encryption, and omits
    // unreferenced objects. `Compaction::On` reduces the size further, unless the document is encrypted. Do not hold
    // the mutex when calling this: if another thread is saving and waits for the mutex, both threads would deadlock.
    void saveAs(const QString& path, Compaction compaction = Compaction::Off);
    // Writes a copy for the user, without resetting `isModified`. Without compaction, this is an incremental update if
    // possible: the original bytes, followed by the changes. An unsigned document is rewritten instead if removed
    // content would remain readable, or if the file already contains very many updates.
    void write(QIODevice& device, Compaction compaction = Compaction::Off) const;
    // Whether `write` drops objects that MuPDF could not read, but other programs may.
    bool losesContent(Compaction compaction = Compaction::Off) const;
    // Whether `write` invalidates a valid signature.
    bool invalidatesSignature(Compaction compaction = Compaction::Off) const;
    bool keepsRemovedContent() const; // whether `write` keeps removed content to preserve a signature
    QByteArray saveToBuffer(Compaction compaction = Compaction::Off) const;
    // Appends the changes to a working copy, which is the program's own copy of the user's file, and flushes it to
    // disk. The time only depends on the size of the changes. No other program may write to the file. Does not reset
    // `isModified`. If changes cannot be appended to this document, returns false, and calls `saveAs` if the document
    // was modified.
    bool saveChanges(const QString& path);
    void setWorkingCopyPath(const QString& path); // call it when the working copy was moved; does not block
    // Removes an incomplete update from the end of a working copy, which a crash may have left.
    static void truncateIncompleteUpdate(const QString& path);
    bool hasAppendedChanges() const; // whether it was opened from a working copy to which changes were appended
    // Ignores the entry in which a working copy records the size of the user's original file, with which it begins.
    // Call this for files from outside the program: if a malicious file records a size that is too small, the next save
    // would drop the rest of the file.
    void ignoreRecordedOriginal();
    bool hasManyUpdates() const; // so many incremental updates that opening the file is slow

    Obj info() const; // "Title", "Author", …; null if there is none
    void setInfo(const char* key, const Value& value);

    // Page numbers start at 1. Created, copied and imported pages belong to the document, but are not part of its page
    // tree until they are inserted.
    int pageCount() const;
    // In a damaged file, pages or their content may be missing. `hasReadablePages` is false if this applies to all
    // pages, `hasLostPages` is true if it applies to any.
    bool hasReadablePages() const; // determined when the pages are first accessed
    bool hasLostPages() const; // may not become true until the first change, which reads the whole file
    Page page(int number) const;
    Page createPage(const Rectangle2D& mediaBox);
    Page copyPage(const Page& page); // independent, with annotations and fields of its own
    std::vector<Page> importPages(PDFDoc& source, const std::vector<int>& numbers, bool withBookmarks);
    void insertPage(int before, const Page& page);
    void appendPage(const Page& page);
    void removePage(int number);
    // Removes images and other XObjects that only these pages draw from the resource dictionaries of the other pages.
    // Call this before removing the pages. Otherwise, their images would stay in the file, because much software writes
    // a single resource dictionary for all pages.
    void removeResourcesOnlyUsedBy(const std::set<int>& pageNumbers);
    // Reorders the pages from `first` on. `numbers` contains their current page numbers in the new order.
    void reorderPages(int first, const std::vector<int>& numbers);

    Obj trailer() const;
    Obj catalog() const;
    Obj createObject(const Value& value); // an indirect object without references to it
    Obj createStream(const QByteArray& data);
    // Copies the object and everything that it refers to, except pages. Images and fonts of the same document are
    // reused. A caller that holds this document's mutex must hold that of the original's document, too.
    Obj copyObject(const Obj& original);
    Annot createAnnot(AnnotType type, const Rectangle2D& bounds);

    // The document outline, one level at a time. Without a parent, these functions use the top level. If the index is
    // negative or too large, the bookmark is appended. Only bookmarks that are not part of the outline can be attached:
    // removed ones, or new objects.
    std::vector<Bookmark> bookmarks(const Bookmark& parent = {}) const;
    Bookmark addBookmark(const QString& title, const Bookmark& parent = {}, int index = -1);
    void attachBookmark(Bookmark removed, const Bookmark& parent, int index); // with all its children
    void attachBookmarkAfter(const Bookmark& previous, const Bookmark& removed);
    // Removes the bookmarks that lead to these pages, because their titles would stay in the file. Keeps a bookmark if
    // one of its children stays. Call this before removing the pages.
    void removeBookmarksOf(const std::set<int>& pageNumbers);

    std::vector<Field> fields() const; // one for each widget, in the order of the form

private:
    friend struct inner::Access;
    bool writesIncrementally(Compaction compaction) const; // whether `write` writes an incremental update
    explicit PDFDoc(std::unique_ptr<inner::State> state);

    std::unique_ptr<inner::State> _state;
};

} // namespace rudu

#pragma once

#include <engine/inner/DisplayListCache.h>
#include <engine/inner/Source.h>
#include <engine/PDFDoc.h>

#include <unordered_map>
#include <unordered_set>

namespace rudu::inner {

class ChangeLog;

// Trailer entry of working copies to which changes were appended. Contains the size of the user's file, with which the
// working copy begins, and the `startxref` of that file.
constexpr char changesKey[] = "QuillmarkChanges";

// Internal state of a PDFDoc.
struct State {
    State();
    ~State();

    Store store; // destroyed last, because the other members use it
    pdf_document* pdf = nullptr;
    mutable std::recursive_timed_mutex mutex;
    std::mutex saving; // serializes saving; locked before `mutex`
    std::shared_ptr<Source> source; // null for a document made in memory
    std::unique_ptr<ChangeLog> changes; // none before the first `saveChanges`; guarded by `saving`

    bool isLocked = false; // whether the password is still missing
    qint64 readingBudget = std::numeric_limits<qint64>::max(); // numbers and entries left to read, see ReadingLimit
    ObjPtr encryption; // the /Encrypt dictionary as it is in the file
    std::atomic<quint64> revision = 0; // changed under the mutex only
    quint64 savedRevision = 0;
    bool isFullyRead = false; // all objects were read, see EditLock
    bool wasRepaired = false; // only valid if `isFullyRead`
    bool trustsAppendedChanges = true; // false for files from outside the program, whose `changesKey` may be forged
    std::unordered_set<int> signedFields; // fields whose signatures stay valid only if saving appends to the file
    std::unordered_set<int> unreadable; // objects that are null for MuPDF, but that other software may be able to read
    std::unordered_map<int, quint64> contentRevisions; // by the page's object number
    DisplayListCache displayLists;
    std::unordered_set<int> sharedAnnotLists; // /Annots arrays that several pages share

    std::unordered_set<int> removed; // removed pages and annotations, which undo may need
    // Structure elements (tagged PDF) that only describe removed pages. Reset when a page is inserted or removed, and
    // determined again by `WithoutRemoved`.
    std::optional<std::unordered_set<int>> removedStructure = std::unordered_set<int>();

    // Text that was entered into password fields, by object number of the field. It is never written to a file.
    std::unordered_map<int, QString> enteredPasswords;
    std::unordered_set<int> enclosedPages; // pages whose original content is enclosed in `q` and `Q`, by object number

    // References to all pages in order. Cached on first use, because MuPDF needs seconds to look up all pages of a long
    // document one by one.
    std::optional<std::vector<ObjPtr>> pages;
    bool isPageTreeFlat = false; // all pages are direct children of the root
    bool hasReadablePages = false; // determined when `pages` is filled
    bool hasLostPages = false;
    std::unordered_map<int, int> pageNumbers; // by object number; cleared by each change and filled on demand
    // Page reorderings that have moved page labels, too, so that undo can move them back. Each contains the object
    // numbers of the reordered pages in their old and new order. See `PageTree::reorderLabels`.
    struct LabelMove {
        std::vector<int> before;
        std::vector<int> after;
        bool operator==(const LabelMove&) const = default;
    };
    std::vector<LabelMove> labelMoves;
};

// Converts public handles to MuPDF's pointers, and back.
struct Access {
    static State& state(const PDFDoc& document) { return *document._state; }
    static pdf_document* pdf(const PDFDoc& document) { return document._state->pdf; }
    // Returns a borrowed pointer, which is null for a null object.
    static pdf_obj* raw(const Obj& obj) { return static_cast<pdf_obj*>(obj._object.get()); }
    // Wraps an object, and takes over one reference to it.
    static Obj adopt(const PDFDoc& document, pdf_obj* kept);
    // Wraps an object, and adds a reference to it. The caller keeps its own.
    static Obj share(const PDFDoc& document, pdf_obj* borrowed);
};

inline pdf_obj* raw(const Obj& obj)
{
    return Access::raw(obj);
}
inline pdf_obj* raw(const Page& page)
{
    return Access::raw(page.obj());
}

constexpr int maxObjectDepth = 100; // maximum nesting of arrays and dictionaries

// Counts `count` numbers, characters or entries towards the current ReadingLimit. Returns `count`, or 0 if the limit is
// exceeded.
qsizetype consumeReadingLimit(const PDFDoc& document, qsizetype count);

// Returns the object number of a reference, and 0 for a direct object.
int numberOf(pdf_obj* object);

// Identifies an object by its number, or by its address if it is a direct object.
using ObjectId = std::pair<int, const void*>;
ObjectId idOf(const Obj& object);
// Returns an entry of this dictionary, or of its closest ancestor (/Parent) that has the entry.
Obj inheritedValue(const Obj& dictionary, const char* key);

// Returns the index of an entry in an array, or the array's size if the entry is missing. Fast enough to be called for
// thousands of entries.
int indexIn(const Obj& list, const Obj& entry);

// Returns the dictionary under this key. Creates it if it is missing.
Obj dictAt(Obj dictionary, const char* key);
// Like `dictAt`, for a border or border effect of an annotation that is about to change. Replaces an indirect
// dictionary with a direct copy, because other objects may refer to it.
Obj unsharedDictAt(Obj dictionary, const char* key);

// Removes the XFA version of a form. Otherwise, viewers that prefer XFA would show the old values.
void dropXfaForm(const PDFDoc& document);

// Whether an entry of an /Annots array is an annotation. In damaged files, the array may also contain pages, content
// streams or fonts, which must not be removed together with the annotations.
bool isAnnotation(fz_context* context, pdf_obj* object);
// Returns the /Subtype in the file, such as "Highlight" for AnnotType::Highlight.
const char* nameOf(AnnotType type);
bool isMarkup(AnnotType type);
// Annotation flags (/F).
constexpr int printFlag = 1 << 2;
constexpr int noRotateFlag = 1 << 4;
// Text field flags (/Ff).
constexpr int combFlag = 1 << 24;

// Locks the document and makes MuPDF use its store. Required for each MuPDF call on a document. Changes need an
// EditLock instead.
class ReadLock {
public:
    explicit ReadLock(const PDFDoc& document) : _lock(document.mutex()), _store(Access::state(document).store) { }

private:
    std::lock_guard<std::recursive_timed_mutex> _lock;
    UseStore _store;
};

// Locks the document for a change or for saving. The first EditLock of a document reads all objects, and prevents later
// repairs. Otherwise, MuPDF would repair a damaged file when it first reads a damaged object, and discard all unsaved
// changes.
class EditLock {
public:
    // With `yieldsMutex`, the first EditLock releases the mutex now and then while it reads, so that other threads
    // can draw pages. This has no effect if the calling thread has already locked the mutex.
    explicit EditLock(const PDFDoc& document, bool yieldsMutex = false);

    // Whether the document was repaired when this lock was taken. Direct objects that were obtained before are not part
    // of the document any more.
    bool hasRepaired() const { return _hasRepaired; }

private:
    ReadLock _lock;
    bool _hasRepaired = false;
};

// Turns off decryption during its lifetime, so that MuPDF reads streams as they are in the file.
class WithoutDecryption {
public:
    explicit WithoutDecryption(pdf_document* pdf) : _pdf(pdf), _key(std::exchange(pdf->crypt, nullptr)) { }
    ~WithoutDecryption() { _pdf->crypt = _key; }
    WithoutDecryption(const WithoutDecryption&) = delete;
    WithoutDecryption& operator=(const WithoutDecryption&) = delete;

private:
    pdf_document* const _pdf;
    pdf_crypt* const _key;
};

// Object number of the /Encrypt dictionary, which never changes. 0 if it is a direct object in the trailer.
int encryptionNumber(pdf_document* pdf);

// Reads the layer (OCG) configuration. Call this before reading the content of a page or form. Otherwise, MuPDF reads
// the configuration while it processes the content, and if the disk fails then, it continues with a dangling pointer.
void readLayers(pdf_document* pdf);

// Changes the filters of a stream if MuPDF would corrupt it when saving. `stream` must be a reference.
void fixFilters(pdf_document* pdf, pdf_obj* stream);

// Whether the object contains an empty name. MuPDF's compact output has no space after it, so `/ 5 0 R` would become
// `/5 0 R`, and the font or other object would be lost.
bool hasEmptyName(fz_context* context, pdf_obj* object);

// Runs work(context, pdf) while the document is locked. The restrictions of `call` apply.
template <class F>
auto read(const PDFDoc& document, F work, std::source_location location = std::source_location::current())
{
    const ReadLock lock(document);
    return call([&](fz_context* context) { return work(context, Access::pdf(document)); }, location);
}

// Like `read`, for work that changes the document.
template <class F> auto edit(PDFDoc& document, F work, std::source_location location = std::source_location::current())
{
    const EditLock lock(document);
    ++Access::state(document).revision;
    return call([&](fz_context* context) { return work(context, Access::pdf(document)); }, location);
}

// Call `contentChanged` after changing the content of a page, but not for its annotations. A cached version of the
// content is valid as long as `contentRevision` is the same.
void contentChanged(const Page& page);
quint64 contentRevision(const Page& page);

// Creates a direct object, which is not part of the document yet.
ObjPtr makeObject(const PDFDoc& document, const Value& value);
BufferPtr makeBuffer(const QByteArray& data);
// Sets the data of a stream, or turns an indirect dictionary into a stream. The data is compressed here, once, and not
// in each save.
void setContent(const Obj& stream, const QByteArray& data);

// Replaces an entry of a dictionary during its lifetime, or removes it if `value` is null. MuPDF does not treat this as
// a change of the document.
class TemporaryEntry {
public:
    TemporaryEntry(const Obj& dictionary, const char* key, pdf_obj* value);
    ~TemporaryEntry();
    TemporaryEntry(const TemporaryEntry&) = delete;
    TemporaryEntry& operator=(const TemporaryEntry&) = delete;

private:
    void put(pdf_obj* value) const;

    const Obj _dictionary;
    const char* const _key;
    const Obj _value; // original value
};

// Conversions between Qt's types and the strings in PDF files.
QByteArray toPdfText(const QString& text);
QByteArray toPdfDate(const QDateTime& date);
std::optional<QDateTime> fromPdfDate(const QByteArray& text);

} // namespace rudu::inner

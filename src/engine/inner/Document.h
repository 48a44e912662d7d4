#pragma once

#include <engine/inner/PageRecords.h>
#include <engine/inner/Source.h>
#include <engine/PDFDoc.h>

#include <unordered_map>
#include <unordered_set>

namespace rudu::inner {

class ChangeLog;

// An entry of the trailer, in working copies that have grown with the edits: where the user's file ends in them, and
// its `startxref`.
constexpr char changesKey[] = "QuillmarkChanges";

// What the document is inside.
struct State {
    State();
    ~State();

    Store store; // the last thing to go
    pdf_document* pdf = nullptr;
    mutable std::recursive_timed_mutex mutex;
    std::mutex saving; // one save at a time; taken before the other
    std::shared_ptr<Source> source; // null for a document made in memory
    std::unique_ptr<ChangeLog> changes; // none before the first `saveChanges`; guarded by `saving`

    bool isLocked = false;
    qint64 readableLeft = std::numeric_limits<qint64>::max(); // see ReadingLimit
    ObjHold encryption; // its description, as the file has it
    std::atomic<quint64> revision = 0; // changed under the mutex only
    quint64 savedRevision = 0;
    bool isSettled = false;
    bool wasRepaired = false; // while it was settled, or before
    bool isGrowthBelieved = true; // see `changesKey`
    std::unordered_set<int> signedFields; // by signatures that hold as long as the file is only added to
    std::unordered_set<int> unreadable; // they count as null here, but others may read them in the file
    std::unordered_map<int, quint64> contentRevisions; // by the page's object number
    PageRecords records;
    std::unordered_set<int> commonAnnotations; // lists that several pages have

    std::unordered_set<int> removed; // pages and annotations that were taken off their places: undo may need them
    // What the structure of the text says of removed pages alone. Unknown after a page was removed or inserted.
    std::optional<std::unordered_set<int>> removedStructure = std::unordered_set<int>();

    // What was typed into password fields, by the field's object number: it never reaches a file.
    std::unordered_map<int, QString> secrets;
    std::unordered_set<int> enclosedPages; // whose own content leaves no graphics state behind, by object number

    // The pages in order, as references: asking MuPDF for them one by one takes seconds in a long document.
    // None until somebody asks.
    std::optional<std::vector<ObjHold>> pages;
    bool isPageTreeFlat = false; // all pages hang on the root of the tree
    bool hasReadablePages = false; // when they were first asked for
    bool hasLostPages = false;
    std::unordered_map<int, int> pageNumbers; // by object number; empty after each change
};

// The way from the public handles to MuPDF and back.
struct Access {
    static State& state(const PDFDoc& document) { return *document._state; }
    static pdf_document* pdf(const PDFDoc& document) { return document._state->pdf; }
    // Borrowed; null for a null object.
    static pdf_obj* raw(const Obj& obj) { return static_cast<pdf_obj*>(obj._object.get()); }
    // Takes over one reference.
    static Obj adopt(const PDFDoc& document, pdf_obj* kept);
    // Adds a reference of its own.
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

constexpr int deepestObject = 100; // levels of lists in lists

// Of so many numbers, letters or entries, those that a limit on reading leaves: all or none.
qsizetype mayRead(const PDFDoc& document, qsizetype count);

// The number of the object in its file; 0 for one that stands inside another.
int numberOf(pdf_obj* object);

// Where an object is in the file, or in memory as long as it stands inside another one.
using Place = std::pair<int, const void*>;
Place placeOf(const Obj& object);
// An entry of this dictionary, or of the next one above it that has it.
Obj inheritedValue(const Obj& dictionary, const char* key);

// The place of the first such entry in a list; the list's size when there is none. Fast enough for each of thousands.
int indexIn(const Obj& list, const Obj& entry);

// The dictionary under this key, made when it is missing.
Obj dictAt(Obj dictionary, const char* key);
// The same for what is about to change: a dictionary with a number may belong to others, too, so it is copied.
Obj ownDictAt(Obj dictionary, const char* key);

// Some forms are there twice. Readers that prefer the other description would show the old values.
void dropOtherForm(const PDFDoc& document);

// A damaged list of annotations may also name pages, their content or fonts, which do not go when annotations go.
bool isAnnotation(fz_context* context, pdf_obj* object);
// "Highlight" for AnnotType::Highlight, as the file has it.
const char* nameOf(AnnotType type);
bool isMarkup(AnnotType type);
// Of an annotation.
constexpr int printFlag = 1 << 2;
constexpr int uprightFlag = 1 << 4;
// Of a text field.
constexpr int combFlag = 1 << 24;

// Taken for everything that MuPDF does with a document: it guards the document, and leads MuPDF to its store. For a
// change there is the next one.
class ReadLock {
public:
    explicit ReadLock(const PDFDoc& document) : _lock(document.mutex()), _store(Access::state(document).store) { }

private:
    std::lock_guard<std::recursive_timed_mutex> _lock;
    UseStore _store;
};

// Taken for every change, and before saving. MuPDF repairs a damaged file when it stumbles over the damage, and forgets
// all changes by that. So the first of these locks reads the whole document once, and then no repair can happen any
// more.
class EditLock {
public:
    // While the first one reads, others may draw pages if it `letsOthersRead`, and if nobody above it has the mutex.
    explicit EditLock(const PDFDoc& document, bool letsOthersRead = false);

    // Whether this very lock repaired the document. What stands inside a numbered object is another object since then.
    bool hasRepaired() const { return _hasRepaired; }

private:
    ReadLock _lock;
    bool _hasRepaired = false;
};

// As long as it lives, MuPDF reads the streams of an enciphered document as they stand in the file.
class WithoutKey {
public:
    explicit WithoutKey(pdf_document* pdf) : _pdf(pdf), _key(std::exchange(pdf->crypt, nullptr)) { }
    ~WithoutKey() { _pdf->crypt = _key; }
    WithoutKey(const WithoutKey&) = delete;
    WithoutKey& operator=(const WithoutKey&) = delete;

private:
    pdf_document* const _pdf;
    pdf_crypt* const _key;
};

// The number of the description of the encryption, which never changes. 0 when it stands in the trailer.
int encryptionNumber(pdf_document* pdf);

// Called before the content of a page or form is read: parts of it may belong to layers. MuPDF would read those in the
// middle of it, and when the disk fails then, go on with what it has freed.
void readLayers(pdf_document* pdf);

// MuPDF spoils some streams when it saves them. Called with the stream's reference, before it is saved.
void mendFilters(pdf_document* pdf, pdf_obj* stream);

// Printed in MuPDF's short way, such a name becomes one with what follows it: the font `/ 5 0 R` is lost.
bool hasEmptyName(fz_context* context, pdf_obj* object);

// A group of MuPDF calls on a document, under its mutex: work(context, pdf). See `call` for what must not live in it.
template <class F>
auto read(const PDFDoc& document, F work, std::source_location place = std::source_location::current())
{
    const ReadLock lock(document);
    return call([&](fz_context* context) { return work(context, Access::pdf(document)); }, place);
}

// The same for a group that changes the document.
template <class F> auto edit(PDFDoc& document, F work, std::source_location place = std::source_location::current())
{
    const EditLock lock(document);
    ++Access::state(document).revision;
    return call([&](fz_context* context) { return work(context, Access::pdf(document)); }, place);
}

// Whoever changes what stands on the page itself (not its annotations) tells it here, and whoever keeps the recorded
// content of a page looks here whether it still holds.
void contentChanged(const Page& page);
quint64 contentRevision(const Page& page);

// A new object with this content, not yet in any place.
ObjHold makeObject(const PDFDoc& document, const Value& value);
BufferHold makeBuffer(const QByteArray& data);
// Makes a stream of a dictionary of the file, or gives it another content. Drawings take half the room when they are
// packed, pictures a tenth. That is done here, once, and not with each save.
void setContent(const Obj& stream, const QByteArray& data);

// Gives an entry another value as long as this object lives, or takes it away. MuPDF takes that for no change of the
// document.
class LentEntry {
public:
    LentEntry(const Obj& dictionary, const char* key, pdf_obj* value);
    ~LentEntry();
    LentEntry(const LentEntry&) = delete;
    LentEntry& operator=(const LentEntry&) = delete;

private:
    void put(pdf_obj* value) const;

    const Obj _dictionary;
    const char* const _key;
    const Obj _value; // that it has otherwise
};

// The encodings of texts and dates in PDF files.
QByteArray toPdfText(const QString& text);
QByteArray toPdfDate(const QDateTime& date);
std::optional<QDateTime> fromPdfDate(const QByteArray& text);

} // namespace rudu::inner

#include <engine/PDFDoc.h>

#include <engine/Field.h>
#include <engine/inner/ChangeLog.h>
#include <engine/inner/Document.h>
#include <engine/inner/HybridXref.h>
#include <engine/inner/OpenedFile.h>
#include <engine/inner/PageTree.h>
#include <engine/inner/WithoutRemoved.h>
#include <framework/ReplaceFile.h>

#include <algorithm>
#include <forward_list>
#include <functional>
#include <map>
#include <QBuffer>
#include <QFile>
#include <QThread>

namespace rudu {

using inner::Access;
using inner::call;
using inner::ObjPtr;

namespace {

using DocumentPtr = std::unique_ptr<pdf_document, inner::Drop<pdf_drop_document>>;

// Rebuilds the cross-reference table if it does not lead to the page tree. MuPDF only repairs tables that it cannot
// read, but a readable table can be wrong, too, for example if all object numbers are one too high. Encrypted files are
// skipped, because they cannot be checked without their key.
void repairMissingPageTree(pdf_document* pdf)
{
    call([&](fz_context* context) {
        pdf_obj* const trailer = pdf_trailer(context, pdf);
        if (pdf_dict_get(context, trailer, PDF_NAME(Encrypt))
            || pdf_is_dict(context, pdf_dict_getp(context, trailer, "Root/Pages")) || pdf_was_repaired(context, pdf))
            return;
        pdf_repair_xref(context, pdf);
        std::fill_n(pdf->xref_index, pdf->max_xref_len, 0); // after the repair, all objects are in section 0
        pdf_repair_obj_stms(context, pdf);
        pdf_repair_trailer(context, pdf);
    });
}

DocumentPtr openPdf(const std::shared_ptr<inner::Source>& source)
{
    const inner::StreamPtr stream = inner::Source::openStream(source);
    DocumentPtr pdf(call([&](fz_context* context) { return pdf_open_document_with_stream(context, stream.get()); }));
    inner::readHybridXref(pdf.get());
    repairMissingPageTree(pdf.get());
    return pdf;
}

bool authenticate(pdf_document* pdf, const QString& password)
{
    const QByteArray utf8 = password.toUtf8();
    return call([&](fz_context* context) { return pdf_authenticate_password(context, pdf, utf8.constData()) != 0; });
}

// Whether only attachments are encrypted. MuPDF then requests a password, although the rest is readable without one.
bool encryptsOnlyAttachments(pdf_document* pdf)
{
    return call([&](fz_context* context) {
        constexpr int firstWithFilters = 4;
        pdf_obj* const encryption = pdf_dict_gets(context, pdf_trailer(context, pdf), "Encrypt");
        const auto isPlain = [&](const char* part) {
            pdf_obj* const filter = pdf_dict_gets(context, encryption, part);
            return !filter || pdf_name_eq(context, filter, PDF_NAME(Identity));
        };
        return pdf_dict_get_int(context, encryption, PDF_NAME(V)) >= firstWithFilters && isPlain("StmF")
            && isPlain("StrF");
    });
}

// Loads the encryption dictionary as it is in the file. MuPDF may decrypt it like any other object, and a file that is
// saved with the decrypted dictionary cannot be opened. Keep the result, because MuPDF discards cached objects without
// other references, and would then load and decrypt the dictionary again.
ObjPtr loadRawEncryptionDict(pdf_document* pdf)
{
    const int number = inner::encryptionNumber(pdf);
    if (number == 0)
        return nullptr;
    ObjPtr plain(call([&](fz_context* context) { return pdf_load_unencrypted_object(context, pdf, number); }));
    call([&](fz_context* context) { pdf_update_object(context, pdf, number, plain.get()); });
    return plain;
}

// Runs `work` in a thread with a large stack. MuPDF follows references recursively, so that a long outline is enough to
// overflow a stack of the default size.
void runOnLargeStack(const std::function<void()>& work)
{
    constexpr uint stackSize = 512 << 20; // address space; only the used part takes memory
    std::exception_ptr failure;
    bool isDone = false;
    const std::unique_ptr<QThread> thread(QThread::create([&] {
        try {
            work();
        } catch (...) {
            failure = std::current_exception();
        }
        isDone = true;
    }));
    thread->setStackSize(stackSize);
    thread->start();
    thread->wait();
    if (!isDone) // the thread could not be started
        work();
    if (failure)
        std::rethrow_exception(failure);
}

// Writes the document to a device, which does not have to be seekable.
void writePdf(pdf_document* pdf, QIODevice& device, int garbage, bool isTight)
{
    pdf_write_options options = pdf_default_write_options;
    options.do_garbage = garbage;
    options.do_pretty = !isTight;
    options.do_compress = 1;
    struct Writer {
        QIODevice& device;
        qint64 written = 0;
        bool hasFailed = false;
    } writer{device};
    const auto write = [](fz_context* context, void* state, const void* data, std::size_t count) {
        auto* const self = static_cast<Writer*>(state);
        self->hasFailed = self->device.write(static_cast<const char*>(data), qint64(count)) != qint64(count);
        if (self->hasFailed)
            fz_throw(context, FZ_ERROR_GENERIC, "the device takes no more");
        self->written += qint64(count);
    };
    const std::unique_ptr<fz_output, inner::Drop<fz_drop_output>> output(
        call([&](fz_context* context) { return fz_new_output(context, 1 << 16, &writer, write, nullptr, nullptr); }));
    output->tell = [](fz_context*, void* state) { return int64_t(static_cast<Writer*>(state)->written); };
    try {
        runOnLargeStack([&, store = inner::context()->store] {
            const inner::UseStore use(store);
            call([&](fz_context* context) {
                pdf_write_document(context, pdf, output.get(), &options);
                fz_close_output(context, output.get());
            });
        });
    } catch (const EngineError&) {
        if (writer.hasFailed)
            throw StorageError(QStringLiteral("Cannot write the document: %1").arg(device.errorString()));
        throw;
    }
}

bool hasEmptyNames(pdf_document* pdf)
{
    return call([&](fz_context* context) {
        for (int number = 1; number < pdf_xref_len(context, pdf); ++number)
            if (inner::hasEmptyName(context, pdf_get_xref_entry_no_null(context, pdf, number)->obj))
                return true;
        return false;
    });
}

// Whether renumbering is worthwhile: each free object number takes a line in the cross-reference table.
bool hasMostlyFreeNumbers(pdf_document* pdf)
{
    constexpr int minFreeNumbers = 1000;
    const int count = call([&](fz_context* context) { return pdf_xref_len(context, pdf); });
    int free = 0;
    for (int number = 1; number < count; ++number) {
        const char type =
            call([&](fz_context* context) { return pdf_get_xref_entry_no_null(context, pdf, number)->type; });
        free += type == 'f' || type == 0; // type 0: not listed in any section
    }
    return free > minFreeNumbers && free > count / 2;
}

constexpr int dropUnreferenced = 1;
constexpr int renumber = 2; // level 3 would merge equal objects, and thereby equal pages

} // namespace

PDFDoc::PDFDoc(std::unique_ptr<inner::State> state) : _state(std::move(state)) { }

PDFDoc::~PDFDoc() = default;

std::shared_ptr<PDFDoc> PDFDoc::create()
{
    auto state = std::make_unique<inner::State>();
    state->pdf = call([](fz_context* context) { return pdf_create_document(context); });
    return std::shared_ptr<PDFDoc>(new PDFDoc(std::move(state)));
}

std::shared_ptr<PDFDoc> PDFDoc::open(const QString& path)
{
    auto file = std::make_shared<QFile>(path);
    if (!file->exists())
        throw NotFoundError(QStringLiteral("“%1” does not exist.").arg(path));
    if (!file->open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        throw AccessDeniedError(QStringLiteral("Cannot open “%1”: %2").arg(path, file->errorString()));
    return open(file);
}

std::shared_ptr<PDFDoc> PDFDoc::open(const QByteArray& content)
{
    auto buffer = std::make_shared<QBuffer>();
    buffer->setData(content);
    buffer->open(QIODevice::ReadOnly);
    return open(buffer);
}

std::shared_ptr<PDFDoc> PDFDoc::open(std::shared_ptr<QIODevice> device)
{
    if (device->isSequential())
        throw ArgumentError(QStringLiteral("The device must be seekable."), "device");
    auto state = std::make_unique<inner::State>();
    state->source = std::make_shared<inner::Source>(std::move(device));
    state->pdf = openPdf(state->source).release();
    state->encryption = loadRawEncryptionDict(state->pdf);
    state->isLocked = !encryptsOnlyAttachments(state->pdf)
        && call([&](fz_context* context) { return pdf_needs_password(context, state->pdf) != 0; });
    return std::shared_ptr<PDFDoc>(new PDFDoc(std::move(state)));
}

std::recursive_timed_mutex& PDFDoc::mutex() const
{
    return _state->mutex;
}

bool PDFDoc::isLocked() const
{
    const inner::ReadLock lock(*this);
    return _state->isLocked;
}

bool PDFDoc::unlock(const QString& password)
{
    const inner::ReadLock lock(*this);
    if (!_state->source)
        return password.isEmpty();
    // Each attempt changes the key that the next save uses, even with a wrong password. If the document is already
    // unlocked, the password is therefore checked with a second instance.
    if (!_state->isLocked)
        return authenticate(openPdf(_state->source).get(), password);
    if (!authenticate(_state->pdf, password))
        return false;
    // Discards the objects that were read so far, because they were decrypted without the key.
    call([&](fz_context* context) { pdf_clear_xref(context, _state->pdf); });
    _state->isLocked = false;
    return true;
}

bool PDFDoc::wasRepaired() const
{
    const inner::ReadLock lock(*this);
    return _state->isFullyRead ? _state->wasRepaired
                               : call([&](fz_context* context) { return pdf_was_repaired(context, _state->pdf) != 0; });
}

void PDFDoc::prepareChanges()
{
    const inner::EditLock lock(*this, /*yieldsMutex=*/true);
}

quint64 PDFDoc::revision() const
{
    return _state->revision;
}

bool PDFDoc::isModified() const
{
    const inner::ReadLock lock(*this);
    return _state->revision != _state->savedRevision;
}

// Adds popups that are not listed yet to the /Annots of their pages, for the lifetime of the result. Appends them,
// because an incremental update is only possible if the existing entries keep their positions.
static std::forward_list<inner::TemporaryEntry> listPopups(const PDFDoc& document)
{
    std::forward_list<inner::TemporaryEntry> lists;
    const auto& pages = Access::state(document).pages;
    if (!pages) // the pages were never accessed, so there are no new popups
        return lists;
    for (const ObjPtr& page : *pages) {
        std::map<int, pdf_obj*> unlisted; // by object number
        call([&](fz_context* context) { // one `call` for all annotations, because a notebook can have 200,000
            pdf_obj* const list = pdf_dict_get(context, page.get(), PDF_NAME(Annots));
            const int count = pdf_array_len(context, list);
            for (int i = 0; i < count; ++i) {
                pdf_obj* const popup = pdf_dict_get(context, pdf_array_get(context, list, i), PDF_NAME(Popup));
                if (pdf_name_eq(context, pdf_dict_get(context, popup, PDF_NAME(Subtype)), PDF_NAME(Popup))
                    && !pdf_dict_get(context, popup, PDF_NAME(P)))
                    unlisted.emplace(pdf_to_num(context, popup), popup);
            }
            for (int i = 0; i < count && !unlisted.empty(); ++i)
                unlisted.erase(pdf_to_num(context, pdf_array_get(context, list, i)));
        });
        if (unlisted.empty())
            continue;
        const ObjPtr extendedAnnots(call([&](fz_context* context) {
            // Marks the page as changed. Otherwise it would be missing in an incremental update.
            pdf_xref_ensure_incremental_object(context, Access::pdf(document), inner::numberOf(page.get()));
            pdf_obj* const list = pdf_copy_array(context, pdf_dict_get(context, page.get(), PDF_NAME(Annots)));
            for (const auto& [number, popup] : unlisted)
                pdf_array_push(context, list, popup);
            return list;
        }));
        lists.emplace_front(Access::share(document, page.get()), "Annots", extendedAnnots.get());
    }
    return lists;
}

// Writes the whole document, and returns the revision that was written.
static quint64 writeRevision(const PDFDoc& document, QIODevice& device, Compaction compaction)
{
    quint64 revision = 0;
    const auto copy = std::make_shared<QBuffer>();
    bool usesObjectStreams = false;
    bool isTight = true;
    {
        const inner::EditLock lock(document);
        inner::State& state = Access::state(document);
        if (state.isLocked)
            throw EngineError(EngineError::Code::WrongPassword, QStringLiteral("isLocked"),
                QStringLiteral("The document cannot be saved before its password is given."));
        state.displayLists.refresh(document);
        inner::WithoutRemoved hidden(document);
        hidden.dropReferences();
        // A repair may not have found the catalog. The new file would then be empty, and replace the old one.
        if (!document.catalog().isDict())
            throw FormatError(QStringLiteral("The document is too damaged to be saved."));
        // Omits the permissions (/Perms), because they are signed for the original bytes. Viewers that verify them
        // would reject the new file.
        const inner::TemporaryEntry withoutPermissions(document.catalog(), "Perms", nullptr);
        const auto popups = listPopups(document);
        revision = state.revision;
        const bool isEncrypted = bool(document.trailer().find("Encrypt"));
        const bool isSparse = hasMostlyFreeNumbers(state.pdf);
        // Keeps object streams, because the file may be twice as large without them. This is impossible if most object
        // numbers are free: only MuPDF can renumber the objects, and it cannot write object streams.
        usesObjectStreams = !isEncrypted && !isSparse && document.trailer().find("W");
        if (isEncrypted || (usesObjectStreams && compaction == Compaction::Off)) {
            inner::ObjectWriter(document).writeComplete(device, usesObjectStreams);
            return revision;
        }
        isTight = !hasEmptyNames(state.pdf);
        if (compaction == Compaction::Off && !isSparse) {
            writePdf(state.pdf, device, dropUnreferenced, isTight);
            return revision;
        }
        // Renumbering invalidates all existing handles, so it is done in a copy.
        copy->open(QIODevice::ReadWrite);
        writePdf(state.pdf, *copy, dropUnreferenced, isTight);
    }
    // The document's mutex is not held from here on.
    if (usesObjectStreams) {
        const auto reopened = PDFDoc::open(copy);
        const inner::EditLock lock(*reopened);
        inner::ObjectWriter(*reopened).writeComplete(device, true);
        return revision;
    }
    const DocumentPtr compact = openPdf(std::make_shared<inner::Source>(copy));
    writePdf(compact.get(), device, renumber, isTight);
    return revision;
}

// Returns false for documents that were created in memory or repaired, and if it is unknown where the user's file ends
// within its working copy. These documents have to be rewritten completely.
static bool canWriteIncrementally(const PDFDoc& document)
{
    return inner::ChangeLog::isPossibleFor(document) && inner::OpenedFile(document).isKnown();
}

// Whether an incremental update would keep removed content readable.
static bool wouldKeepRemovedContent(const PDFDoc& document)
{
    const inner::OpenedFile opened(document);
    return std::ranges::any_of(
        opened.changedObjects(), [&](int number) { return opened.hasObject(number) && !opened.isPreserved(number); });
}

// Whether the document still has a signature. Removing its page or flattening its field removes the signature.
static bool isSigned(const PDFDoc& document)
{
    const inner::State& state = Access::state(document);
    if (state.signedFields.empty())
        return false;
    const inner::WithoutRemoved hidden(document);
    return std::ranges::any_of(state.signedFields, [&](int number) {
        return call([&](fz_context* context) {
            return pdf_get_xref_entry_no_null(context, state.pdf, number)->obj != nullptr;
        });
    });
}

// Whether the changes invalidate a certification signature (DocMDP), which may forbid all changes, or allow only
// filling in the form. If annotations were added to the certified version before, the signature is already invalid.
static bool invalidatesCertification(const PDFDoc& document)
{
    const Obj certificate = document.catalog().find("Perms").find("DocMDP");
    const Obj transformParams = certificate.find("Reference").at(0).find("TransformParams");
    const int allowed = certificate ? transformParams.find("P").asInt().value_or(2) : 3;
    if (allowed > 2)
        return false;
    const inner::WithoutRemoved hidden(document);
    const auto isNonWidgetAnnot = [&](int number) {
        return call([&](fz_context* context) {
            pdf_obj* const object = pdf_get_xref_entry_no_null(context, Access::pdf(document), number)->obj;
            return inner::isAnnotation(context, object)
                && !pdf_name_eq(context, pdf_dict_get(context, object, PDF_NAME(Subtype)), PDF_NAME(Widget));
        });
    };
    const inner::OpenedFile opened(document);
    const std::set<int> later = opened.changedObjects();
    const Obj range = certificate.find("ByteRange");
    const qint64 end = qint64(range.at(2).asInt().value_or(0)) + range.at(3).asInt().value_or(0);
    return (allowed == 1 ? !later.empty() : std::ranges::any_of(later, isNonWidgetAnnot))
        && std::ranges::none_of(opened.objectsAfter(end), isNonWidgetAnnot);
}

// Whether a signature locks the field (FieldMDP). It may lock all fields, the listed ones, or all except these.
static bool isLocked(const Field& field, const Obj& transformParams)
{
    const Obj names = transformParams.find("Fields");
    bool isNamed = false;
    for (int i = 0, count = names.size(); i < count && !isNamed; ++i)
        isNamed = names.at(i).asText() == field.name();
    return isNamed == (transformParams.find("Action").asName() == "Include");
}

static bool changesLockedField(const PDFDoc& document)
{
    const std::set<int> later = inner::OpenedFile(document).changedObjects();
    std::vector<Field> changed = document.fields();
    std::erase_if(changed, [&](const Field& field) { return !later.contains(field.widget().obj().number()); });
    for (const Field& signature : document.fields()) {
        const Obj uses = inner::inheritedValue(signature.widget().obj(), "V").find("Reference");
        for (const Obj& use : {uses.at(0), uses.at(1)}) { // one may restrict the document, the other one its fields
            const auto isLockedByThis = [&](const Field& field) {
                return isLocked(field, use.find("TransformParams"));
            };
            if (use.find("TransformMethod").asName() == "FieldMDP" && std::ranges::any_of(changed, isLockedByThis))
                return true;
        }
    }
    return false;
}

bool PDFDoc::invalidatesSignature(Compaction compaction) const
{
    const inner::EditLock lock(*this);
    if (!isSigned(*this))
        return false;
    if (compaction == Compaction::On || !canWriteIncrementally(*this))
        return true;
    // A signature may allow changes of annotations and fields, but adding, removing, rotating or redrawing a page
    // always invalidates it.
    return !inner::OpenedFile(*this).hasSamePages() || invalidatesCertification(*this) || changesLockedField(*this);
}

bool PDFDoc::keepsRemovedContent() const
{
    const inner::EditLock lock(*this);
    return isSigned(*this) && canWriteIncrementally(*this) && wouldKeepRemovedContent(*this);
}

bool PDFDoc::writesIncrementally(Compaction compaction) const
{
    return compaction == Compaction::Off && canWriteIncrementally(*this)
        && (!(hasManyUpdates() || wouldKeepRemovedContent(*this)) || isSigned(*this));
}

bool PDFDoc::losesContent(Compaction compaction) const
{
    const inner::EditLock lock(*this);
    return !_state->unreadable.empty() && !writesIncrementally(compaction);
}

void PDFDoc::write(QIODevice& device, Compaction compaction) const
{
    {
        const inner::EditLock lock(*this);
        if (writesIncrementally(compaction)) {
            _state->displayLists.refresh(*this);
            const auto popups = listPopups(*this);
            return inner::ObjectWriter(*this).writeIncremental(device);
        }
    }
    writeRevision(*this, device, compaction);
}

void PDFDoc::saveAs(const QString& path, Compaction compaction)
{
    const std::lock_guard saving(_state->saving);
    quint64 revision = 0;
    replaceFile(path, [&](QIODevice& complete) {
        revision = writeRevision(*this, complete, compaction);
        const inner::ReadLock lock(*this);
        if (_state->source && mayOverwriteInPlace(path))
            _state->source->detachFrom(path);
    });
    const inner::ReadLock lock(*this);
    if (_state->source)
        _state->source->setPath({}); // the file at the old path may have been replaced
    _state->savedRevision = revision;
}

bool PDFDoc::saveChanges(const QString& path)
{
    if (revision() == 0)
        return true;
    if (!inner::ChangeLog::isPossibleFor(*this)) {
        if (isModified())
            saveAs(path);
        return false;
    }
    const std::lock_guard saving(_state->saving);
    if (!_state->changes)
        _state->changes = std::make_unique<inner::ChangeLog>(*this);
    _state->changes->save(path);
    _state->source->setPath(path);
    return true;
}

void PDFDoc::setWorkingCopyPath(const QString& path)
{
    if (_state->source)
        _state->source->setPath(path);
}

void PDFDoc::truncateIncompleteUpdate(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        throw StorageError(QStringLiteral("Cannot open “%1”: %2").arg(path, file.errorString()));
    const qint64 size = file.size();
    const auto readEnd = [&](qint64 count) { // not memory-mapped, because a read error would then raise SIGBUS
        QByteArray end(count, Qt::Uninitialized);
        if (!file.seek(size - count) || file.read(end.data(), count) != count)
            throw StorageError(QStringLiteral("Cannot read “%1”: %2").arg(path, file.errorString()));
        return end;
    };
    constexpr qint64 usualSectionSize = 1 << 20;
    if (inner::ChangeLog::endsWithSection(readEnd(std::min(size, usualSectionSize))))
        return;
    const qint64 completeSize = inner::ChangeLog::completeSize(readEnd(size));
    if (completeSize < size && !QFile::resize(path, completeSize))
        throw StorageError(QStringLiteral("Cannot write “%1”.").arg(path));
}

bool PDFDoc::hasAppendedChanges() const
{
    return bool(trailer().find(inner::changesKey));
}

void PDFDoc::ignoreRecordedOriginal()
{
    _state->trustsAppendedChanges = false;
}

bool PDFDoc::hasManyUpdates() const
{
    constexpr int maxUpdates = 300;
    const inner::ReadLock lock(*this);
    return _state->pdf->num_xref_sections > maxUpdates;
}

QByteArray PDFDoc::saveToBuffer(Compaction compaction) const
{
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    write(buffer, compaction);
    return buffer.data();
}

Obj PDFDoc::info() const
{
    return trailer().find("Info");
}

void PDFDoc::setInfo(const char* key, const Value& value)
{
    const inner::EditLock lock(*this);
    if (!info().isDict()) {
        // Creates the dictionary before calling `trailer`, because MuPDF replaces the trailer when it creates the first
        // new object.
        const Obj created = createObject(NewDict());
        trailer().put("Info", created);
    }
    info().put(key, value);
}

Obj PDFDoc::trailer() const
{
    const inner::ReadLock lock(*this);
    return Access::share(*this, call([&](fz_context* context) { return pdf_trailer(context, _state->pdf); }));
}

Obj PDFDoc::catalog() const
{
    return trailer().find("Root");
}

Obj PDFDoc::createObject(const Value& value)
{
    const ObjPtr made = inner::makeObject(*this, value);
    return Access::adopt(*this, inner::edit(*this, [&](fz_context* context, pdf_document* pdf) {
        return pdf_add_object(context, pdf, made.get());
    }));
}

Obj PDFDoc::createStream(const QByteArray& data)
{
    const inner::EditLock lock(*this);
    const Obj stream = createObject(NewDict());
    inner::setContent(stream, data);
    return stream;
}

int PDFDoc::pageCount() const
{
    return inner::PageTree(*this).count();
}

bool PDFDoc::hasReadablePages() const
{
    const inner::PageTree pages(*this);
    return _state->hasReadablePages;
}

bool PDFDoc::hasLostPages() const
{
    const inner::PageTree pages(*this);
    return _state->hasLostPages;
}

Page PDFDoc::page(int number) const
{
    return inner::PageTree(*this).page(number);
}

Page PDFDoc::createPage(const Rectangle2D& mediaBox)
{
    const inner::EditLock lock(*this);
    Page page(createObject(NewDict()));
    page.obj().put("Type", Name{"Page"});
    page.obj().put("Resources", NewDict());
    page.setMediaBox(mediaBox);
    return page;
}

void PDFDoc::insertPage(int before, const Page& page)
{
    inner::PageTree(*this).insert(before, page);
}

void PDFDoc::appendPage(const Page& page)
{
    const inner::EditLock lock(*this);
    insertPage(pageCount() + 1, page);
}

void PDFDoc::removePage(int number)
{
    const inner::EditLock lock(*this);
    const auto isField = [](const Annot& annot) { return annot.type() == AnnotType::Widget; };
    if (catalog().find("AcroForm").find("XFA") && std::ranges::any_of(page(number).annots(), isField))
        inner::dropXfaForm(*this); // the XFA form would keep the field values of the removed page
    inner::PageTree(*this).remove(number);
}

void PDFDoc::reorderPages(int first, const std::vector<int>& numbers)
{
    inner::PageTree(*this).reorder(first, numbers);
}

} // namespace rudu

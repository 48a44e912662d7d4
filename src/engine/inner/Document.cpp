#include <engine/inner/Document.h>

#include <engine/inner/ChangeLog.h>
#include <engine/inner/PageTree.h>

#include <QScopeGuard>
#include <thread>

using namespace std::chrono_literals;

namespace rudu::inner {

State::State()
{
    store.beforeEmptying = [this] { displayLists.clear(); };
}

State::~State()
{
    store.removeFromRecent();
    const UseStore use(store);
    changes.reset();
    pages.reset();
    encryption.reset();
    pdf_drop_document(context(), pdf);
}

namespace {

// Reads all objects of a document, and fixes errors that would corrupt it when it is changed or saved.
class DocumentFixer {
public:
    explicit DocumentFixer(State& state) : _state(state) { }

    bool isRepaired() const
    {
        return call([&](fz_context* context) { return pdf_was_repaired(context, _state.pdf) != 0; });
    }

    // Reads all objects, and finds those that are damaged. Throws without changing anything if the disk is not
    // available. With `yieldsMutex`, it returns early if another thread has fully read the document meanwhile.
    void read(bool yieldsMutex)
    {
        constexpr int batchSize = 2000; // objects that are read in about 50 ms
        _count = call([&](fz_context* context) { return pdf_xref_len(context, _state.pdf); });
        _unreadable.clear();
        for (int number = 1; number < _count && !_state.isFullyRead; ++number) {
            if (!readError(number).isEmpty())
                _unreadable.push_back(number);
            if (yieldsMutex && number % batchSize == 0) {
                _state.mutex.unlock();
                std::this_thread::sleep_for(1ms); // lets waiting threads lock the document
                _state.mutex.lock();
            }
        }
    }

    void run()
    {
        _state.wasRepaired = isRepaired();
        _state.pdf->repair_attempted = 1; // prevents further repairs

        // Deletes objects that cannot be read. Otherwise, the document could not be saved at all.
        for (const int number : _unreadable)
            if (const QString error = readError(number);
                error.endsWith(QStringLiteral("was not found in its object stream"))) {
                // Marks null objects in object streams as free, because MuPDF does not find them. References to free
                // objects are null, too.
                call([&](fz_context* context) { pdf_get_xref_entry_no_null(context, _state.pdf, number)->type = 'f'; });
            } else if (!error.isEmpty()) {
                call([&](fz_context* context) { pdf_delete_object(context, _state.pdf, number); });
                _state.unreadable.insert(number);
            }
        _count = call([&](fz_context* context) { return pdf_xref_len(context, _state.pdf); });
        _hasMatchingReference.resize(std::size_t(_count));
        for (int number = 1; number < _count; ++number)
            call([&](fz_context* context) {
                pdf_obj* const object = pdf_get_xref_entry_no_null(context, _state.pdf, number)->obj;
                clearDanglingReferences(context, object);
                findSignature(context, object, number);
                fixLength(context, object, number);
                findSharedAnnotLists(context, object);
            });
        call([&](fz_context* context) { clearDanglingReferences(context, pdf_trailer(context, _state.pdf)); });
        fixGenerations();
        for (int number = 1; number < _count; ++number)
            if (isFiltered(number))
                fixFilters(_state.pdf, ObjPtr(call([&](fz_context* context) {
                    return pdf_new_indirect(context, _state.pdf, number, 0);
                })).get());
        if (_state.encryption)
            call([&](fz_context* context) { restoreEncryption(context); });
    }

private:
    // Returns why the object cannot be read, or an empty string if it can.
    QString readError(int number)
    {
        try {
            call([&](fz_context* context) {
                if (pdf_get_xref_entry_no_null(context, _state.pdf, number)->type != 0) // 0: not listed in the file
                    pdf_cache_object(context, _state.pdf, number);
            });
            return {};
        } catch (const EngineError& error) {
            return error.message();
        }
    }

    // Replaces references to missing objects with null, because new objects would get the same numbers.
    void clearDanglingReferences(fz_context* context, pdf_obj* object, int depth = 0)
    {
        const bool isArray = pdf_is_array(context, object);
        const int size = isArray ? pdf_array_len(context, object) : pdf_dict_len(context, object);
        for (int i = 0; i < size && depth < maxObjectDepth; ++i) {
            pdf_obj* const entry = isArray ? pdf_array_get(context, object, i) : pdf_dict_get_val(context, object, i);
            if (!pdf_is_indirect(context, entry))
                clearDanglingReferences(context, entry, depth + 1);
            else if (pdf_to_num(context, entry) >= _count)
                isArray ? pdf_array_put(context, object, i, PDF_NULL) : pdf_dict_put_val_null(context, object, i);
            else
                compareGeneration(context, entry);
        }
    }

    void compareGeneration(fz_context* context, pdf_obj* reference)
    {
        const int number = pdf_to_num(context, reference);
        const pdf_xref_entry* const entry = pdf_get_xref_entry_no_null(context, _state.pdf, number);
        if (entry->type != 'n')
            return;
        if (entry->gen == pdf_to_gen(context, reference))
            _hasMatchingReference[std::size_t(number)] = true;
        else
            _expectedGenerations[number] = pdf_to_gen(context, reference);
    }

    // Corrects generation numbers that do not match the references to the object. Early versions of this program have
    // written wrong ones. MuPDF ignores them, but other software does not. Streams are skipped, because their
    // generation may be part of the encryption key.
    void fixGenerations()
    {
        for (const auto& [number, expected] : _expectedGenerations)
            if (!_hasMatchingReference[std::size_t(number)])
                call([&](fz_context* context) {
                    if (pdf_obj_num_is_stream(context, _state.pdf, number))
                        return;
                    pdf_xref_ensure_incremental_object(context, _state.pdf, number); // so that the object is saved
                    pdf_get_xref_entry_no_null(context, _state.pdf, number)->gen =
                        static_cast<unsigned short>(expected);
                });
    }

    // Whether this is a usage rights signature (UR), which is not the signature of a person, but allows a certain
    // viewer to save a form.
    static bool isUsageRightsSignature(fz_context* context, pdf_obj* signature)
    {
        pdf_obj* const use = pdf_array_get(context, pdf_dict_gets(context, signature, "Reference"), 0);
        return std::string_view(pdf_to_name(context, pdf_dict_gets(context, use, "TransformMethod"))).starts_with("UR");
    }

    // Finds signatures that may be valid. Their /ByteRange covers the whole file except for a gap with the signature
    // itself, a hexadecimal string. If the gap does not begin with `<`, the file was rewritten after signing.
    void findSignature(fz_context* context, pdf_obj* field, int number)
    {
        pdf_obj* const signature = pdf_dict_get(context, field, PDF_NAME(V));
        pdf_obj* const range = pdf_dict_get(context, signature, PDF_NAME(ByteRange));
        char firstByte = '<';
        if (_state.source && range)
            _state.source->read(pdf_to_int64(context, pdf_array_get(context, range, 1)), &firstByte, 1);
        if (range && firstByte == '<' && !isUsageRightsSignature(context, signature))
            _state.signedFields.insert(number);
    }

    // Sets /Length to 0 if it is not a number. In damaged files, it may refer to an object that is needed elsewhere,
    // and MuPDF omits the object to which /Length refers when it saves the document. It writes the correct length in
    // any case.
    void fixLength(fz_context* context, pdf_obj* object, int number)
    {
        if (pdf_is_dict(context, object) && pdf_obj_num_is_stream(context, _state.pdf, number)
            && !pdf_is_int(context, pdf_dict_get(context, object, PDF_NAME(Length))))
            pdf_dict_put_int(context, object, PDF_NAME(Length), 0);
    }

    void findSharedAnnotLists(fz_context* context, pdf_obj* page)
    {
        const int list = pdf_to_num(context, pdf_dict_get(context, page, PDF_NAME(Annots)));
        if (list > 0 && !_annotationLists.insert(list).second)
            _state.sharedAnnotLists.insert(list);
    }

    bool isFiltered(int number) const
    {
        return call([&](fz_context* context) {
            pdf_obj* const object = pdf_get_xref_entry_no_null(context, _state.pdf, number)->obj;
            return pdf_is_array(context, pdf_dict_get(context, object, PDF_NAME(Filter)))
                && pdf_obj_num_is_stream(context, _state.pdf, number);
        });
    }

    // Restores the /Encrypt dictionary as it is in the file. Its strings are never encrypted, but after a repair, MuPDF
    // reads the dictionary again and decrypts them nevertheless, which corrupts them.
    void restoreEncryption(fz_context* context)
    {
        if (const int number = encryptionNumber(_state.pdf))
            pdf_update_object(context, _state.pdf, number, _state.encryption.get());
        else
            pdf_dict_puts(context, pdf_trailer(context, _state.pdf), "Encrypt", _state.encryption.get());
    }

    State& _state;
    int _count = 0;
    std::vector<int> _unreadable;
    std::vector<bool> _hasMatchingReference; // by object number: whether any reference has the object's generation
    // By object number: the generation in references that do not match the object.
    std::unordered_map<int, int> _expectedGenerations;
    std::unordered_set<int> _annotationLists;
};

// Removes the first filter of a stream, ASCIIHexDecode, and decodes the data accordingly.
void removeHexFilter(pdf_document* pdf, pdf_obj* stream)
{
    const BufferPtr raw(call(
        [&](fz_context* context) { return pdf_load_raw_stream_number(context, pdf, pdf_to_num(context, stream)); }));
    const StreamPtr hexStream(call([&](fz_context* context) { return fz_open_buffer(context, raw.get()); }));
    const StreamPtr decoder(call([&](fz_context* context) { return fz_open_ahxd(context, hexStream.get()); }));
    const BufferPtr decoded(call([&](fz_context* context) {
        int isTruncated = 0; // makes MuPDF return the beginning of damaged data instead of an error
        return fz_read_best(context, decoder.get(), 0, &isTruncated, 0);
    }));
    for (pdf_obj* const key : {PDF_NAME(Filter), PDF_NAME(DecodeParms)}) {
        // Changes a copy, because other streams may refer to the same array.
        const ObjPtr rest(call([&](fz_context* context) {
            pdf_obj* const list = pdf_dict_get(context, stream, key);
            return pdf_is_array(context, list) ? pdf_copy_array(context, list) : nullptr;
        }));
        if (rest)
            call([&](fz_context* context) {
                pdf_array_delete(context, rest.get(), 0);
                pdf_dict_put(context, stream, key, rest.get());
            });
    }
    call([&](fz_context* context) { pdf_update_stream(context, pdf, stream, decoded.get(), 1); });
}

} // namespace

int encryptionNumber(pdf_document* pdf)
{
    return call([&](fz_context* context) {
        return pdf_to_num(context, pdf_dict_gets(context, pdf_trailer(context, pdf), "Encrypt"));
    });
}

void readLayers(pdf_document* pdf)
{
    try {
        call([&](fz_context* context) { pdf_read_ocg(context, pdf); });
    } catch (const StorageError&) {
        pdf->ocg = nullptr;
        throw;
    }
}

void fixFilters(pdf_document* pdf, pdf_obj* stream)
{
    // MuPDF cannot save a stream with fewer /DecodeParms than filters.
    call([&](fz_context* context) {
        pdf_obj* const parameters = pdf_dict_get(context, stream, PDF_NAME(DecodeParms));
        const int count = pdf_array_len(context, pdf_dict_get(context, stream, PDF_NAME(Filter)));
        if (pdf_is_array(context, parameters))
            for (int i = pdf_array_len(context, parameters); i < count; ++i)
                pdf_array_push(context, parameters, PDF_NULL);
    });
    // When MuPDF saves a stream with the filter ASCIIHexDecode, it decodes the data, and removes the filter from the
    // open document, too. After that, the stream in the open document could not be read any more.
    const auto beginsWithHexFilter = [&] {
        return call([&](fz_context* context) {
            pdf_obj* const filters = pdf_dict_get(context, stream, PDF_NAME(Filter));
            return pdf_name_eq(context, pdf_array_get(context, filters, 0), PDF_NAME(ASCIIHexDecode)) != 0;
        });
    };
    while (beginsWithHexFilter())
        removeHexFilter(pdf, stream);
}

bool hasEmptyName(fz_context* context, pdf_obj* object)
{
    if (pdf_is_indirect(context, object))
        return false;
    if (pdf_is_name(context, object))
        return *pdf_to_name(context, object) == '\0';
    for (int i = 0; i < pdf_array_len(context, object); ++i)
        if (hasEmptyName(context, pdf_array_get(context, object, i)))
            return true;
    for (int i = 0; i < pdf_dict_len(context, object); ++i)
        if (hasEmptyName(context, pdf_dict_get_key(context, object, i))
            || hasEmptyName(context, pdf_dict_get_val(context, object, i)))
            return true;
    return false;
}

EditLock::EditLock(const PDFDoc& document, bool yieldsMutex) : _lock(document)
{
    State& state = Access::state(document);
    if (state.isFullyRead || state.isLocked)
        return;
    DocumentFixer fixer(state);
    const bool wasRepaired = fixer.isRepaired();
    fixer.read(yieldsMutex);
    if (fixer.isRepaired() && !wasRepaired)
        fixer.read(yieldsMutex); // the repair has discarded all objects that were read before it
    if (state.isFullyRead)
        return;
    // MuPDF repairs a document only once. If the disk failed during the repair, most objects stay missing until the
    // document is opened again.
    if (fixer.isRepaired() && state.source && state.source->hasFailed())
        throw StorageError(QStringLiteral("The document could not be read completely. Close it and open it again."));
    state.isFullyRead = true;
    fixer.run();
    _hasRepaired = state.wasRepaired && !wasRepaired;
    // The repair may have changed the page tree. Restores the pages that the user already sees.
    if (state.wasRepaired && state.pages && !state.isPageTreeFlat)
        PageTree(document).normalize();
}

TemporaryEntry::TemporaryEntry(const Obj& dictionary, const char* key, pdf_obj* value)
    : _dictionary(dictionary), _key(key), _value(dictionary.find(key))
{
    put(value);
}

TemporaryEntry::~TemporaryEntry()
{
    try {
        put(raw(_value));
    } catch (const Error&) {
        // MuPDF has repaired the document meanwhile, and the dictionary does not exist any more.
    }
}

void TemporaryEntry::put(pdf_obj* value) const
{
    pdf_document* const pdf = Access::pdf(*_dictionary.document());
    const int before = std::exchange(pdf->repair_in_progress, 1); // MuPDF records no changes while this is set
    const auto restore = qScopeGuard([&] { pdf->repair_in_progress = before; });
    call([&](fz_context* context) {
        if (value)
            pdf_dict_puts(context, raw(_dictionary), _key, value);
        else
            pdf_dict_dels(context, raw(_dictionary), _key);
    });
}

void contentChanged(const Page& page)
{
    State& state = Access::state(*page.obj().document());
    const std::lock_guard lock(state.mutex);
    state.contentRevisions[numberOf(raw(page))] = ++state.revision;
}

quint64 contentRevision(const Page& page)
{
    const State& state = Access::state(*page.obj().document());
    const std::lock_guard lock(state.mutex);
    const auto found = state.contentRevisions.find(numberOf(raw(page)));
    return found == state.contentRevisions.end() ? 0 : found->second;
}

} // namespace rudu::inner

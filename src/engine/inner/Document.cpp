#include <engine/inner/Document.h>

#include <engine/inner/ChangeLog.h>
#include <engine/inner/PageTree.h>

#include <QScopeGuard>
#include <thread>

using namespace std::chrono_literals;

namespace rudu::inner {

State::State()
{
    store.emptied = [this] { records.clear(); };
}

State::~State()
{
    store.leave();
    const UseStore use(store);
    changes.reset();
    pages.reset();
    encryption.reset();
    pdf_drop_document(context(), pdf);
}

namespace {

// Reads a whole document once, and mends what would spoil it when it is changed or saved.
class Mending {
public:
    explicit Mending(State& state) : _state(state) { }

    bool isRepaired() const
    {
        return call([&](fz_context* context) { return pdf_was_repaired(context, _state.pdf) != 0; });
    }

    // Fails while the disk is away. Then nothing has happened yet. Where others may read meanwhile, one of them may
    // have settled the document: then it ends.
    void read(bool letsOthersRead)
    {
        constexpr int portion = 2000; // read within 50 ms or so
        _count = call([&](fz_context* context) { return pdf_xref_len(context, _state.pdf); });
        _unreadable.clear();
        for (int number = 1; number < _count && !_state.isSettled; ++number) {
            if (!damageOf(number).isEmpty())
                _unreadable.push_back(number);
            if (letsOthersRead && number % portion == 0) {
                _state.mutex.unlock();
                std::this_thread::sleep_for(1ms); // whoever waits for the document gets it now
                _state.mutex.lock();
            }
        }
    }

    void run()
    {
        _state.wasRepaired = isRepaired();
        _state.pdf->repair_attempted = 1; // from now on MuPDF leaves the document as it is

        // One lost object is no reason to refuse to save all others.
        for (const int number : _unreadable)
            if (const QString damage = damageOf(number);
                damage.endsWith(QStringLiteral("was not found in its object stream"))) {
                // There it is null, for everybody.
                call([&](fz_context* context) { pdf_get_xref_entry_no_null(context, _state.pdf, number)->type = 'f'; });
            } else if (!damage.isEmpty()) {
                call([&](fz_context* context) { pdf_delete_object(context, _state.pdf, number); });
                _state.unreadable.insert(number);
            }
        _count = call([&](fz_context* context) { return pdf_xref_len(context, _state.pdf); });
        _isFound.resize(std::size_t(_count));
        for (int number = 1; number < _count; ++number)
            call([&](fz_context* context) {
                pdf_obj* const object = pdf_get_xref_entry_no_null(context, _state.pdf, number)->obj;
                cutLooseEnds(context, object);
                findSignature(context, object, number);
                mendLength(context, object, number);
                findCommonAnnotations(context, object);
            });
        call([&](fz_context* context) { cutLooseEnds(context, pdf_trailer(context, _state.pdf)); });
        mendGenerations();
        for (int number = 1; number < _count; ++number)
            if (isFiltered(number))
                mendFilters(_state.pdf, ObjHold(call([&](fz_context* context) {
                    return pdf_new_indirect(context, _state.pdf, number, 0);
                })).get());
        if (_state.encryption)
            call([&](fz_context* context) { restoreEncryption(context); });
    }

private:
    // Why the object cannot be read; empty when it can.
    QString damageOf(int number)
    {
        try {
            call([&](fz_context* context) {
                if (pdf_get_xref_entry_no_null(context, _state.pdf, number)->type != 0) // else the file leaves it out
                    pdf_cache_object(context, _state.pdf, number);
            });
            return {};
        } catch (const EngineError& error) {
            return error.message();
        }
    }

    // References to objects that the document does not have. The next new objects would get their numbers.
    void cutLooseEnds(fz_context* context, pdf_obj* object, int depth = 0)
    {
        const bool isArray = pdf_is_array(context, object);
        const int size = isArray ? pdf_array_len(context, object) : pdf_dict_len(context, object);
        for (int i = 0; i < size && depth < deepestObject; ++i) {
            pdf_obj* const entry = isArray ? pdf_array_get(context, object, i) : pdf_dict_get_val(context, object, i);
            if (!pdf_is_indirect(context, entry))
                cutLooseEnds(context, entry, depth + 1);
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
            _isFound[std::size_t(number)] = true;
        else
            _expectedGenerations[number] = pdf_to_gen(context, reference);
    }

    // MuPDF finds an object by its number alone; others want its generation to fit as well. Early versions of this
    // program have written wrong ones, but not for streams: there the generation may be part of the key.
    void mendGenerations()
    {
        for (const auto& [number, expected] : _expectedGenerations)
            if (!_isFound[std::size_t(number)])
                call([&](fz_context* context) {
                    if (pdf_obj_num_is_stream(context, _state.pdf, number))
                        return;
                    pdf_xref_ensure_incremental_object(context, _state.pdf, number); // so that it is written anew
                    pdf_get_xref_entry_no_null(context, _state.pdf, number)->gen =
                        static_cast<unsigned short>(expected);
                });
    }

    // Forms of authorities often bear their maker's leave for one program to save them. That is nobody's signature.
    static bool isMakersLeave(fz_context* context, pdf_obj* signature)
    {
        pdf_obj* const use = pdf_array_get(context, pdf_dict_gets(context, signature, "Reference"), 0);
        return std::string_view(pdf_to_name(context, pdf_dict_gets(context, use, "TransformMethod"))).starts_with("UR");
    }

    // What a signature covers is all but its own digits. Once the file has been written whole, they are elsewhere.
    void findSignature(fz_context* context, pdf_obj* field, int number)
    {
        pdf_obj* const signature = pdf_dict_get(context, field, PDF_NAME(V));
        pdf_obj* const range = pdf_dict_get(context, signature, PDF_NAME(ByteRange));
        char sign = '<';
        if (_state.source && range)
            _state.source->read(pdf_to_int64(context, pdf_array_get(context, range, 1)), &sign, 1);
        if (range && sign == '<' && !isMakersLeave(context, signature))
            _state.signedFields.insert(number);
    }

    // MuPDF trusts what a damaged stream says to be its length, and leaves that object out of the saved file.
    void mendLength(fz_context* context, pdf_obj* object, int number)
    {
        if (pdf_is_dict(context, object) && pdf_obj_num_is_stream(context, _state.pdf, number)
            && !pdf_is_int(context, pdf_dict_get(context, object, PDF_NAME(Length))))
            pdf_dict_put_int(context, object, PDF_NAME(Length), 0);
    }

    void findCommonAnnotations(fz_context* context, pdf_obj* page)
    {
        const int list = pdf_to_num(context, pdf_dict_get(context, page, PDF_NAME(Annots)));
        if (list > 0 && !_annotationLists.insert(list).second)
            _state.commonAnnotations.insert(list);
    }

    bool isFiltered(int number) const
    {
        return call([&](fz_context* context) {
            pdf_obj* const object = pdf_get_xref_entry_no_null(context, _state.pdf, number)->obj;
            return pdf_is_array(context, pdf_dict_get(context, object, PDF_NAME(Filter)))
                && pdf_obj_num_is_stream(context, _state.pdf, number);
        });
    }

    // A repair has read its description again, and deciphered it.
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
    std::vector<bool> _isFound; // whether a reference to this number names its generation
    std::unordered_map<int, int> _expectedGenerations; // by the other references
    std::unordered_set<int> _annotationLists;
};

// Without the first of its filters, which is the one for hexadecimal digits.
void decodeDigits(pdf_document* pdf, pdf_obj* stream)
{
    const BufferHold raw(call(
        [&](fz_context* context) { return pdf_load_raw_stream_number(context, pdf, pdf_to_num(context, stream)); }));
    const StreamHold digits(call([&](fz_context* context) { return fz_open_buffer(context, raw.get()); }));
    const StreamHold decoder(call([&](fz_context* context) { return fz_open_ahxd(context, digits.get()); }));
    const BufferHold decoded(call([&](fz_context* context) {
        int isCut = 0; // a damaged one keeps what it has
        return fz_read_best(context, decoder.get(), 0, &isCut, 0);
    }));
    for (pdf_obj* const key : {PDF_NAME(Filter), PDF_NAME(DecodeParms)}) {
        // Other streams may have the same list.
        const ObjHold rest(call([&](fz_context* context) {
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

void mendFilters(pdf_document* pdf, pdf_obj* stream)
{
    // A list of parameters that is shorter than that of the filters cannot be saved.
    call([&](fz_context* context) {
        pdf_obj* const parameters = pdf_dict_get(context, stream, PDF_NAME(DecodeParms));
        const int count = pdf_array_len(context, pdf_dict_get(context, stream, PDF_NAME(Filter)));
        if (pdf_is_array(context, parameters))
            for (int i = pdf_array_len(context, parameters); i < count; ++i)
                pdf_array_push(context, parameters, PDF_NULL);
    });
    // Saving decodes hexadecimal digits, and takes their filter off the open document's own list. The next time the
    // stream could not be read any more.
    const auto beginsWithDigits = [&] {
        return call([&](fz_context* context) {
            pdf_obj* const filters = pdf_dict_get(context, stream, PDF_NAME(Filter));
            return pdf_name_eq(context, pdf_array_get(context, filters, 0), PDF_NAME(ASCIIHexDecode)) != 0;
        });
    };
    while (beginsWithDigits())
        decodeDigits(pdf, stream);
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

EditLock::EditLock(const PDFDoc& document, bool letsOthersRead) : _lock(document)
{
    State& state = Access::state(document);
    if (state.isSettled || state.isLocked)
        return;
    Mending mending(state);
    const bool wasRepaired = mending.isRepaired();
    mending.read(letsOthersRead);
    if (mending.isRepaired() && !wasRepaired)
        mending.read(letsOthersRead); // the repair has forgotten what was read before it
    if (state.isSettled)
        return;
    // MuPDF repairs a document once. When the disk failed in the middle of that, most of it is missing for good.
    if (mending.isRepaired() && state.source && state.source->hasFailed())
        throw StorageError(QStringLiteral("The document could not be read completely. Close it and open it again."));
    state.isSettled = true;
    mending.run();
    _hasRepaired = state.wasRepaired && !wasRepaired;
    // The repaired document may have another tree, but the reader sees these pages.
    if (state.wasRepaired && state.pages && !state.isPageTreeFlat)
        PageTree(document).straighten();
}

LentEntry::LentEntry(const Obj& dictionary, const char* key, pdf_obj* value)
    : _dictionary(dictionary), _key(key), _value(dictionary.find(key))
{
    put(value);
}

LentEntry::~LentEntry()
{
    try {
        put(raw(_value));
    } catch (const Error&) {
        // MuPDF has repaired the document meanwhile, and found no dictionary under this number any more.
    }
}

void LentEntry::put(pdf_obj* value) const
{
    pdf_document* const pdf = Access::pdf(*_dictionary.document());
    const int before = std::exchange(pdf->repair_in_progress, 1); // what MuPDF does then counts as no change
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

#include <engine/inner/Document.h>

#include <engine/inner/ChangeLog.h>
#include <engine/inner/PageTree.h>

namespace rudu::inner {

State::State() = default;

State::~State()
{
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
    explicit Mending(State& state)
        : _state(state), _count(call([&](fz_context* context) { return pdf_xref_len(context, state.pdf); }))
    {
    }

    bool isRepaired() const
    {
        return call([&](fz_context* context) { return pdf_was_repaired(context, _state.pdf) != 0; });
    }

    void run()
    {
        std::vector<int> unreadable;
        for (int number = 1; number < _count; ++number)
            if (!isReadable(number))
                unreadable.push_back(number);
        _state.wasRepaired = isRepaired();
        _state.pdf->repair_attempted = 1; // from now on MuPDF leaves the document as it is

        // One lost object is no reason to refuse to save all others.
        for (const int number : unreadable)
            if (!isReadable(number))
                call([&](fz_context* context) { pdf_delete_object(context, _state.pdf, number); });
        _count = call([&](fz_context* context) { return pdf_xref_len(context, _state.pdf); });
        for (int number = 1; number < _count; ++number)
            call([&](fz_context* context) {
                pdf_obj* const object = pdf_get_xref_entry_no_null(context, _state.pdf, number)->obj;
                cutLooseEnds(context, object);
                mendLength(context, object, number);
                mendFilters(context, object);
            });
        if (_state.encryption)
            call([&](fz_context* context) { restoreEncryption(context); });
    }

private:
    bool isReadable(int number)
    {
        try {
            call([&](fz_context* context) { pdf_cache_object(context, _state.pdf, number); });
            return true;
        } catch (const EngineError&) {
            return false;
        }
    }

    // References to objects that the document does not have. The next new objects would get their numbers.
    void cutLooseEnds(fz_context* context, pdf_obj* object, int depth = 0)
    {
        constexpr int deepest = 100;
        const bool isArray = pdf_is_array(context, object);
        const int size = isArray ? pdf_array_len(context, object) : pdf_dict_len(context, object);
        for (int i = 0; i < size && depth < deepest; ++i) {
            pdf_obj* const entry = isArray ? pdf_array_get(context, object, i) : pdf_dict_get_val(context, object, i);
            if (!pdf_is_indirect(context, entry))
                cutLooseEnds(context, entry, depth + 1);
            else if (pdf_to_num(context, entry) >= _count)
                isArray ? pdf_array_put(context, object, i, PDF_NULL) : pdf_dict_put_val_null(context, object, i);
        }
    }

    // MuPDF trusts what a damaged stream says to be its length, and leaves that object out of the saved file.
    void mendLength(fz_context* context, pdf_obj* object, int number)
    {
        if (pdf_is_dict(context, object) && pdf_obj_num_is_stream(context, _state.pdf, number)
            && !pdf_is_int(context, pdf_dict_get(context, object, PDF_NAME(Length))))
            pdf_dict_put_int(context, object, PDF_NAME(Length), 0);
    }

    // A repair has read its description again, and deciphered it.
    void restoreEncryption(fz_context* context)
    {
        pdf_obj* const trailer = pdf_trailer(context, _state.pdf);
        const int number = pdf_to_num(context, pdf_dict_gets(context, trailer, "Encrypt"));
        if (number > 0)
            pdf_update_object(context, _state.pdf, number, _state.encryption.get());
        else
            pdf_dict_puts(context, trailer, "Encrypt", _state.encryption.get());
    }

    State& _state;
    int _count;
};

} // namespace

void mendFilters(fz_context* context, pdf_obj* stream)
{
    pdf_obj* const parameters = pdf_dict_get(context, stream, PDF_NAME(DecodeParms));
    if (pdf_is_array(context, parameters))
        for (int i = pdf_array_len(context, parameters);
            i < pdf_array_len(context, pdf_dict_get(context, stream, PDF_NAME(Filter))); ++i)
            pdf_array_push(context, parameters, PDF_NULL);
}

EditLock::EditLock(const PDFDoc& document) : _lock(document)
{
    State& state = Access::state(document);
    if (state.isSettled || state.isLocked)
        return;
    state.isSettled = true;
    Mending mending(state);
    const bool wasRepaired = mending.isRepaired();
    mending.run();
    _hasRepaired = state.wasRepaired && !wasRepaired;
    // The repaired document may have another tree, but the reader sees these pages.
    if (_hasRepaired && state.pages)
        PageTree(document).straighten();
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

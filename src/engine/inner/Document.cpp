#include <engine/inner/Document.h>

#include <engine/inner/PageTree.h>

namespace rudu::inner {

State::~State()
{
    pages.reset();
    encryption.reset();
    pdf_drop_document(context(), pdf);
}

EditLock::EditLock(const PDFDoc& document) : _lock(document.mutex())
{
    State& state = Access::state(document);
    if (state.isSettled || state.isLocked)
        return;
    state.isSettled = true;
    const auto isRepaired = [&] {
        return call([&](fz_context* context) { return pdf_was_repaired(context, state.pdf) != 0; });
    };
    const bool wasRepaired = isRepaired();
    const auto isReadable = [&](int number) {
        try {
            call([&](fz_context* context) { pdf_cache_object(context, state.pdf, number); });
            return true;
        } catch (const EngineError&) {
            return false;
        }
    };
    // MuPDF trusts what a damaged stream says to be its length, and leaves that object out of the saved file.
    const auto mendLength = [&](int number) {
        call([&](fz_context* context) {
            pdf_obj* const object = pdf_get_xref_entry_no_null(context, state.pdf, number)->obj;
            if (pdf_is_dict(context, object) && pdf_obj_num_is_stream(context, state.pdf, number)
                && !pdf_is_int(context, pdf_dict_get(context, object, PDF_NAME(Length))))
                pdf_dict_put_int(context, object, PDF_NAME(Length), 0);
        });
    };
    std::vector<int> unreadable;
    const int count = call([&](fz_context* context) { return pdf_xref_len(context, state.pdf); });
    for (int number = 1; number < count; ++number)
        if (!isReadable(number))
            unreadable.push_back(number);
    state.wasRepaired = isRepaired();
    _hasRepaired = state.wasRepaired && !wasRepaired;
    state.pdf->repair_attempted = 1;
    // One lost object is no reason to refuse to save all others.
    for (const int number : unreadable)
        if (!isReadable(number))
            call([&](fz_context* context) { pdf_delete_object(context, state.pdf, number); });
    for (int number = 1; number < count; ++number)
        mendLength(number);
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

#include <engine/inner/Document.h>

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

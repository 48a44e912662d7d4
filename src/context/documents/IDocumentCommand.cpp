#include <context/documents/IDocumentCommand.h>

#include <ranges>

namespace {

// Performs all steps. If one fails, rolls back those before it, and rethrows.
template <class Steps, class Do, class Undo> void doAll(Steps&& steps, Do perform, Undo rollBack)
{
    std::vector<IDocumentCommand*> done;
    try {
        for (const auto& step : steps) {
            perform(*step);
            done.push_back(step.get());
        }
    } catch (...) {
        for (IDocumentCommand* const step : done | std::views::reverse)
            rollBack(*step);
        throw;
    }
}

} // namespace

void CommandSequence::apply(ICommandDelegate& document)
{
    doAll(
        _commands, [&](IDocumentCommand& step) { step.apply(document); },
        [&](IDocumentCommand& step) { step.applyInverse(document); });
}

void CommandSequence::applyInverse(ICommandDelegate& document)
{
    doAll(
        _commands | std::views::reverse, [&](IDocumentCommand& step) { step.applyInverse(document); },
        [&](IDocumentCommand& step) { step.apply(document); });
}

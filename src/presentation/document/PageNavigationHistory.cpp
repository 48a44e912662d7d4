#include <presentation/document/PageNavigationHistory.h>

void PageNavigationHistory::addPageJump(const PageDestination& from, const PageDestination& to)
{
    if (!updateCurrentEntry(from))
        push(from); // the user has changed the page since the last jump
    push(to);
}

void PageNavigationHistory::push(const PageDestination& destination)
{
    const auto page = _navDelegate.getPage(destination.pageNumber);
    if (!page)
        return;
    if (!_jumps.entries.empty())
        _jumps.entries.resize(_jumps.current + 1);
    _jumps.entries.push_back({page, destination.zoomPoint, destination.zoom});
    _jumps.current = _jumps.entries.size() - 1;
}

// Updates the current entry, because the user may have scrolled since the jump. Returns false if the user is on another
// page.
bool PageNavigationHistory::updateCurrentEntry(const PageDestination& position)
{
    if (_jumps.entries.empty() || _jumps.entries[_jumps.current].page != _navDelegate.getPage(position.pageNumber))
        return false;
    auto& entries = _jumps.entries;
    entries[_jumps.current].topLeft = position.zoomPoint;
    entries[_jumps.current].zoom = position.zoom;
    if (_jumps.current > 0 && entries[_jumps.current - 1] == entries[_jumps.current]) // the jump has changed nothing
        entries.erase(entries.begin() + static_cast<std::ptrdiff_t>(_jumps.current--));
    return true;
}

void PageNavigationHistory::undoChange(const PageDestination& from)
{
    updateCurrentEntry(from);
    if (canMovePageBack())
        show(_jumps.entries[--_jumps.current]);
}

void PageNavigationHistory::redoChange(const PageDestination& from)
{
    updateCurrentEntry(from);
    if (canMovePageForward())
        show(_jumps.entries[++_jumps.current]);
}

void PageNavigationHistory::show(const PageJumps::Entry& entry)
{
    PageDestination destination;
    destination.pageNumber = static_cast<int>(entry.page->pageNumber());
    destination.fitMode = PageFitMode::Zoom;
    destination.zoom = entry.zoom;
    destination.zoomPoint = entry.topLeft;
    _navDelegate.show(destination);
}

void PageNavigationHistory::clearPageHistory()
{
    _jumps = {};
}

// Removes the entries of deleted pages. Consecutive entries that are equal after that are merged.
void PageNavigationHistory::removeDeletedPages()
{
    PageJumps remaining;
    for (std::size_t i = 0; i < _jumps.entries.size(); ++i) {
        const auto& entry = _jumps.entries[i];
        const bool exists = _navDelegate.getPage(static_cast<int>(entry.page->pageNumber())) == entry.page;
        if (exists && (remaining.entries.empty() || remaining.entries.back() != entry))
            remaining.entries.push_back(entry);
        if (i <= _jumps.current)
            remaining.current = remaining.entries.empty() ? 0 : remaining.entries.size() - 1;
    }
    _jumps = std::move(remaining);
}

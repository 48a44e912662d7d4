#include <presentation/document/PageNavigationHistory.h>

void PageNavigationHistory::addPageJump(const PageDestination& from, const PageDestination& to)
{
    if (!keep(from))
        push(from); // the user has changed the page since the last jump
    push(to);
}

void PageNavigationHistory::push(const PageDestination& destination)
{
    const auto page = _navDelegate.getPage(destination.pageNumber);
    if (!page)
        return;
    if (!_jumps.places.empty())
        _jumps.places.resize(_jumps.current + 1);
    _jumps.places.push_back({page, destination.zoomPoint, destination.zoom});
    _jumps.current = _jumps.places.size() - 1;
}

// Updates the current entry, because the user may have scrolled since the jump. Returns false if the user is on another
// page.
bool PageNavigationHistory::keep(const PageDestination& present)
{
    if (_jumps.places.empty() || _jumps.places[_jumps.current].page != _navDelegate.getPage(present.pageNumber))
        return false;
    auto& places = _jumps.places;
    places[_jumps.current].corner = present.zoomPoint;
    places[_jumps.current].zoom = present.zoom;
    if (_jumps.current > 0 && places[_jumps.current - 1] == places[_jumps.current]) // the jump has changed nothing
        places.erase(places.begin() + static_cast<std::ptrdiff_t>(_jumps.current--));
    return true;
}

void PageNavigationHistory::undoChange(const PageDestination& from)
{
    keep(from);
    if (canMovePageBack())
        show(_jumps.places[--_jumps.current]);
}

void PageNavigationHistory::redoChange(const PageDestination& from)
{
    keep(from);
    if (canMovePageForward())
        show(_jumps.places[++_jumps.current]);
}

void PageNavigationHistory::show(const PageJumps::Place& place)
{
    PageDestination destination;
    destination.pageNumber = static_cast<int>(place.page->pageNumber());
    destination.fitMode = PageFitMode::Zoom;
    destination.zoom = place.zoom;
    destination.zoomPoint = place.corner;
    _navDelegate.show(destination);
}

void PageNavigationHistory::clearPageHistory()
{
    _jumps = {};
}

// Removes the entries of deleted pages. Consecutive entries that are equal after that are merged.
void PageNavigationHistory::forgetDeletedPages()
{
    PageJumps left;
    for (std::size_t i = 0; i < _jumps.places.size(); ++i) {
        const auto& place = _jumps.places[i];
        const bool isThere = _navDelegate.getPage(static_cast<int>(place.page->pageNumber())) == place.page;
        if (isThere && (left.places.empty() || left.places.back() != place))
            left.places.push_back(place);
        if (i <= _jumps.current)
            left.current = left.places.empty() ? 0 : left.places.size() - 1;
    }
    _jumps = std::move(left);
}

#include <presentation/document/PageNavigationHistory.h>

void PageNavigationHistory::addPageJump(const PageDestination& from, const PageDestination& to)
{
    if (to.pageNumber == 0 || from.pageNumber == to.pageNumber)
        return;
    push(from);
    push(to);
}

void PageNavigationHistory::push(const PageDestination& destination)
{
    const auto page = _navDelegate.getPage(destination.pageNumber);
    keep(destination);
    if (!page || (!_places.empty() && _places[_current].page == page))
        return;
    if (!_places.empty())
        _places.resize(_current + 1);
    _places.push_back({page, destination.zoomPoint});
    _current = _places.size() - 1;
}

// Somebody may have read on since he came to that page.
void PageNavigationHistory::keep(const PageDestination& present)
{
    if (!_places.empty() && _places[_current].page == _navDelegate.getPage(present.pageNumber))
        _places[_current].corner = present.zoomPoint;
}

void PageNavigationHistory::undoChange(const PageDestination& from)
{
    keep(from);
    if (canMovePageBack())
        show(_places[--_current]);
}

void PageNavigationHistory::redoChange(const PageDestination& from)
{
    keep(from);
    if (canMovePageForward())
        show(_places[++_current]);
}

void PageNavigationHistory::show(const Place& place)
{
    PageDestination destination;
    destination.pageNumber = static_cast<int>(place.page->pageNumber());
    destination.fitMode = PageFitMode::Zoom; // the reader's own
    destination.zoomPoint = place.corner;
    _navDelegate.show(destination);
}

void PageNavigationHistory::clearPageHistory()
{
    _places.clear();
    _current = 0;
}

// Neighbours that are the same page afterwards become one entry.
void PageNavigationHistory::forgetDeletedPages()
{
    std::vector<Place> left;
    std::size_t current = 0;
    for (std::size_t i = 0; i < _places.size(); ++i) {
        const auto& page = _places[i].page;
        const bool isThere = _navDelegate.getPage(static_cast<int>(page->pageNumber())) == page;
        if (isThere && (left.empty() || left.back().page != page))
            left.push_back(_places[i]);
        if (i <= _current)
            current = left.empty() ? 0 : left.size() - 1;
    }
    _places = std::move(left);
    _current = current;
}

#include <presentation/document/PageNavigationHistory.h>

void PageNavigationHistory::addPageJump(int fromPage, int toPage)
{
    if (toPage == 0 || fromPage == toPage)
        return;
    push(fromPage);
    push(toPage);
}

void PageNavigationHistory::push(int pageNumber)
{
    const auto page = _navDelegate.getPage(pageNumber);
    if (!page || (!_pages.empty() && _pages[_current] == page))
        return;
    if (!_pages.empty())
        _pages.resize(_current + 1);
    _pages.push_back(page);
    _current = _pages.size() - 1;
}

void PageNavigationHistory::undoChange()
{
    if (canMovePageBack())
        _navDelegate.changePage(static_cast<int>(_pages[--_current]->pageNumber()));
}

void PageNavigationHistory::redoChange()
{
    if (canMovePageForward())
        _navDelegate.changePage(static_cast<int>(_pages[++_current]->pageNumber()));
}

void PageNavigationHistory::clearPageHistory()
{
    _pages.clear();
    _current = 0;
}

// Neighbours that are the same page afterwards become one entry.
void PageNavigationHistory::forgetDeletedPages()
{
    std::vector<std::shared_ptr<IPdfPage>> left;
    std::size_t current = 0;
    for (std::size_t i = 0; i < _pages.size(); ++i) {
        const auto& page = _pages[i];
        const bool isThere = _navDelegate.getPage(static_cast<int>(page->pageNumber())) == page;
        if (isThere && (left.empty() || left.back() != page))
            left.push_back(page);
        if (i <= _current)
            current = left.empty() ? 0 : left.size() - 1;
    }
    _pages = std::move(left);
    _current = current;
}

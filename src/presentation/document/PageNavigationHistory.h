#pragma once

#include <document/IPdfPage.h>

// What the history of page jumps asks of its owner.
class IPageNavigationHistoryDelegate {
public:
    virtual ~IPageNavigationHistoryDelegate() = default;

    virtual std::shared_ptr<IPdfPage> getPage(int pageNumber) const = 0; // null when there is none
    virtual void changePage(int page) = 0; // nothing is recorded
};

// The pages between which somebody jumped, to go back and forth between them. Its entries follow their pages when
// others come and go, and vanish with them. Lives on the UI thread.
class PageNavigationHistory {
public:
    explicit PageNavigationHistory(IPageNavigationHistoryDelegate& navDelegate) : _navDelegate(navDelegate) { }

    void addPageJump(int fromPage, int toPage);
    void undoChange();
    void redoChange();
    void clearPageHistory();
    void forgetDeletedPages();

    bool canMovePageBack() const { return _current > 0; }
    bool canMovePageForward() const { return _current + 1 < _pages.size(); }

private:
    void push(int pageNumber);

    IPageNavigationHistoryDelegate& _navDelegate;
    std::vector<std::shared_ptr<IPdfPage>> _pages;
    std::size_t _current = 0;
};

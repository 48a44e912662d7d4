#pragma once

#include <context/documents/ContextDoc.h>
#include <document/IPdfPage.h>
#include <document/PageDestination.h>

// What the history of page jumps asks of its owner.
class IPageNavigationHistoryDelegate {
public:
    virtual ~IPageNavigationHistoryDelegate() = default;

    virtual std::shared_ptr<IPdfPage> getPage(int pageNumber) const = 0; // null when there is none
    // Nothing is recorded. Without a place of its own the destination is the page, without a zoom it is fitted.
    virtual void show(PageDestination destination) = 0;
};

// The places between which somebody jumped, to go back and forth between them. They follow their pages when others come
// and go, and vanish with them. Lives on the UI thread.
class PageNavigationHistory {
public:
    PageNavigationHistory(IPageNavigationHistoryDelegate& navDelegate, PageJumps& jumps)
        : _navDelegate(navDelegate), _jumps(jumps)
    {
    }

    // Also within a page, such as to a footnote.
    void addPageJump(const PageDestination& from, const PageDestination& to);
    // Both are told where the reader is now, to find that place again.
    void undoChange(const PageDestination& from);
    void redoChange(const PageDestination& from);
    void clearPageHistory();
    void forgetDeletedPages();

    bool canMovePageBack() const { return _jumps.current > 0; }
    bool canMovePageForward() const { return _jumps.current + 1 < _jumps.places.size(); }

private:
    void push(const PageDestination& destination);
    bool keep(const PageDestination& present);
    void show(const PageJumps::Place& place);

    IPageNavigationHistoryDelegate& _navDelegate;
    PageJumps& _jumps;
};

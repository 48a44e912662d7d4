#pragma once

#include <context/documents/ContextDoc.h>
#include <document/IPdfPage.h>
#include <document/PageDestination.h>

// Interface that DocVM implements for PageNavigationHistory.
class IPageNavigationHistoryDelegate {
public:
    virtual ~IPageNavigationHistoryDelegate() = default;

    virtual std::shared_ptr<IPdfPage> getPage(int pageNumber) const = 0; // null if there is no such page
    // Shows a destination without adding it to the history. Without a `zoomPoint`, only changes the current page.
    // Without a `zoom`, applies the current fit mode.
    virtual void show(PageDestination destination) = 0;
};

// History of jumps in a document, to go back and forward. An entry follows its page when other pages are inserted,
// deleted or moved, and is removed when its own page is deleted. Must be used on the UI thread.
class PageNavigationHistory {
public:
    PageNavigationHistory(IPageNavigationHistoryDelegate& navDelegate, PageJumps& jumps)
        : _navDelegate(navDelegate), _jumps(jumps)
    {
    }

    // Adds a jump, which may stay on the same page, such as a jump to a footnote.
    void addPageJump(const PageDestination& from, const PageDestination& to);
    // Go back and forward. `from` is the current position, to which the user can return.
    void undoChange(const PageDestination& from);
    void redoChange(const PageDestination& from);
    void clearPageHistory();
    void removeDeletedPages();

    bool canMovePageBack() const { return _jumps.current > 0; }
    bool canMovePageForward() const { return _jumps.current + 1 < _jumps.entries.size(); }

private:
    void push(const PageDestination& destination);
    bool updateCurrentEntry(const PageDestination& position);
    void show(const PageJumps::Entry& entry);

    IPageNavigationHistoryDelegate& _navDelegate;
    PageJumps& _jumps;
};

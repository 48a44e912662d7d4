#pragma once

#include <document/ElementChangeArgs.h>
#include <document/IPdfDocForView.h>

#include <deque>

class PdfRuduDocument;
class PdfRuduPage;

// Collects the changes of an edit while the engine is locked, and raises the events afterwards. All changes of a page
// are combined into one event for its annotations and one for its viewports, each with the action of the first change.
class DocumentChanges {
public:
    using PagePtr = std::shared_ptr<PdfRuduPage>;

    ElementChangeArgs& annotations(const PagePtr& page, PageElementAction action);
    ElementChangeArgs& viewports(const PagePtr& page, PageElementAction action);
    // Returns the event arguments for elements of this type, or null for types that are not on a page.
    ElementChangeArgs* elements(PdfObjectType type, const PagePtr& page, PageElementAction action);
    // Call this if the size, the rotation or the number of the page has changed.
    void layout(PagePtr page) { _layouts.push_back(std::move(page)); }
    void documentLayout() { _isLayoutChanged = true; }
    using BookmarkEvent = decltype(IPdfDocForView::bookmarkAdded);
    void bookmark(const BookmarkEvent& event, std::shared_ptr<IPdfBookmark> bookmark);
    void document() { _isDocumentChanged = true; } // raises `docModified`, even without other changes

    // Raises the events of the pages first, and then those of the document.
    void raise(const PdfRuduDocument& document) const;

private:
    // A deque, because references to its entries must stay valid when entries are added.
    using PageArgs = std::deque<std::pair<PagePtr, ElementChangeArgs>>;
    static ElementChangeArgs& argsOf(PageArgs& list, const PagePtr& page, PageElementAction action);

    PageArgs _annotations;
    PageArgs _viewports;
    std::vector<PagePtr> _layouts;
    std::vector<std::pair<const BookmarkEvent*, std::shared_ptr<IPdfBookmark>>> _bookmarks;
    bool _isLayoutChanged = false;
    bool _isDocumentChanged = false;
};

#pragma once

#include <document/ElementChangeArgs.h>
#include <document/IPdfDocForView.h>

#include <deque>

class PdfRuduDocument;
class PdfRuduPage;

// What an edit changed, collected while the engine is held and announced when it is free again. Each page has one
// argument for its annotations and one for its viewports; the action is that of the first change.
class DocumentChanges {
public:
    using PagePtr = std::shared_ptr<PdfRuduPage>;

    ElementChangeArgs& annotations(const PagePtr& page, PageElementAction action);
    ElementChangeArgs& viewports(const PagePtr& page, PageElementAction action);
    // The argument for elements of this kind; null for kinds that stand on no page.
    ElementChangeArgs* elements(PdfObjectType type, const PagePtr& page, PageElementAction action);
    void layout(PagePtr page) { _layouts.push_back(std::move(page)); } // its size, turn or number
    void documentLayout() { _isLayoutChanged = true; }
    using BookmarkEvent = decltype(IPdfDocForView::bookmarkAdded);
    void bookmark(const BookmarkEvent& event, std::shared_ptr<IPdfBookmark> bookmark);
    void document() { _isDocumentChanged = true; } // something that is neither element nor bookmark

    // Pages first, in the order in which they were met, then the document.
    void raise(const PdfRuduDocument& document) const;

private:
    using PageArgs = std::deque<std::pair<PagePtr, ElementChangeArgs>>; // callers keep references into it
    static ElementChangeArgs& argsOf(PageArgs& list, const PagePtr& page, PageElementAction action);

    PageArgs _annotations;
    PageArgs _viewports;
    std::vector<PagePtr> _layouts;
    std::vector<std::pair<const BookmarkEvent*, std::shared_ptr<IPdfBookmark>>> _bookmarks;
    bool _isLayoutChanged = false;
    bool _isDocumentChanged = false;
};

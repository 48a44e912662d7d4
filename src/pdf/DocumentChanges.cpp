#include <pdf/DocumentChanges.h>

#include <algorithm>
#include <document/IPdfAnnotation.h>
#include <pdf/PdfRuduDocument.h>
#include <pdf/PdfRuduPage.h>

namespace {

void raiseModified(const ElementChangeArgs& args)
{
    for (const auto& element : args.elements())
        if (const auto annotation = std::dynamic_pointer_cast<IPdfAnnotation>(element))
            annotation->modified(annotation);
}

} // namespace

ElementChangeArgs& DocumentChanges::argsOf(PageArgs& list, const PagePtr& page, PageElementAction action)
{
    const auto known = std::ranges::find(list, page, &PageArgs::value_type::first);
    return known != list.end() ? known->second : list.emplace_back(page, ElementChangeArgs(action)).second;
}

ElementChangeArgs& DocumentChanges::annotations(const PagePtr& page, PageElementAction action)
{
    return argsOf(_annotations, page, action);
}

ElementChangeArgs& DocumentChanges::viewports(const PagePtr& page, PageElementAction action)
{
    return argsOf(_viewports, page, action);
}

ElementChangeArgs* DocumentChanges::elements(PdfObjectType type, const PagePtr& page, PageElementAction action)
{
    if (type == PdfObjectType::Annotation)
        return &annotations(page, action);
    return type == PdfObjectType::Viewport ? &viewports(page, action) : nullptr;
}

void DocumentChanges::bookmark(const BookmarkEvent& event, std::shared_ptr<IPdfBookmark> bookmark)
{
    _bookmarks.emplace_back(&event, std::move(bookmark));
    document();
}

void DocumentChanges::raise(const PdfRuduDocument& document) const
{
    for (const auto& page : _layouts)
        page->layoutChanged(page);
    std::set<quint32> redrawn;
    for (const auto& [page, args] : _annotations) {
        redrawn.insert(page->pageNumber());
        page->annotationsChanged(page, args);
        if (args.action() == PageElementAction::Update)
            raiseModified(args);
    }
    for (const auto& [page, args] : _viewports)
        page->viewportsChanged(page, args);
    if (!redrawn.empty())
        document.pageAppearanceChanged(redrawn);
    for (const auto& [event, bookmark] : _bookmarks)
        (*event)(std::const_pointer_cast<PdfRuduDocument>(document.shared_from_this()), bookmark);
    if (_isLayoutChanged)
        document.docLayoutModified();
    if (_isDocumentChanged || !_annotations.empty() || !_viewports.empty())
        document.docModified();
}

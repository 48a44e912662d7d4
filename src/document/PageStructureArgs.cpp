#include <document/PageStructureArgs.h>

#include <document/DocumentExtensions.h>

namespace {

std::vector<IVectorElement2D> drawPattern(PageOverlayMode mode, const PaperSize& size)
{
    const auto graphic = createGraphic(mode, size);
    return graphic ? graphic->draw() : std::vector<IVectorElement2D>();
}

template <class T>
StructureChangedArgs announce(DocStructureAction action, std::optional<T> StructureChangedArgs::* slot, T args)
{
    StructureChangedArgs announcement;
    announcement.id = args.id;
    announcement.action = action;
    announcement.*slot = std::move(args);
    return announcement;
}

} // namespace

PagesAddArgs::PagesAddArgs(quint32 startPage, quint32 newPageCount, const PaperSize& size,
    ColorComponents backgroundColor, std::vector<IVectorElement2D> backgroundPattern)
    : startPage(startPage), newPageCount(newPageCount), size(size), backgroundColor(backgroundColor),
      backgroundPattern(std::move(backgroundPattern))
{
}

PagesAddArgs::PagesAddArgs(quint32 startPage, quint32 newPageCount, const PaperSize& size,
    ColorComponents backgroundColor, PageOverlayMode backgroundPattern)
    : PagesAddArgs(startPage, newPageCount, size, backgroundColor, drawPattern(backgroundPattern, size))
{
}

PagesDuplicateArgs::PagesDuplicateArgs(std::vector<quint32> pages, quint32 insertBeforePage)
    : insertBeforePage(insertBeforePage), pageNumbers(std::move(pages))
{
    std::ranges::sort(pageNumbers);
}

PagesReorderArgs::PagesReorderArgs(std::vector<quint32> before, std::vector<quint32> after)
    : pagesBefore(std::move(before)), pagesAfter(std::move(after))
{
    if (pagesBefore.empty())
        throw ArgumentError(QStringLiteral("There are no pages to reorder."), QStringLiteral("pagesBefore"));
    const auto [min, max] = std::ranges::minmax(pagesBefore);
    changedRange = {min, max};
}

StructureChangedArgs StructureChangedArgs::create(PagesAddArgs args)
{
    return announce(DocStructureAction::Add, &StructureChangedArgs::pagesAddArgs, std::move(args));
}

StructureChangedArgs StructureChangedArgs::create(PagesDeleteArgs args)
{
    return announce(DocStructureAction::Delete, &StructureChangedArgs::pagesDeleteArgs, std::move(args));
}

StructureChangedArgs StructureChangedArgs::create(PagesDuplicateArgs args)
{
    return announce(DocStructureAction::Duplicate, &StructureChangedArgs::pagesDuplicateArgs, std::move(args));
}

StructureChangedArgs StructureChangedArgs::create(PagesReorderArgs args)
{
    return announce(DocStructureAction::Reorder, &StructureChangedArgs::pagesReorderArgs, std::move(args));
}

StructureChangedArgs StructureChangedArgs::create(PagesRotateArgs args)
{
    return announce(DocStructureAction::Rotate, &StructureChangedArgs::pagesRotateArgs, std::move(args));
}

#include <document/PageStructureArgs.h>

#include <document/DocumentExtensions.h>

namespace {

std::vector<IVectorElement2D> drawPattern(PageOverlayMode mode, const PaperSize& size)
{
    const auto graphic = createGraphic(mode, size);
    return graphic ? graphic->draw() : std::vector<IVectorElement2D>();
}

template <class T>
StructureChangedArgs createChangedArgs(DocStructureAction action, std::optional<T> StructureChangedArgs::* slot, T args)
{
    StructureChangedArgs changedArgs;
    changedArgs.id = args.id;
    changedArgs.action = action;
    changedArgs.*slot = std::move(args);
    return changedArgs;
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
    return createChangedArgs(DocStructureAction::Add, &StructureChangedArgs::pagesAddArgs, std::move(args));
}

StructureChangedArgs StructureChangedArgs::create(PagesDeleteArgs args)
{
    return createChangedArgs(DocStructureAction::Delete, &StructureChangedArgs::pagesDeleteArgs, std::move(args));
}

StructureChangedArgs StructureChangedArgs::create(PagesDuplicateArgs args)
{
    return createChangedArgs(DocStructureAction::Duplicate, &StructureChangedArgs::pagesDuplicateArgs, std::move(args));
}

StructureChangedArgs StructureChangedArgs::create(PagesReorderArgs args)
{
    return createChangedArgs(DocStructureAction::Reorder, &StructureChangedArgs::pagesReorderArgs, std::move(args));
}

StructureChangedArgs StructureChangedArgs::create(PagesRotateArgs args)
{
    return createChangedArgs(DocStructureAction::Rotate, &StructureChangedArgs::pagesRotateArgs, std::move(args));
}

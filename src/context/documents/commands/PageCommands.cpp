#include <context/documents/commands/PageCommands.h>

#include <algorithm>

void CommandDeletePages::apply(ICommandDelegate& document)
{
    const auto pdf = document.getPdf();
    const std::set<quint32> pages(_args.pageNumbers.begin(), _args.pageNumbers.end());
    Guard::isTrue(pages.size() < pdf->pageCount(), QStringLiteral("Cannot delete all of the document's pages."),
        "pagesDeletions");
    pdf->deletePages(_args);
    document.invalidateDocStructure(StructureChangedArgs::create(_args));
}

void InsertPagesCommand::apply(ICommandDelegate& document)
{
    const auto pdf = document.getPdf();
    const quint32 countBefore = pdf->pageCount();
    insert(document);
    const quint32 first = std::clamp(_beforePage, quint32(1), countBefore + 1);
    _newPages.clear();
    for (quint32 i = 0; i < pdf->pageCount() - countBefore; ++i)
        _newPages.push_back(first + i);
    announce(document, countBefore);
}

void InsertPagesCommand::applyInverse(ICommandDelegate& document)
{
    CommandDeletePages(PagesDeleteArgs(_newPages)).apply(document);
}

void CommandImportPages::insert(ICommandDelegate& document)
{
    Guard::isValid(_source != nullptr, QStringLiteral("Imported pages cannot come back once they were undone."));
    document.getPdf()->importPages(_startPage, _pagesToImport, _source);
    _source = nullptr;
}

void CommandImportPages::announce(ICommandDelegate& document, quint32 pageCountBefore)
{
    std::set<quint32> pages;
    for (quint32 page = std::min(_startPage, pageCountBefore); page <= std::max(_startPage, pageCountBefore); ++page)
        pages.insert(page);
    document.invalidatePageAppearance(pages);
}

void CommandReorderPages::applyInverse(ICommandDelegate& document)
{
    const auto& before = _args.pagesBefore;
    const quint32 first = *std::ranges::min_element(before);
    std::vector<quint32> order(before.size());
    for (std::size_t i = 0; i < before.size(); ++i)
        order[_args.pagesAfter[i] - first] = before[i];
    reorder(document, PagesReorderArgs(before, order));
}

void CommandReorderPages::reorder(ICommandDelegate& document, const PagesReorderArgs& args)
{
    document.getPdf()->reorderPages(args);
    document.invalidateDocStructure(StructureChangedArgs::create(args));
}

void CommandRotatePages::applyInverse(ICommandDelegate& document)
{
    const bool isClockwise = _args.direction == RotationDirection::Clockwise;
    rotate(document,
        PagesRotateArgs(_args.pageNumbers, _args.byRotation,
            isClockwise ? RotationDirection::CounterClockwise : RotationDirection::Clockwise));
}

void CommandRotatePages::rotate(ICommandDelegate& document, const PagesRotateArgs& args)
{
    document.getPdf()->rotatePages(args);
    document.invalidateDocStructure(StructureChangedArgs::create(args));
}

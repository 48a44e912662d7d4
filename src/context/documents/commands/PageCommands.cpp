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
    if (_removedPages.empty()) {
        const quint32 countBefore = pdf->pageCount();
        insert(*pdf);
        const quint32 first = std::clamp(_beforePage, quint32(1), countBefore + 1);
        for (quint32 i = 0; i < pdf->pageCount() - countBefore; ++i)
            _numbers.push_back(first + i);
    } else
        pdf->attachPages(_numbers.front(), _removedPages);
    notifyInserted(document);
}

void InsertPagesCommand::applyInverse(ICommandDelegate& document)
{
    const PagesDeleteArgs args(_numbers);
    _removedPages = document.getPdf()->deletePages(args);
    document.invalidateDocStructure(StructureChangedArgs::create(args));
}

void CommandImportPages::insert(IPdfDocument& pdf)
{
    pdf.importPages(_startPage, _pagesToImport, _source);
    _source = nullptr;
}

void CommandImportPages::notifyInserted(ICommandDelegate& document)
{
    std::set<quint32> pages;
    for (quint32 page = _startPage; page <= document.getPdf()->pageCount(); ++page)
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

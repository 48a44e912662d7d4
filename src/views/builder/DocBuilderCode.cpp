#include <views/builder/DocBuilderCode.h>

void DocBuilderCode::markVisiblePages()
{
    if (!viewModel || !thumbs)
        return;
    const auto& visible = thumbs->visiblePages();
    const std::set<std::shared_ptr<IThumbVM>> inView(visible.begin(), visible.end());
    for (const auto& block : viewModel->arrangements)
        block->setHasVisiblePage(
            std::ranges::any_of(block->filteredPages(), [&](const auto& page) { return inView.contains(page); }));

    ThumbViewCode::Thumbs heroes;
    const DocBuilderSource* source = nullptr;
    for (const auto& page : visible) {
        const auto* const next = static_cast<const DocBuilderPageVM&>(*page).source.get();
        if (next != std::exchange(source, next))
            heroes.push_back(page);
    }
    thumbs->setHeroPages(heroes);
}

int DocBuilderCode::firstPageOf(DocBuilderArrangementVM* block) const
{
    return viewModel && block ? viewModel->pages.indexOf(block->filteredPages().front()) : -1;
}

void DocBuilderCode::rememberOrder()
{
    if (viewModel)
        _arrangementsBeforeReorder = viewModel->arrangements.items();
}

void DocBuilderCode::reorder()
{
    const auto before = std::exchange(_arrangementsBeforeReorder, {});
    if (viewModel && !before.empty() && before.size() == viewModel->arrangements.items().size())
        viewModel->commandArrangementReorder.execute(
            ReorderPayload<DocBuilderArrangementVM>(before, viewModel->arrangements.items()));
}

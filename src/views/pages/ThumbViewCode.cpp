#include <views/pages/ThumbViewCode.h>

#include <cmath>

ThumbViewCode::ThumbViewCode()
{
    _selectionChanged = selectedPages.changed.subscribe([this](const CollectionChange<Thumb>& change) {
        for (const Thumb& page : change.oldItems)
            page->isSelected.set(false);
        for (const Thumb& page : change.newItems)
            page->isSelected.set(true);
        Q_EMIT hasSelectionChanged();
    });
}

void ThumbViewCode::setPages(ObservableCollectionBase* pages)
{
    if (pages == _pages)
        return;
    selectedPages.clear();
    _pages = dynamic_cast<Pages*>(pages);
    _visiblePages.clear();
    Q_EMIT pagesChanged();
}

void ThumbViewCode::setIsToolbarVisible(bool isVisible)
{
    if (isVisible == std::exchange(_isToolbarVisible, isVisible))
        return;
    Q_EMIT isToolbarVisibleChanged();
    if (!isVisible)
        setToolbarState(ToolbarState::Collapsed);
    else if (_toolbarState == ToolbarState::Collapsed)
        setToolbarState(ToolbarState::EditMode);
}

void ThumbViewCode::setIsEditModeEnabled(bool isEnabled)
{
    if (isEnabled == std::exchange(_isEditModeEnabled, isEnabled))
        return;
    Q_EMIT isEditModeEnabledChanged();
    if (!isEnabled)
        selectedPages.clear();
    setToolbarState(isEnabled ? ToolbarState::EditMode : ToolbarState::BrowseMode);
}

bool ThumbViewCode::isSelectingRange() const
{
    return isAny(_toolbarState, {ToolbarState::RangeSelectFirstTip, ToolbarState::RangeSelectSecondTip});
}

void ThumbViewCode::setToolbarState(ToolbarState state)
{
    if (state != ToolbarState::RangeSelectSecondTip)
        _firstRangeSelectItem = nullptr;
    if (state != std::exchange(_toolbarState, state))
        Q_EMIT toolbarStateChanged();
}

bool ThumbViewCode::tap(int index)
{
    if (!_pages || !isValidIndex(_pages->items(), index))
        return true;
    if (!_isEditModeEnabled) {
        if (commandThumbTapped)
            commandThumbTapped->execute(_pages->at(index)->pageNumber());
        return true;
    }
    if (!isSelectingRange())
        return false;
    if (_firstRangeSelectItem) {
        selectRangeTo(index);
        return true;
    }
    const Thumb first = _pages->at(index);
    if (!selectedPages.remove(first))
        selectedPages.add(first);
    setToolbarState(ToolbarState::RangeSelectSecondTip);
    _firstRangeSelectItem = first;
    return true;
}

// Selects all pages of the range if the first one is selected, and deselects them otherwise.
void ThumbViewCode::selectRangeTo(int index)
{
    if (const int from = _pages->indexOf(_firstRangeSelectItem); from >= 0) {
        const auto [first, last] = std::minmax(from, index);
        if (selectedPages.contains(_firstRangeSelectItem))
            selectedPages.select(_pages, first, last);
        else
            selectedPages.deselect(_pages, first, last);
    }
    endMenu();
}

void ThumbViewCode::endMenu()
{
    if (_toolbarState == ToolbarState::SelectionMenu || isSelectingRange())
        setToolbarState(ToolbarState::EditMode);
}

void ThumbViewCode::rotate(bool isClockwise, IThumbVM* page)
{
    RotatePagesRequest request{
        selectedPages.items(), isClockwise ? RotationDirection::Clockwise : RotationDirection::CounterClockwise};
    if (page)
        request.pages = {sharedFrom(page)};
    if (commandRotatePages)
        commandRotatePages->execute(QVariant::fromValue(request));
}

void ThumbViewCode::duplicatePages()
{
    if (commandDuplicatePages)
        commandDuplicatePages->execute(qml::toVariant(selectedPages.items()));
    selectedPages.clear();
}

// Keeps the selection, because the user may still cancel the deletion.
void ThumbViewCode::deletePages()
{
    if (commandDeletePages)
        commandDeletePages->execute(qml::toVariant(selectedPages.items()));
}

void ThumbViewCode::rememberOrder()
{
    if (_pages)
        _pagesBeforeReorder = _pages->items();
}

void ThumbViewCode::reorder()
{
    const Thumbs before = std::exchange(_pagesBeforeReorder, {});
    if (!_pages || before.empty() || before.size() != _pages->items().size())
        return;
    const ReorderPayload<IThumbVM> payload(before, _pages->items());
    if (commandPageReorder && payload.hasChange())
        commandPageReorder->execute(QVariant::fromValue(payload));
}

void ThumbViewCode::setHeroPages(const Thumbs& newHeroes)
{
    for (const Thumb& page : std::exchange(_heroPages, newHeroes))
        page->setIsHero(false);
    for (const Thumb& page : _heroPages)
        page->setIsHero(true);
}

void ThumbViewCode::updateVisiblePages(double offset, double height, double itemHeight, int columns)
{
    Thumbs visible;
    if (_pages && itemHeight > 0) {
        const double half = itemHeight / 2;
        const int firstRow = std::max(0, static_cast<int>(std::floor((offset + half) / itemHeight)));
        const int endRow = std::max(0, static_cast<int>(std::ceil((offset + height - half) / itemHeight)));
        const int end = std::min(endRow * columns, _pages->count());
        for (int index = firstRow * columns; index < end; ++index)
            visible.push_back(_pages->at(index));
    }
    if (visible == _visiblePages)
        return;
    _visiblePages = std::move(visible);
    Q_EMIT visiblePagesChanged();
}

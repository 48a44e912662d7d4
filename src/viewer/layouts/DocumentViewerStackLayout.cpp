#include <viewer/layouts/DocumentViewerStackLayout.h>

#include <numeric>

Dimensions DocumentViewerStackLayout::applyLayout(const Pages& pages)
{
    _pageCount = static_cast<int>(pages.size());
    for (const auto& page : pages)
        page->updatePosition(0, 0, rotation); // rotation changes the size of a page

    double across = 0;
    for (const auto& page : pages)
        across = std::max(across, _isHorizontal ? page->screenBounds().height() : page->screenBounds().width());

    double length = _spaceEdges ? _spacing : 0;
    for (const auto& page : pages) {
        if (page != pages.front())
            length += _spacing;
        const double width = page->screenBounds().width();
        const double height = page->screenBounds().height();
        if (_isHorizontal)
            page->moveTo({length, (across - height) / 2});
        else
            page->moveTo({(across - width) / 2, length});
        length += _isHorizontal ? width : height;
    }
    if (_spaceEdges)
        length += _spacing;
    return _isHorizontal ? Dimensions(length, across) : Dimensions(across, length);
}

std::vector<int> DocumentViewerStackLayout::findPageIndicesInRow(int pageIndex) const
{
    if (!_isHorizontal)
        return {pageIndex};
    std::vector<int> all(_pageCount);
    std::iota(all.begin(), all.end(), 0);
    return all;
}

#include <viewer/layouts/DocumentViewerGridLayout.h>

#include <framework/Guard.h>

namespace {

// Returns the start of each column or row, and where a further one would start.
std::vector<double> startsOf(const std::vector<double>& sizes, double spacing)
{
    std::vector<double> starts{0};
    for (const double size : sizes)
        starts.push_back(starts.back() + size + spacing);
    return starts;
}

} // namespace

DocumentViewerGridLayout::DocumentViewerGridLayout(
    int partitions, double spacing, bool isHorizontal, int skipCount, bool isChild)
    : DocumentViewerScrollBase(isChild), _partitions(partitions), _spacing(spacing), _isHorizontal(isHorizontal),
      _skipCount(skipCount)
{
    Guard::isTrue(
        partitions >= 2, QStringLiteral("Use DocumentViewerStackLayout for single column view."), "partitions");
    Guard::isTrue(
        skipCount < partitions, QStringLiteral("skipCount must be less than the number of partitions."), "skipCount");
}

DocumentViewerGridLayout::Cell DocumentViewerGridLayout::cellOf(int pageIndex) const
{
    const int slot = pageIndex + _skipCount;
    const int line = slot / _partitions;
    const int partition = slot % _partitions;
    return _isHorizontal ? Cell{line, partition} : Cell{partition, line};
}

Dimensions DocumentViewerGridLayout::applyLayout(const Pages& pages)
{
    _pageCount = static_cast<int>(pages.size());
    const int lines = (_pageCount + _skipCount + _partitions - 1) / _partitions;
    std::vector<double> widths(_isHorizontal ? lines : _partitions);
    std::vector<double> heights(_isHorizontal ? _partitions : lines);
    for (int i = 0; i < _pageCount; ++i) {
        const auto [column, row] = cellOf(i);
        pages[i]->updatePosition(0, 0, rotation); // rotation changes the size of a page
        widths[column] = std::max(widths[column], pages[i]->screenBounds().width());
        heights[row] = std::max(heights[row], pages[i]->screenBounds().height());
    }

    const auto columns = startsOf(widths, _spacing);
    const auto rows = startsOf(heights, _spacing);
    for (int i = 0; i < _pageCount; ++i) {
        const auto [column, row] = cellOf(i);
        const Rectangle2D page = pages[i]->screenBounds();
        const double freeWidth = widths[column] - page.width();
        const bool isFacing = !_isHorizontal && _partitions == 2; // facing pages touch the gap between the two columns
        const double left = !isFacing ? freeWidth / 2 : column == 0 ? freeWidth : 0;
        pages[i]->moveTo({columns[column] + left, rows[row] + (heights[row] - page.height()) / 2});
    }
    return {std::max(0.0, columns.back() - _spacing), std::max(0.0, rows.back() - _spacing)};
}

std::vector<int> DocumentViewerGridLayout::findPageIndicesInRow(int pageIndex) const
{
    Guard::isBetween(pageIndex, 0, _pageCount - 1, "pageIndex must be less than _pageCount");
    std::vector<int> indices;
    for (int i = 0; i < _pageCount; ++i)
        if (cellOf(i).row == cellOf(pageIndex).row)
            indices.push_back(i);
    return indices;
}

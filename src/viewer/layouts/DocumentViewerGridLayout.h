#pragma once

#include <viewer/layouts/DocumentViewerScrollBase.h>

// The pages in columns, row by row; or in rows, column by column.
class DocumentViewerGridLayout : public DocumentViewerScrollBase {
public:
    // `partitions` counts the columns (the rows of a horizontal grid), `skipCount` the cells left empty at the start.
    DocumentViewerGridLayout(int partitions, double spacing, bool isHorizontal, int skipCount, bool isChild);

protected:
    Dimensions applyLayout(const Pages& pages) override;
    std::vector<int> findPageIndicesInRow(int pageIndex) const override;
    bool hasColumns() const override { return true; }

private:
    struct Cell {
        int column;
        int row;
    };
    Cell cellOf(int pageIndex) const;

    int _partitions;
    double _spacing;
    bool _isHorizontal;
    int _skipCount;
    int _pageCount = 0;
};

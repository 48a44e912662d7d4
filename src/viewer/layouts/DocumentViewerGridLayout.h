#pragma once

#include <viewer/layouts/DocumentViewerScrollBase.h>

// Arranges the pages in a fixed number of columns or, if horizontal, of rows.
class DocumentViewerGridLayout : public DocumentViewerScrollBase {
public:
    // `partitions` is the number of columns or, if horizontal, of rows. `skipCount` is the number of empty cells before
    // the first page.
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

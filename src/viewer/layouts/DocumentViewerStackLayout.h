#pragma once

#include <viewer/layouts/DocumentViewerScrollBase.h>

// Arranges all pages in one column or, if horizontal, in one row.
class DocumentViewerStackLayout : public DocumentViewerScrollBase {
public:
    // `spaceEdges` adds a gap before the first page and after the last.
    DocumentViewerStackLayout(double spacing, bool spaceEdges, bool isHorizontal, bool isChild)
        : DocumentViewerScrollBase(isChild), _spacing(spacing), _spaceEdges(spaceEdges), _isHorizontal(isHorizontal)
    {
    }

protected:
    Dimensions applyLayout(const Pages& pages) override;
    std::vector<int> findPageIndicesInRow(int pageIndex) const override;

private:
    double _spacing;
    bool _spaceEdges;
    bool _isHorizontal;
    int _pageCount = 0;
};

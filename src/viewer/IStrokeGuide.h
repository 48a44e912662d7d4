#pragma once

#include <drawing/PointerInput.h>

class DocumentViewer;

// A drawing aid on the pages, such as a protractor. Strokes along its edge snap to it.
class IStrokeGuide : public IInputTransformer {
public:
    // Called before a stroke begins on a page. The points of the stroke are in the coordinates of that page.
    virtual void setPage(DocumentViewer& viewer, int pageNumber) = 0;
};

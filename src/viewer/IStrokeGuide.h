#pragma once

#include <services/PointerInput.h>

class DocumentViewer;

// Something that lies on the pages and bends the strokes that are drawn along it, such as a protractor.
class IStrokeGuide : public IInputTransformer {
public:
    // Told before a stroke begins on a page. The stroke's points are in that page's coordinates.
    virtual void setPage(DocumentViewer& viewer, int pageNumber) = 0;
};

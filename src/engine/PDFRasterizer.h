#pragma once

#include <engine/Page.h>

namespace rudu {

namespace inner {
class Cancel;
}

// Draws pages into pixels. One rasterizer draws one picture at a time; any number of them draw the same page at once.
//
// A page is interpreted once, under its document's mutex, and then drawn from that record without it: so pages are
// drawn while the document is being saved. The record is made anew when the page has changed.
class PDFRasterizer {
public:
    PDFRasterizer();

    void setDrawAnnotations(bool isOn) { _drawAnnotations = isOn; } // all but form fields; on in the beginning
    void setDrawFields(bool isOn) { _drawFields = isOn; } // on in the beginning
    void setHighlightFields(bool isOn) { _highlightFields = isOn; } // a tint on what can be filled in
    void setThinLineAdjustment(bool isOn) { _thinLineAdjustment = isOn; } // no line is thinner than a pixel
    void setCaching(bool isOn) { _caching = isOn; } // keep the page's record for the next picture
    void setForPaper(bool isOn) { _isForPaper = isOn; } // annotations as they are printed; keeps nothing

    // From any thread. It ends the drawing soon, and stays in force until it is taken back.
    void setCancel(bool isCanceled);

    // Paints over the buffer, which holds four bytes for each pixel: blue, green, red and alpha, the colours multiplied
    // by alpha. `deviceMatrix` leads from page space to pixels, and row 0 comes first in the buffer; the page's own
    // turn is not applied. Nothing outside of `clip` (in page space) is painted. Answers false when it was cancelled.
    bool rasterize(const Page& page, uchar* buffer, int width, int height, int stride, const Matrix2D& deviceMatrix,
        const Rectangle2D& clip);
    // Which revision of the document the last picture shows.
    quint64 drawnRevision() const { return _drawnRevision; }

private:
    struct Painter;

    bool _drawAnnotations = true;
    bool _drawFields = true;
    bool _highlightFields = false;
    bool _thinLineAdjustment = false;
    bool _caching = true;
    bool _isForPaper = false;
    std::shared_ptr<inner::Cancel> _cancel;
    quint64 _drawnRevision = 0;
};

} // namespace rudu

#pragma once

#include <engine/Page.h>

namespace rudu {

namespace inner {
class Cancel;
}

// Renders pages to pixels. A rasterizer renders one image at a time, but several can render the same page concurrently.
//
// The page is recorded as a display list under its document's mutex, and rendered from this list without the mutex, so
// that pages can be drawn while the document is being saved. The list is recorded again when the page has changed.
class PDFRasterizer {
public:
    PDFRasterizer();

    void setDrawAnnotations(bool isOn) { _drawAnnotations = isOn; } // other than form fields; on by default
    void setDrawFields(bool isOn) { _drawFields = isOn; } // on by default
    void setHighlightFields(bool isOn) { _highlightFields = isOn; } // tints fields that can be filled in
    void setThinLineAdjustment(bool isOn) { _thinLineAdjustment = isOn; } // draws lines at least one pixel wide
    void setCaching(bool isOn) { _caching = isOn; } // keeps the display list for the next image
    // Draws the annotations that are visible on paper, instead of those that are visible on the screen. Does not keep
    // the display list.
    void setForPrinting(bool isOn) { _isForPrinting = isOn; }

    // Thread-safe. `true` cancels the current call of `rasterize`, and all further ones until `false` is set.
    void setCancel(bool isCanceled);

    // Paints over the content of the buffer, in premultiplied BGRA with 8 bits per channel, from top to bottom.
    // `deviceMatrix` maps page space to pixels, without the page's own rotation. Only paints pixels that `clip` (in
    // page space) touches. Returns false if canceled.
    bool rasterize(const Page& page, uchar* buffer, int width, int height, int stride, const Matrix2D& deviceMatrix,
        const Rectangle2D& clip);
    // Revision of the document that the last image shows.
    quint64 drawnRevision() const { return _drawnRevision; }

private:
    struct Painter;

    bool _drawAnnotations = true;
    bool _drawFields = true;
    bool _highlightFields = false;
    bool _thinLineAdjustment = false;
    bool _caching = true;
    bool _isForPrinting = false;
    std::shared_ptr<inner::Cancel> _cancel;
    quint64 _drawnRevision = 0;
};

} // namespace rudu

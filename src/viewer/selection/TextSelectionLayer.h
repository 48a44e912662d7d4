#pragma once

#include <document/TextSelectionArgs.h>
#include <geometry/TextMarks.h>
#include <viewer/pages/IDocumentViewerLayer.h>

// Draws a selection or a mark on text. While the user extends it, only the changed lines are repainted.
class TextSelectionLayer : public IDocumentViewerLayer {
public:
    explicit TextSelectionLayer(ColorComponents color);
    explicit TextSelectionLayer(std::shared_ptr<ITextBasedGraphic> graphic) : _graphic(std::move(graphic)) { }

    // Do not use the `regions` of the graphic, because each `drawTo` overwrites them.
    const ITextBasedGraphic& graphic() const { return *_graphic; }

    void show(const TextSelectionArgs& selection);

    void drawTo(QPainter& painter, const Rectangle2D& targetBounds, double targetScale) override;

private:
    Rectangle2D boundsOf(const TextQuad2D& quad) const { return _graphic->computeBounds({&quad, 1}); }

    std::shared_ptr<ITextBasedGraphic> _graphic;
    std::vector<TextQuad2D> _quads; // in reading order
};

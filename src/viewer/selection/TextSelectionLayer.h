#pragma once

#include <document/TextSelectionArgs.h>
#include <geometry/ColorComponents.h>
#include <viewer/pages/IDocumentViewerLayer.h>

// The colour behind selected text. While a selection grows, only what has changed of it is painted again.
class TextSelectionLayer : public IDocumentViewerLayer {
public:
    explicit TextSelectionLayer(ColorComponents color) : _color(color) { }

    void show(const TextSelectionArgs& selection);

    void drawTo(QPainter& painter, const Rectangle2D& targetBounds, double targetScale) override;

private:
    ColorComponents _color;
    std::vector<TextQuad2D> _quads; // in reading order
};

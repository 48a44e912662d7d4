#pragma once

#include <viewer/pages/IDocumentViewerLayer.h>
#include <viewer/pages/PixelGrid.h>

#include <functional>
#include <map>
#include <QImage>

// Ink on a page while it is being drawn. Consists of tiles, which exist only where something was painted, so the cost
// of a new piece does not depend on the length of the stroke. All ink of a layer has the same color. The opacity
// applies to the layer as a whole, so a stroke that crosses itself does not become darker there.
class DocumentViewerBitmapLayer : public IDocumentViewerLayer {
public:
    // Ink outside of `sheet` is not painted. In highlight mode, the ink is multiplied with the page.
    DocumentViewerBitmapLayer(
        const PixelGrid& grid, const Rectangle2D& sheet, float opacity = 1, bool isHighlightMode = false);

    const PixelGrid& grid() const { return _grid; }

    // If an outline overlaps itself within a pixel, QPainter's antialiasing counts the overlap twice. So slow, shaky
    // strokes would look bolder than on the rendered page. High precision reduces this by supersampling, which is
    // slower.
    enum class Precision { Normal, High };
    // `Temporary` is for the predicted end of a line: the next call of `paint` or `erase` removes it.
    enum class Duration { Permanent, Temporary };

    // Paints inside `region`, and updates the screen. `draw` uses page coordinates. It is called once per tile.
    void paint(const Rectangle2D& region, const std::function<void(QPainter&)>& draw,
        Precision precision = Precision::Normal, Duration duration = Duration::Permanent);
    // Makes the layer transparent again.
    void erase();

    void drawTo(QPainter& painter, const Rectangle2D& targetBounds, double targetScale) override;

private:
    // Copy of the pixels that temporary ink has replaced, to restore them when that ink is removed.
    struct SavedPixels {
        QImage& tile;
        QPoint position;
        QImage pixels;
    };

    void removeTemporaryInk();

    PixelGrid _grid;
    Rectangle2D _sheet;
    float _opacity;
    bool _isHighlightMode;
    std::map<std::pair<int, int>, QImage> _tiles; // by column and row
    std::vector<SavedPixels> _savedPixels;
    Rectangle2D _temporaryRegion;
};

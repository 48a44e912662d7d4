#pragma once

#include <viewer/pages/IDocumentViewerLayer.h>
#include <viewer/pages/PixelGrid.h>

#include <functional>
#include <map>
#include <QImage>

// Ink on a page while it is being drawn. It holds pixels only where something was painted, so a piece of ink costs the
// same wherever and however long the stroke is. All of it has one colour, and opacity counts for the layer as a whole:
// where a stroke crosses itself, it is no darker.
class DocumentViewerBitmapLayer : public IDocumentViewerLayer {
public:
    // What lies beside the sheet is not painted. In highlight mode the ink multiplies with the page.
    DocumentViewerBitmapLayer(
        const PixelGrid& grid, const Rectangle2D& sheet, float opacity = 1, bool isHighlightMode = false);

    // Where an outline runs over itself within a pixel, QPainter counts it twice: a slow hand that trembles would write
    // bolder than the page shows it later. With high precision, which takes longer, little of that is left.
    enum class Precision { Normal, High };
    // What is painted for now goes when anything else is painted: the end of a line that still moves.
    enum class Stay { Always, ForNow };

    // Paints inside `region` and shows it. `draw` works in page coordinates; it may be called several times, each time
    // for another part of the region.
    void paint(const Rectangle2D& region, const std::function<void(QPainter&)>& draw,
        Precision precision = Precision::Normal, Stay stay = Stay::Always);
    // Makes the layer transparent again.
    void erase();

    void drawTo(QPainter& painter, const Rectangle2D& targetBounds, double targetScale) override;

private:
    // What a piece that is there for now has covered.
    struct Covered {
        QImage& cell;
        QPoint place;
        QImage pixels;
    };

    void uncover();

    PixelGrid _grid;
    Rectangle2D _sheet;
    float _opacity;
    bool _isHighlightMode;
    std::map<std::pair<int, int>, QImage> _cells; // by column and row
    std::vector<Covered> _covered;
    Rectangle2D _coveredRegion;
};

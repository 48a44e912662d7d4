#pragma once

#include <geometry/Matrix2D.h>

#include <QQuickItem>

// The plane on which the pages lie. Scrolling and zooming change its one matrix, however many pages there are.
class ViewerCanvas : public QQuickItem {
    Q_OBJECT
    QML_ANONYMOUS

public:
    explicit ViewerCanvas(QQuickItem& view);

    // Lays an item on the canvas, or moves one that lies there: `placement` leads from its coordinates to the canvas's.
    void place(QQuickItem& item, const Matrix2D& placement);
    // Takes it away again.
    void remove(QQuickItem& item);

    // Shows the canvas point (0, 0) at `topLeft` of the view.
    void moveTo(const Point2D& topLeft, double scale);

private:
    void moveOrigin(const Point2D& origin);

    // The graphics work in single precision, which is too coarse for the far end of a long document: items are placed
    // relative to a canvas point near the view.
    Point2D _origin;
};

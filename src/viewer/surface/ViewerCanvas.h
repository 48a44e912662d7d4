#pragma once

#include <geometry/Matrix2D.h>

#include <QQuickItem>

// Contains the items of all pages. Scrolling and zooming only change the transform of the canvas, so the cost does not
// depend on the number of pages.
class ViewerCanvas : public QQuickItem {
    Q_OBJECT
    QML_ANONYMOUS

public:
    explicit ViewerCanvas(QQuickItem& view);

    // Adds an item to the canvas, or moves it there. `placement` converts item coordinates to canvas coordinates.
    void place(QQuickItem& item, const Matrix2D& placement);
    void remove(QQuickItem& item);

    // Shows the canvas point (0, 0) at `topLeft` of the view.
    void moveTo(const Point2D& topLeft, double scale);

private:
    void moveOrigin(const Point2D& origin);

    // The scene graph uses single precision, which is too coarse for the end of a long document. So items are placed
    // relative to this canvas point, which is always near the view.
    Point2D _origin;
};

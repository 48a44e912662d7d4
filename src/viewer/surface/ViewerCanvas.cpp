#include <viewer/surface/ViewerCanvas.h>

#include <drawing/Conversions.h>

#include <QMatrix4x4>

namespace {

// Transform of an item on the canvas.
class Placement : public QQuickTransform {
public:
    explicit Placement(QQuickItem& item) : QQuickTransform(&item) { appendToItem(&item); }

    void set(const Matrix2D& matrix, const Point2D& origin)
    {
        if (matrix == _matrix && origin == _origin)
            return;
        _matrix = matrix;
        _origin = origin;
        update();
    }
    void moveOrigin(const Point2D& origin) { set(_matrix, origin); }

    void applyTo(QMatrix4x4* matrix) const override
    {
        *matrix *= QMatrix4x4(toQt(_matrix * Matrix2D::createTranslation(-_origin)));
    }

private:
    Matrix2D _matrix;
    Point2D _origin;
};

Placement* placementOf(const QQuickItem& item)
{
    for (QObject* child : item.children())
        if (auto* placement = dynamic_cast<Placement*>(child))
            return placement;
    return nullptr;
}

} // namespace

ViewerCanvas::ViewerCanvas(QQuickItem& view) : QQuickItem(&view)
{
    setTransformOrigin(TopLeft);
}

void ViewerCanvas::place(QQuickItem& item, const Matrix2D& placement)
{
    auto* place = placementOf(item);
    if (!place)
        place = new Placement(item);
    place->set(placement, _origin);
    item.setParentItem(this);
}

void ViewerCanvas::remove(QQuickItem& item)
{
    delete placementOf(item);
    item.setParentItem(nullptr);
}

void ViewerCanvas::moveTo(const Point2D& topLeft, double scale)
{
    constexpr double farthest = 8192;
    const Point2D corner = -topLeft / scale; // the canvas point in the corner of the view
    if ((corner - _origin).length() > farthest)
        moveOrigin(corner);
    setScale(scale);
    setPosition(toQt(topLeft + _origin * scale));
}

void ViewerCanvas::moveOrigin(const Point2D& origin)
{
    _origin = origin;
    for (const QQuickItem* item : childItems())
        if (auto* place = placementOf(*item))
            place->moveOrigin(origin);
}

#pragma once

#include <toolkit/DragGesture.h>
#include <viewer/selection/SelectionArithmetic.h>

// The frame around a selection: moves, rotates and resizes it, and drags the vertices of lines and polygons. Each drag
// ends with one of the events `transformed`, `verticesChanged` and `abandoned`. `SelectionFrame.qml` only displays the
// state.
//
// All coordinates are in local units of the item, which is scaled with the page. `pixel` converts screen distances.
class SelectionVisual : public QQuickItem, private PointerListener {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(double pixel READ pixel NOTIFY shapeChanged) // local units per device-independent pixel
    // The frame is larger than a small selection, so that there is enough room to drag it.
    Q_PROPERTY(QRectF frame READ frame NOTIFY shapeChanged)
    Q_PROPERTY(QVariantList handles READ handles NOTIFY shapeChanged)
    Q_PROPERTY(QPointF rotationHandle READ rotationHandle NOTIFY shapeChanged)
    Q_PROPERTY(bool canRotate READ canRotate NOTIFY shapeChanged)
    Q_PROPERTY(bool isChanging READ isBusy NOTIFY previewChanged)
    // The frame after the drag, without its rotation. Empty while a vertex is being dragged.
    Q_PROPERTY(QRectF target READ target NOTIFY previewChanged)
    // Old and new position of the handle that is being dragged.
    Q_PROPERTY(QVariantList draggedHandle READ draggedHandle NOTIFY previewChanged)
    Q_PROPERTY(double rotationInDegrees READ rotationInDegrees NOTIFY previewChanged)
    Q_PROPERTY(QString angleText READ angleText NOTIFY previewChanged) // empty unless the selection is being rotated
    Q_PROPERTY(QVariantList vertices READ vertices NOTIFY previewChanged)
    Q_PROPERTY(QVariantList outline READ outline NOTIFY previewChanged) // the vertices, followed by the first one again

public:
    explicit SelectionVisual(QQuickItem* parent = nullptr);

    // Resets the frame for a new selection, which has the size of the item. `startingAngle` is its current rotation.
    void show(const SelectionSettings& settings, Angle startingAngle, double pixel);

    // Whether a drag is in progress, or its result is still being written to the document. False again after `show`.
    bool isBusy() const { return _part.kind != Part::None; }
    bool isDragging() const { return _isDragging; }
    void cancelDrag() { _drag.reset(); }

    // Whether a pointer inside the frame writes on the page instead of moving the selection. Handles work for all
    // pointers.
    std::function<bool(const PointerSample&)> writesOnPage;

    // Called at the end of a drag. The flag is true if the selection was moved, and false if a handle was used.
    Event<const PointerSample&, bool> dragEnded;
    // Called while the selection is being moved, with the position of the pointer and the total offset.
    Event<const Point2D&, const Point2D&> dragging;
    Event<const Matrix2D&> transformed;
    Event<const std::vector<Point2D>&> verticesChanged;
    // A drag was canceled, or has changed nothing.
    Event<> abandoned;
    // The selection was tapped. The tool and the selector receive the tap as well.
    Event<> frameTapped;

    double pixel() const { return _pixel; }
    QRectF frame() const;
    QRectF outerBounds() const; // including the handles
    QVariantList handles() const;
    QPointF rotationHandle() const;
    bool canRotate() const { return _settings.enableRotation; }
    QRectF target() const;
    QVariantList draggedHandle() const;
    double rotationInDegrees() const { return _rotation.degrees(); }
    QString angleText() const;
    QVariantList vertices() const;
    QVariantList outline() const;

    bool contains(const QPointF& point) const override;

    Q_SIGNAL void shapeChanged();
    Q_SIGNAL void previewChanged();

private:
    struct Part {
        enum Kind { None, Inside, Rotate, Scale, Vertex };

        Kind kind = None;
        ScaleHandle handle = {};
        std::size_t vertex = 0;
    };

    bool pointerPressed(const PointerSample& press) override;
    void pointerHovered(const PointerSample& sample) override;
    bool tapped(const PointerSample& tap) override;
    bool doubleTapped(const PointerSample&) override { return true; } // double taps must not reach the page

    Rectangle2D bounds() const { return {0, 0, width(), height()}; }
    double padding() const;
    Rectangle2D paddedBounds() const { return bounds().pad(padding()); }
    Point2D rotationPoint() const;
    Part partAt(const Point2D& point, PointerType type) const;
    Part partFor(const PointerSample& sample) const;
    Qt::CursorShape cursorOf(const Part& part) const;

    void drag(const DragGestureArgs& step);
    void dragVertex(const Point2D& offset);
    void complete(const DragGestureArgs& last);
    void abandon();

    SelectionSettings _settings;
    Angle _startingAngle;
    double _pixel = 1;

    std::unique_ptr<DragGesture> _drag;
    std::vector<Subscription> _dragEvents;
    Part _part; // the part that is being dragged
    bool _isDragging = false;
    Matrix2D _change;
    Angle _rotation;
    std::vector<Point2D> _vertices; // current positions, also during a drag
};

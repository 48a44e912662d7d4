#pragma once

#include <toolkit/DragGesture.h>
#include <viewer/selection/SelectionArithmetic.h>

// The frame over a selection: moves, turns and resizes it, and drags the vertices of lines and polygons. Each gesture
// has one result. The markup on top of this item only shows what stands here.
//
// All coordinates are the item's own; they are a little finer than the pixels of the view.
class SelectionVisual : public QQuickItem, private PointerListener {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(double pixel READ pixel NOTIFY shapeChanged) // the size of a view pixel
    Q_PROPERTY(QRectF frame READ frame NOTIFY shapeChanged) // never too small to be grasped
    Q_PROPERTY(QVariantList handles READ handles NOTIFY shapeChanged)
    Q_PROPERTY(QPointF turnHandle READ turnHandle NOTIFY shapeChanged)
    Q_PROPERTY(bool canTurn READ canTurn NOTIFY shapeChanged)
    Q_PROPERTY(bool isChanging READ isBusy NOTIFY previewChanged)
    // What becomes of the frame if the pointer is released now; empty while only a vertex goes elsewhere.
    Q_PROPERTY(QRectF target READ target NOTIFY previewChanged)
    Q_PROPERTY(QVariantList grabbed READ grabbed NOTIFY previewChanged) // where a dragged handle was, and where it is
    Q_PROPERTY(double turnInDegrees READ turnInDegrees NOTIFY previewChanged)
    Q_PROPERTY(QString angleText READ angleText NOTIFY previewChanged) // empty unless it is being turned
    Q_PROPERTY(QVariantList vertices READ vertices NOTIFY previewChanged)
    Q_PROPERTY(QVariantList outline READ outline NOTIFY previewChanged) // from the last vertex back to the first

public:
    explicit SelectionVisual(QQuickItem* parent = nullptr);

    // Begins anew for a selection as large as the item. `startingAngle` is how it stands already.
    void show(const SelectionSettings& settings, Angle startingAngle, double pixel);

    // A gesture is under way, or its result is being written: `show` ends that.
    bool isBusy() const { return _part.kind != Part::None; }
    bool isDragging() const { return _isDragging; }
    void breakOff() { _drag.reset(); }

    // Whether the pointer writes on the page instead of moving the selection; the handles are there for all.
    std::function<bool(const PointerSample&)> isForPage;

    // By a pointer that moves it, or changes it by a handle.
    Event<const PointerSample&, bool> taken;
    // Where the pointer is, and how far it has moved the selection.
    Event<const Point2D&, const Point2D&> dragging;
    Event<const Matrix2D&> transformed;
    Event<const std::vector<Point2D>&> verticesChanged;
    // A gesture was broken off, or came to nothing.
    Event<> abandoned;
    // By a pointer that would have moved it. The tool and the selector hear of it, too.
    Event<> tappedAgain;

    double pixel() const { return _pixel; }
    QRectF frame() const;
    QRectF reach() const; // with the handles
    QVariantList handles() const;
    QPointF turnHandle() const;
    bool canTurn() const { return _settings.enableRotation; }
    QRectF target() const;
    QVariantList grabbed() const;
    double turnInDegrees() const { return _turn.degrees(); }
    QString angleText() const;
    QVariantList vertices() const;
    QVariantList outline() const;

    bool contains(const QPointF& point) const override;

    Q_SIGNAL void shapeChanged();
    Q_SIGNAL void previewChanged();

private:
    struct Part {
        enum Kind { None, Inside, Turn, Scale, Vertex };

        Kind kind = None;
        ScaleHandle handle = {};
        std::size_t vertex = 0;
    };

    bool pointerPressed(const PointerSample& press) override;
    void pointerHovered(const PointerSample& sample) override;
    bool tapped(const PointerSample& tap) override;
    bool doubleTapped(const PointerSample&) override { return true; } // it was not meant for the page

    Rectangle2D bounds() const { return {0, 0, width(), height()}; }
    double padding() const;
    Rectangle2D paddedBounds() const { return bounds().pad(padding()); }
    Point2D turnPoint() const;
    Part partAt(const Point2D& point, PointerType type) const;
    Part partFor(const PointerSample& sample) const;
    Qt::CursorShape cursorOf(const Part& part) const;

    void drag(const DragGestureArgs& step);
    void dragVertex(const Point2D& way);
    void complete(const DragGestureArgs& last);
    void abandon();

    SelectionSettings _settings;
    Angle _startingAngle;
    double _pixel = 1;

    std::unique_ptr<DragGesture> _drag;
    std::vector<Subscription> _dragEvents;
    Part _part; // that is being dragged
    bool _isDragging = false;
    Matrix2D _change;
    Angle _turn;
    std::vector<Point2D> _vertices; // where they are now
};

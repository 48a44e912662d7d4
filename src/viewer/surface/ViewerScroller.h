#pragma once

#include <framework/Event.h>
#include <framework/Range.h>
#include <framework/ScopedRelease.h>
#include <toolkit/PointerHub.h>
#include <viewer/surface/ViewerCanvas.h>

#include <QAbstractAnimation>

class ViewerScrollBar;

// Scrolls and zooms the canvas: by dragging, flinging and pinching, with the wheel and scroll bars, and with
// `changeView`. Offsets and sizes are in viewport points, which are canvas points multiplied by the zoom. A canvas that
// is smaller than the view is centered.
//
// Pointer events come from the viewer, which offers them to the tools first.
class ViewerScroller : public QQuickItem, public PointerListener {
    Q_OBJECT
    QML_ANONYMOUS

public:
    ViewerScroller();
    ~ViewerScroller() override;

    // Returns the scroller that contains an item, or null.
    static ViewerScroller* enclosing(const QQuickItem& item);
    // Returns the first sample that is too far from the press for a tap, or null. Checks all samples of a frame,
    // because a slow frame may contain the whole movement.
    static const PointerSample* dragBegin(std::span<const PointerSample> samples, const Point2D& press);

    ViewerCanvas& canvas() { return *_canvas; }
    const Dimensions& canvasSize() const { return _canvasSize; }
    void setCanvasSize(const Dimensions& size);
    const Range<double>& zoomRange() const { return _zoomRange; }
    void setZoomRange(const Range<double>& range) { _zoomRange = range; }

    // Whether the scroller is in a window and has a size.
    bool isLoaded() const { return _isLoaded; }
    double zoom() const { return _zoom; }
    // The visible area.
    Rectangle2D view() const;
    // Returns the empty space to the left of the canvas and above it. It is 0 if the canvas fills the view.
    Point2D padding(double zoom) const;
    // Returns the nearest valid offset at this zoom.
    Point2D limit(const Point2D& offset, double zoom) const;

    // Width of a panel that covers the left part of the view. The canvas can be scrolled out from under it.
    void setCoveredWidth(double width);
    // Width of the menu that covers the left edge. A canvas that fits next to the menu is placed there, a wider one
    // extends under it.
    double margin() const { return _margin; }
    void setMargin(double width) { _margin = width; }

    // Changes the offset and the zoom. An animated change is a jump, which sends `viewChanged` only at its end.
    void changeView(const Point2D& offset, double zoom, bool useAnimations);
    bool isJumping() const { return _jumpEnd.has_value(); }
    // Stops all movement, and completes a jump. Returns whether there was any visible movement.
    bool stop();
    // Whether the canvas can be scrolled in this direction.
    bool canScroll(const Point2D& direction) const { return limit(_offset + direction, _zoom) != _offset; }
    // Disables scrolling and zooming by pointers until the returned object is released, because the user is drawing.
    ScopedRelease suspend();
    bool isSuspended() const { return _suspensions > 0; }

    Event<> loaded;
    Event<> unloaded;
    Event<> resized;
    Event<> viewChanged;
    Event<> suspensionChanged;

    bool pointerPressed(const PointerSample& press) override;
    void pointerMoved(std::span<const PointerSample> samples) override;
    void pointerReleased(const PointerSample& last) override;
    void pointerCanceled(const PointerSample& last) override;
    bool pinched(const PinchStep& step) override;
    bool wheelTurned(const QWheelEvent& event) override;

protected:
    void geometryChange(const QRectF& now, const QRectF& old) override;
    void itemChange(ItemChange change, const ItemChangeData& data) override;

private:
    class FrameAnimation;
    class VelocityTracker;
    struct Drag;

    Point2D toPixels(const Point2D& offset) const;
    Dimensions extent(double zoom) const { return _canvasSize * zoom; }
    bool fitsBesideMargin(double zoom) const { return extent(zoom).width() <= width() - _margin; }
    void updateLoaded();
    void moveTo(const Point2D& offset, double zoom);
    void show();
    void zoomAbout(const Point2D& from, const Point2D& to, double factor);
    // Continues a movement at this speed after the pointer was released.
    void fling(const Point2D& speed);
    // Scrolls by this distance, with decreasing speed.
    void glide(const Point2D& distance, double timeConstantMs);

    std::unique_ptr<ViewerCanvas> _canvas;
    std::unique_ptr<ViewerScrollBar> _horizontalBar;
    std::unique_ptr<ViewerScrollBar> _verticalBar;
    std::array<Subscription, 2> _barDrags;
    Dimensions _canvasSize;
    Range<double> _zoomRange{0.2, 10};
    double _zoom = 1;
    Point2D _offset; // not rounded to device pixels, unlike the position on the screen
    bool _isLoaded = false;
    double _coveredWidth = 0;
    double _margin = 0;
    int _suspensions = 0;

    // The last zoom step, and the canvas point around which it zoomed.
    struct Zoomed {
        Point2D point;
        Point2D canvasPoint;
        Point2D offset;
        double zoom;
    };
    std::optional<Zoomed> _zoomed;

    std::unique_ptr<FrameAnimation> _animation;
    std::optional<std::pair<Point2D, double>> _jumpEnd;
    Point2D _distanceLeft;
    std::unique_ptr<Drag> _drag;
    ViewerScrollBar* _draggedBar = nullptr; // scroll bar that a finger is dragging
    std::unique_ptr<VelocityTracker> _touchpad;
};

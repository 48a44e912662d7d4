#pragma once

#include <framework/Event.h>
#include <framework/Hold.h>
#include <framework/Range.h>
#include <toolkit/PointerHub.h>
#include <viewer/surface/ViewerCanvas.h>

#include <QAbstractAnimation>

class ViewerScrollBar;

// A window onto the canvas. Fingers drag, throw and pinch it; wheel, scroll bars and jumps move it too. Offsets and
// sizes are in viewport points: the canvas at the current zoom. A canvas smaller than the window is centred.
//
// The pointers come from the viewer, which offers them to others first.
class ViewerScroller : public QQuickItem, public PointerListener {
    Q_OBJECT
    QML_ANONYMOUS

public:
    ViewerScroller();
    ~ViewerScroller() override;

    // The scroller that an item on a canvas moves with; null for other items.
    static ViewerScroller* around(const QQuickItem& item);
    // Where a finger has left the place of its press, and so is no tap. A slow frame may bring all of its way at once.
    static const PointerSample* dragBegin(std::span<const PointerSample> samples, const Point2D& press);

    ViewerCanvas& canvas() { return *_canvas; }
    const Dimensions& canvasSize() const { return _canvasSize; }
    void setCanvasSize(const Dimensions& size);
    const Range<double>& zoomRange() const { return _zoomRange; }
    void setZoomRange(const Range<double>& range) { _zoomRange = range; }

    // Shown in a window, with a size: views can be computed.
    bool isLoaded() const { return _isLoaded; }
    double zoom() const { return _zoom; }
    // What is visible.
    Rectangle2D view() const;
    // The empty space before a canvas that is smaller than the window.
    Point2D padding(double zoom) const;
    // The nearest offset that there is at that zoom.
    Point2D limit(const Point2D& offset, double zoom) const;

    // So much of the window lies under something else, at its left: the canvas can be moved out from under it.
    void setCovered(double width);
    // Something lies over the left edge for good: a canvas that fits beside it does, a wider one also shows below it.
    double margin() const { return _margin; }
    void setMargin(double width) { _margin = width; }

    // Goes to an offset at a zoom. An animated jump is announced at its end only.
    void changeView(const Point2D& offset, double zoom, bool useAnimations);
    bool isJumping() const { return _jumpEnd.has_value(); }
    // Ends all movement, and answers whether one could see any. A jump is at its end then.
    bool stop();
    // Whether there is more of the canvas that way.
    bool canScroll(const Point2D& way) const { return limit(_offset + way, _zoom) != _offset; }
    // Until the hold is given back, pointers neither scroll nor zoom: somebody draws.
    Hold suspend();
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
    class Motion;
    class Trail;
    struct Drag;

    Point2D toPixels(const Point2D& offset) const;
    Dimensions extent(double zoom) const { return _canvasSize * zoom; }
    bool isBesideMargin(double zoom) const { return extent(zoom).width() <= width() - _margin; }
    void updateLoaded();
    void moveTo(const Point2D& offset, double zoom);
    void show();
    void zoomAbout(const Point2D& from, const Point2D& to, double factor);
    // Lets go of the canvas while it moves at that speed.
    void fling(const Point2D& speed);
    // Goes on for that distance, ever slower.
    void glide(const Point2D& distance, double slownessMs);

    std::unique_ptr<ViewerCanvas> _canvas;
    std::unique_ptr<ViewerScrollBar> _horizontalBar;
    std::unique_ptr<ViewerScrollBar> _verticalBar;
    std::array<Subscription, 2> _barDrags;
    Dimensions _canvasSize;
    Range<double> _zoomRange{0.2, 10};
    double _zoom = 1;
    Point2D _offset; // exact; what is shown is on whole pixels
    bool _isLoaded = false;
    double _covered = 0;
    double _margin = 0;
    int _suspensions = 0;

    // The last step of zooming, and the place on the canvas that it was about.
    struct Zoomed {
        Point2D point;
        Point2D canvasPoint;
        Point2D offset;
        double zoom;
    };
    std::optional<Zoomed> _zoomed;

    std::unique_ptr<Motion> _motion;
    std::optional<std::pair<Point2D, double>> _jumpEnd;
    Point2D _distanceLeft;
    std::unique_ptr<Drag> _drag;
    ViewerScrollBar* _heldBar = nullptr; // by a finger
    std::unique_ptr<Trail> _touchpad;
};

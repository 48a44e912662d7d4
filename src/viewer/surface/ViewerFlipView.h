#pragma once

#include <framework/Event.h>
#include <viewer/surface/ViewerScroller.h>

#include <map>
#include <QVariantAnimation>

// Shows one of several screens that lie side by side, each with one or two pages. Fingers and wheel scroll and zoom the
// selected screen. At its edge, they turn to the next one.
class ViewerFlipView : public QQuickItem, public PointerListener {
    Q_OBJECT
    QML_ANONYMOUS

public:
    ViewerFlipView();

    void setCount(int count) { _count = count; }
    // The end of a swipe is always animated, other page turns only if this is enabled.
    void setAnimatesTurns(bool animates) { _animatesTurns = animates; }
    bool animatesTurns() const { return _animatesTurns; }
    int selectedIndex() const { return _selectedIndex; }
    void select(int index, bool useAnimations);
    // Finishes a running animation at once.
    void finishTurn();

    // Adds a screen at its index. Destroying the screen removes it.
    void place(ViewerScroller& screen, int index);

    // Emitted with the old and the new index, before the screens move.
    Event<int, int> selectionChanged;
    Event<> resized;

    bool pointerPressed(const PointerSample& press) override;
    void pointerMoved(std::span<const PointerSample> samples) override;
    void pointerReleased(const PointerSample& last) override;
    void pointerCanceled(const PointerSample& last) override;
    bool pinched(const PinchStep& step) override;
    bool wheelTurned(const QWheelEvent& event) override;

protected:
    void geometryChange(const QRectF& now, const QRectF& old) override;

private:
    ViewerScroller* selected() const;
    void arrange(double offset);
    void animateToRest(double offset);
    bool turnPage(int direction, bool useAnimations);
    void beginSwipe(const PointerSample& finger);
    void swipeTo(double x);

    std::map<int, QPointer<ViewerScroller>> _screens;
    int _count = 0;
    int _selectedIndex = 0;
    bool _animatesTurns = true;

    double _turnOffset = 0; // horizontal offset of all screens during a page turn
    QVariantAnimation _turnAnimation;
    std::optional<PointerSample> _press; // single finger, until it is clear whether it scrolls or turns the page
    struct Pinch {
        PointerSample first;
        PointerSample second;
        Point2D offset = {};
        double scale = 1;
    };
    std::optional<Pinch> _pinch; // two fingers, until it is clear whether they zoom or turn the page
    bool _isSwiping = false;
    PointerSample _swipeStart;
    int _wheelBeyondEnd = 0; // wheel rotation since the end of the screen was reached, in 1/8°
    bool _isSwipeOver = false; // the current swipe on the touchpad has already turned the page
};

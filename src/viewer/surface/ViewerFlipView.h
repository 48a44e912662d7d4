#pragma once

#include <framework/Event.h>
#include <viewer/surface/ViewerScroller.h>

#include <map>
#include <QVariantAnimation>

// Shows one of many screens, side by side. Fingers and wheel scroll and zoom the screen that is shown; where it ends,
// they turn to the next one.
class ViewerFlipView : public QQuickItem, public PointerListener {
    Q_OBJECT
    QML_ANONYMOUS

public:
    ViewerFlipView();

    void setCount(int count) { _count = count; }
    // A swipe is always seen to end; other turns only if the user likes movement.
    void setAnimatesTurns(bool animates) { _animatesTurns = animates; }
    bool animatesTurns() const { return _animatesTurns; }
    int selectedIndex() const { return _selectedIndex; }
    void select(int index, bool useAnimations);
    // The screen that is still on its way is there.
    void endTurn();

    // Puts a screen where its index belongs. It leaves by being destroyed.
    void place(ViewerScroller& screen, int index);

    // With the old and the new index. The screens have not moved yet.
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
    void arrange(double shift);
    void settle(double shift);
    bool turn(int direction, bool useAnimations);
    void beginSwipe(const PointerSample& hand);
    void swipeTo(double x);

    std::map<int, QPointer<ViewerScroller>> _screens;
    int _count = 0;
    int _selectedIndex = 0;
    bool _animatesTurns = true;

    double _shift = 0; // of all screens, while they are being turned
    QVariantAnimation _turn;
    std::optional<PointerSample> _press; // of the only finger on the glass
    struct Pinch {
        PointerSample first;
        PointerSample second;
        Point2D way = {};
        double scale = 1;
    };
    std::optional<Pinch> _pinch; // until one knows what it is
    bool _isSwiping = false;
    PointerSample _swipeStart;
    int _wheelBeyondEnd = 0; // of the screen, in eighths of a degree
    bool _isSwipeOver = false; // over the touchpad: it has turned the page
};

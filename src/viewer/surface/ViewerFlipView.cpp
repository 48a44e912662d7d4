#include <viewer/surface/ViewerFlipView.h>

#include <geometry/Rectangle2D.h>

ViewerFlipView::ViewerFlipView()
{
    setClip(true);
    _turnAnimation.setDuration(250);
    _turnAnimation.setEasingCurve(QEasingCurve::OutCubic);
    connect(&_turnAnimation, &QVariantAnimation::valueChanged, this,
        [this](const QVariant& offset) { arrange(offset.toDouble()); });
}

void ViewerFlipView::select(int index, bool useAnimations)
{
    if (index == _selectedIndex)
        return;
    const int old = std::exchange(_selectedIndex, index);
    selectionChanged(old, index);
    // If screens are skipped, only the last transition is animated.
    const double offset = _turnOffset + (index > old ? width() : -width());
    _turnAnimation.stop();
    if (useAnimations)
        animateToRest(offset);
    else
        arrange(0);
}

void ViewerFlipView::finishTurn()
{
    if (_turnAnimation.state() != QAbstractAnimation::Running)
        return;
    _turnAnimation.stop();
    arrange(0);
}

void ViewerFlipView::place(ViewerScroller& screen, int index)
{
    _screens[index] = &screen;
    screen.setParentItem(this);
    screen.setSize(size());
    arrange(_turnOffset);
}

ViewerScroller* ViewerFlipView::selected() const
{
    const auto screen = _screens.find(_selectedIndex);
    return screen == _screens.end() ? nullptr : screen->second.get();
}

void ViewerFlipView::arrange(double offset)
{
    _turnOffset = offset;
    std::erase_if(_screens, [](const auto& screen) { return !screen.second; });
    for (const auto& [index, screen] : _screens)
        screen->setX((index - _selectedIndex) * width() + offset);
}

void ViewerFlipView::animateToRest(double offset)
{
    _turnAnimation.setStartValue(offset);
    _turnAnimation.setEndValue(0.0);
    _turnAnimation.start();
}

// Turns to the next (1) or previous (-1) screen. Returns false if there is none.
bool ViewerFlipView::turnPage(int direction, bool useAnimations)
{
    const int next = _selectedIndex + direction;
    if (next < 0 || next >= _count)
        return false;
    select(next, useAnimations);
    return true;
}

bool ViewerFlipView::pointerPressed(const PointerSample& press)
{
    auto* screen = selected();
    if (_isSwiping || !screen || !screen->pointerPressed(press))
        return false;
    // Tracks two fingers until it is clear whether they zoom or turn the page.
    _pinch = _press ? std::optional(Pinch{*_press, press}) : std::nullopt;
    _press = _press ? std::nullopt : std::optional(press);
    return true;
}

void ViewerFlipView::beginSwipe(const PointerSample& finger)
{
    _isSwiping = true;
    _turnAnimation.stop();
    _swipeStart = finger;
    _swipeStart.point.x -= _turnOffset;
}

// Moves the screens with the finger, but not beyond the first and the last one.
void ViewerFlipView::swipeTo(double x)
{
    const double toPrevious = _selectedIndex > 0 ? width() : 0;
    const double toNext = _selectedIndex + 1 < _count ? -width() : 0;
    arrange(std::clamp(x - _swipeStart.point.x, toNext, toPrevious));
}

void ViewerFlipView::pointerMoved(std::span<const PointerSample> samples)
{
    const PointerSample& latest = samples.back();
    auto* screen = selected();
    if (!_isSwiping && _press && screen) {
        const PointerSample* const begin = ViewerScroller::dragBegin(samples, _press->point);
        if (!begin)
            return;
        const Point2D offset = latest.point - _press->point;
        if (std::abs(offset.x) > std::abs(offset.y) && !screen->canScroll({-offset.x, 0})) {
            screen->pointerCanceled(*begin);
            beginSwipe(*begin);
        }
        _press.reset(); // it is now decided whether the finger scrolls or turns the page
    }
    if (_isSwiping)
        swipeTo(latest.point.x);
    else if (screen)
        screen->pointerMoved(samples);
}

void ViewerFlipView::pointerReleased(const PointerSample& last)
{
    constexpr double enough = 0.3; // fraction of the width
    constexpr double fast = 0.3; // device-independent pixels per millisecond
    _press.reset();
    if (!std::exchange(_isSwiping, false)) {
        if (auto* screen = selected())
            screen->pointerReleased(last);
        return;
    }
    const double distance = std::abs(_turnOffset);
    const auto time = static_cast<double>(last.timestampMs - _swipeStart.timestampMs);
    const bool turns = distance > enough * width() || (distance > 0 && distance > fast * time);
    if (!turns || !turnPage(_turnOffset < 0 ? 1 : -1, true))
        animateToRest(_turnOffset);
}

void ViewerFlipView::pointerCanceled(const PointerSample& last)
{
    _press.reset();
    if (std::exchange(_isSwiping, false))
        animateToRest(_turnOffset);
    else if (auto* screen = selected())
        screen->pointerCanceled(last);
}

// Two fingers that move in the same direction turn the page, too, because a single finger may draw instead.
bool ViewerFlipView::pinched(const PinchStep& step)
{
    constexpr double maxZoomChange = 0.1;
    constexpr double minDistance = 40;
    auto* screen = selected();
    if (!screen)
        return false;
    if (_pinch && !_isSwiping) {
        _pinch->offset = _pinch->offset + step.center - step.previousCenter;
        _pinch->scale *= step.scale;
        const Point2D offset = _pinch->offset;
        const bool isZoom = std::abs(_pinch->scale - 1) > maxZoomChange;
        const bool isDecided = isZoom || offset.length() > minDistance;
        if (isDecided && !isZoom && std::abs(offset.x) > 2 * std::abs(offset.y) && !screen->canScroll({-offset.x, 0})) {
            for (const PointerSample& finger : {_pinch->first, _pinch->second})
                screen->pointerCanceled(finger); // undoes the scrolling so far
            PointerSample finger = _pinch->second;
            finger.point = step.center;
            beginSwipe(finger);
        }
        if (isDecided)
            _pinch.reset();
    }
    if (!_isSwiping)
        return screen->pinched(step);
    swipeTo(step.center.x);
    return true;
}

bool ViewerFlipView::wheelTurned(const QWheelEvent& event)
{
    constexpr int notch = 120;
    constexpr double far = 1e9;
    auto* screen = selected();
    if (!screen || screen->isSuspended())
        return false;
    if (event.phase() != Qt::ScrollUpdate) {
        _isSwipeOver = false;
        if (event.phase() != Qt::NoScrollPhase)
            _wheelBeyondEnd = 0;
    }
    const QPoint angle = -event.angleDelta();
    const bool isSideways = std::abs(angle.x()) > std::abs(angle.y());
    const int delta = isSideways ? angle.x() : angle.y();
    const Point2D step = isSideways ? Point2D(delta, 0) : Point2D(0, delta);
    if (delta == 0 || event.modifiers() || (!_isSwipeOver && screen->canScroll(step))) {
        _wheelBeyondEnd = 0;
        return screen->wheelTurned(event);
    }
    // Turns one page per notch of the wheel, or per swipe on a touchpad, which sends many small steps.
    if (_isSwipeOver || _turnAnimation.state() == QAbstractAnimation::Running)
        return true;
    _wheelBeyondEnd += delta;
    if (std::abs(_wheelBeyondEnd) < notch)
        return true;
    _isSwipeOver = event.phase() == Qt::ScrollUpdate;
    const bool goesBack = std::exchange(_wheelBeyondEnd, 0) < 0;
    if (!turnPage(goesBack ? -1 : 1, _animatesTurns))
        return false;
    screen = selected();
    if (goesBack && !isSideways) // continue at the bottom of the previous page
        screen->changeView({screen->view().minX(), far}, screen->zoom(), false);
    return true;
}

void ViewerFlipView::geometryChange(const QRectF& now, const QRectF& old)
{
    QQuickItem::geometryChange(now, old);
    if (now.size() == old.size())
        return;
    for (const auto& [index, screen] : _screens)
        if (screen)
            screen->setSize(now.size());
    arrange(0);
    resized();
}

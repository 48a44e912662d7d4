#include <viewer/layouts/ViewerFlipView.h>

#include <QGuiApplication>
#include <QStyleHints>

ViewerFlipView::ViewerFlipView()
{
    setClip(true);
    _turn.setDuration(250);
    _turn.setEasingCurve(QEasingCurve::OutCubic);
    connect(
        &_turn, &QVariantAnimation::valueChanged, this, [this](const QVariant& shift) { arrange(shift.toDouble()); });
}

void ViewerFlipView::select(int index, bool useAnimations)
{
    if (index == _selectedIndex)
        return;
    const int old = std::exchange(_selectedIndex, index);
    selectionChanged(old, index);
    // Only the last screen of a long way is shown.
    const double shift = _shift + (index > old ? width() : -width());
    _turn.stop();
    if (useAnimations)
        settle(shift);
    else
        arrange(0);
}

void ViewerFlipView::place(ViewerScroller& screen, int index)
{
    _screens[index] = &screen;
    screen.setParentItem(this);
    screen.setSize(size());
    arrange(_shift);
}

ViewerScroller* ViewerFlipView::selected() const
{
    const auto screen = _screens.find(_selectedIndex);
    return screen == _screens.end() ? nullptr : screen->second.get();
}

void ViewerFlipView::arrange(double shift)
{
    _shift = shift;
    std::erase_if(_screens, [](const auto& screen) { return !screen.second; });
    for (const auto& [index, screen] : _screens)
        screen->setX((index - _selectedIndex) * width() + shift);
}

void ViewerFlipView::settle(double shift)
{
    _turn.setStartValue(shift);
    _turn.setEndValue(0.0);
    _turn.start();
}

bool ViewerFlipView::pointerPressed(const PointerSample& press)
{
    auto* screen = selected();
    if (!screen || !screen->pointerPressed(press))
        return false;
    _press = _press ? std::nullopt : std::optional(press.point); // a second finger pinches
    return true;
}

void ViewerFlipView::pointerMoved(std::span<const PointerSample> samples)
{
    const Point2D point = samples.back().point;
    auto* screen = selected();
    if (!_isSwiping && _press && screen) {
        const Point2D way = point - *_press;
        if (way.length() < QGuiApplication::styleHints()->startDragDistance())
            return;
        const int direction = way.x > 0 ? -1 : 1;
        _isSwiping = std::abs(way.x) > std::abs(way.y) && !screen->canScrollHorizontally(direction);
        _press.reset(); // it is decided
        if (_isSwiping) {
            screen->pointerCanceled(samples.back());
            _turn.stop();
            _swipeStart = point.x - _shift;
        }
    }
    if (_isSwiping)
        arrange(std::clamp(point.x - _swipeStart, -width(), width()));
    else if (screen)
        screen->pointerMoved(samples);
}

void ViewerFlipView::pointerReleased(const PointerSample& last)
{
    constexpr double enough = 0.15; // of the width turns the page
    _press.reset();
    if (!std::exchange(_isSwiping, false)) {
        if (auto* screen = selected())
            screen->pointerReleased(last);
        return;
    }
    const int next = _selectedIndex + (_shift < 0 ? 1 : -1);
    if (std::abs(_shift) > enough * width() && next >= 0 && next < _count)
        select(next, true);
    else
        settle(_shift);
}

void ViewerFlipView::pointerCanceled(const PointerSample& last)
{
    _press.reset();
    if (std::exchange(_isSwiping, false))
        settle(_shift);
    else if (auto* screen = selected())
        screen->pointerCanceled(last);
}

bool ViewerFlipView::pinched(const PinchStep& step)
{
    auto* screen = selected();
    return screen && !_isSwiping && screen->pinched(step);
}

bool ViewerFlipView::wheelTurned(const QWheelEvent& event)
{
    auto* screen = selected();
    return screen && screen->wheelTurned(event);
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

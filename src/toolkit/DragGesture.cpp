#include <toolkit/DragGesture.h>

#include <framework/Failures.h>

DragGesture::DragGesture(QQuickItem& target, QQuickItem& reference) : PointerGesture(target, reference) { }

std::unique_ptr<DragGesture> DragGesture::start(QQuickItem& target, QQuickItem& reference, const PointerSample& pointer)
{
    auto gesture = std::make_unique<DragGesture>(target, reference);
    if (!gesture->capture(pointer))
        return nullptr;
    gesture->begin(pointer);
    return gesture;
}

DragGesture::~DragGesture()
{
    if (_pointerId != 0)
        runGuarded([&] { pointerCanceled(_latest); });
}

void DragGesture::begin(const PointerSample& press)
{
    _latest = press;
    _pointerId = press.pointerId;
    _startMs = press.timestampMs;
    _startPoint = _lastPoint = relative(press).point;
}

bool DragGesture::pointerPressed(const PointerSample& press)
{
    if (!accepts(press))
        return false;
    begin(press);
    dragStarted({_startPoint, _startPoint, relative(press), _startMs});
    return true;
}

void DragGesture::pointerMoved(std::span<const PointerSample> samples)
{
    _latest = samples.back();
    const double distance = _startPoint.distanceTo(relative(_latest).point);
    _hasMoved = _hasMoved || distance >= snapThreshold(_latest.type);
    if (!_hasMoved || !dragDelta.hasSubscribers())
        return;

    const auto lifetime = this->lifetime();
    for (const PointerSample& sample : relevant(samples)) {
        dragDelta({_startPoint, _lastPoint, sample, _startMs});
        if (lifetime.expired())
            return;
        _lastPoint = sample.point;
    }
}

void DragGesture::pointerReleased(const PointerSample& last)
{
    end(last, dragCompleted);
}

void DragGesture::pointerCanceled(const PointerSample& last)
{
    end(last, dragCanceled);
}

void DragGesture::end(const PointerSample& last, const Event<const DragGestureArgs&>& event)
{
    _pointerId = 0;
    if (autoResetDeadZone)
        _hasMoved = false;
    event({_startPoint, _lastPoint, relative(last), _startMs});
}

double DragGesture::snapThreshold(PointerType type) const
{
    switch (type) {
    case PointerType::Touch:
        return touchSnapThreshold;
    case PointerType::Pen:
        return penSnapThreshold;
    case PointerType::Mouse:
        return mouseSnapThreshold;
    }
    return 0;
}

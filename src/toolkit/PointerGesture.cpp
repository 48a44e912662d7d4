#include <toolkit/PointerGesture.h>

PointerGesture::PointerGesture(QQuickItem& target, QQuickItem& reference) : _target(&target), _reference(&reference)
{
    PointerHub::listen(target, *this);
}

bool PointerGesture::capture(const PointerSample& pointer)
{
    QQuickWindow* const window = _target ? _target->window() : nullptr;
    return window && PointerHub::of(*window).capture(pointer.pointerId, *this);
}

void PointerGesture::releasePointer()
{
    const quint32 pointerId = std::exchange(_pointerId, 0);
    if (QQuickWindow* const window = _target ? _target->window() : nullptr)
        PointerHub::of(*window).release(pointerId, *this);
}

bool PointerGesture::accepts(const PointerSample& press) const
{
    if (_pointerId != 0)
        return false;
    switch (press.type) {
    case PointerType::Touch:
        return isTouchEnabled;
    case PointerType::Pen:
        return isPenEnabled;
    case PointerType::Mouse:
        return isMouseEnabled;
    }
    return false;
}

std::vector<PointerSample> PointerGesture::relevant(std::span<const PointerSample> samples)
{
    std::vector<PointerSample> relevant;
    for (const PointerSample& sample : usePrecision ? samples : samples.last(1))
        relevant.push_back(relative(sample));
    return relevant;
}

// Maps a sample to the reference item's coordinates. If that item is not in a window any more, uses the last known
// position.
PointerSample PointerGesture::relative(const PointerSample& sample)
{
    if (_reference && _reference->window())
        _lastPosition = sample.relativeTo(*_reference).point;
    PointerSample relative = sample;
    relative.point = _lastPosition;
    return relative;
}

#include <toolkit/PathCapture.h>

#include <framework/Failures.h>

PathCapture::PathCapture(QQuickItem& target, QQuickItem& reference) : PointerGesture(target, reference) { }

std::unique_ptr<PathCapture> PathCapture::start(QQuickItem& target, QQuickItem& reference, const PointerSample& pointer,
    std::shared_ptr<IInputTransformer> transformer)
{
    auto capture = std::make_unique<PathCapture>(target, reference);
    if (!capture->capture(pointer))
        return nullptr;
    capture->_transformer = std::move(transformer);
    capture->begin(pointer);
    return capture;
}

PathCapture::~PathCapture()
{
    runGuarded([&] { reset(); });
}

void PathCapture::reset()
{
    _points.clear();
    if (_pointerId == 0)
        return;
    releasePointer();
    if (_transformer)
        _transformer->end();
}

void PathCapture::begin(const PointerSample& press)
{
    _pointerId = press.pointerId;
    const PointerSample start = relative(press);
    if (_transformer)
        _transformer->start(start);
    add(start);
}

PointerInput PathCapture::add(const PointerInput& input)
{
    return _points.emplace_back(_transformer ? _transformer->transform(input) : input);
}

bool PathCapture::pointerPressed(const PointerSample& press)
{
    if (!accepts(press))
        return false;
    begin(press);
    started(PointerInput(_points.front()));
    return true;
}

void PathCapture::pointerMoved(std::span<const PointerSample> samples)
{
    std::vector<PointerInput> added;
    for (const PointerSample& sample : relevant(samples))
        added.push_back(add(sample));
    pointsAdded(added);
}

void PathCapture::pointerReleased(const PointerSample& last)
{
    const auto lifetime = this->lifetime();
    ended(add(relative(last)));
    if (!lifetime.expired())
        reset();
}

void PathCapture::pointerCanceled(const PointerSample& last)
{
    reset();
    _isInterrupted = last.isInterrupted;
    canceled();
}

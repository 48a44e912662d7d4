#include <toolkit/PointerSample.h>

#include <drawing/Conversions.h>

#include <QMouseEvent>
#include <QPointingDevice>

namespace {

PointerSample sampleAt(const QPointF& point, PointerType type, Qt::MouseButtons buttons, const QPointerEvent& event)
{
    PointerSample sample;
    sample.type = type;
    sample.point = toPortable(point);
    sample.buttons = buttons;
    sample.modifiers = event.modifiers();
    sample.timestampMs = event.timestamp();
    return sample;
}

} // namespace

PointerSample PointerSample::from(const QMouseEvent& event)
{
    return sampleAt(event.position(), PointerType::Mouse, event.buttons(), event);
}

PointerSample PointerSample::from(const QTabletEvent& event)
{
    PointerSample sample = sampleAt(event.position(), PointerType::Pen, event.buttons(), event);
    sample.isEraser = event.pointerType() == QPointingDevice::PointerType::Eraser;
    // Some pens report a pressure, but not the capability.
    if (event.pressure() > 0 || event.pointingDevice()->hasCapability(QInputDevice::Capability::Pressure))
        sample.pressure = ProportionF::clamp(static_cast<float>(event.pressure()));
    return sample;
}

PointerSample PointerSample::from(const QTouchEvent& event, const QEventPoint& finger)
{
    const Qt::MouseButton button = finger.state() == QEventPoint::Released ? Qt::NoButton : Qt::LeftButton;
    return sampleAt(finger.scenePosition(), PointerType::Touch, button, event);
}

PointerSample PointerSample::relativeTo(const QQuickItem& reference) const
{
    PointerSample sample = *this;
    sample.point = toPortable(reference.mapFromScene(toQt(point)));
    return sample;
}

#include <viewer/RotationDial.h>

void RotationDial::setService(std::shared_ptr<IRadialService> service)
{
    if (service == _service)
        return;
    const bool wasShown = _isShown;
    hide();
    _service = std::move(service);
    if (wasShown)
        show();
}

void RotationDial::show()
{
    _isShown = true;
    if (!_service)
        return;
    _entry = _service->addItem(IRadialService::PageRotation, QStringLiteral("Rotate Page"));
    _events[0] = _entry->rotated.subscribe([this](Angle delta) { rotateTo(rotation - delta / _entry->resolution()); });
    _events[1] = _entry->actioned.subscribe([this](const Point2D&) { rotateTo({}); });
}

void RotationDial::hide()
{
    _isShown = false;
    _events = {};
    if (const auto entry = std::exchange(_entry, nullptr))
        _service->removeItem(entry);
}

void RotationDial::rotateTo(Angle newRotation)
{
    rotation = newRotation;
    rotationChanged();
}

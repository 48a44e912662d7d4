#pragma once

#include <framework/Observable.h>
#include <geometry/Angle.h>
#include <geometry/Rectangle2D.h>

#include <memory>

// An entry in the menu of the wheel device. The selected entry receives the events of the wheel.
class IRadialServiceItem {
public:
    virtual ~IRadialServiceItem() = default;

    virtual QString label() const = 0;
    virtual Angle resolution() const = 0; // angle per step of the wheel
    virtual ObservableReadOnly<IRadialServiceItem, bool>& isSelected() = 0;

    Event<Angle> rotated; // positive or negative, depending on the direction
    Event<Point2D> actioned; // the wheel was clicked, with its position if it lies on the screen
};

// The wheel device, next to the screen or placed on it. Contact areas are in view coordinates.
class IRadialService {
public:
    virtual ~IRadialService() = default;

    virtual ObservableReadOnly<IRadialService, std::shared_ptr<IRadialServiceItem>>& selectedItem() = 0;

    Event<const Rectangle2D&> contactStarted;
    Event<const Rectangle2D&> contactChanged;
    Event<> contactLost;

    // `type` determines the icon and the resolution.
    virtual std::shared_ptr<IRadialServiceItem> addItem(int type, const QString& label) = 0;
    virtual void removeItem(const std::shared_ptr<IRadialServiceItem>& item) = 0;
    // Does nothing without a device.
    virtual void trySelectItem(const std::shared_ptr<IRadialServiceItem>& item) = 0;
};

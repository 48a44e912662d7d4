#pragma once

#include <framework/Observable.h>
#include <geometry/Angle.h>
#include <geometry/Rectangle2D.h>

#include <memory>

// Entry in the menu of the rotary dial (see `IRadialService`). The selected entry receives the events of the dial.
class IRadialServiceItem {
public:
    virtual ~IRadialServiceItem() = default;

    virtual QString label() const = 0;
    virtual Angle resolution() const = 0; // angle per step of the dial
    virtual ObservableReadOnly<IRadialServiceItem, bool>& isSelected() = 0;

    Event<Angle> rotated; // positive if counterclockwise
    Event<Point2D> actioned; // dial was pressed; passes its position, or the origin if it is not on the screen
};

// Rotary dial: an input device that can be turned and pressed, not a mouse wheel. While the dial is on the screen, the
// `contact…` events report the area that it covers, in view coordinates.
class IRadialService {
public:
    // Functions of the dial, for `addItem`. `RadialService.cpp` defines their icons and resolutions.
    enum ItemType { Protractor = 1, Opacity, Thickness, GridOverlay, PageRotation };

    virtual ~IRadialService() = default;

    virtual ObservableReadOnly<IRadialService, std::shared_ptr<IRadialServiceItem>>& selectedItem() = 0;

    Event<const Rectangle2D&> contactStarted;
    Event<const Rectangle2D&> contactChanged;
    Event<> contactLost;

    virtual std::shared_ptr<IRadialServiceItem> addItem(int type, const QString& label) = 0;
    virtual void removeItem(const std::shared_ptr<IRadialServiceItem>& item) = 0;
    // Does nothing if the item was removed.
    virtual void trySelectItem(const std::shared_ptr<IRadialServiceItem>& item) = 0;
};

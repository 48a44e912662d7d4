#pragma once

#include <services/IRadialService.h>

#include <array>

// The wheel device turns the pages, by a degree for each step, while its menu shows our entry. A click sets them
// upright again.
class RotationWheel {
public:
    void setService(std::shared_ptr<IRadialService> service);
    void show();
    void hide();

    // What the wheel has made of the pages.
    Angle rotation;
    Event<> turned;

private:
    void turnTo(Angle rotation);

    std::shared_ptr<IRadialService> _service;
    std::shared_ptr<IRadialServiceItem> _entry;
    std::array<Subscription, 2> _events;
    bool _isShown = false;
};

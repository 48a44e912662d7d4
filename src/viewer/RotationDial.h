#pragma once

#include <services/IRadialService.h>

#include <array>

// Rotates the pages with the rotary dial, by one degree per step, while the entry "Rotate Page" is selected in the menu
// of the device. A click resets the rotation.
class RotationDial {
public:
    void setService(std::shared_ptr<IRadialService> service);
    void show();
    void hide();

    Angle rotation;
    Event<> rotationChanged;

private:
    void rotateTo(Angle rotation);

    std::shared_ptr<IRadialService> _service;
    std::shared_ptr<IRadialServiceItem> _entry;
    std::array<Subscription, 2> _events;
    bool _isShown = false;
};

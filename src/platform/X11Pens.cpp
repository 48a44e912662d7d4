#include <platform/X11Pens.h>

#include <algorithm>
#include <QGuiApplication>
#include <QInputDevice>
#include <QLibraryInfo>
#include <QVersionNumber>
#include <xcb/xinput.h>

namespace {

bool isPen(quint16 id)
{
    return std::ranges::any_of(QInputDevice::devices(), [id](const QInputDevice* device) {
        using enum QInputDevice::DeviceType;
        return device->systemId() == id && (device->type() == Stylus || device->type() == Airbrush);
    });
}

} // namespace

bool X11Pens::isNeeded()
{
    return QGuiApplication::platformName() == u"xcb" && QLibraryInfo::version() < QVersionNumber(6, 8);
}

bool X11Pens::nativeEventFilter(const QByteArray&, void* message, qintptr*)
{
    // All events that are handled here have this layout, except XCB_INPUT_HIERARCHY.
    auto& event = *static_cast<xcb_input_button_press_event_t*>(message);
    if ((event.response_type & 0x7F) != XCB_GE_GENERIC)
        return false;
    if (event.event_type == XCB_INPUT_HIERARCHY) {
        constexpr quint32 addedOrRemoved =
            XCB_INPUT_HIERARCHY_MASK_SLAVE_ADDED | XCB_INPUT_HIERARCHY_MASK_SLAVE_REMOVED;
        if (static_cast<xcb_input_hierarchy_event_t*>(message)->flags & addedOrRemoved)
            _lostPresses = _pressed;
        return false;
    }
    const int type = event.event_type;
    const bool isTouch = type >= XCB_INPUT_TOUCH_BEGIN && type <= XCB_INPUT_TOUCH_END;
    if (!isTouch && !(type >= XCB_INPUT_BUTTON_PRESS && type <= XCB_INPUT_MOTION))
        return false;
    if (event.deviceid != event.sourceid)
        return false; // X11 sends each event twice, and Qt handles the second one, from the master pointer

    // If the pen is lifted while the window is hidden, X11 sends no release event. The next motion event shows that the
    // tip is no longer pressed.
    const std::pair tip(event.sourceid, 1U);
    auto* const buttons = reinterpret_cast<quint32*>(&event + 1);
    if (type == XCB_INPUT_MOTION && _pressed.contains(tip) && !(*buttons & 1U << tip.second)) {
        _pressed.erase(tip);
        if (_lostPresses.erase(tip))
            return false;
        event.event_type = XCB_INPUT_BUTTON_RELEASE;
        event.detail = tip.second;
        event.deviceid = XCB_INPUT_DEVICE_ALL;
        // Removes the coordinates from the event, so that Qt keeps the last position.
        std::fill_n(buttons + event.buttons_len, event.valuators_len, 0);
        return false;
    }

    const std::pair press(event.sourceid, event.detail);
    if (type == XCB_INPUT_TOUCH_BEGIN || (type == XCB_INPUT_BUTTON_PRESS && isPen(event.sourceid)))
        _pressed.insert(press);
    else if (type == XCB_INPUT_TOUCH_END || type == XCB_INPUT_BUTTON_RELEASE)
        _pressed.erase(press);
    const auto lost = type == XCB_INPUT_MOTION
        ? std::ranges::find(_lostPresses, event.sourceid, &Presses::value_type::first)
        : _lostPresses.find(press);
    if (lost == _lostPresses.end())
        return false;
    event.event_type = isTouch ? XCB_INPUT_TOUCH_BEGIN : XCB_INPUT_BUTTON_PRESS;
    event.detail = lost->second;
    event.deviceid = XCB_INPUT_DEVICE_ALL; // makes Qt handle this copy of the event, too
    _lostPresses.erase(lost);
    return false;
}

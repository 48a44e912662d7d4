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

bool X11Pens::areForgotten()
{
    return QGuiApplication::platformName() == u"xcb" && QLibraryInfo::version() < QVersionNumber(6, 8);
}

bool X11Pens::nativeEventFilter(const QByteArray&, void* message, qintptr*)
{
    auto& event = *static_cast<xcb_input_button_press_event_t*>(message); // those of moves and releases are alike
    if ((event.response_type & 0x7F) != XCB_GE_GENERIC)
        return false;
    if (event.event_type == XCB_INPUT_HIERARCHY) {
        constexpr quint32 comesOrGoes = XCB_INPUT_HIERARCHY_MASK_SLAVE_ADDED | XCB_INPUT_HIERARCHY_MASK_SLAVE_REMOVED;
        if (static_cast<xcb_input_hierarchy_event_t*>(message)->flags & comesOrGoes)
            _forgotten = _pressed;
        return false;
    }
    const bool isOfButton = event.event_type == XCB_INPUT_BUTTON_PRESS || event.event_type == XCB_INPUT_BUTTON_RELEASE;
    if (!isOfButton && event.event_type != XCB_INPUT_MOTION)
        return false;
    if (event.deviceid == event.sourceid)
        return false; // each comes twice, and Qt hears the one of the pointer that all devices share

    const std::pair button(event.sourceid, event.detail);
    if (event.event_type == XCB_INPUT_BUTTON_PRESS) {
        if (isPen(event.sourceid))
            _pressed.insert(button);
    } else if (event.event_type == XCB_INPUT_BUTTON_RELEASE) {
        _pressed.erase(button);
        if (_forgotten.erase(button))
            event.event_type = XCB_INPUT_MOTION; // Qt would take it for a press
    } else if (const auto lost = std::ranges::find(_forgotten, event.sourceid, &Buttons::value_type::first);
        lost != _forgotten.end()) {
        event.event_type = XCB_INPUT_BUTTON_PRESS;
        event.detail = lost->second;
        _forgotten.erase(lost);
    }
    return false;
}

#include <gtest/gtest.h>
#include <platform/X11Pens.h>
#include <qpa/qwindowsysteminterface.h>
#include <QPointingDevice>
#include <xcb/xinput.h>

namespace {

constexpr quint16 masterPointer = 2;
const std::map<std::string, quint16> kinds{{"press", XCB_INPUT_BUTTON_PRESS}, {"release", XCB_INPUT_BUTTON_RELEASE},
    {"move", XCB_INPUT_MOTION}, {"touch", XCB_INPUT_TOUCH_BEGIN}, {"slide", XCB_INPUT_TOUCH_UPDATE},
    {"lift", XCB_INPUT_TOUCH_END}, {"device", XCB_INPUT_HIERARCHY}};

struct DeviceEvent : xcb_input_button_press_event_t {
    quint32 buttons; // bit mask of the pressed buttons
};

// Passes the events in `sent` to the filter, and returns those that Qt receives. Each event consists of its kind and
// the number of its button or touch point. "unseen" releases a button while the window is hidden, so that X11 sends no
// event.
std::string filteredEvents(const std::string& sent, quint16 device)
{
    X11Pens pens;
    std::string received;
    std::stringstream words(sent);
    std::string kind;
    quint32 down = 0;
    for (quint32 button = 0; words >> kind >> button;) {
        if (kind == "press")
            down |= 1U << button;
        else if (kind == "release" || kind == "unseen")
            down &= ~(1U << button);
        if (kind == "unseen")
            continue;
        DeviceEvent event{};
        event.buttons_len = 1;
        event.buttons = down;
        event.response_type = XCB_GE_GENERIC;
        event.event_type = kinds.at(kind);
        if (kind == "device") {
            reinterpret_cast<xcb_input_hierarchy_event_t&>(event).flags = XCB_INPUT_HIERARCHY_MASK_SLAVE_ADDED;
            pens.nativeEventFilter({}, &event, nullptr);
            continue;
        }
        for (const quint16 receiver : {device, masterPointer}) {
            event.event_type = kinds.at(kind);
            event.detail = button;
            event.sourceid = device;
            event.deviceid = receiver;
            pens.nativeEventFilter({}, &event, nullptr);
            if (event.deviceid == device)
                continue; // Qt only receives the events of the master pointer
            const auto isSameType = [&](const auto& known) { return known.second == event.event_type; };
            received += std::ranges::find_if(kinds, isSameType)->first + " " + std::to_string(event.detail) + " ";
        }
    }
    return received;
}

} // namespace

// When a device is added, Qt forgets the pressed buttons, and then treats a release as a press. While the window is
// hidden, Qt receives no button events.
TEST(X11Pens, pressesThatQtHasForgottenAreReportedAgain)
{
    using enum QInputDevice::DeviceType;
    const QPointingDevice pen("pen", 10, Stylus, QPointingDevice::PointerType::Pen, {}, 1, 3);
    const QPointingDevice mouse("mouse", 11, Mouse, QPointingDevice::PointerType::Generic, {}, 1, 3);
    QWindowSystemInterface::registerInputDevice(&pen);
    QWindowSystemInterface::registerInputDevice(&mouse);
    struct Case {
        std::string sent;
        std::string received;
    };
    for (const auto& [sent, received] : {
             Case{"press 1 device 0 move 0 move 0 release 1 ", "press 1 press 1 move 0 move 0 release 1 "},
             Case{"press 1 device 0 release 1 move 0 ", "press 1 press 1 release 1 move 0 "},
             Case{"press 1 press 3 device 0 move 0 move 0 ", "press 1 press 3 press 1 move 0 press 3 move 0 "},
             Case{"press 1 release 1 device 0 move 0 press 1 ", "press 1 release 1 move 0 press 1 "},
             Case{"press 1 unseen 1 move 0 move 0 press 1 ", "press 1 release 1 move 0 move 0 press 1 "},
             Case{"press 1 unseen 1 device 0 move 0 press 1 ", "press 1 move 0 press 1 "},
             Case{"touch 7 touch 8 device 0 slide 8 slide 8 lift 7 ",
                 "touch 7 touch 8 touch 8 slide 8 slide 8 touch 7 lift 7 "},
         })
        EXPECT_EQ(filteredEvents(sent, 10), received) << sent;
    // Qt handles the buttons of a mouse correctly on its own.
    EXPECT_EQ(filteredEvents("press 1 device 0 move 0 release 1 ", 11), "press 1 move 0 release 1 ");
}

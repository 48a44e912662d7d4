#include <gtest/gtest.h>
#include <OtherScreen.h>

TEST(OtherScreenTest, differentScreensAreDetectedFromTheEnvironment)
{
    const struct {
        const char* there;
        const char* here;
        bool areTwo;
    } cases[]{
        {"DISPLAY=:0 WAYLAND_DISPLAY=wayland-0", "DISPLAY=localhost:10.0", true}, // SSH with X11 forwarding
        {"DISPLAY=:0.0", "DISPLAY=:10.0", true}, // remote desktop
        {"DISPLAY=:0 WAYLAND_DISPLAY=wayland-0", "DISPLAY=:1 WAYLAND_DISPLAY=wayland-1", true},
        {"DISPLAY=:0", "DISPLAY=:0.1", false}, // two screens of the same X display
        {"DISPLAY=:0", "DISPLAY=unix:0.0", false},
        {"DISPLAY=:0 WAYLAND_DISPLAY=wayland-0", "DISPLAY=:0", false},
        {"DISPLAY=:0", "WAYLAND_DISPLAY=wayland-0", false}, // launchers may omit one of the variables
        // Outdated DISPLAY of the last session.
        {"DISPLAY=:0 WAYLAND_DISPLAY=wayland-0", "DISPLAY=:1 WAYLAND_DISPLAY=wayland-0", false},
        // Two SSH connections, which may come from the same computer.
        {"DISPLAY=localhost:10.0", "DISPLAY=localhost:11.0", false},
        // The environment of a process is not readable if it belongs to another user or has just ended.
        {"", "DISPLAY=:0", false},
        {"DISPLAY=", "DISPLAY=:0", false},
    };
    for (const auto& [there, here, areTwo] : cases) {
        const auto one = QByteArray(there).split(' ');
        const auto other = QByteArray(here).split(' ');
        EXPECT_EQ(areOnDifferentDisplays(one, other), areTwo) << there << " | " << here;
        EXPECT_EQ(areOnDifferentDisplays(other, one), areTwo) << here << " | " << there;
    }
}

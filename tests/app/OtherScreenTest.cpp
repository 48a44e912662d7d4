#include <gtest/gtest.h>
#include <OtherScreen.h>

TEST(OtherScreenTest, onlyWhoSitsElsewhereHasAnotherScreen)
{
    const struct {
        const char* there;
        const char* here;
        bool areTwo;
    } cases[]{
        {"DISPLAY=:0 WAYLAND_DISPLAY=wayland-0", "DISPLAY=localhost:10.0", true}, // ssh
        {"DISPLAY=:0.0", "DISPLAY=:10.0", true}, // a remote desktop
        {"DISPLAY=:0 WAYLAND_DISPLAY=wayland-0", "DISPLAY=:1 WAYLAND_DISPLAY=wayland-1", true},
        {"DISPLAY=:0", "DISPLAY=:0.1", false}, // two monitors of one desktop
        {"DISPLAY=:0", "DISPLAY=unix:0.0", false},
        {"DISPLAY=:0 WAYLAND_DISPLAY=wayland-0", "DISPLAY=:0", false},
        {"DISPLAY=:0", "WAYLAND_DISPLAY=wayland-0", false}, // launchers may leave out one
        {"DISPLAY=:0 WAYLAND_DISPLAY=wayland-0", "DISPLAY=:1 WAYLAND_DISPLAY=wayland-0", false}, // of the last session
        {"DISPLAY=localhost:10.0", "DISPLAY=localhost:11.0", false}, // two terminals beside each other
        {"", "DISPLAY=:0", false}, // another user's, or it has just ended
        {"DISPLAY=", "DISPLAY=:0", false},
    };
    for (const auto& [there, here, areTwo] : cases) {
        const auto one = QByteArray(there).split(' ');
        const auto other = QByteArray(here).split(' ');
        EXPECT_EQ(areOnTwoScreens(one, other), areTwo) << there << " | " << here;
        EXPECT_EQ(areOnTwoScreens(other, one), areTwo) << here << " | " << there;
    }
}

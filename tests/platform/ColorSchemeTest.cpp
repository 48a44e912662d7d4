#include "SessionBus.h"

#include <gtest/gtest.h>
#include <platform/ColorScheme.h>
#include <QDBusVariant>
#include <QGuiApplication>
#include <QPalette>
#include <support/Await.h>

namespace {

// Settings portal of a desktop, on a D-Bus session bus of its own.
class SettingsPortal : public QObject {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.freedesktop.portal.Settings")

public:
    explicit SettingsPortal(uint wanted) : _wanted(wanted)
    {
        _bus.offer("org.freedesktop.portal.Desktop", "/org/freedesktop/portal/desktop", this);
    }
    void change(uint wanted)
    {
        _wanted = wanted;
        Q_EMIT SettingChanged("org.freedesktop.appearance", "color-scheme", QDBusVariant(wanted));
    }

public Q_SLOTS:
    QDBusVariant Read(const QString&, const QString&)
    {
        return QDBusVariant(QVariant::fromValue(QDBusVariant(_wanted)));
    }

Q_SIGNALS:
    void SettingChanged(const QString& area, const QString& key, const QDBusVariant& value);

private:
    SessionBus _bus;
    uint _wanted;
};

bool waitForPalette(bool isDark)
{
    return waitUntil([&] { return (QGuiApplication::palette().window().color().lightness() < 128) == isDark; }, 3000);
}

} // namespace

TEST(ColorScheme, paletteFollowsTheColorSchemeOfTheDesktop)
{
    constexpr uint noPreference = 0; // "no preference", which most desktops report after dark mode was switched off
    constexpr uint dark = 1;
    constexpr uint light = 2;
    SettingsPortal portal(dark);
    if (!SessionBus::isReached("org.freedesktop.portal.Desktop"))
        GTEST_SKIP() << "An earlier test has connected this process to another bus: run this one alone.";
    const ColorScheme scheme;
    EXPECT_TRUE(waitForPalette(true));
    for (const uint wanted : {noPreference, dark, light}) {
        portal.change(wanted);
        EXPECT_TRUE(waitForPalette(wanted == dark)) << wanted;
    }
    QGuiApplication::setPalette(QPalette());
}

#include "ColorSchemeTest.moc"

#include <platform/ColorScheme.h>

#include <QDBusConnection>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QGuiApplication>
#include <QPalette>

namespace {

const auto desktop = QStringLiteral("org.freedesktop.portal.Desktop");
const auto desktopPath = QStringLiteral("/org/freedesktop/portal/desktop");
const auto settings = QStringLiteral("org.freedesktop.portal.Settings");
const auto appearance = QStringLiteral("org.freedesktop.appearance");
const auto scheme = QStringLiteral("color-scheme");
constexpr uint wantsDark = 1;

} // namespace

ColorScheme::ColorScheme()
{
    auto bus = QDBusConnection::sessionBus();
    bus.connect(
        desktop, desktopPath, settings, QStringLiteral("SettingChanged"), this, SLOT(onSettingChanged(QDBusMessage)));
    auto request = QDBusMessage::createMethodCall(desktop, desktopPath, settings, QStringLiteral("Read"));
    request.setArguments({appearance, scheme});
    const auto* reply = new QDBusPendingCallWatcher(bus.asyncCall(request), this);
    connect(reply, &QDBusPendingCallWatcher::finished, this, [this](QDBusPendingCallWatcher* call) {
        if (const QDBusPendingReply<QDBusVariant> value = *call; value.isValid())
            applyScheme(value.value().variant());
        call->deleteLater();
    });
}

void ColorScheme::onSettingChanged(const QDBusMessage& change)
{
    const auto setting = change.arguments();
    if (setting.size() == 3 && setting[0] == appearance && setting[1] == scheme)
        applyScheme(setting[2]);
}

void ColorScheme::applyScheme(QVariant setting)
{
    // The portal's `Read` method returns a variant within a variant.
    while (setting.canConvert<QDBusVariant>())
        setting = setting.value<QDBusVariant>().variant();
    const bool isDark = setting.toUInt() == wantsDark;
    if (!isDark && !_hasBeenDark)
        return; // keeps the palette of the desktop
    _hasBeenDark = true;
    const QPalette dark(QColor(0x2d, 0x31, 0x32), QColor(0x23, 0x26, 0x27));
    const QPalette light(QColor(0xff, 0xff, 0xff), QColor(0xfa, 0xfb, 0xfa));
    QGuiApplication::setPalette(isDark ? dark : light);
}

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
    bus.connect(desktop, desktopPath, settings, QStringLiteral("SettingChanged"), this,
        SLOT(onSettingChanged(QString, QString, QDBusVariant)));
    auto question = QDBusMessage::createMethodCall(desktop, desktopPath, settings, QStringLiteral("Read"));
    question.setArguments({appearance, scheme});
    const auto* answer = new QDBusPendingCallWatcher(bus.asyncCall(question), this);
    connect(answer, &QDBusPendingCallWatcher::finished, this, [this](QDBusPendingCallWatcher* call) {
        if (const QDBusPendingReply<QDBusVariant> value = *call; value.isValid())
            onSettingChanged(appearance, scheme, value.value());
        call->deleteLater();
    });
}

void ColorScheme::onSettingChanged(const QString& area, const QString& key, const QDBusVariant& value)
{
    if (area != appearance || key != scheme)
        return;
    QVariant wanted = value.variant();
    if (wanted.canConvert<QDBusVariant>()) // an answer is wrapped twice
        wanted = wanted.value<QDBusVariant>().variant();
    const QPalette dark(QColor(0x2d, 0x31, 0x32), QColor(0x23, 0x26, 0x27));
    QGuiApplication::setPalette(wanted.toUInt() == wantsDark ? dark : QPalette());
}

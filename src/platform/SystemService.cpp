#include <framework/Guard.h>
#include <framework/Logger.h>
#include <platform/SystemService.h>

#include <algorithm>
#include <QDesktopServices>
#include <QFile>
#include <QGuiApplication>
#include <QInputDevice>
#include <QNetworkInformation>
#include <QNetworkInterface>
#include <QScreen>
#include <QSysInfo>
#include <QUrlQuery>
#include <QUuid>

namespace {

const auto unknown = QStringLiteral("(Unknown)");

// Whether the text is a default that manufacturers leave in fields that they do not fill in.
bool isPlaceholder(const QString& text)
{
    static const QStringList placeholders = {
        QStringLiteral("To Be Filled By O.E.M."), QStringLiteral("Default string"), QStringLiteral("Not Specified")};
    return placeholders.contains(text, Qt::CaseInsensitive);
}

QString firmwareField(const char* name)
{
    QFile file(QStringLiteral("/sys/class/dmi/id/") + QLatin1String(name));
    if (!file.open(QIODevice::ReadOnly))
        return {};
    const auto text = QString::fromUtf8(file.readAll()).trimmed();
    return isPlaceholder(text) ? QString() : text;
}

// Returns the first field that identifies the model. Skips fields that contain only the name of a product line.
QString modelOf(const SystemService::DeviceNames& names)
{
    const QString candidates[] = {
        names.productName.trimmed(), QString(names.sku).replace(u'_', u' ').trimmed(), names.modelName};
    for (const auto& candidate : candidates)
        if (!candidate.isEmpty() && candidate.compare(QStringLiteral("surface"), Qt::CaseInsensitive) != 0)
            return candidate;
    if (std::ranges::all_of(candidates, &QString::isEmpty))
        return names.modelNumber.isEmpty() ? unknown : names.modelNumber;
    return names.modelNumber.toInt() != 0 ? QStringLiteral("Surface %1").arg(names.modelNumber)
                                          : QStringLiteral("Surface");
}

bool hasDevice(QInputDevice::DeviceType type)
{
    return std::ranges::any_of(QInputDevice::devices(), [type](const auto* device) { return device->type() == type; });
}

// Returns the network adapters that are connected, without the loopback device.
std::vector<QNetworkInterface> networkAdapters()
{
    std::vector<QNetworkInterface> adapters;
    for (const auto& adapter : QNetworkInterface::allInterfaces()) {
        const auto flags = adapter.flags();
        if (flags.testFlag(QNetworkInterface::IsRunning) && !flags.testFlag(QNetworkInterface::IsLoopBack)
            && !adapter.addressEntries().isEmpty())
            adapters.push_back(adapter);
    }
    return adapters;
}

// Keeps only the harmless headers of a mailto link, because some mail programs would attach local files that a link
// names.
QUrlQuery harmlessHeaders(const QUrl& mailtoUrl)
{
    static const QStringList harmless{QStringLiteral("to"), QStringLiteral("cc"), QStringLiteral("bcc"),
        QStringLiteral("subject"), QStringLiteral("body")};
    QUrlQuery headers;
    for (const auto& [name, value] : QUrlQuery(mailtoUrl).queryItems(QUrl::FullyEncoded))
        if (harmless.contains(QUrl::fromPercentEncoding(name.toUtf8()), Qt::CaseInsensitive))
            headers.addQueryItem(name, value);
    return headers;
}

} // namespace

Task<std::shared_ptr<SystemService>> SystemService::createService()
{
    const DeviceNames names{firmwareField("sys_vendor"), firmwareField("product_name"), firmwareField("product_sku"),
        firmwareField("product_family"), firmwareField("product_version")};
    co_return std::make_shared<SystemService>(names);
}

SystemService::SystemService(const DeviceNames& names)
    : _manufacturer(names.manufacturer.trimmed().isEmpty() ? unknown : names.manufacturer.trimmed()),
      _model(modelOf(names))
{
    QObject::connect(qGuiApp, &QGuiApplication::primaryScreenChanged, &_screenEvents, [this] {
        subscribeToScreen();
        dpiChanged();
    });
    subscribeToScreen();
}

void SystemService::subscribeToScreen()
{
    QObject::disconnect(_screenConnection);
    if (const auto* screen = QGuiApplication::primaryScreen())
        _screenConnection =
            QObject::connect(screen, &QScreen::logicalDotsPerInchChanged, &_screenEvents, [this] { dpiChanged(); });
}

bool SystemService::hasTouch() const
{
    return hasDevice(QInputDevice::DeviceType::TouchScreen);
}

bool SystemService::hasPen() const
{
    return hasDevice(QInputDevice::DeviceType::Stylus) || hasDevice(QInputDevice::DeviceType::Airbrush);
}

bool SystemService::hasMouse() const
{
    return hasDevice(QInputDevice::DeviceType::Mouse);
}

bool SystemService::hasKeyboard() const
{
    return hasDevice(QInputDevice::DeviceType::Keyboard);
}

bool SystemService::hasInternetAccess() const
{
    QNetworkInformation::loadDefaultBackend(); // loaded on demand, because it needs further libraries
    const auto* network = QNetworkInformation::instance();
    const auto reachability = network ? network->reachability() : QNetworkInformation::Reachability::Unknown;
    if (reachability == QNetworkInformation::Reachability::Unknown)
        return !networkAdapters().empty();
    return reachability == QNetworkInformation::Reachability::Online || network->isBehindCaptivePortal();
}

QString SystemService::deviceFamily() const
{
    return QStringLiteral("Linux.Desktop");
}

QVersionNumber SystemService::operatingSystemVersion() const
{
    return QVersionNumber::fromString(QSysInfo::productVersion());
}

QString SystemService::architecture() const
{
    const auto name = QSysInfo::buildCpuArchitecture();
    if (name == u"x86_64")
        return QStringLiteral("X64");
    if (name == u"i386")
        return QStringLiteral("X86");
    return name.startsWith(u"arm") ? QStringLiteral("Arm") : QStringLiteral("Unknown");
}

QString SystemService::userAgent() const
{
    const auto version = operatingSystemVersion();
    return QStringLiteral("Mozilla/5.0 (Linux %1.%2%3; %4; %5; %6)")
        .arg(QString::number(version.majorVersion()), QString::number(version.minorVersion()),
            hasTouch() ? QStringLiteral("; Touch") : QString(), architecture(), _manufacturer, _model);
}

QString SystemService::appId() const
{
    return QGuiApplication::desktopFileName();
}

QVersionNumber SystemService::appVersion() const
{
    return QVersionNumber::fromString(QCoreApplication::applicationVersion());
}

QString SystemService::networkId() const
{
    const auto adapters = networkAdapters();
    if (adapters.empty()) {
        Logger::write(SeverityLevel::Warning, QStringLiteral("No network adapters found"));
        return {};
    }
    // Hashes the MAC address of the adapter, so that the address itself is not revealed.
    static const QUuid adapterIds(0xd6c0d2f4, 0x51a7, 0x4e0f, 0x9b, 0x6e, 0x3f, 0x0a, 0x7c, 0x15, 0x82, 0xbd);
    return QUuid::createUuidV5(adapterIds, adapters.front().hardwareAddress()).toString(QUuid::WithoutBraces);
}

float SystemService::dpi() const
{
    return static_cast<float>(96 * dpiScaleFactor());
}

double SystemService::dpiScaleFactor() const
{
    const auto* screen = QGuiApplication::primaryScreen();
    return screen ? screen->devicePixelRatio() : 1;
}

Task<> SystemService::navigateToUri(QUrl uri)
{
    // These addresses come from untrusted documents, so only a browser or a mail program may open them.
    static const QStringList schemes = {QStringLiteral("http"), QStringLiteral("https"), QStringLiteral("mailto")};
    Guard::isTrue(schemes.contains(uri.scheme()), QStringLiteral("Only web and email addresses can be opened."), "uri");
    if (uri.scheme() == u"mailto")
        uri.setQuery(harmlessHeaders(uri));
    co_await toUi();
    if (!QDesktopServices::openUrl(uri))
        throw InvalidOperationError(QStringLiteral("No application was found that can open this address."));
}

Task<> SystemService::navigateToStore(QString appId)
{
    QUrl page;
    page.setScheme(QStringLiteral("appstream"));
    page.setPath(appId);
    co_await toUi();
    QDesktopServices::openUrl(page);
}

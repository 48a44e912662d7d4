#include <context/analytics/AnalyticsController.h>
#include <context/settings/ISettings.h>
#include <context/tools/ToolKind.h>
#include <framework/IAnalyticsService.h>
#include <framework/Logger.h>
#include <services/ISystemService.h>

namespace {

// Names in the analytics reports, in the order of `AnalyticsCategory` and `FileOpenMethod`.
constexpr const char* categoryNames[] = {"App", "Navigation", "Workspace", "Document"};
constexpr const char* openMethodNames[] = {"Unknown", "Pinned", "Desktop", "ShareTarget", "PinnedFolder", "RecentFile"};

enum Dimension {
    DeviceType = 1,
    OsVersion = 5,
    InstallType = 7,
    ApplicationVersion = 11,
    BetaUser = 13,
    ApplicationVersion2 = 14
};

QString formatVersion(const QVersionNumber& version)
{
    return QStringLiteral("%1.%2.%3")
        .arg(version.majorVersion())
        .arg(version.minorVersion())
        .arg(version.microVersion());
}

// Logs exceptions of `describe`, because the analytics session can also start without a description of the device.
template <class F> void withLoggedFailure(F describe)
{
    try {
        describe();
    } catch (...) {
        Logger::write(std::current_exception(), true);
    }
}

} // namespace

IAnalyticsService& AnalyticsController::session()
{
    if (!_session) {
        _session = serviceFactory().createAnalyticsService();
        withLoggedFailure([&] { describeDevice(*_session); });
        withLoggedFailure([&] { describeVersion(*_session); });
        _session->startSession(context().settings().applicationId().toString(QUuid::WithoutBraces));
    }
    return *_session;
}

void AnalyticsController::describeDevice(IAnalyticsService& service)
{
    const auto system = serviceFactory().createSystemService();
    service.setDimension(DeviceType, system->deviceManufacturer() + ' ' + system->deviceModel());
    service.setDimension(OsVersion, formatVersion(system->operatingSystemVersion()));
    service.setDimension(BetaUser, context().isBeta() ? "True" : "False");
    service.setDimension(InstallType,
        context().isSideLoaded()         ? "Sideload"
            : context().isPreInstalled() ? "PreInstalled"
                                         : "StoreDownload");
    service.setDimension(ApplicationVersion, formatVersion(system->appVersion()));
}

// Pads the numbers with zeros, so that versions sort correctly as text.
void AnalyticsController::describeVersion(IAnalyticsService& service)
{
    const auto version = serviceFactory().createSystemService()->appVersion();
    service.setDimension(ApplicationVersion2,
        QStringLiteral("%1.%2.%3.")
            .arg(version.majorVersion(), 3, 10, QChar('0'))
            .arg(version.minorVersion(), 3, 10, QChar('0'))
            .arg(version.microVersion(), 3, 10, QChar('0')));
}

void AnalyticsController::trackScreen(const QString& name)
{
    runGuarded([&] { session().trackScreen(name); });
}

void AnalyticsController::trackEvent(AnalyticsCategory category, const QString& action, const QString& label)
{
    runGuarded([&] { session().trackEvent(categoryNames[int(category)], action, label); });
}

void AnalyticsController::trackTiming(
    AnalyticsCategory category, const QString& variable, std::chrono::milliseconds time)
{
    runGuarded([&] { session().trackTiming(categoryNames[int(category)], variable, time); });
}

void AnalyticsController::trackDocumentOpen(FileOpenMethod method)
{
    trackEvent(AnalyticsCategory::Document, "Open", openMethodNames[int(method)]);
}

void AnalyticsController::trackToolSelection(const std::shared_ptr<Tool>& tool)
{
    const auto* const kind = ToolKind::find(tool->type);
    if (!kind) {
        Logger::write(SeverityLevel::Warning, QStringLiteral("Unsupported tool type: %1").arg(int(tool->type)));
        return;
    }
    auto label = QString::fromLatin1(kind->analyticsName);
    if (kind->has(ToolKind::Sized))
        label += u'.' + QString::number(tool->thickness.value());
    if (kind->has(ToolKind::Translucent))
        label += u'.' + QString::number(tool->opacity.value());
    if (kind->has(ToolKind::Coloured))
        label += QStringLiteral(".#") + tool->color.value().hexRgb();
    trackEvent(AnalyticsCategory::Workspace, "Tool.SelectionChanged", label);
}

Task<> AnalyticsController::flush()
{
    return session().flush();
}

Task<> AnalyticsController::onSuspend()
{
    if (!_session) // no events since the start
        return completedTask();
    trackEvent(AnalyticsCategory::App, "Suspending", {});
    return _session->flush();
}

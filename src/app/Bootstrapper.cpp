#include "Bootstrapper.h"
#include "SheetDialogService.h"
#include "SheetPrintManager.h"

#include <framework/ReplaceFile.h>
#include <pdf/PdfRuduRasterizer.h>
#include <pdf/PdfService.h>
#include <platform/CameraService.h>
#include <platform/ClipboardService.h>
#include <platform/CryptoService.h>
#include <platform/FileService.h>
#include <platform/FileWrapper.h>
#include <platform/ShareService.h>
#include <platform/SystemService.h>
#include <platform/TerminalDialogService.h>
#include <platform/TileService.h>
#include <platform/ToastService.h>
#include <QCoreApplication>
#include <QJsonDocument>
#include <reporting/AnalyticsService.h>
#include <reporting/CampaignService.h>
#include <thread>

namespace {

const QString iconName = QStringLiteral("quillmark");

std::optional<bool> parseSwitch(const QString& argument, const QString& name)
{
    if (argument.contains(name + QStringLiteral("=True"), Qt::CaseInsensitive))
        return true;
    if (argument.contains(name + QStringLiteral("=False"), Qt::CaseInsensitive))
        return false;
    return std::nullopt;
}

// Reads the settings that an administrator or distributor has made for all users. Returns an empty object if there is
// no readable file.
QJsonObject readDeployment()
{
    const QString path = QCoreApplication::applicationDirPath() + QStringLiteral("/../share/quillmark/deployment.json");
    try {
        return QJsonDocument::fromJson(readFile(path).value_or(QByteArray())).object();
    } catch (...) {
        Logger::write(std::current_exception(), true);
        return {};
    }
}

// Returns a URL from the deployment settings. Accepts https only.
QUrl link(const QJsonObject& deployment, QStringView name)
{
    const QUrl address(deployment[name].toString(), QUrl::StrictMode);
    return address.scheme() == u"https" ? address : QUrl();
}

} // namespace

StartSwitches StartSwitches::parse(const QString& argument)
{
    return {.isFileLoggingEnabled = parseSwitch(argument, QStringLiteral("EnableFileLogging")),
        .isForceSaveAs = parseSwitch(argument, QStringLiteral("ForceSaveAs")),
        .isRecentFilesDisabled = parseSwitch(argument, QStringLiteral("DisableRecentFiles"))};
}

Bootstrapper::Bootstrapper(Interaction interaction, std::shared_ptr<IUserActivity> userActivity)
    : _interaction(interaction), _userActivity(std::move(userActivity)), _deployment(readDeployment()),
      _reporting(hasUser() ? _deployment : QJsonObject())
{
}

Task<> Bootstrapper::executeStrappingOfBoot(StartSwitches switches)
{
    const auto lock = co_await _locker.lock();
    if (_workspace)
        co_return;
    auto services = co_await createServices();
    services.isFileLoggingEnabled = switches.isFileLoggingEnabled;
    _context = co_await AppContext::create(services);
    auto& settings = _context->settings();
    _reporting.begin(services.fileService->localStore()->path(), settings.applicationId());
    if (switches.isForceSaveAs)
        settings.isForceSaveAs.set(*switches.isForceSaveAs);
    if (switches.isRecentFilesDisabled)
        settings.isRecentFilesDisabled.set(*switches.isRecentFilesDisabled);
    _workspace = makeShared<WorkspaceViewModel>(createPresentationServices(services), *_context);
    QObject::connect(_workspace.get(), &ViewModelBase::isActiveChanged, [start = _start] { start.complete(); });
}

Task<AppContextSettings> Bootstrapper::createServices()
{
    AppContextSettings services;
    services.fileService = std::make_shared<FileService>();
    const auto isOpen = [this](const QString& path) { return _context->documents().findTab(path) != nullptr; };
    services.systemService = co_await SystemService::createService();
    services.shareService = std::make_shared<ShareService>();
    services.cryptoService = std::make_shared<CryptoService>();
    services.tileServiceFactory = [] { return std::make_shared<TileService>(); };
    const auto workspace = [this] { return _workspace; };
    // A single service for the whole program, because it must exist as long as messages are waiting to be shown.
    std::shared_ptr<IDialogService> dialogs = std::make_shared<TerminalDialogService>();
    if (hasUser())
        dialogs = std::make_shared<SheetDialogService>(workspace, _start.task());
    services.dialogServiceFactory = [dialogs] { return dialogs; };
    services.pdfService = std::make_shared<PdfService>(std::make_shared<SheetPrintManager>(isOpen, dialogs, workspace));
    const auto alert = [dialogs](
                           const QString& title, const QString& message) { dialogs->send(title, message).forget(); };
    services.toastService = std::make_shared<ToastService>(iconName, alert);
    if (_reporting.analytics())
        services.analyticsService = _reporting.analytics();
    services.campaignService = _reporting.campaign();
    services.userActivity = _userActivity;
    services.isSideLoaded = _deployment[u"IsSideLoaded"].toBool();
    services.isPreInstalled = _deployment[u"IsPreInstalled"].toBool();
    services.isBeta = _deployment[u"IsBeta"].toBool();
    co_return services;
}

std::shared_ptr<RadialService> Bootstrapper::createRadialService()
{
    return std::make_shared<RadialService>(
        std::vector<std::shared_ptr<IRotaryDial>>{std::make_shared<RotaryDials>(), std::make_shared<RotaryDialKeys>()},
        RadialServiceItem::create);
}

PresentationServices Bootstrapper::createPresentationServices(const AppContextSettings& services)
{
    const auto radial = createRadialService();
    Deployment deployment{.help = link(_deployment, u"HelpAddress"),
        .releaseNotes = link(_deployment, u"ReleaseNotesAddress"),
        .otherProduct = link(_deployment, u"PinfolioAddress")};
    deployment.debugAuthorName = _deployment[u"DebugWord"].toString(deployment.debugAuthorName);
    return {.camera = std::make_shared<CameraService>(services.fileService, services.dialogServiceFactory()),
        .storage = services.fileService,
        .clipboard = std::make_shared<ClipboardService>(),
        .rasterizer = std::make_shared<PdfRuduRasterizer>(std::thread::hardware_concurrency()),
        .fileAt = [](const QString& path) { return makeShared<FileWrapper>(path, StorageType::External); },
        .deployment = std::move(deployment),
        .radial = radial,
        .rotaryDialMenu = radial};
}

#pragma once

#include <context/analytics/AnalyticsController.h>
#include <context/analytics/CampaignController.h>
#include <context/DataLock.h>
#include <context/documents/DocumentsController.h>
#include <context/files/FilesController.h>
#include <context/NavigationController.h>
#include <context/NotificationController.h>
#include <context/settings/SettingsController.h>
#include <context/tools/ToolsController.h>
#include <context/TranslationController.h>
#include <framework/DebugAnalyticsService.h>
#include <services/ICampaignService.h>
#include <services/IFileService.h>
#include <services/ISystemService.h>

#include <QDeadlineTimer>

class FileLoggingService;

// Services that `AppContext` needs, and facts about this installation.
struct AppContextSettings {
    std::shared_ptr<IFileService> fileService;
    std::shared_ptr<IPdfService> pdfService;
    std::shared_ptr<ISystemService> systemService;
    std::shared_ptr<IToastService> toastService;
    std::shared_ptr<IShareService> shareService;
    std::shared_ptr<ICryptoService> cryptoService;
    std::function<std::shared_ptr<ITileService>()> tileServiceFactory;
    std::function<std::shared_ptr<IDialogService>()> dialogServiceFactory;
    std::shared_ptr<IAnalyticsService> analyticsService = std::make_shared<DebugAnalyticsService>(false);
    std::shared_ptr<ICampaignService> campaignService = {}; // null if there is no mailing list
    std::shared_ptr<IUserActivity> userActivity = std::make_shared<IUserActivity>();

    std::optional<bool> isFileLoggingEnabled = {}; // if set, overwrites the stored setting `isFileLogEnabled`
    bool isSideLoaded = false;
    bool isPreInstalled = false;
    bool isBeta = false;
};

// Root object of the application state. Creates and initializes the controllers, and provides their data folders and
// services. Locks the data folders, because only one process may use them.
class AppContext : public IAppContext, public IServiceFactory {
public:
    // Finishes when the program is ready to use. Throws `InvalidOperationError` if another instance keeps the data
    // folders locked.
    static Task<std::shared_ptr<AppContext>> create(AppContextSettings settings);
    ~AppContext() override;

    bool isInitialized() const override { return _isInitialized; }
    bool isTouchEnabled() const override { return _services.systemService->hasTouch(); }

    IFiles& files() override { return _files; }
    IAnalytics& analytics() override { return _analytics; }
    ISettings& settings() override { return _settings; }
    ITranslation& translation() override { return _translation; }
    INotification& notifications() override { return _notifications; }
    INavigation& navigation() override { return _navigation; }
    ITools& tools() override { return _tools; }
    IDocuments& documents() override { return _documents; }
    ICampaign& campaign() override { return _campaign; }
    ISystemInfo& systemInfo() override { return *_services.systemService; }
    const IUserActivity& userActivity() const override { return *_services.userActivity; }

    bool isSideLoaded() const override { return _services.isSideLoaded; }
    bool isPreInstalled() const override { return _services.isPreInstalled; }
    bool isBeta() const override { return _services.isBeta; }

    void attachPreInitializer(Initializer initializer) override { _preInitializers.push_back(std::move(initializer)); }
    void attachPostInitializer(Initializer initializer) override
    {
        _postInitializers.push_back(std::move(initializer));
    }

    Task<> suspend() override;
    Task<> reset() override;

    // Removes the cached data and the access tokens of files that are neither open nor among the recent files, but
    // keeps unsaved work. Call it only while no file is being opened, because the data of that file would be removed,
    // too. Whatever is left when `end` expires is removed at the next start.
    Task<> trimData(QDeadlineTimer end = QDeadlineTimer(QDeadlineTimer::Forever));
    // Releases the data folders for the next instance. Call it as soon as everything is stored, because this process
    // may still take a while to end.
    void releaseData() { _dataLock->release(); }

private:
    AppContext(AppContextSettings services, std::shared_ptr<DataLock> dataLock);

    std::shared_ptr<IDirectory> localStorage() const override { return _localStorage; }
    std::shared_ptr<IDirectory> roamingStorage() const override { return _roamingStorage; }
    std::shared_ptr<IDirectory> temporaryStorage() const override { return _services.fileService->temporaryStore(); }
    std::shared_ptr<const DataLock> dataLock() const override { return _dataLock; }
    std::shared_ptr<ISystemService> createSystemService() override { return _services.systemService; }
    std::shared_ptr<IAnalyticsService> createAnalyticsService() override { return _services.analyticsService; }
    std::shared_ptr<IFileService> createFileService() override { return _services.fileService; }
    std::shared_ptr<IToastService> createToastService() override { return _services.toastService; }
    std::shared_ptr<IShareService> createShareService() override { return _services.shareService; }
    std::shared_ptr<ICryptoService> createCryptoService() override { return _services.cryptoService; }
    std::shared_ptr<IPdfService> createPdfService() override { return _services.pdfService; }
    std::shared_ptr<ICampaignService> createCampaignService() override { return _services.campaignService; }
    std::shared_ptr<ITileService> createTileService() override { return _services.tileServiceFactory(); }
    std::shared_ptr<IDialogService> createDialogService() override { return _services.dialogServiceFactory(); }

    Task<QByteArray> createThumbnail(
        std::shared_ptr<IFile> file, quint32 pageNumber, quint32 width, quint32 height, std::stop_token token) override;
    Task<QByteArray> createThumbnail(std::shared_ptr<IPdfDocument> document, quint32 pageNumber, quint32 width,
        quint32 height, std::stop_token token) override;
    Task<QByteArray> cachedThumbnailRead(
        QString key, quint32 pageNumber, quint32 width, quint32 height, std::stop_token token) override;
    Task<> cachedThumbnailWrite(QByteArray thumbnail, QString key, quint32 pageNumber, quint32 width, quint32 height,
        std::stop_token token) override;

    // Startup
    Task<> initialize();
    void updateLastUsedVersion();
    Task<> switchFileLog(bool isEnabled);
    static Task<> run(std::vector<Initializer>& initializers);
    Task<> cleanUp();
    Task<std::vector<QString>> stringsInMalformedFiles();
    Task<> alertMissingData();
    Task<> emptyTemporaryStorage();
    Task<std::shared_ptr<IDirectory>> openScratchDirectory();

    Task<std::vector<std::exception_ptr>> storeData();

    const AppContextSettings _services;
    const std::shared_ptr<DataLock> _dataLock;
    std::shared_ptr<IDirectory> _localStorage;
    std::shared_ptr<IDirectory> _roamingStorage;

    FilesController _files;
    AnalyticsController _analytics;
    SettingsController _settings;
    TranslationController _translation;
    NotificationController _notifications;
    NavigationController _navigation;
    ToolsController _tools;
    DocumentsController _documents;
    CampaignController _campaign;
    const std::vector<ControllerBase*> _controllers;
    const std::vector<ControllerBase*> _dataControllers; // controllers that store user data

    bool _isInitialized = false;
    std::vector<Initializer> _preInitializers;
    std::vector<Initializer> _postInitializers;

    AsyncLock _fileLogLock;
    std::shared_ptr<FileLoggingService> _fileLog;
    Subscription _fileLogChanged;
};

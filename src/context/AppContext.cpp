#include <context/AppContext.h>
#include <framework/ReplaceFile.h>
#include <framework/Steps.h>
#include <services/FileLoggingService.h>

#include <QUuid>

namespace {

std::shared_ptr<SettingsStore> openSettings(const IDirectory& folder)
{
    return SettingsStore::open(folder.path() + "/Settings.json");
}

QString textOf(const std::vector<std::exception_ptr>& failures)
{
    QString text;
    for (const auto& failure : failures)
        text += textForUser(failure) + QStringLiteral("\n\n");
    return text;
}

// Whether the folder of a document contains a working copy or an old version. These may be the only files with the
// user's annotations, even if the document is neither open nor among the recent files.
Task<bool> hasUserWork(std::shared_ptr<IDirectory> scratch, QString key)
{
    co_return co_await scratch->exists(key + '/' + DocumentScratch::fileName)
        || co_await scratch->exists(key + '/' + DocumentScratch::oldVersionName);
}

} // namespace

AppContext::AppContext(AppContextSettings services, std::shared_ptr<DataLock> dataLock)
    : _services(std::move(services)), _dataLock(std::move(dataLock)), _files(*this, *this), _analytics(*this, *this),
      _settings(*this, *this, openSettings(*_services.fileService->localStore()),
          openSettings(*_services.fileService->roamingStore())),
      _translation(*this, *this), _notifications(*this, *this), _navigation(*this, *this), _tools(*this, *this),
      _documents(*this, *this), _campaign(*this, *this),
      _controllers{&_files, &_analytics, &_settings, &_translation, &_notifications, &_navigation, &_tools, &_documents,
          &_campaign},
      _dataControllers{&_settings, &_files, &_tools, &_documents}
{
}

AppContext::~AppContext()
{
    if (_fileLog)
        Logger::detach(_fileLog);
    releaseData(); // explicitly, because a document that is still being stored may keep `_dataLock` alive
}

Task<std::shared_ptr<AppContext>> AppContext::create(AppContextSettings settings)
{
    auto dataLock = co_await DataLock::acquire(settings.fileService->localStore()->path());
    const std::shared_ptr<AppContext> context(new AppContext(std::move(settings), std::move(dataLock)));
    co_await context->initialize();
    co_return context;
}

Task<> AppContext::initialize()
{
    _isInitialized = true;
    auto& isFileLogEnabled = _settings.isFileLogEnabled;
    isFileLogEnabled.set(_services.isFileLoggingEnabled.value_or(isFileLogEnabled.value()));
    co_await withLoggedFailure(switchFileLog(isFileLogEnabled.value()));
    _fileLogChanged =
        isFileLogEnabled.changed.subscribe([this](bool, bool isEnabled) { switchFileLog(isEnabled).forget(); });
    updateLastUsedVersion();
    co_await run(_preInitializers);

    _localStorage = co_await _services.fileService->localStore()->createOrOpenDirectory("v2");
    _roamingStorage = co_await _services.fileService->roamingStore()->createOrOpenDirectory("v2");
    std::vector<Task<>> initializations;
    for (ControllerBase* controller : _controllers) {
        if (controller != &_documents)
            initializations.push_back(controller->initialize());
    }
    co_await all(std::move(initializations));
    co_await _documents.initialize(); // last, because it uses the files and the settings

    co_await cleanUp();
    withLoggedFailure(alertMissingData()).forget();
    co_await run(_postInitializers);
    const quint32 launches = _settings.timesLaunched.value();
    _settings.timesLaunched.set(std::max(launches, launches + 1)); // never wraps to 0, which would mean a first start
}

// Marks the news as unread if the major or minor version has changed.
void AppContext::updateLastUsedVersion()
{
    const auto version = _services.systemService->appVersion();
    const auto lastUsed = _settings.versionLastUsed();
    if (version.majorVersion() != lastUsed.majorVersion() || version.minorVersion() != lastUsed.minorVersion())
        _settings.hasSeenWhatsNew.set(false);
    _settings.setVersionLastUsed(version);
}

Task<> AppContext::switchFileLog(bool isEnabled)
{
    const auto lock = co_await _fileLogLock.lock();
    if (isEnabled == (_fileLog != nullptr))
        co_return;
    if (!isEnabled) {
        Logger::detach(std::exchange(_fileLog, nullptr));
        co_return;
    }
    const auto folder = _services.fileService->localStore();
    const auto file = co_await folder->createFile("Log.dat", CollisionOption::OpenIfExists);
    _fileLog = std::make_shared<FileLoggingService>(file);
    Logger::attach(_fileLog);
}

Task<> AppContext::run(std::vector<Initializer>& initializers)
{
    std::vector<Task<>> tasks;
    for (const auto& initializer : initializers)
        tasks.push_back(initializer());
    co_await all(std::move(tasks));
    initializers.clear();
}

Task<> AppContext::cleanUp()
{
    co_await withLoggedFailure(trimData());
    co_await withLoggedFailure(emptyTemporaryStorage());
}

Task<> AppContext::trimData(QDeadlineTimer end)
{
    const auto hasFailed = [](const ControllerBase* controller) { return !controller->failures().empty(); };
    if (std::ranges::any_of(_controllers, hasFailed))
        co_return;
    if (!(co_await DataLock::findTakeover(_dataLock)).isEmpty()) // another computer uses the folder now
        co_return;
    std::vector<QString> keys = co_await stringsInMalformedFiles();
    std::ranges::copy(_documents.getTabbedDocScratchDirNames(), std::back_inserter(keys));
    for (const auto& file : _files.recentFiles())
        keys.push_back(file->key);

    const auto scratch = co_await openScratchDirectory();
    for (const auto& item : co_await scratch->getItems()) {
        const QString key = item->name();
        if (item->itemType() != DirectoryItemType::Directory || std::ranges::find(keys, key) != keys.end())
            continue;
        if (end.hasExpired())
            co_return;
        if (co_await hasUserWork(scratch, key))
            keys.push_back(key);
        else
            co_await scratch->remove(key);
    }

    for (const auto& directory : _files.directories())
        keys.push_back(directory->key);
    _services.fileService->trimFutureAccess(keys);
}

// Returns all quoted strings in malformed JSON files, because some of them are the keys of documents. `trimData` keeps
// the data of these documents, so that nothing is lost if the user fixes the file.
Task<std::vector<QString>> AppContext::stringsInMalformedFiles()
{
    std::vector<QString> strings;
    for (const auto& item : co_await _localStorage->getItems()) {
        const auto file = std::dynamic_pointer_cast<IFile>(item);
        if (!file || !file->name().endsWith(malformedSuffix))
            continue;
        const QString text = co_await file->readText();
        std::ranges::copy(text.split(u'"', Qt::SkipEmptyParts), std::back_inserter(strings));
    }
    co_return strings;
}

Task<> AppContext::alertMissingData()
{
    std::vector<std::exception_ptr> failures;
    for (const ControllerBase* controller : _dataControllers)
        std::ranges::copy(controller->failures(), std::back_inserter(failures));
    if (failures.empty())
        co_return;
    const auto message =
        QStringLiteral("%1Quillmark will start without these files and leave them as they are. Until they can be "
                       "read, changes to your lists and settings will be lost when you close Quillmark.");
    co_await _notifications.alert(
        QStringLiteral("Some of your data cannot be read"), message.arg(textOf(failures)), SeverityLevel::Error);
}

// Deletes temporary files. Folders named by a UUID contain copies of shared documents. They are kept for a day, because
// a mail program may read an attachment only when it sends the message.
Task<> AppContext::emptyTemporaryStorage()
{
    const auto storage = temporaryStorage();
    const auto remove = [storage](QString name) -> Task<> { co_await storage->remove(std::move(name)); };
    co_await storage->deleteAny(".*"); // hidden files, which `getItems` does not return
    const auto yesterday = QDateTime::currentDateTime().addDays(-1);
    for (const auto& item : co_await storage->getItems())
        if (item->itemType() != DirectoryItemType::Directory || QUuid(item->name()).isNull()
            || item->dateCreated() < yesterday)
            co_await withLoggedFailure(remove(item->name()));
}

Task<> AppContext::suspend()
{
    std::vector<Task<>> tasks;
    for (ControllerBase* controller : _controllers)
        if (std::ranges::find(_dataControllers, controller) == _dataControllers.end())
            tasks.push_back(controller->suspend());
    const auto storing = storeData();
    co_await withLoggedFailure(all(std::move(tasks)));
    const auto failures = co_await storing;
    if (!failures.empty())
        std::rethrow_exception(failures.front());
}

// Stores all user data. On failure, asks the user whether to try again, to close without storing the rest, or to keep
// the program open. Returns the failures that the user has accepted. Throws `CanceledError` if the program stays open.
Task<std::vector<std::exception_ptr>> AppContext::storeData()
{
    while (true) {
        std::vector<Task<>> tasks;
        for (ControllerBase* controller : _dataControllers)
            tasks.push_back(controller->suspend());
        auto failures = co_await failuresOf(std::move(tasks));
        const std::vector<Task<>> settings{_settings.save()};
        std::ranges::move(co_await failuresOf(settings), std::back_inserter(failures));
        if (failures.empty())
            co_return failures;
        for (const auto& failure : failures)
            Logger::write(failure, true);

        const auto message = QStringLiteral("%1If you close Quillmark now, these changes will be lost.");
        const auto shouldRetry = co_await _notifications.confirm(QStringLiteral("Unable to keep changes"),
            message.arg(textOf(failures)), QStringLiteral("Try again"), QStringLiteral("Close anyway"),
            QStringLiteral("Don't close"), Enter::Saves);
        if (!shouldRetry)
            throw CanceledError();
        if (!*shouldRetry)
            co_return failures;
    }
}

Task<> AppContext::reset()
{
    resetRequested();
    std::vector<Task<>> tasks;
    for (ControllerBase* controller : _controllers)
        tasks.push_back(controller->reset());
    co_await all(std::move(tasks));
    // Removes the access tokens that are no longer needed. A reset keeps the tabs, the pinned folders and other
    // documents with the user's work, so their tokens must be kept, too.
    std::vector<QString> keys = _documents.getTabbedDocScratchDirNames();
    const auto scratch = co_await openScratchDirectory();
    for (const auto& item : co_await scratch->getItems())
        if (co_await hasUserWork(scratch, item->name()))
            keys.push_back(item->name());
    for (const auto& directory : _files.directories())
        keys.push_back(directory->key);
    _services.fileService->trimFutureAccess(keys);
}

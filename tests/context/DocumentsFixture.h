#pragma once

#include <context/analytics/IAnalytics.h>
#include <context/documents/DocumentsController.h>
#include <context/files/IFiles.h>
#include <context/INotification.h>
#include <context/settings/ISettings.h>
#include <context/settings/SettingsStore.h>
#include <deque>
#include <platform/FileService.h>
#include <services/IPrintManager.h>
#include <services/IShareService.h>
#include <set>
#include <support/ContextFixture.h>
#include <support/ScriptedAnswers.h>

class ScriptedUser : public ScriptedAnswers, public INotification {
public:
    void notify(QString, std::function<void()>) override { }
    void notify(QString, QString, std::function<void()>, bool) override { }
    Task<> alert(QString title, QString message, SeverityLevel) override
    {
        shown.push_back(title + u'|' + message);
        co_return;
    }
    Task<bool> confirm(QString title, QString message, QString acceptLabel, QString rejectLabel, Enter) override
    {
        co_return answer({title, message, acceptLabel, rejectLabel}).value_or(false);
    }
    Task<std::optional<bool>> confirm(
        QString title, QString message, QString acceptLabel, QString rejectLabel, QString cancelLabel, Enter) override
    {
        co_return answer({title, message, acceptLabel, rejectLabel, cancelLabel});
    }
};

// File service whose save dialogs are answered by the test.
class PickingFileService : public FileService {
public:
    std::deque<std::shared_ptr<IFile>> picks; // files that the user picks; the dialog is canceled if none is left
    std::vector<QString> suggestions;

    Task<std::shared_ptr<IFile>> browseForSave(std::vector<FileTypeChoice> fileTypes) override
    {
        return browseForSave(std::move(fileTypes), QString(), QString(), false);
    }
    Task<std::shared_ptr<IFile>> browseForSave(
        std::vector<FileTypeChoice>, QString name, QString folder, bool needsNewName) override
    {
        suggestions.push_back((needsNewName ? "beside " : "") + (folder.isEmpty() ? name : folder + u'/' + name));
        if (picks.empty())
            co_return nullptr;
        const auto pick = picks.front();
        picks.pop_front();
        co_return pick;
    }
};

class FakePrintManager : public IPrintManager {
public:
    std::vector<quint32> printedPages; // page count of each print job
    std::function<Task<>()> meanwhile; // called during each print job, before the last page is rendered

    Task<> print(PrintJob job) override
    {
        if (meanwhile)
            co_await meanwhile();
        (void)job.drawPage({.pageNumber = job.pageCount, .width = 2, .height = 2, .part = {0, 0, 2, 2}});
        printedPages.push_back(job.pageCount);
        job.completed();
    }
};

class FakeShareService : public IShareService {
public:
    std::vector<QString> names;
    std::set<QString> paths;
    bool isRefused = false;
    Task<> share(std::shared_ptr<IFile> file) override
    {
        if (isRefused)
            throw InvalidOperationError("Nobody takes it.");
        names.push_back(file->name());
        paths.insert(file->path());
        co_return;
    }
};

class RecentFiles : public IFiles {
public:
    explicit RecentFiles(IFileService& files) : _files(files) { }

    bool isDiskFull = false;

    const ReadOnlyObservableCollection<std::shared_ptr<UserPdfFile>>& recentFiles() const override { return _recent; }
    Task<Response<UserPdfFile>> getRecent(QString token) override
    {
        for (const auto& file : _recent)
            if (file->key == token)
                co_return file;
        co_return ContextResponseType::NotFound;
    }
    Task<Response<UserPdfFile>> addRecent(QString token) override
    {
        const auto record = UserPdfFile::create(co_await _files.getFile(token));
        record->key = token;
        _recent.insert(0, record);
        if (isDiskFull)
            throw StorageError("No space left on device");
        co_return record;
    }

    Task<ContextResponse> open(std::shared_ptr<UserFile>, bool) override { throw unexpected(); }
    Task<ContextResponse> openViaFileBrowser(bool, AcceptedFiles) override { throw unexpected(); }
    Task<Response<UserFile>> get(QString) override { throw unexpected(); }
    Task<std::shared_ptr<IFile>> pickFile() override { throw unexpected(); }
    Task<std::vector<std::shared_ptr<IFile>>> pickFiles() override { throw unexpected(); }
    Task<std::shared_ptr<IPdfDocument>> openPdf(std::shared_ptr<IFile>, std::shared_ptr<ContextDoc>) override
    {
        throw unexpected();
    }
    Task<> buildDocument(
        QString, std::shared_ptr<IFile>, BuildDocumentsData, std::stop_token, std::function<void(double)>) override
    {
        throw unexpected();
    }
    Task<ContextResponse> removeRecent(std::shared_ptr<UserPdfFile>) override { throw unexpected(); }
    Task<ContextResponse> clearRecent() override { throw unexpected(); }
    Task<ContextResponseWith<QByteArray>> getThumbnail(
        std::shared_ptr<UserFile>, quint32, quint32, quint32, std::stop_token) override
    {
        throw unexpected();
    }
    Task<ContextResponse> pin(std::shared_ptr<UserPdfFile>) override { throw unexpected(); }
    Task<ContextResponse> unpin(std::shared_ptr<UserPdfFile>) override { throw unexpected(); }
    Task<bool> isPinned(std::shared_ptr<UserPdfFile>) override { throw unexpected(); }
    Task<bool> isPinned(QString) override { throw unexpected(); }
    const ReadOnlyObservableCollection<std::shared_ptr<UserDirectory>>& directories() const override
    {
        throw unexpected();
    }
    Task<Response<UserDirectory>> addDirectory() override { throw unexpected(); }
    Task<ContextResponse> removeDirectory(std::shared_ptr<UserDirectory>) override { throw unexpected(); }
    AsyncEnumerator<std::shared_ptr<UserItemBase>> getItems(std::shared_ptr<UserDirectory>) override
    {
        throw unexpected();
    }

private:
    static InvalidOperationError unexpected() { return InvalidOperationError("No test needs this."); }

    IFileService& _files;
    ObservableCollection<std::shared_ptr<UserPdfFile>> _recent;
};

// Program context that only provides what the documents controller uses.
class DocumentsProgram : public IAppContext, public IServiceFactory, private IAnalytics {
    struct Settings : ISettings {
        using ISettings::ISettings;
        Task<> reset() override { return completedTask(); }
    };

    const std::shared_ptr<SettingsStore> _store;
    const std::shared_ptr<IDirectory> _local;
    const std::shared_ptr<IDirectory> _temporary;

public:
    explicit DocumentsProgram(const QString& folder)
        : _store(SettingsStore::open(folder + "/Settings.json")),
          _local(makeShared<DirectoryWrapper>(folder, StorageType::Local)),
          _temporary(makeShared<DirectoryWrapper>(folder + "/Temporary", StorageType::Temporary)),
          settings_(_store, _store)
    {
        settings_.setUserFirstName("Ann");
        await(controller.initialize());
    }
    ~DocumentsProgram() override
    {
        while (!controller.tabbedDocs().isEmpty())
            await(controller.removeContextDoc(controller.tabbedDocs().at(0), true));
        await(controller.suspend());
        await(_store->save());
    }

    const std::shared_ptr<PickingFileService> fileService = std::make_shared<PickingFileService>();
    const std::shared_ptr<FakePrintManager> printer = std::make_shared<FakePrintManager>();
    const std::shared_ptr<FakeShareService> sharing = std::make_shared<FakeShareService>();
    const std::shared_ptr<PdfService> pdfService = std::make_shared<PdfService>(printer);
    RecentFiles recent{*fileService};
    ScriptedUser user;
    FakeUserActivity userActivity_;
    Settings settings_;
    std::vector<QString> usageEvents;
    DocumentsController controller{*this, *this};

    IFiles& files() override { return recent; }
    IAnalytics& analytics() override { return *this; }
    ISettings& settings() override { return settings_; }
    INotification& notifications() override { return user; }
    const IUserActivity& userActivity() const override { return userActivity_; }
    std::shared_ptr<IDirectory> localStorage() const override { return _local; }
    std::shared_ptr<IDirectory> temporaryStorage() const override { return _temporary; }
    std::shared_ptr<const DataLock> dataLock() const override { return nullptr; }
    std::shared_ptr<IFileService> createFileService() override { return fileService; }
    std::shared_ptr<IShareService> createShareService() override { return sharing; }
    std::shared_ptr<IPdfService> createPdfService() override { return pdfService; }

private:
    void trackEvent(AnalyticsCategory, const QString& action, const QString& label) override
    {
        usageEvents.push_back(action + u' ' + label);
    }

    [[noreturn]] static void unexpected() { throw InvalidOperationError("No test needs this."); }

    void trackScreen(const QString&) override { unexpected(); }
    void trackTiming(AnalyticsCategory, const QString&, std::chrono::milliseconds) override { unexpected(); }
    void trackDocumentOpen(FileOpenMethod) override { unexpected(); }
    void trackToolSelection(const std::shared_ptr<Tool>&) override { unexpected(); }
    Task<> flush() override { unexpected(); }

    bool isInitialized() const override { unexpected(); }
    bool isTouchEnabled() const override { unexpected(); }
    ITranslation& translation() override { unexpected(); }
    INavigation& navigation() override { unexpected(); }
    ITools& tools() override { unexpected(); }
    IDocuments& documents() override { unexpected(); }
    ICampaign& campaign() override { unexpected(); }
    ISystemInfo& systemInfo() override { unexpected(); }
    bool isSideLoaded() const override { unexpected(); }
    bool isPreInstalled() const override { unexpected(); }
    bool isBeta() const override { unexpected(); }
    void attachPreInitializer(std::function<Task<>()>) override { unexpected(); }
    void attachPostInitializer(std::function<Task<>()>) override { unexpected(); }
    Task<> suspend() override { unexpected(); }
    Task<> reset() override { unexpected(); }

    std::shared_ptr<IDirectory> roamingStorage() const override { unexpected(); }
    std::shared_ptr<ISystemService> createSystemService() override { unexpected(); }
    std::shared_ptr<IAnalyticsService> createAnalyticsService() override { unexpected(); }
    std::shared_ptr<IToastService> createToastService() override { unexpected(); }
    std::shared_ptr<ICryptoService> createCryptoService() override { unexpected(); }
    std::shared_ptr<ICampaignService> createCampaignService() override { unexpected(); }
    std::shared_ptr<ITileService> createTileService() override { unexpected(); }
    std::shared_ptr<IDialogService> createDialogService() override { unexpected(); }
    Task<QByteArray> createThumbnail(std::shared_ptr<IFile>, quint32, quint32, quint32, std::stop_token) override
    {
        unexpected();
    }
    Task<QByteArray> createThumbnail(std::shared_ptr<IPdfDocument>, quint32, quint32, quint32, std::stop_token) override
    {
        unexpected();
    }
    Task<QByteArray> cachedThumbnailRead(QString, quint32, quint32, quint32, std::stop_token) override { unexpected(); }
    Task<> cachedThumbnailWrite(QByteArray, QString, quint32, quint32, quint32, std::stop_token) override
    {
        unexpected();
    }
};

// Tests the tabs of a running program with files of the user.
class DocumentsTest : public ContextTest {
protected:
    using Response = ContextResponseType;

    DocumentsProgram& program() { return *_programs.back(); }
    DocumentsController& documents() { return program().controller; }
    ScriptedUser& user() { return program().user; }

    // Restarts the program as after a crash. It finds only what was written to the disk.
    void restart()
    {
        const auto folder = path("Data %1").arg(_programs.size());
        if (!_programs.empty())
            copyFolder(program().localStorage()->path(), folder);
        _programs.push_back(std::make_unique<DocumentsProgram>(folder));
    }
    void SetUp() override
    {
        QDir().mkdir(path("Data 0"));
        restart();
    }

    // Opens the file in a tab and shows it, as the user would. `isDrawn` is false to simulate a crash before the page
    // is drawn.
    Doc openTab(std::shared_ptr<UserPdfFile> file, bool isDrawn = true)
    {
        file->key = await(program().fileService->addFutureAccess(file->data));
        const ContextDocStub stub{.isTemporary = false, .isModified = false, .sourceKey = file->key};
        const auto doc = await(documents().createContextDoc(file, stub)).result;
        await(documents().tabDocument(doc));
        await(documents().selectDocument(doc->docId));
        if (isDrawn)
            await(doc->onRendered());
        return doc;
    }
    Doc openTab(const QString& name, int pageCount = 1, bool isDrawn = true)
    {
        return openTab(createPdf(name, pageCount), isDrawn);
    }

    // Returns a line for each tab.
    std::vector<std::string> tabs()
    {
        std::vector<std::string> lines;
        for (const auto& doc : documents().tabbedDocs()) {
            auto line = doc->sourceName.value();
            line += doc->isTemporary() ? " temporary" : "";
            line += doc->hasUnsavedChanges.value() ? " changed" : "";
            line += doc == documents().selectedContextDoc().value() ? " selected" : "";
            lines.push_back(line.toStdString());
        }
        return lines;
    }

    Response save(const Doc& doc) { return await(documents().saveDocument(doc)).status; }
    Response close(const Doc& doc) { return await(documents().removeContextDoc(doc, false)).status; }

private:
    std::vector<std::unique_ptr<DocumentsProgram>> _programs;
};

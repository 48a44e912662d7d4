#include "App.h"

#include <framework/Delay.h>
#include <framework/KnownValue.h>
#include <framework/ScopedRelease.h>
#include <platform/FileWrapper.h>
#include <presentation/pages/PaperNames.h>
#include <QFileInfo>

using namespace std::chrono_literals;

namespace {

std::optional<PaperSize> extractPaperSize(const QString& name)
{
    const auto& sizes = IMain::pageSizes();
    const auto found = std::ranges::find(sizes, name, [](const PaperSize& size) { return nameOf(size.type()); });
    return found == sizes.end() ? std::nullopt : std::optional(*found);
}

} // namespace

Task<bool> App::ensureAppIsLaunched(StartSwitches switches, QStringList files)
{
    if (std::exchange(_hasBegunLaunch, true)) {
        co_await launched(); // throws if the first request fails
        co_return false;
    }
    try {
        _window.load();
        const auto booting = _bootstrapper.executeStrappingOfBoot(switches);
        co_await (_bootstrapper.hasUser() ? showSplashWhileBooting(booting) : booting);
        if (_bootstrapper.hasUser())
            co_await playSplash();
        // `openFiles` waits until the workspace is active, and then opens the files on the thread pool while the UI
        // thread creates the window.
        const auto opening = workspace().openFiles(filesAt(files));
        const auto activation = workspace().activate();
        _window.show(workspace());
        _launched.complete();
        co_await activation;
        co_await opening;
    } catch (...) {
        _launched.fail(std::current_exception());
        throw;
    }
    _bootstrapper.context().campaign().triggerUpdateCampaign();
    co_return true;
}

// Shows the splash screen if the start takes more than half a second.
Task<> App::showSplashWhileBooting(Task<> booting)
{
    std::stop_source booted;
    const ScopedRelease ending([booted]() mutable { booted.request_stop(); });
    showSplash(booted.get_token()).forget();
    co_await booting;
}

Task<> App::showSplash(std::stop_token booted)
{
    co_await delay(500ms, booted);
    _window.show(*_splash);
}

// Shows the news of a new version, and an introduction at the very first start. Failures are only logged, so that they
// do not keep users from their documents.
Task<> App::playSplash()
{
    const ISettings& settings = _bootstrapper.context().settings();
    const bool hasNews = !settings.hasSeenWhatsNew.value();
    const bool isFirstStart = settings.timesLaunched.value() <= 1;
    if (!hasNews && !isFirstStart)
        co_return;
    _window.show(*_splash);
    try {
        if (hasNews)
            co_await _splash->playWhatsNew(workspace().presentation(), isFirstStart);
        if (isFirstStart)
            co_await _splash->playIntro(workspace().presentation());
    } catch (const CanceledError&) {
        throw;
    } catch (...) {
        Logger::write(std::current_exception(), true);
    }
}

WorkspaceViewModel::Files App::filesAt(const QStringList& paths)
{
    WorkspaceViewModel::Files files;
    for (const QString& path : paths)
        files.push_back(UserFile::create(makeShared<FileWrapper>(path, StorageType::External)));
    return files;
}

Task<> App::onLaunched(QString tile)
{
    co_await ensureAppIsLaunched();
    if (tile.isEmpty())
        co_return;
    auto& context = _bootstrapper.context();
    const auto file = co_await context.files().get(tile);
    if (!file.isSuccessful()) {
        co_await context.notifications().alert(QStringLiteral("Quillmark cannot open your file"),
            QStringLiteral("The file that this shortcut opens was moved or deleted."), SeverityLevel::Error);
        co_return;
    }
    context.analytics().trackDocumentOpen(FileOpenMethod::Pinned);
    co_await workspace().openFile(file.result);
}

Task<> App::onFileActivated(QStringList paths)
{
    return openFiles(std::move(paths), FileOpenMethod::Desktop);
}

Task<> App::onShareTargetActivated(QStringList paths)
{
    return openFiles(std::move(paths), FileOpenMethod::ShareTarget);
}

Task<> App::openFiles(QStringList paths, FileOpenMethod method)
{
    const StartSwitches none;
    const bool areOpen = co_await ensureAppIsLaunched(none, paths);
    _bootstrapper.context().analytics().trackDocumentOpen(method);
    if (areOpen)
        co_return;
    co_await workspace().openFiles(filesAt(paths));
}

Task<> App::onActivated(QString argument)
{
    co_await ensureAppIsLaunched(StartSwitches::parse(argument));
}

Task<> App::processVoiceCommands(QString name, QStringList texts)
{
    co_await ensureAppIsLaunched();
    if (name == QStringLiteral("OpenRecent")) {
        const auto& recent = _bootstrapper.context().files().recentFiles();
        if (!recent.isEmpty())
            co_await workspace().openFile(recent.at(0));
        co_return;
    }
    const bool hasManyPages = name == QStringLiteral("CreateMultiPage");
    const auto size = extractPaperSize(texts.value(0));
    if (!size || (!hasManyPages && name != QStringLiteral("CreateSinglePage")))
        co_return;
    bool isNumber = false;
    const quint32 count = texts.value(1).toUInt(&isNumber);
    co_await createDocument(*size, hasManyPages && isNumber ? std::clamp<quint32>(count, 1, 1000) : 1);
}

Task<> App::createDocument(PaperSize size, quint32 pageCount)
{
    constexpr quint32 white = 0xFFFFFFFF;
    co_await delay(1s); // the user may still be speaking the voice command
    co_await _bootstrapper.context().documents().createAndSelectContextDoc(
        QStringLiteral("New Document"), pageCount, size, white);
}

Task<bool> App::onSuspending()
{
    if (!isRunning())
        co_return true;
    try {
        // Waits up to a second for running saves, because each of them may still open a dialog. `deactivate` closes a
        // dialog that is already open, but a dialog that appears later would keep the program running.
        const auto& tabs = _bootstrapper.context().documents().tabbedDocs();
        const auto isSaving = [](const auto& tab) { return tab->savingState.value() == LoadingState::Loading; };
        std::vector<std::shared_ptr<ContextDoc>> saving;
        std::ranges::copy_if(tabs, std::back_inserter(saving), isSaving);
        const QDeadlineTimer pause(1s);
        while (std::ranges::any_of(tabs, isSaving) && !workspace().dialogVM() && !pause.hasExpired())
            co_await delay(10ms);
        co_await workspace().deactivate();
        auto& context = _bootstrapper.context();
        // Reports failed saves with desktop notifications, because these stay visible after the program has ended.
        for (const auto& document : saving)
            if (document->savingState.value() == LoadingState::LoadFailed)
                context.notifications().notify(QStringLiteral("Unable to save"),
                    QStringLiteral("“%1” was not saved. It will be open again the next time you start Quillmark.")
                        .arg(document->sourceName.value()),
                    {}, false);
        // Removes the stored data of documents that are neither open nor among the recent files. Called after
        // `deactivate`, which saves both lists. Limited to a second, because a home folder on the network may be slow.
        // Skipped while files are being opened, because they may not be in a list yet.
        if (context.notifications().runningOperations.isEmpty())
            co_await withLoggedFailure(context.trimData(QDeadlineTimer(1s)));
        co_return true;
    } catch (const CanceledError&) {
        co_return false;
    } catch (...) {
        // The program can still end, because the next start restores the documents from their working copies.
        Logger::write(std::current_exception(), true);
    }
    co_await _bootstrapper.context().analytics().flush();
    co_return true;
}

Task<> App::onResuming()
{
    if (!isRunning())
        co_return;
    co_await workspace().activate();
    _bootstrapper.context().analytics().trackEvent(AnalyticsCategory::App, QStringLiteral("Resuming"));
}

// Stores all documents before the computer sleeps. Text editors and dialogs stay open, so that the user can continue
// afterwards. A stroke that the user is drawing is finished.
Task<> App::onBeforeSleep()
{
    if (!isRunning())
        co_return;
    const auto store = [](std::shared_ptr<ContextDoc> document) -> Task<> {
        if (auto* const view = document->view())
            co_await withLoggedFailure(view->finishOpenEditors()); // ends strokes, and stores the text of form fields
        co_await withLoggedFailure(document->openEditors.store()); // after a failure, the other edits are still saved
        const auto editLock = co_await document->lockEdits(); // waits for running edits
        co_await document->saveScratch();
    };
    const auto documents = _bootstrapper.context().documents().tabbedDocs().items();
    std::vector<Task<>> savings;
    for (const auto& document : documents)
        savings.push_back(withLoggedFailure(store(document)));
    co_await all(std::move(savings));
    for (const auto& document : documents) // wait for saves, because the drive may be disconnected after the sleep
        co_await document->untilSaved();
}

void App::onOrientationChanged(Qt::ScreenOrientation orientation)
{
    const QString name = enumeratorName(orientation);
    if (isRunning())
        _bootstrapper.context().analytics().trackEvent(
            AnalyticsCategory::App, QStringLiteral("OrientationChanged"), name.chopped(sizeof "Orientation" - 1));
}

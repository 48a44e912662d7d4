#include "App.h"

#include <framework/Delay.h>
#include <platform/FileWrapper.h>
#include <QFileInfo>

using namespace std::chrono_literals;

namespace {

std::optional<PaperSize> extractPaperSize(const QString& name)
{
    using enum PageType;
    static const std::map<QString, PageType> types{{"A0", A0}, {"A1", A1}, {"A2", A2}, {"A3", A3}, {"A4", A4},
        {"A5", A5}, {"B0", B0}, {"B1", B1}, {"B2", B2}, {"B3", B3}, {"B4", B4}, {"B5", B5}, {"US Letter", USLetter},
        {"US Legal", USLegal}};
    const auto type = types.find(name);
    return type == types.end() ? std::nullopt : std::optional(PaperSize(type->second));
}

} // namespace

// The engine opens documents on the pool while the window's markup is read here.
Task<> App::ensureAppIsLaunched(StartSwitches switches)
{
    const auto hold = co_await _launchLocker.lock();
    if (_hasLaunched)
        co_return;
    const auto booting = _bootstrapper.executeStrappingOfBoot(switches);
    _window.load();
    co_await booting;
    co_await workspace().activate();
    _window.show(workspace());
    _hasLaunched = true;
    _bootstrapper.context().campaign().triggerUpdateCampaign();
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
            QStringLiteral("The document of this launcher is no longer there."), SeverityLevel::Error);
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
    co_await ensureAppIsLaunched();
    _bootstrapper.context().analytics().trackDocumentOpen(method);
    for (const QString& path : paths)
        co_await workspace().openFile(UserFile::create(makeShared<FileWrapper>(path, StorageType::External)));
}

Task<> App::onActivated(QString argument)
{
    return ensureAppIsLaunched(StartSwitches::parse(argument));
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
    co_await delay(1s); // somebody may still be speaking
    co_await _bootstrapper.context().documents().createAndSelectContextDoc(
        QStringLiteral("New Document"), pageCount, size, white);
}

Task<> App::onSuspending()
{
    if (!_hasLaunched)
        co_return;
    try {
        co_await workspace().deactivate();
        co_return;
    } catch (...) {
        Logger::write(std::current_exception(), true); // the working copies are there all the same
    }
    co_await _bootstrapper.context().analytics().flush();
}

Task<> App::onResuming()
{
    if (!_hasLaunched)
        co_return;
    co_await workspace().activate();
    _bootstrapper.context().analytics().trackEvent(AnalyticsCategory::App, QStringLiteral("Resuming"));
}

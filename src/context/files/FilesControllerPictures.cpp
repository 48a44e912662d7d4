#include <context/files/FilesController.h>

#include <context/documents/DocumentScratch.h>
#include <context/documents/IDocuments.h>
#include <context/documents/ThumbCache.h>
#include <framework/Steps.h>
#include <services/IFileService.h>

#include <QUrl>
#include <ranges>

namespace {

// Subfolder of the local data folder, with the images of desktop shortcuts.
const auto tileImageFolder = QStringLiteral("Thumbnails");

QString tileImageName(const QString& key, Dimensions size)
{
    return QStringLiteral("%1/%2.%3x%4.png")
        .arg(tileImageFolder, key, QString::number(int(size.width())), QString::number(int(size.height())));
}

Task<> removeTileImages(std::shared_ptr<IDirectory> storage, QString key)
{
    const auto tileImages = co_await storage->createOrOpenDirectory(tileImageFolder);
    co_await tileImages->deleteAny(key + QStringLiteral(".*"));
}

} // namespace

Task<ContextResponse> FilesController::pin(std::shared_ptr<UserPdfFile> file)
{
    Guard::isNotNull(file, "file");
    throwIfNotInitialized();
    const auto source = requireFile(*file);
    co_await ensureKey(file);
    try {
        co_await createPinThumbnails(file->key, source);
    } catch (const AccessDeniedError&) {
        // The shortcut also works without new images.
    } catch (...) {
        Logger::write(std::current_exception(), true);
        showOpenFailure(QStringLiteral("Quillmark cannot access “%1”.").arg(file->name));
        co_return ContextResponseType::Failed;
    }
    if (!co_await serviceFactory().createTileService()->createOrUpdate(file->key, file->name, tileImages()))
        co_return ContextResponseType::Canceled;
    if (!recentFiles().contains(file)) {
        co_await updateOrCreateRecentFile(file->key, source);
        co_await _recentFiles->saveNow();
    }
    co_return ContextResponseType::Successful;
}

Task<> FilesController::createPinThumbnails(QString key, std::shared_ptr<IFile> file)
{
    const auto tiles = serviceFactory().createTileService();
    const auto pdfService = serviceFactory().createPdfService();
    const auto createImageFile = [storage = serviceFactory().localStorage(), key](Dimensions size) {
        return storage->createFile(tileImageName(key, size), CollisionOption::ReplaceExisting);
    };
    co_await toPool();
    co_await pdfService->createThumbnails(file, 1, tiles->supportedDimensions(), createImageFile);
    co_await toUi();
    co_await tiles->updateIfExists(key, file->name(), tileImages());
}

ITileService::CreateThumbnail FilesController::tileImages() const
{
    const auto folder = serviceFactory().localStorage()->path();
    return [folder](QString key, Dimensions size) -> Task<QUrl> {
        co_return QUrl::fromLocalFile(folder + u'/' + tileImageName(key, size));
    };
}

Task<ContextResponse> FilesController::unpin(std::shared_ptr<UserPdfFile> file)
{
    Guard::isNotNull(file, "file");
    const bool isRemoved = co_await serviceFactory().createTileService()->remove(file->key);
    if (isRemoved)
        co_await withLoggedFailure(removeTileImages(serviceFactory().localStorage(), file->key));
    co_return isRemoved ? ContextResponseType::Successful : ContextResponseType::Canceled;
}

Task<bool> FilesController::isPinned(std::shared_ptr<UserPdfFile> file)
{
    Guard::isNotNull(file, "file");
    if (file->key.isEmpty())
        file->key = co_await serviceFactory().createFileService()->checkFutureAccess(file->data);
    co_return !file->key.isEmpty() && co_await serviceFactory().createTileService()->exists(file->key);
}

Task<bool> FilesController::isPinned(QString token)
{
    const auto recent = co_await getRecent(token);
    co_return recent.isSuccessful() && co_await isPinned(recent.result);
}

// Saves the recent files, and shows them in the program's launcher. Failures are only logged, because `onSuspend`
// awaits this task, and must not fail because of it.
Task<> FilesController::saveRecentAndShowOnTile()
{
    co_await withLoggedFailure(_recentFiles->save());
    co_await withLoggedFailure(updatePrimaryTile());
}

Task<> FilesController::updatePrimaryTile()
{
    std::vector<QString> names;
    for (const auto& file : recentFiles().items() | std::views::take(3))
        names.push_back(file->name);
    co_await serviceFactory().createTileService()->updatePrimary(QStringLiteral("Recent Files"), names);
}

Task<ContextResponseWith<QByteArray>> FilesController::getThumbnail(
    std::shared_ptr<UserFile> file, quint32 pageNumber, quint32 width, quint32 height, std::stop_token token)
{
    Guard::isNotNull(file, "file");
    try {
        co_return co_await findOrCreateThumbnail(file, pageNumber, width, height, token);
    } catch (const CanceledError&) {
        co_return ContextResponseType::Canceled;
    } catch (const AccessDeniedError&) {
        co_return ContextResponseType::Unauthorized;
    } catch (const NotFoundError&) {
        co_return ContextResponseType::NotFound;
    } catch (...) {
        Logger::write(std::current_exception(), true);
        co_return ContextResponseType::Failed;
    }
}

Task<QByteArray> FilesController::findOrCreateThumbnail(
    std::shared_ptr<UserFile> file, quint32 pageNumber, quint32 width, quint32 height, std::stop_token token)
{
    auto& thumbnails = serviceFactory();
    const QString key = file->key;
    if (!key.isEmpty()) {
        // Looking for a cached thumbnail accesses the file, whose disk may not respond. Further requests for the same
        // file wait here, where they can be canceled.
        const auto cacheReadLock = co_await _cacheReadLock.lock(key, token);
        const auto cached = co_await thumbnails.cachedThumbnailRead(key, pageNumber, width, height, token);
        if (!cached.isEmpty() && isLargeEnough(cached, width, height))
            co_return cached;
    }
    const auto source = requireFile(*file);
    if (!std::dynamic_pointer_cast<UserPdfFile>(file)) // images are used as they are
        co_return co_await readBytes(source);

    // Waits if the tab of the file is being closed. Otherwise, `renderWithCrashMark` would mistake the mark file of the
    // tab for a sign of a crash.
    if (!key.isEmpty())
        co_await context().documents().untilClosed(key, token);
    const auto slot = co_await _thumbnailSlots.wait(token);
    const auto lock = co_await _thumbnailLock.lock(key.isEmpty() ? file->path : key, token);
    throwIfCancellationRequested(token);
    if (const auto tab = findTab(key)) {
        const auto thumbnail = co_await tab->thumbCache()->getThumb(pageNumber, width, height, token);
        throwIfCancellationRequested(token); // `getThumb` returns an empty array if it is canceled
        co_return thumbnail;
    }

    const auto render = [&] { return thumbnails.createThumbnail(source, pageNumber, width, height, token); };
    const auto thumbnail = key.isEmpty() ? co_await render() : co_await renderWithCrashMark(key, render);
    if (!key.isEmpty() && !thumbnail.isEmpty())
        co_await withLoggedFailure(thumbnails.cachedThumbnailWrite(thumbnail, key, pageNumber, width, height));
    co_return thumbnail;
}

// Renders a thumbnail while a mark file exists in the folder of the document. If rendering crashes the program, the
// next start finds the mark, and skips the document. Otherwise the program would crash at each start, because it shows
// the recent files first.
Task<QByteArray> FilesController::renderWithCrashMark(QString key, std::function<Task<QByteArray>()> render)
{
    co_await toPool(); // so that the mark file is also removed if the window is closed meanwhile
    const auto folder =
        co_await serviceFactory().localStorage()->createOrOpenDirectory(QStringLiteral("Scratch/") + key);
    DocumentScratch scratch(folder, serviceFactory().createPdfService());
    co_await scratch.initializeScratchFileFromScratchDir();
    QByteArray thumbnail;
    const auto renderThumbnail = [&]() -> Task<> { thumbnail = co_await render(); };
    if (!scratch.mayHaveCausedCrash())
        co_await scratch.runWithCrashMark(renderThumbnail);
    co_await scratch.removeCrashMark();
    co_return thumbnail;
}

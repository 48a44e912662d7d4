#include <framework/Guard.h>
#include <framework/ReplaceFile.h>
#include <framework/SafeName.h>
#include <framework/SharedObject.h>
#include <framework/Steps.h>
#include <platform/DirectoryWrapper.h>
#include <platform/FileService.h>
#include <platform/FileWrapper.h>

#include <filesystem>
#include <QGuiApplication>
#include <QStandardPaths>
#include <QWindow>

namespace {

using Item = std::shared_ptr<IDirectoryItem>;

// Beside the tabs, which lead nowhere without it. Earlier versions kept it in the state folder.
QString futureAccessPath(const IDirectory& folder)
{
    const auto name = QStringLiteral("/FutureAccess.json");
    const auto path = folder.path() + name;
    const auto state = qEnvironmentVariable("XDG_STATE_HOME", QDir::homePath() + QStringLiteral("/.local/state"));
    if (!QFileInfo::exists(path) && !QFileInfo(path).isSymLink())
        QFile::copy(state + QStringLiteral("/quillmark") + name, path);
    return path;
}

QString lastFolderPath()
{
    return DirectoryWrapper::createLocal()->path() + QStringLiteral("/LastFolder.txt");
}

// What a dialog's filter takes: desktops disagree on whether "*.pdf" is also "*.PDF".
QString patterns(const std::vector<QString>& extensions)
{
    QStringList result;
    for (const auto& extension : extensions)
        result << u'*' + extension << u'*' + extension.toUpper();
    return result.join(u' ');
}

// What a dialog for opening shows: these types under a name that the user knows.
QString filterOf(const std::vector<QString>& extensions)
{
    const auto accepts = [&](const char* extension) {
        return std::ranges::find(extensions, extension) != extensions.end();
    };
    const auto name = !accepts(".jpg") ? QStringLiteral("Documents")
        : accepts(".pdf")              ? QStringLiteral("PDF files and pictures")
                                       : QStringLiteral("Pictures");
    return QStringLiteral("%1 (%2)").arg(name, patterns(extensions));
}

// Shows the desktop's own dialog where there is one. Empty when the user cancels.
Task<QStringList> choose(std::shared_ptr<QFileDialog> dialog)
{
    const TaskSource<QStringList> answer;
    QObject::connect(dialog.get(), &QDialog::finished, [answer, dialog = dialog.get()](int result) {
        answer.complete(result == QDialog::Accepted ? dialog->selectedFiles() : QStringList());
    });
    dialog->winId(); // creates the window that the dialog belongs to
    dialog->windowHandle()->setTransientParent(QGuiApplication::focusWindow());
    dialog->open();
    co_return co_await answer.task();
}

Task<std::shared_ptr<IFile>> chooseTarget(std::shared_ptr<QFileDialog> dialog, std::vector<FileTypeChoice> fileTypes)
{
    QStringList filters;
    for (const auto& choice : fileTypes)
        filters << QStringLiteral("%1 (%2)").arg(choice.label, patterns(choice.extensions));
    dialog->setWindowTitle(QStringLiteral("Save as"));
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setNameFilters(filters);

    const auto chosen = co_await choose(dialog);
    if (chosen.isEmpty())
        co_return nullptr;
    const auto index = qMax(0, filters.indexOf(dialog->selectedNameFilter()));
    const auto extensions = fileTypes.empty() ? std::vector<QString>() : fileTypes[index].extensions;
    const auto hasExtension = std::ranges::any_of(
        extensions, [&](const QString& extension) { return chosen.first().endsWith(extension, Qt::CaseInsensitive); });

    co_await toPool();
    // The dialog asked about replacing the name as it was typed, not the one with an extension.
    const auto path = extensions.empty() || hasExtension
        ? createFileAt(chosen.first(), CollisionOption::OpenIfExists)
        : createFileAt(chosen.first() + extensions.front(), CollisionOption::GenerateUniqueName);
    co_return makeShared<FileWrapper>(path, StorageType::External);
}

// A folder's items, read when the first one is asked for.
struct Listing {
    QString folder;
    std::vector<QString> extensions;
    std::optional<std::vector<Item>> items;
    std::size_t next = 0;
};

Task<> nextItem(std::shared_ptr<Listing> listing, AsyncEnumeratorArgs<Item>& step)
{
    if (!listing->items) {
        co_await toPool();
        listing->items = itemsOf(listing->folder, StorageType::External, listing->extensions);
    }
    step.isValid = listing->next < listing->items->size();
    if (step.isValid)
        step.result = (*listing->items)[listing->next++];
}

} // namespace

QString lastFolder()
{
    QFile note(lastFolderPath());
    const QString last = note.open(QIODevice::ReadOnly) ? QString::fromUtf8(note.readAll()) : QString();
    if (QFileInfo(last).isDir())
        return last;
    const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    return QFileInfo::exists(documents) ? documents : QDir::homePath();
}

FileService::FileService()
    : _localStore(DirectoryWrapper::createLocal()), _roamingStore(DirectoryWrapper::createRoaming()),
      _temporaryStore(DirectoryWrapper::createTemporary()), _futureAccess(futureAccessPath(*_localStore))
{
}

std::shared_ptr<QFileDialog> FileService::createDialog(QFileDialog::FileMode mode)
{
    auto dialog = makeShared<QFileDialog>();
    dialog->setWindowTitle(QStringLiteral("Open"));
    dialog->setFileMode(mode);
    dialog->setOption(QFileDialog::HideNameFilterDetails);
    dialog->setDirectory(_lastFolder.isEmpty() ? lastFolder() : _lastFolder);
    QObject::connect(dialog.get(), &QFileDialog::filesSelected, dialog.get(),
        [self = shared_from_this()](
            const QStringList& chosen) { self->rememberFolder(QFileInfo(chosen.first()).absolutePath()).forget(); });
    return dialog;
}

Task<> FileService::rememberFolder(QString folder)
{
    if (std::exchange(_lastFolder, folder) == folder)
        co_return;
    co_await toPool();
    replaceFile(lastFolderPath(), folder.toUtf8());
}

const std::vector<QString>& pictureTypes()
{
    static const std::vector<QString> types{".jpg", ".jpeg", ".png", ".tiff", ".tif"};
    return types;
}

std::vector<QString> FileService::supportedImageFileTypes() const
{
    return pictureTypes();
}

Task<std::shared_ptr<IFile>> FileService::browseForFile(std::vector<QString> fileTypes)
{
    const auto dialog = createDialog(QFileDialog::ExistingFile);
    dialog->setNameFilter(filterOf(fileTypes));
    const auto chosen = co_await choose(dialog);
    if (chosen.isEmpty())
        co_return nullptr;
    co_return makeShared<FileWrapper>(chosen.first(), StorageType::External);
}

Task<std::vector<std::shared_ptr<IFile>>> FileService::browseForFiles(std::vector<QString> fileTypes)
{
    const auto dialog = createDialog(QFileDialog::ExistingFiles);
    dialog->setNameFilter(filterOf(fileTypes));
    std::vector<std::shared_ptr<IFile>> files;
    const auto chosen = co_await choose(dialog);
    for (const auto& path : chosen)
        files.push_back(makeShared<FileWrapper>(path, StorageType::External));
    co_return files;
}

Task<std::shared_ptr<IFile>> FileService::browseForSave(std::vector<FileTypeChoice> fileTypes)
{
    return chooseTarget(createDialog(QFileDialog::AnyFile), std::move(fileTypes));
}

Task<std::shared_ptr<IFile>> FileService::browseForSave(
    std::vector<FileTypeChoice> fileTypes, QString suggestedName, QString folder)
{
    Guard::isNotNullOrWhiteSpace(suggestedName, "suggestedName");
    const auto dialog = createDialog(QFileDialog::AnyFile);
    if (QFileInfo(folder).isDir())
        dialog->setDirectory(folder);
    dialog->selectFile(safeFileName(suggestedName));
    return chooseTarget(dialog, std::move(fileTypes));
}

Task<std::shared_ptr<IDirectory>> FileService::browseForDirectory()
{
    const auto dialog = createDialog(QFileDialog::Directory);
    dialog->setOption(QFileDialog::ShowDirsOnly);
    const auto chosen = co_await choose(dialog);
    if (chosen.isEmpty())
        co_return nullptr;
    co_return makeShared<DirectoryWrapper>(chosen.first(), StorageType::External);
}

Task<QString> FileService::addFutureAccess(std::shared_ptr<IDirectoryItem> item)
{
    Guard::isNotNull(item, "item");
    const auto token = _futureAccess.add(item->path());
    co_await withLoggedFailure(saveFutureAccess()); // it holds until the program ends, and the next one writes both
    co_return token;
}

Task<> FileService::removeFutureAccess(QString token)
{
    _futureAccess.remove(token);
    return saveFutureAccess();
}

Task<> FileService::clearFutureAccess()
{
    _futureAccess.trim({});
    return saveFutureAccess();
}

Task<QString> FileService::checkFutureAccess(std::shared_ptr<IDirectoryItem> item)
{
    Guard::isNotNull(item, "item");
    co_return _futureAccess.findToken(item->path());
}

std::vector<QString> FileService::trimFutureAccess(const std::vector<QString>& tokens)
{
    auto removed = _futureAccess.trim(tokens);
    if (!removed.empty())
        saveFutureAccess().forget();
    return removed;
}

Task<std::shared_ptr<IFile>> FileService::getFile(QString token)
{
    const auto path = co_await findItem(token);
    co_await toPool(); // a share may be slow
    if (!QFileInfo(path).isFile())
        co_return nullptr;
    co_return makeShared<FileWrapper>(path, StorageType::External);
}

Task<std::shared_ptr<IDirectory>> FileService::getDirectory(QString token)
{
    const auto path = co_await findItem(token);
    co_await toPool();
    if (!QFileInfo(path).isDir())
        co_return nullptr;
    co_return makeShared<DirectoryWrapper>(path, StorageType::External);
}

std::shared_ptr<IFile> FileService::getRememberedFile(const QString& token)
{
    const auto path = _futureAccess.findPath(token);
    return path.isEmpty() ? nullptr : makeShared<FileWrapper>(path, StorageType::External);
}

std::shared_ptr<IDirectory> FileService::getRememberedDirectory(const QString& token)
{
    const auto path = _futureAccess.findPath(token);
    return path.isEmpty() ? nullptr : makeShared<DirectoryWrapper>(path, StorageType::External);
}

AsyncEnumerator<Item> FileService::getItems(std::shared_ptr<IDirectory> directory, std::vector<QString> fileTypes)
{
    Guard::isNotNull(directory, "directory");
    auto listing = std::make_shared<Listing>(Listing{directory->path(), std::move(fileTypes), {}, 0});
    return AsyncEnumerator<Item>([listing](AsyncEnumeratorArgs<Item>& step) { return nextItem(listing, step); });
}

Task<> FileService::saveFutureAccess()
{
    const auto self = shared_from_this();
    co_await toPool();
    _futureAccess.save();
}

Task<QString> FileService::findItem(QString token)
{
    const auto self = shared_from_this();
    const auto path = _futureAccess.findPath(token);
    if (path.isEmpty())
        co_return QString();
    co_await toPool();
    const std::filesystem::path item(QFile::encodeName(path).toStdString());
    std::error_code failure;
    if (std::filesystem::exists(item, failure))
        co_return path;
    // Where even its folder is missing, a disk may be unplugged: then it comes back with the disk. One that always has
    // the same place leaves an empty folder there.
    if (!failure && !std::filesystem::is_empty(item.parent_path(), failure) && !failure)
        co_await removeFutureAccess(token);
    co_return QString();
}

#include <framework/Delay.h>
#include <framework/Guard.h>
#include <framework/ReplaceFile.h>
#include <framework/SafeName.h>
#include <framework/SharedObject.h>
#include <framework/Steps.h>
#include <platform/DialogService.h>
#include <platform/DirectoryWrapper.h>
#include <platform/FileService.h>
#include <platform/FileWrapper.h>

#include <filesystem>
#include <QAbstractItemView>
#include <QCompleter>
#include <QFileSystemModel>
#include <QGuiApplication>
#include <QLibrary>
#include <QLineEdit>
#include <QPointer>
#include <QSettings>
#include <QStandardPaths>
#include <QStorageInfo>
#include <QTimer>
#include <QWindow>

using namespace std::chrono_literals;

namespace {

using Item = std::shared_ptr<IDirectoryItem>;

// Returns the path of the file that contains the `FutureAccessList`. If the file is missing, copies it from the state
// folder, where earlier versions stored it.
QString futureAccessPath(const IDirectory& folder)
{
    const auto name = QStringLiteral("/FutureAccess.json");
    const auto path = folder.path() + name;
    const auto state = qEnvironmentVariable("XDG_STATE_HOME", QDir::homePath() + QStringLiteral("/.local/state"));
    if (!QFileInfo::exists(path) && !QFileInfo(path).isSymLink())
        QFile::copy(state + QStringLiteral("/quillmark") + name, path);
    return path;
}

// Returns the path of the file that stores the last used folder of the file dialogs. Does not create the data folder,
// because that may fail, and the user then needs a file dialog to save documents elsewhere.
QString lastFolderPath()
{
    const auto data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    return data + QStringLiteral("/quillmark/LastFolder.txt");
}

// Whether the folder can be used in a dialog. Reads its content, as a dialog does, because a disconnected network mount
// may still return cached attributes.
Task<bool> isFolder(QString path, bool isForSaving)
{
    co_await toPool();
    std::error_code failure;
    const std::filesystem::directory_iterator content(QFile::encodeName(path).toStdString(), failure);
    co_return !failure && !(isForSaving && isReadOnlyFile(path));
}

// Removes Qt's setting for the last visited folder, which all programs share, because a new QFileDialog would access
// that folder first. Returns `folder`, so that the function can be called in the arguments of the constructor of
// QFileDialog.
const QString& clearLastVisitedFolder(const QString& folder)
{
    QSettings(QSettings::UserScope, QStringLiteral("QtProject")).remove(QStringLiteral("FileDialog/lastVisited"));
    return folder;
}

class FileDialog : public QFileDialog {
public:
    explicit FileDialog(const QString& folder) : QFileDialog(nullptr, {}, clearLastVisitedFolder(folder)) { }

    void done(int result) override
    {
        QFileDialog::done(result);
        if (auto* name = findChild<QLineEdit*>(); name && name->completer()) {
            auto* const list = name->completer()->popup();
            list->hide();
            // Otherwise, a second Enter would crash the program, because the completer passes it on to the deleted text
            // field.
            list->removeEventFilter(name->completer());
            name->setCompleter(nullptr); // otherwise, the popup might open after the dialog was deleted
        }
        // Resets the folder, which the next dialog would otherwise access first.
        setDirectory(QString());
    }
};

// Returns the patterns for a name filter, in lower and upper case, because desktops disagree on whether "*.pdf" matches
// "*.PDF".
QString patterns(const std::vector<QString>& extensions)
{
    QStringList result;
    for (const auto& extension : extensions)
        result << u'*' + extension << u'*' + extension.toUpper();
    return result.join(u' ');
}

// Returns the name filter of a dialog for opening files: the extensions with a display name.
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

// Deletes the dialog. The destructor of Qt's own dialog waits for all pending file accesses on the UI thread. So this
// function first waits on the pool until each disk has responded.
Task<> destroy(QFileDialog* dialog)
{
    co_await toUi();
    if (dialog->findChild<QFileSystemModel*>()) {
        co_await toPool();
        (void)QStorageInfo::mountedVolumes();
        co_await toUi();
    }
    delete dialog;
}

// Closes GTK's overwrite prompt, which would otherwise remain behind the program's window, and receive the next Enter.
void closeGtkOverwritePrompt()
{
    QLibrary gtk(QStringLiteral("gtk-3"), 0);
    const auto findPrompt = reinterpret_cast<void* (*)()>(gtk.resolve("gtk_grab_get_current"));
    const auto hide = reinterpret_cast<void (*)(void*)>(gtk.resolve("gtk_widget_hide"));
    if (void* const prompt = findPrompt && hide ? findPrompt() : nullptr)
        hide(prompt); // has the same effect as canceling it
}

// Shows GTK's file dialog again in front of the program's window. On Wayland, Qt 6.4 does not set the parent window of
// the dialog. So a click outside of it moves it behind the program's window, which is blocked until the dialog is
// closed.
void raiseGtkDialog(QFileDialog& dialog, const QWindow* active)
{
    if (!active || !dialog.isVisible() || dialog.findChild<QFileSystemModel*>())
        return;
    closeGtkOverwritePrompt();
    const auto folder = dialog.directory();
    const auto chosen = dialog.selectedFiles();
    dialog.hide();
    dialog.setDirectory(folder);
    const auto select = [&dialog, chosen] {
        for (const auto& file : chosen)
            dialog.selectFile(file);
    };
    select();
    const auto mode = dialog.fileMode();
    // Selects the files again when GTK has read the folder, because GTK then selects the first file in it.
    if (mode == QFileDialog::ExistingFile || mode == QFileDialog::ExistingFiles)
        QObject::connect(&dialog, &QFileDialog::directoryEntered, &dialog, select, Qt::SingleShotConnection);
    dialog.show();
    // Checks again, because another click may have moved the dialog back meanwhile. Waits for two seconds, because a
    // busy computer needs some time to show the dialog.
    QTimer::singleShot(2s, &dialog, [&dialog] { raiseGtkDialog(dialog, QGuiApplication::focusWindow()); });
}

Task<QString> unusedName(QString path)
{
    co_await toPool();
    auto other = path;
    for (int number = 2; QFileInfo::exists(other); ++number)
        other = numbered(path, number);
    co_return QFileInfo(other).fileName();
}

// Whether the name has one of these extensions, or none is required.
bool hasExtension(const QString& name, const std::vector<QString>& extensions)
{
    const auto isEnd = [&](const QString& extension) { return name.endsWith(extension, Qt::CaseInsensitive); };
    return extensions.empty() || std::ranges::any_of(extensions, isEnd);
}

Task<std::shared_ptr<IFile>> chooseTarget(std::shared_ptr<QFileDialog> dialog, std::vector<FileTypeChoice> fileTypes)
{
    QStringList filters;
    for (const auto& choice : fileTypes)
        filters << QStringLiteral("%1 (%2)").arg(choice.label, patterns(choice.extensions));
    dialog->setWindowTitle(QStringLiteral("Save as"));
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setNameFilters(filters);

    const auto chosen = co_await showFileDialog(dialog);
    if (chosen.isEmpty())
        co_return nullptr;
    const auto index = qMax(0, filters.indexOf(dialog->selectedNameFilter()));
    const auto extensions = fileTypes.empty() ? std::vector<QString>() : fileTypes[index].extensions;

    co_await toPool();
    // The dialog has only asked whether to replace the file with the typed name. If this function adds the extension,
    // it must not replace the file with the resulting name.
    const auto path = hasExtension(chosen.first(), extensions)
        ? createFileAt(chosen.first(), CollisionOption::OpenIfExists)
        : createFileAt(chosen.first() + extensions.front(), CollisionOption::GenerateUniqueName);
    co_return makeShared<FileWrapper>(path, StorageType::External);
}

// Items of a folder, which are read when the first one is requested.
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

Task<QString> folderForDialog(QStringList preferred, bool isForSaving)
{
    QFile file(lastFolderPath());
    const auto last = file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
    if (!isTemporaryLocation(last)) // earlier versions may have stored a temporary folder
        preferred << last;
    preferred << QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    preferred.removeDuplicates();
    for (const auto& folder : preferred) {
        const auto search = isFolder(folder, isForSaving);
        if (co_await isDoneWithin(1s, search) && co_await search)
            co_return folder;
    }
    co_return QDir::homePath();
}

std::shared_ptr<QFileDialog> makeFileDialog(const QString& folder, QWindow* window)
{
    const std::shared_ptr<QFileDialog> dialog(
        new FileDialog(folder), [](QFileDialog* ended) { destroy(ended).forget(); });
    dialog->winId(); // creates the native window that `windowHandle` returns
    dialog->windowHandle()->setTransientParent(window);
    // Only GTK's dialog on GNOME with Wayland needs `raiseGtkDialog`. Other desktops keep the dialog in front, or show
    // it through a portal. Showing a portal's dialog again would open a second one.
    const auto theme = qgetenv("QT_QPA_PLATFORMTHEME");
    if (QGuiApplication::platformName().startsWith(QStringLiteral("wayland"))
        && qgetenv("XDG_CURRENT_DESKTOP").contains("GNOME") && (theme.isEmpty() || theme == "gtk3"))
        QObject::connect(qGuiApp, &QGuiApplication::focusWindowChanged, dialog.get(),
            [dialog = dialog.get()](const QWindow* active) { raiseGtkDialog(*dialog, active); });
    return dialog;
}

Task<QStringList> showFileDialog(std::shared_ptr<QFileDialog> dialog)
{
    // Does not open a second dialog. The user may have opened another one while the program was waiting for a slow
    // disk.
    if (QGuiApplication::modalWindow())
        co_return QStringList();
    const TaskSource<QStringList> answer;
    QObject::connect(dialog.get(), &QDialog::finished, [answer, dialog = dialog.get()](int result) {
        answer.complete(result == QDialog::Accepted ? dialog->selectedFiles() : QStringList());
    });
    dialog->open();
    co_return co_await answer.task();
}

FileService::FileService()
    : _localStore(DirectoryWrapper::createLocal()), _roamingStore(DirectoryWrapper::createRoaming()),
      _temporaryStore(DirectoryWrapper::createTemporary())
{
}

Task<std::shared_ptr<QFileDialog>> FileService::createDialog(QFileDialog::FileMode mode, QString folder)
{
    const auto self = shared_from_this();
    const QStringList preferred{folder, _lastFolder};
    // Stored now, because the user may switch to another program before the dialog opens.
    const QPointer window(windowForDialog());
    const auto begin = co_await folderForDialog(preferred, mode == QFileDialog::AnyFile);
    const auto dialog = makeFileDialog(begin, window);
    dialog->setWindowTitle(QStringLiteral("Open"));
    dialog->setFileMode(mode);
    dialog->setOption(QFileDialog::HideNameFilterDetails);
    QObject::connect(dialog.get(), &QFileDialog::filesSelected, dialog.get(), [self, mode](const QStringList& chosen) {
        const auto& first = chosen.first();
        // If the user chooses a folder, stores the folder itself instead of its parent, because the parent of a USB
        // drive or network mount is not writable.
        self->rememberFolder(mode == QFileDialog::Directory ? first : QFileInfo(first).absolutePath()).forget();
    });
    co_return dialog;
}

Task<> FileService::rememberFolder(QString folder)
{
    if (std::exchange(_lastFolder, folder) == folder)
        co_return;
    co_await toPool();
    replaceFile(lastFolderPath(), folder.toUtf8());
}

const std::vector<QString>& imageExtensions()
{
    static const std::vector<QString> types{".jpg", ".jpeg", ".png", ".tiff", ".tif"};
    return types;
}

std::vector<QString> FileService::supportedImageFileTypes() const
{
    return imageExtensions();
}

Task<std::shared_ptr<IFile>> FileService::browseForFile(std::vector<QString> fileTypes)
{
    const auto dialog = co_await createDialog(QFileDialog::ExistingFile);
    dialog->setNameFilter(filterOf(fileTypes));
    const auto chosen = co_await showFileDialog(dialog);
    if (chosen.isEmpty())
        co_return nullptr;
    co_return makeShared<FileWrapper>(chosen.first(), StorageType::External);
}

Task<std::vector<std::shared_ptr<IFile>>> FileService::browseForFiles(std::vector<QString> fileTypes)
{
    const auto dialog = co_await createDialog(QFileDialog::ExistingFiles);
    dialog->setNameFilter(filterOf(fileTypes));
    std::vector<std::shared_ptr<IFile>> files;
    const auto chosen = co_await showFileDialog(dialog);
    for (const auto& path : chosen)
        files.push_back(makeShared<FileWrapper>(path, StorageType::External));
    co_return files;
}

Task<std::shared_ptr<IFile>> FileService::browseForSave(std::vector<FileTypeChoice> fileTypes)
{
    co_return co_await chooseTarget(co_await createDialog(QFileDialog::AnyFile), std::move(fileTypes));
}

Task<std::shared_ptr<IFile>> FileService::browseForSave(
    std::vector<FileTypeChoice> fileTypes, QString suggestedName, QString folder, bool needsNewName)
{
    Guard::isNotNullOrWhiteSpace(suggestedName, "suggestedName");
    const auto dialog = co_await createDialog(QFileDialog::AnyFile, isTemporaryLocation(folder) ? QString() : folder);
    auto name = safeFileName(suggestedName);
    if (!fileTypes.empty() && !hasExtension(name, fileTypes.front().extensions))
        name += fileTypes.front().extensions.front(); // so that the dialog shows the final name
    // In another folder, the suggested name may belong to a different file.
    const bool isElsewhere = dialog->directory().path() != QDir::cleanPath(folder);
    dialog->selectFile(needsNewName || isElsewhere ? co_await unusedName(dialog->directory().filePath(name)) : name);
    co_return co_await chooseTarget(dialog, std::move(fileTypes));
}

Task<std::shared_ptr<IDirectory>> FileService::browseForDirectory()
{
    const auto dialog = co_await createDialog(QFileDialog::Directory, _lastParentFolder);
    dialog->setOption(QFileDialog::ShowDirsOnly);
    const auto chosen = co_await showFileDialog(dialog);
    if (chosen.isEmpty())
        co_return nullptr;
    _lastParentFolder = QFileInfo(chosen.first()).path();
    co_return makeShared<DirectoryWrapper>(chosen.first(), StorageType::External);
}

Task<QString> FileService::addFutureAccess(std::shared_ptr<IDirectoryItem> item)
{
    Guard::isNotNull(item, "item");
    const auto token = futureAccess().add(item->path());
    // Only logs a failure, because the token is valid until the program ends, and the next save includes it.
    co_await withLoggedFailure(saveFutureAccess());
    co_return token;
}

Task<> FileService::removeFutureAccess(QString token)
{
    futureAccess().remove(token);
    return saveFutureAccess();
}

Task<> FileService::clearFutureAccess()
{
    futureAccess().trim({});
    return saveFutureAccess();
}

Task<QString> FileService::checkFutureAccess(std::shared_ptr<IDirectoryItem> item)
{
    Guard::isNotNull(item, "item");
    co_return futureAccess().findToken(item->path());
}

std::vector<QString> FileService::trimFutureAccess(const std::vector<QString>& tokens)
{
    auto removed = futureAccess().trim(tokens);
    if (!removed.empty())
        saveFutureAccess().forget();
    return removed;
}

Task<std::shared_ptr<IFile>> FileService::getFile(QString token)
{
    const auto path = co_await findItem(token, false);
    co_await toPool(); // a network mount may be slow
    if (!QFileInfo(path).isFile())
        co_return nullptr;
    co_return makeShared<FileWrapper>(path, StorageType::External);
}

Task<std::shared_ptr<IDirectory>> FileService::getDirectory(QString token)
{
    const auto path = co_await findItem(token, true);
    co_await toPool();
    if (!QFileInfo(path).isDir())
        co_return nullptr;
    co_return makeShared<DirectoryWrapper>(path, StorageType::External);
}

std::shared_ptr<IFile> FileService::getRememberedFile(const QString& token)
{
    const auto path = futureAccess().findPath(token);
    return path.isEmpty() ? nullptr : makeShared<FileWrapper>(path, StorageType::External);
}

std::shared_ptr<IDirectory> FileService::getRememberedDirectory(const QString& token)
{
    const auto path = futureAccess().findPath(token);
    return path.isEmpty() ? nullptr : makeShared<DirectoryWrapper>(path, StorageType::External);
}

AsyncEnumerator<Item> FileService::getItems(std::shared_ptr<IDirectory> directory, std::vector<QString> fileTypes)
{
    Guard::isNotNull(directory, "directory");
    auto listing = std::make_shared<Listing>(Listing{directory->path(), std::move(fileTypes), {}, 0});
    return AsyncEnumerator<Item>([listing](AsyncEnumeratorArgs<Item>& step) { return nextItem(listing, step); });
}

// Reads the list on first use instead of at the start, because a previous instance may still be closing, and adding
// entries.
FutureAccessList& FileService::futureAccess()
{
    std::call_once(_isFutureAccessRead, [this] { _futureAccess.emplace(futureAccessPath(*_localStore)); });
    return *_futureAccess;
}

Task<> FileService::saveFutureAccess()
{
    const auto self = shared_from_this();
    co_await toPool();
    futureAccess().save();
}

Task<QString> FileService::findItem(QString token, bool mayBeMountPoint)
{
    const auto self = shared_from_this();
    const auto path = futureAccess().findPath(token);
    if (path.isEmpty())
        co_return QString();
    co_await toPool();
    const std::filesystem::path item(QFile::encodeName(path).toStdString());
    std::error_code failure;
    // Mail programs store each opened attachment in a temporary folder of its own. When that folder is gone, the file
    // will not come back.
    const auto folder = item.parent_path();
    const bool isMailAttachment = folder.parent_path() == QFile::encodeName(QDir::tempPath()).toStdString();
    if (isMailAttachment && !std::filesystem::exists(folder, failure) && !failure) {
        co_await removeFutureAccess(token);
        co_return QString();
    }
    if (std::filesystem::exists(item, failure))
        co_return path;
    // Keeps the entry if the item may be on a disk that is not mounted. Its folder is then missing, or an empty mount
    // point. An item that may itself be a mount point is also kept if its parent folder is read-only, because the
    // system creates mount points in such folders.
    if (!failure && !std::filesystem::is_empty(item.parent_path(), failure) && !failure
        && !(mayBeMountPoint && isReadOnlyFile(QFileInfo(path).path())))
        co_await removeFutureAccess(token);
    co_return QString();
}

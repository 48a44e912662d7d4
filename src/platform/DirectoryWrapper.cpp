#include <framework/Errors.h>
#include <framework/SharedObject.h>
#include <platform/DirectoryWrapper.h>
#include <platform/FileWrapper.h>

#include <fcntl.h>
#include <filesystem>
#include <QCollator>
#include <QDir>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QStandardPaths>
#include <sys/stat.h>
#include <unistd.h>

namespace {

std::shared_ptr<DirectoryWrapper> createAppStore(QStandardPaths::StandardLocation location, StorageType storageType)
{
    return makeShared<DirectoryWrapper>(createAppFolder(QStandardPaths::writableLocation(location)), storageType);
}

void createFolder(const QString& path)
{
    std::error_code failure;
    std::filesystem::create_directories(QFile::encodeName(path).toStdString(), failure);
    if (failure)
        throwStorageError(path, failure.value());
}

// Whether both paths lead to the same item. Some file systems ignore case, so that "Notes" and "notes" are the same
// name.
bool isSameItem(const QString& first, const QString& second)
{
    struct stat one = {};
    struct stat other = {};
    return ::lstat(QFile::encodeName(first).constData(), &one) == 0
        && ::lstat(QFile::encodeName(second).constData(), &other) == 0 && one.st_dev == other.st_dev
        && one.st_ino == other.st_ino;
}

// Returns no value if the item does not exist. Throws if it cannot be accessed, because callers would otherwise treat
// it as missing, and replace it.
std::optional<struct stat> statusOf(const QString& path, int flags)
{
    struct stat status = {};
    if (::fstatat(AT_FDCWD, QFile::encodeName(path).constData(), &status, flags) == 0)
        return status;
    if (errno != ENOENT && errno != ENOTDIR)
        throwStorageError(path, errno);
    return std::nullopt;
}

bool itemExists(const QString& path)
{
    return statusOf(path, AT_SYMLINK_NOFOLLOW).has_value();
}

Task<> removeOnPool(QString path)
{
    co_await toPool();
    removePermanently(path);
}

} // namespace

QString createAppFolder(const QString& base, const QString& name)
{
    const auto path = base + u'/' + name;
    createFolder(path);
    if (::chmod(QFile::encodeName(path).constData(), S_IRWXU) != 0)
        throwStorageError(path, errno);
    return path;
}

DirectoryWrapper::DirectoryWrapper(const QString& path, StorageType storageType)
    : StorageItem(path, storageType, DirectoryItemType::Directory)
{
}

std::shared_ptr<DirectoryWrapper> DirectoryWrapper::createLocal()
{
    return createAppStore(QStandardPaths::GenericDataLocation, StorageType::Local);
}

std::shared_ptr<DirectoryWrapper> DirectoryWrapper::createRoaming()
{
    return createAppStore(QStandardPaths::GenericConfigLocation, StorageType::Roaming);
}

std::shared_ptr<DirectoryWrapper> DirectoryWrapper::createTemporary()
{
    // Uses a subfolder, because the program deletes everything in its temporary folder, and the parent folder also
    // contains Qt's cache of compiled QML and shaders.
    const auto createIn = [](QStandardPaths::StandardLocation location) {
        const auto folder = createAppFolder(QStandardPaths::writableLocation(location), "quillmark/Temporary");
        return makeShared<DirectoryWrapper>(folder, StorageType::Temporary);
    };
    try {
        return createIn(QStandardPaths::GenericCacheLocation);
    } catch (const StorageError&) {
        // The cache folder may belong to root after a call with sudo, or be a symlink to a disk that is not mounted.
        return createIn(QStandardPaths::RuntimeLocation);
    }
}

QString DirectoryWrapper::getKey(const QString& path) const
{
    const auto folder = this->path().endsWith(u'/') ? this->path() : this->path() + u'/';
    if (!path.startsWith(folder))
        throw NotFoundError(QStringLiteral("File does not belong within this container."));
    return path.sliced(folder.size());
}

Subscription DirectoryWrapper::subscribeChanged(std::function<void()> handler)
{
    const auto self = shared_from_this();
    const auto subscription = std::make_shared<Subscription>(_changed.subscribe(std::move(handler)));
    updateWatcher().forget();
    return Subscription([self, subscription] {
        subscription->reset();
        self->updateWatcher().forget();
    });
}

Task<std::shared_ptr<IFile>> DirectoryWrapper::getFile(QString name)
{
    const auto self = shared_from_this();
    const auto path = pathOf(name);
    const auto lock = co_await _lock.lockRead();
    co_await toPool();
    const auto status = statusOf(path, 0);
    if (!status || !S_ISREG(status->st_mode))
        co_return nullptr;
    co_return makeShared<FileWrapper>(path, storageType());
}

Task<std::shared_ptr<IFile>> DirectoryWrapper::createFile(QString name, CollisionOption option)
{
    const auto self = shared_from_this();
    const auto path = pathOf(name);
    co_await toPool();
    createFolder(QFileInfo(path).absolutePath());
    co_return makeShared<FileWrapper>(createFileAt(path, option), storageType());
}

Task<std::shared_ptr<IFile>> DirectoryWrapper::addCopy(std::shared_ptr<IFile> source, QString name)
{
    const auto self = shared_from_this();
    const auto path = pathOf(name);
    co_await toPool();
    createFolder(QFileInfo(path).absolutePath());
    const auto incomplete = createFileAt(path + QStringLiteral(".part"), CollisionOption::ReplaceExisting);
    const auto removeIncomplete = qScopeGuard([&] { QFile::remove(incomplete); });
    copyContent(source->path(), incomplete);
    renameItem(incomplete, path);
    co_return makeShared<FileWrapper>(path, storageType());
}

Task<bool> DirectoryWrapper::remove(QString name)
{
    const auto self = shared_from_this();
    const auto path = pathOf(name);
    const auto lock = co_await _lock.lockWrite();
    co_await toPool();
    if (!itemExists(path))
        co_return false;
    removePermanently(path);
    co_return true;
}

Task<quint32> DirectoryWrapper::deleteAny(QString filter)
{
    const auto self = shared_from_this();
    const auto lock = co_await _lock.lockWrite();
    co_await toPool();
    const auto isEverything = filter == QStringLiteral("*.*"); // also matches names without a dot
    const QRegularExpression pattern(
        QRegularExpression::wildcardToRegularExpression(filter), QRegularExpression::CaseInsensitiveOption);
    std::vector<Task<>> removals;
    const QDir folder(path());
    for (const auto& name : folder.entryList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot))
        if (isEverything || pattern.match(name).hasMatch())
            removals.push_back(removeOnPool(folder.filePath(name)));
    const auto count = static_cast<quint32>(removals.size());
    co_await all(std::move(removals));
    co_return count;
}

Task<bool> DirectoryWrapper::exists(QString name)
{
    const auto self = shared_from_this();
    const auto path = pathOf(name);
    const auto lock = co_await _lock.lockRead();
    co_await toPool();
    co_return itemExists(path);
}

Task<std::shared_ptr<IDirectory>> DirectoryWrapper::createOrOpenDirectory(QString name)
{
    const auto self = shared_from_this();
    const auto path = pathOf(name);
    co_await toPool();
    createFolder(path);
    co_return makeShared<DirectoryWrapper>(path, storageType());
}

Task<> DirectoryWrapper::rename(QString newName)
{
    const auto self = shared_from_this();
    const auto target = siblingPath(path(), newName);
    if (target == path())
        co_return;
    co_await toPool();
    if (itemExists(target) && !isSameItem(path(), target))
        moveToTrash(target, storageType());
    renameItem(path(), target);
    setPath(target);
    co_await toUi();
    _watcher.reset();
    co_await updateWatcher();
}

Task<std::vector<std::shared_ptr<IDirectoryItem>>> DirectoryWrapper::getItems()
{
    const auto self = shared_from_this();
    const auto lock = co_await _lock.lockRead();
    co_await toPool();
    co_return itemsOf(path(), storageType());
}

// Returns the path of an item. Throws if the name leads out of this folder. Does not resolve symlinks, because those in
// the user's folders may lead to other folders.
QString DirectoryWrapper::pathOf(const QString& name) const
{
    const auto key = name.startsWith(u'/') ? getKey(name) : name;
    if (key.split(u'/').contains(QStringLiteral("..")))
        throw NotFoundError(QStringLiteral("File does not belong within this container."));
    const auto result = QDir::cleanPath(path() + u'/' + key);
    if (result == path())
        throw ArgumentError(QStringLiteral("Must be a valid non-empty string."), QStringLiteral("name"));
    return result;
}

// Watches the folder only while `_changed` has subscribers.
Task<> DirectoryWrapper::updateWatcher()
{
    const auto self = shared_from_this();
    co_await toUi();
    if (!_changed.hasSubscribers()) {
        _watcher.reset();
        co_return;
    }
    if (_watcher)
        co_return;
    _watcher.reset(new QFileSystemWatcher({path()}));
    // Takes a weak pointer, because the watcher may still emit a signal after this object was destroyed.
    QObject::connect(_watcher.get(), &QFileSystemWatcher::directoryChanged, [weak = weak_from_this()] {
        if (const auto folder = weak.lock())
            runGuarded([&] { folder->_changed(); });
    });
}

std::vector<std::shared_ptr<IDirectoryItem>> itemsOf(
    const QString& folder, StorageType storageType, const std::vector<QString>& extensions)
{
    const QDir directory(folder);
    if (!directory.exists())
        throwStorageError(folder, ENOENT);
    const auto isWanted = [&](const QFileInfo& file) {
        return extensions.empty() || std::ranges::any_of(extensions, [&](const QString& extension) {
            return file.fileName().endsWith(extension, Qt::CaseInsensitive);
        });
    };
    QFileInfoList entries = directory.entryInfoList(QDir::AllEntries | QDir::NoDotAndDotDot);
    QCollator names;
    names.setCaseSensitivity(Qt::CaseInsensitive);
    names.setNumericMode(true); // sorts "Lecture 2" before "Lecture 10"
    std::ranges::sort(entries, [&](const QFileInfo& a, const QFileInfo& b) {
        return a.isDir() == b.isDir() ? names.compare(a.fileName(), b.fileName()) < 0 : a.isDir();
    });
    std::vector<std::shared_ptr<IDirectoryItem>> items;
    for (const auto& item : std::as_const(entries)) {
        if (item.isDir())
            items.push_back(makeShared<DirectoryWrapper>(item.filePath(), storageType));
        else if (item.isFile() && isWanted(item))
            items.push_back(makeShared<FileWrapper>(item.filePath(), storageType));
    }
    return items;
}

QString numbered(const QString& path, int number)
{
    const QFileInfo file(path);
    const auto suffix = file.suffix().isEmpty() ? QString() : u'.' + file.suffix();
    const auto stem = file.fileName().chopped(suffix.size());
    return file.dir().filePath(QStringLiteral("%1 (%2)%3").arg(stem, QString::number(number), suffix));
}

QString createFileAt(const QString& path, CollisionOption option)
{
    auto candidate = path;
    for (int number = 2;; ++number) {
        const auto name = QFile::encodeName(candidate);
        const int descriptor = ::open(name.constData(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        if (descriptor >= 0) {
            ::close(descriptor);
            return candidate;
        }
        if (errno != EEXIST)
            throwStorageError(path, errno);
        switch (option) {
        case CollisionOption::GenerateUniqueName:
            candidate = numbered(path, number);
            break;
        case CollisionOption::ReplaceExisting:
            if (isReadOnlyFile(path))
                throw AccessDeniedError(QStringLiteral("“%1” is read-only.").arg(QFileInfo(path).fileName()));
            if (::unlink(name.constData()) != 0 && errno != ENOENT)
                throwStorageError(path, errno);
            break;
        case CollisionOption::OpenIfExists:
            if (!QFileInfo(path).isDir())
                return path;
            [[fallthrough]];
        case CollisionOption::FailIfExists:
            throw StorageError(QStringLiteral("“%1” already exists.").arg(QFileInfo(path).fileName()));
        }
    }
}

#include <framework/Attempt.h>
#include <framework/CheckedWrites.h>
#include <framework/Guard.h>
#include <platform/FileWrapper.h>
#include <platform/ImageProperties.h>

#include <fcntl.h>
#include <QBuffer>
#include <QFile>
#include <QMimeDatabase>
#include <QStringDecoder>
#include <sys/stat.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

// Open file that keeps the lock of its FileWrapper until it is destroyed.
class LockedFile : public CheckedWrites<QFile> {
public:
    LockedFile(const QString& path, ScopedRelease lock) : CheckedWrites(path), _lock(std::move(lock)) { }
    ~LockedFile() override { close(); }

private:
    ScopedRelease _lock;
};

int openDescriptor(const QString& path, int flags)
{
    const int descriptor = ::open(QFile::encodeName(path).constData(), flags | O_CLOEXEC | O_NONBLOCK);
    if (descriptor < 0)
        throwStorageError(path, errno);
    struct stat status = {};
    if (::fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode))
        return descriptor;
    ::close(descriptor);
    throw StorageError(QStringLiteral("“%1” is not a file.").arg(path));
}

// Copies the rest of `from` to `to`. Error messages contain `path`.
void copyRest(const QString& path, QIODevice& from, QIODevice& to, const std::stop_token& token = {})
{
    QByteArray block(1 << 18, Qt::Uninitialized);
    // Does not check `atEnd()`, because that is also true if `from` cannot be read.
    while (true) {
        if (token.stop_requested())
            throw CanceledError();
        const auto length = from.read(block.data(), block.size());
        if (length < 0)
            throw StorageError(QStringLiteral("“%1”: %2").arg(path, from.errorString()));
        if (length == 0)
            return;
        if (to.write(block.constData(), length) != length)
            throw StorageError(QStringLiteral("“%1”: %2").arg(path, to.errorString()));
    }
}

} // namespace

FileWrapper::FileWrapper(const QString& path, StorageType storageType)
    : StorageItem(path, storageType, DirectoryItemType::File)
{
}

QString FileWrapper::toString() const
{
    return QStringLiteral("Quillmark.FileWrapper (%1)").arg(name());
}

QString FileWrapper::contentType() const
{
    return QMimeDatabase().mimeTypeForFile(path(), QMimeDatabase::MatchExtension).name();
}

QString FileWrapper::extension() const
{
    const auto suffix = QFileInfo(path()).suffix();
    return suffix.isEmpty() ? QString() : u'.' + suffix;
}

QString FileWrapper::fileType() const
{
    return QMimeDatabase().mimeTypeForFile(path(), QMimeDatabase::MatchExtension).comment();
}

bool FileWrapper::isReadOnly() const
{
    return isReadOnlyFile(path());
}

Task<quint64> FileWrapper::getSize()
{
    const auto size = [self = shared_from_this()]() -> Task<quint64> {
        const auto path = self->path();
        co_await toPool();
        const QFileInfo file(path);
        if (!file.exists())
            throwStorageError(path, ENOENT);
        co_return static_cast<quint64>(file.size());
    };
    return attempt<StorageError>(size, 10, 10ms);
}

Task<QDateTime> FileWrapper::getDateModified()
{
    const auto date = [self = shared_from_this()]() -> Task<QDateTime> {
        const auto path = self->path();
        co_await toPool();
        const QFileInfo file(path);
        if (!file.exists())
            throwStorageError(path, ENOENT);
        const auto modified = file.lastModified();
        // Qt returns an invalid date for files that are dated 1970-01-01 00:00 UTC.
        co_return modified.isValid() ? modified.toUTC() : QDateTime::fromSecsSinceEpoch(0, Qt::UTC);
    };
    return attempt<StorageError>(date, 10, 10ms);
}

Task<FilePropertiesImage> FileWrapper::getImageProperties()
{
    const auto self = shared_from_this();
    const auto lock = co_await _lock.lockRead();
    co_await toPool();
    ::close(openDescriptor(path(), O_RDONLY));
    co_return readImageProperties(path());
}

Task<> FileWrapper::setReadOnlyProperty(bool readOnly)
{
    const auto path = this->path();
    co_await toPool();
    const auto name = QFile::encodeName(path);
    struct stat status = {};
    if (::stat(name.constData(), &status) != 0)
        throwStorageError(path, errno);
    constexpr mode_t writable = S_IWUSR | S_IWGRP | S_IWOTH;
    const auto mode = readOnly ? status.st_mode & ~writable : status.st_mode | S_IWUSR;
    if (::chmod(name.constData(), mode & 07777) != 0)
        throwStorageError(path, errno);
}

// Retries for two and a half seconds if access is denied, because another program may be using the file for a moment.
Task<std::unique_ptr<QIODevice>> FileWrapper::open(int flags, ScopedRelease lock)
{
    const auto openOnce = [self = shared_from_this(), flags]() -> Task<int> {
        const auto path = self->path();
        co_await toPool();
        co_return openDescriptor(path, flags);
    };
    const int descriptor = co_await attempt<AccessDeniedError>(openOnce, 10, 250ms, true);
    auto file = std::make_unique<LockedFile>(path(), std::move(lock));
    const auto mode = flags == O_RDONLY ? QIODevice::ReadOnly : QIODevice::ReadWrite;
    if (!file->open(descriptor, mode, QFileDevice::AutoCloseHandle))
        throw StorageError(file->errorString());
    co_return file;
}

Task<std::unique_ptr<QIODevice>> FileWrapper::openRead()
{
    const auto self = shared_from_this();
    auto lock = co_await _lock.lockRead();
    co_return co_await open(O_RDONLY, std::move(lock));
}

Task<std::unique_ptr<QIODevice>> FileWrapper::openWrite()
{
    throwIfReadOnly();
    const auto self = shared_from_this();
    auto lock = co_await _lock.lockWrite();
    co_return co_await open(O_RDWR, std::move(lock));
}

Task<QString> FileWrapper::readText()
{
    QBuffer text;
    text.open(QIODevice::WriteOnly);
    co_await copyTo(text);
    const auto& content = text.data();
    QStringDecoder decode(QStringConverter::encodingForData(content).value_or(QStringConverter::Utf8));
    co_return decode(content);
}

Task<> FileWrapper::writeText(QString text)
{
    return replaceContent([content = text.toUtf8()](const QString& path) { replaceFile(path, content); });
}

Task<> FileWrapper::appendText(QString text)
{
    if (text.isEmpty())
        co_return;
    const auto file = co_await openWrite();
    co_await toPool();
    const auto content = text.toUtf8();
    if (!file->seek(file->size()) || file->write(content) != content.size())
        throw StorageError(QStringLiteral("Cannot write “%1”: %2").arg(path(), file->errorString()));
}

Task<> FileWrapper::copyFrom(QIODevice& source, QDateTime expectedDate)
{
    return replaceContent([&source, expectedDate](const QString& path) {
        replaceFile(path, [&](QIODevice& file) { copyRest(path, source, file); }, expectedDate);
    });
}

Task<> FileWrapper::copyFrom(std::shared_ptr<IFile> source)
{
    Guard::isNotNull(source, "source");
    const auto self = shared_from_this();
    if (dynamic_cast<FileWrapper*>(source.get()))
        co_return co_await source->copyTo(self);
    const auto stream = co_await source->openRead();
    co_await copyFrom(*stream);
}

Task<> FileWrapper::copyTo(QIODevice& destination)
{
    const auto path = this->path();
    const auto file = co_await openRead();
    co_await toPool();
    copyRest(path, *file, destination);
}

Task<> FileWrapper::copyTo(std::shared_ptr<IFile> destination, std::stop_token token)
{
    Guard::isNotNull(destination, "destination");
    const auto target = std::dynamic_pointer_cast<FileWrapper>(destination);
    if (!target) {
        const auto stream = co_await openRead();
        if (stream->size() > 0)
            co_await destination->copyFrom(*stream);
        co_return;
    }
    // Does not use the locks, because a document keeps its file open for reading while it saves to the same file.
    target->throwIfReadOnly();
    const auto self = shared_from_this();
    co_await toPool();
    QFile source(path());
    source.open(openDescriptor(path(), O_RDONLY), QIODevice::ReadOnly, QFileDevice::AutoCloseHandle);
    (void)canWriteInto(target->path()); // throws if the target was deleted, so that it is not created again
    replaceFile(target->path(), [&](QIODevice& file) { copyRest(path(), source, file, token); });
}

Task<> FileWrapper::sync()
{
    const auto self = shared_from_this();
    co_await toPool();
    QFile file(path());
    file.open(openDescriptor(path(), O_RDONLY), QIODevice::ReadOnly, QFileDevice::AutoCloseHandle);
    syncFile(file);
}

Task<> FileWrapper::remove(bool isPermanentDelete)
{
    const auto self = shared_from_this();
    co_await toPool();
    if (!QFileInfo::exists(path()))
        throwStorageError(path(), ENOENT);
    isPermanentDelete ? removePermanently(path()) : moveToTrash(path(), storageType());
}

Task<> FileWrapper::rename(QString newName)
{
    const auto self = shared_from_this();
    co_await toPool();
    const auto target = siblingPath(path(), newName);
    if (isReadOnlyFile(target))
        throw AccessDeniedError(QStringLiteral("“%1” is read-only.").arg(newName));
    renameItem(path(), target);
    setPath(target);
}

Task<> FileWrapper::replaceContent(std::function<void(const QString&)> replace)
{
    throwIfReadOnly();
    const auto self = shared_from_this();
    const auto lock = co_await _lock.lockWrite();
    const auto checkAccess = [self]() -> Task<> {
        const auto path = self->path();
        co_await toPool();
        (void)canWriteInto(path); // throws if the file is missing or cannot be written
    };
    co_await attempt<AccessDeniedError>(checkAccess, 10, 250ms, true);
    co_await toPool();
    replace(path());
}

// Throws if the file is read-only. Call it before locking, so that the caller does not wait for this error.
void FileWrapper::throwIfReadOnly() const
{
    if (isReadOnly())
        throw AccessDeniedError(QStringLiteral("“%1” is read-only.").arg(name()));
}

void copyContent(const QString& from, const QString& to)
{
    QFile source(from);
    source.open(openDescriptor(from, O_RDONLY), QIODevice::ReadOnly, QFileDevice::AutoCloseHandle);
    CheckedWrites<QFile> target(to);
    target.open(openDescriptor(to, O_WRONLY | O_TRUNC), QIODevice::WriteOnly | QIODevice::Unbuffered,
        QFileDevice::AutoCloseHandle);
    // copy_file_range can create a reflink instead of copying the data, if the file system supports that. `copyRest`
    // copies what the system call has not copied.
    constexpr std::size_t most = 1 << 30;
    while (::copy_file_range(source.handle(), nullptr, target.handle(), nullptr, most, 0) > 0) { }
    copyRest(to, source, target);
}

#include <framework/CheckedWrites.h>
#include <framework/Errors.h>
#include <framework/ReplaceFile.h>
#include <framework/SafeName.h>
#include <framework/ScopedRelease.h>

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <filesystem>
#include <mntent.h>
#include <mutex>
#include <QCryptographicHash>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QProcess>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <QSaveFile>
#include <QScopeGuard>
#include <QStandardPaths>
#include <QThread>
#include <QUuid>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace {

constexpr char createdAttribute[] = "user.quillmark.created";
const auto tempFilePrefix = QStringLiteral(".quillmark-");

// Resolves symlinks, so that a save replaces the target and keeps the link. Keeps “..” in the path until all
// symlinks are resolved, because after a symlink, it refers to the parent folder of the target.
QString resolveSymlinks(const QString& path)
{
    std::filesystem::path file(QFile::encodeName(path).toStdString());
    std::error_code failure;
    for (int depth = 0; std::filesystem::is_symlink(file, failure); ++depth) {
        if (depth == 40)
            throwStorageError(path, ELOOP);
        file = file.parent_path() / std::filesystem::read_symlink(file, failure);
    }
    // GVFS recognizes files on its mounts only by their canonical path. If that path is not valid UTF-8, QString cannot
    // represent it, so the path through the symlink is kept.
    const auto folder = std::filesystem::canonical(file.parent_path(), failure);
    if (!failure && !QFile::decodeName(folder.c_str()).contains(QChar::ReplacementCharacter))
        file = folder / file.filename();
    return QFile::decodeName(std::filesystem::absolute(file, failure).c_str());
}

std::optional<struct stat> statusOf(const QString& path)
{
    struct stat status = {};
    if (::stat(QFile::encodeName(path).constData(), &status) == 0)
        return status;
    if (errno != ENOENT)
        throwStorageError(path, errno);
    return std::nullopt;
}

// Network file systems cache attributes for about a second. AT_STATX_FORCE_SYNC bypasses the cache.
std::optional<struct statx> uncachedStatusOf(const QString& path)
{
    struct statx status = {};
    const auto name = QFile::encodeName(path);
    if (::statx(AT_FDCWD, name.constData(), AT_STATX_FORCE_SYNC, STATX_BASIC_STATS, &status) == 0)
        return status;
    if (errno != ENOENT)
        throwStorageError(path, errno);
    return std::nullopt;
}

std::optional<QByteArray> attribute(const QByteArray& path, const char* name)
{
    const auto size = ::getxattr(path.constData(), name, nullptr, 0);
    if (size < 0)
        return std::nullopt;
    QByteArray value(size, '\0');
    const auto length = ::getxattr(path.constData(), name, value.data(), static_cast<std::size_t>(size));
    return length == size ? std::optional(value) : std::nullopt;
}

// Whether the file has further hard links. NTFS counts the 8.3 short name as a second hard link. The driver reports
// `system.ntfs_dos_name` only for files without further links.
bool hasHardLinks(const QString& path, const struct stat& status)
{
    return status.st_nlink > 1 && !attribute(QFile::encodeName(path), "system.ntfs_dos_name");
}

// Copies the extended attributes, and adds the creation date. Attributes that the target's file system does not support
// are lost, as with any copy.
void copyExtendedAttributes(const QString& from, const QString& to)
{
    const auto source = QFile::encodeName(from);
    const auto target = QFile::encodeName(to);
    const auto setAttribute = [&](const char* name, const QByteArray& value) {
        ::setxattr(target.constData(), name, value.constData(), static_cast<std::size_t>(value.size()), 0);
    };

    // Removes the ACL that the new file has inherited from its folder, because the old file may not have one.
    ::removexattr(target.constData(), "system.posix_acl_access");
    QByteArray names(qMax<ssize_t>(0, ::listxattr(source.constData(), nullptr, 0)), '\0');
    names.truncate(
        qMax<ssize_t>(0, ::listxattr(source.constData(), names.data(), static_cast<std::size_t>(names.size()))));
    for (const auto& name : names.split('\0'))
        if (const auto value = attribute(source, name.constData()); value && !name.isEmpty())
            setAttribute(name.constData(), *value);
    if (!attribute(source, createdAttribute))
        setAttribute(createdAttribute, creationDate(from).toString(Qt::ISODateWithMs).toLatin1());
}

void syncFolder(const QString& path)
{
    const int folder = ::open(QFile::encodeName(path).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder >= 0) {
        ::fsync(folder);
        ::close(folder);
    }
}

// Temporary files that could not be completed, for example because a USB drive was unplugged. Their remains reappear
// with the drive, and would take up the space that the next save needs. So the next save removes them first.
class OrphanedTempFiles {
public:
    void add(const QFileInfo& file)
    {
        const std::lock_guard guard(_mutex);
        _names[file.path()] << file.fileName() + u'*';
    }

    void removeFrom(const QDir& folder)
    {
        std::unique_lock guard(_mutex);
        const auto names = _names.take(folder.path());
        guard.unlock(); // the calls below block if the drive does not respond
        if (!names.isEmpty()) // an empty filter would match all files
            for (const auto& part : folder.entryInfoList(names, QDir::Files | QDir::Hidden))
                ::unlink(QFile::encodeName(part.filePath()).constData());
    }

private:
    std::mutex _mutex;
    QHash<QString, QStringList> _names; // file name patterns by folder
};

OrphanedTempFiles orphanedTempFiles;

// No permission to create files in a folder.
class NewFileRefusedError : public AccessDeniedError {
public:
    using AccessDeniedError::AccessDeniedError;
};

// Writes a complete, synced file with a unique name, and returns its path. If the file system supports O_TMPFILE, the
// file has no name while it is being written, so that a killed process rarely leaves a temporary file.
QString writeNewFile(const QString& folder, bool isPrivate, const std::function<void(QIODevice&)>& write)
{
    const auto name = QStringLiteral("%1%2-%3").arg(
        tempFilePrefix, QString::number(::getpid()), QUuid::createUuid().toString(QUuid::WithoutBraces));
    const auto path = QDir(folder).filePath(name);
    orphanedTempFiles.removeFrom(folder);
    auto onFailure = qScopeGuard([&] { orphanedTempFiles.add(QFileInfo(path)); });
    CheckedWrites<QSaveFile> file(path);
    const auto check = [&](bool isDone) {
        if (!isDone)
            throw StorageError(QStringLiteral("Cannot write to “%1”: %2").arg(folder, file.errorString()));
    };
    const bool isOpen = file.open(QIODevice::WriteOnly);
    if (!isOpen && (errno == EACCES || errno == EPERM))
        throw NewFileRefusedError(QStringLiteral("Cannot write to “%1”: %2").arg(folder, file.errorString()));
    check(isOpen);
    if (isPrivate)
        ::fchmod(file.handle(), S_IRUSR | S_IWUSR);
    write(file);
    check(file.error() == QFileDevice::NoError); // checked now, because later calls may reset the error
    check(file.flush());
    syncFile(file);
    check(file.commit());
    onFailure.dismiss();
    return path;
}

// Returns the first unused path that consists of `start` and `end`, with a number between them if necessary.
QString unusedPath(const QString& start, const QString& end)
{
    QString path = start + end;
    for (int number = 2; QFile::exists(path); ++number)
        path = QStringLiteral("%1.%2%3").arg(start, QString::number(number), end);
    return path;
}

// Overwrites `target` with the content of `newFile`. If that fails midway, keeps `newFile`, because it is then the only
// intact copy.
void overwriteInPlace(const QString& target, const QString& newFile)
{
    QFile from(newFile);
    CheckedWrites<QFile> to(target);
    if (!from.open(QIODevice::ReadOnly) || !to.open(QIODevice::ReadWrite | QIODevice::ExistingOnly))
        throw AccessDeniedError(QStringLiteral("Cannot write “%1”: %2").arg(target, to.errorString()));

    // Detects a full disk before the old content is changed.
    const auto oldSize = to.size();
    const int noSpace = ::posix_fallocate(to.handle(), 0, from.size()); // from 0, because the old file may be sparse
    if (noSpace == ENOSPC || noSpace == EDQUOT || noSpace == EFBIG) {
        to.resize(oldSize);
        throwStorageError(target, noSpace);
    }
    const auto check = [&](bool isDone) {
        if (isDone)
            return;
        const auto kept = unusedPath(QFileInfo(newFile).dir().filePath(QStringLiteral("Saved")),
            u' ' + safeFileName(QFileInfo(target).fileName()));
        ::rename(QFile::encodeName(newFile).constData(), QFile::encodeName(kept).constData());
        throw StorageError(
            QStringLiteral("Cannot write “%1”: %2. Its new content is in “%3”.").arg(target, to.errorString(), kept));
    };
    for (qint64 rest = from.size(); rest > 0;) {
        const auto block = from.read(1 << 20);
        check(!block.isEmpty() && to.write(block) == block.size());
        rest -= block.size();
    }
    check(to.flush() && to.resize(from.size()) && ::fsync(to.handle()) == 0);
}

// Whether the file is still the same version. Does not compare exact times and inode numbers, because some network
// mounts later report a rounded time or another inode number. A file that was just created for this save is empty, and
// may have no valid time yet.
bool isSameVersion(const struct stat& old, const struct statx& present)
{
    return old.st_size == qint64(present.stx_size)
        && (old.st_size == 0 || qAbs(old.st_mtim.tv_sec - present.stx_mtime.tv_sec) <= 2);
}

bool canAddFilesTo(const QString& folder)
{
    return ::faccessat(AT_FDCWD, QFile::encodeName(folder).constData(), W_OK | X_OK, AT_EACCESS) == 0;
}

// GVFS implements rename() over an existing file as delete and rename. If another client has the file open, the rename
// fails after the delete, and both versions are lost. So the old file is moved aside first, and restored if the rename
// fails. `checkVersion` throws if another user has saved the file since the last check.
void replaceOnGvfs(
    const QString& target, const QByteArray& newFile, const std::function<void(const QString&)>& checkVersion)
{
    const QFileInfo file(target);
    // The time makes the name unique. If another client still has an earlier backup open, the name of that backup is
    // not available, although the file is no longer visible.
    const auto time = QDateTime::currentDateTime().toString(QStringLiteral("yyyy-MM-dd HH.mm.ss.zzz"));
    const auto backup = file.dir().filePath(QStringLiteral(".Old %1 %2").arg(time, safeFileName(file.fileName())));
    const auto targetName = QFile::encodeName(target);
    const auto backupName = QFile::encodeName(backup);
    if (::rename(targetName.constData(), backupName.constData()) != 0)
        throwStorageError(target, errno);
    try {
        checkVersion(backup);
        if (::rename(newFile.constData(), targetName.constData()) != 0)
            throwStorageError(target, errno);
    } catch (const StorageError& error) {
        if (::rename(backupName.constData(), targetName.constData()) != 0)
            throw StorageError(QStringLiteral("Cannot write “%1”: %2. Its old content is in “%3”.")
                    .arg(target, error.message(), backup));
        throw;
    }
    ::unlink(backupName.constData());
}

// Whether the file has to be uploaded with `gio copy`. On WebDAV mounts, GVFS leaks a connection for each rename, and
// stops responding after 32 of them, until the user logs in again. The upload replaces the old file in one step.
bool needsGioUpload(const QString& path)
{
    const auto shares = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + QStringLiteral("/gvfs/");
    return path.startsWith(shares + QStringLiteral("dav"))
        && !QStandardPaths::findExecutable(QStringLiteral("gio")).isEmpty();
}

void uploadWithGio(const QString& newFile, const QString& target)
{
    const auto check = [&](bool isDone, const QString& reason) {
        if (!isDone)
            throw StorageError(QStringLiteral("Cannot write “%1”: %2").arg(target, reason));
    };
    QProcess gio;
    gio.setStandardInputFile(QProcess::nullDevice()); // so that gio does not wait for an answer to a prompt
    gio.start(QStringLiteral("gio"), {QStringLiteral("copy"), newFile, target});
    check(gio.waitForFinished(-1) && gio.exitStatus() == QProcess::NormalExit, gio.errorString());
    const auto errorOutput = QString::fromUtf8(gio.readAllStandardError());
    // The message starts with “gio: ” and the address, which are left out.
    check(gio.exitCode() == 0, errorOutput.section(QStringLiteral(": "), 2).trimmed());

    const auto uploaded = uncachedStatusOf(target);
    check(uploaded && qint64(uploaded->stx_size) == QFileInfo(newFile).size(),
        QStringLiteral("The server did not store the whole file."));
}

// Whether the folder is on a FUSE mount in a hidden folder of the home folder, where encryption programs provide the
// decrypted files. Reads the mount table, because the mount itself may not respond. The table contains canonical paths,
// so the path of the home folder is resolved, too.
bool isOnHiddenMount(const QString& folder)
{
    const auto home = QDir::home().canonicalPath();
    const auto path = QString(folder + u'/').replace(QDir::homePath(), home);
    const std::unique_ptr<FILE, int (*)(FILE*)> mounts(::setmntent("/proc/self/mounts", "r"), ::endmntent);
    while (const auto* const mount = mounts ? ::getmntent(mounts.get()) : nullptr) {
        const auto mountPoint = QFile::decodeName(mount->mnt_dir) + u'/';
        const bool isFuse = qstrncmp(mount->mnt_type, "fuse", 4) == 0;
        if (isFuse && mountPoint.startsWith(home + QStringLiteral("/.")) && path.startsWith(mountPoint))
            return true;
    }
    return false;
}

// Identifies the scope in which process IDs are unique: the boot ID of this computer, and the PID namespace (container
// or sandbox) of this process. Includes the host name, because virtual machines that were cloned while running have the
// same boot ID. Returns an empty string if the system does not provide these IDs.
QByteArray processIdScope()
{
    const auto bootId = QSysInfo::bootUniqueId();
    std::error_code failure;
    const auto pidNamespace = std::filesystem::read_symlink("/proc/self/ns/pid", failure).string();
    if (bootId.isEmpty() || pidNamespace.empty())
        return {};
    return ' ' + bootId + ' ' + pidNamespace.c_str() + ' ' + QSysInfo::machineHostName().toUtf8();
}

// Removes a lock file of `lockForSaving` if its process ran on this computer and has ended. Returns false otherwise,
// and for the empty lock files that older versions of the program create.
bool removeLockOfEndedProcess(const QString& path)
{
    const auto open = [](QFile& file) { return file.open(QIODevice::ReadWrite | QIODevice::ExistingOnly); };
    QFile lock(path);
    const auto owner = open(lock) ? lock.readAll() : QByteArray();
    const auto scope = processIdScope();
    const int process = owner.endsWith(scope) ? owner.chopped(scope.size()).toInt() : 0;
    if (scope.isEmpty() || process <= 0 || ::kill(process, 0) == 0 || errno != ESRCH)
        return false;
    // Another process may remove this lock at the same moment, and then create its own. flock() lets only one process
    // at a time compare and remove the file.
    QFile current(path);
    return ::flock(lock.handle(), LOCK_EX | LOCK_NB) == 0 && open(current) && current.readAll() == owner
        && ::unlink(QFile::encodeName(path).constData()) == 0;
}

// Serializes the version check and the rename between computers that save the same file, with a lock file next to it. A
// lock whose process has ended on this computer is removed at once, and any other stale lock after ten to fifteen
// seconds in which neither file has changed.
ScopedRelease lockForSaving(const QString& target)
{
    const QFileInfo file(target);
    // The lock's name contains a hash instead of the file name, which may already have the maximum length.
    const auto hash = QCryptographicHash::hash(file.fileName().toUtf8(), QCryptographicHash::Md5);
    const auto path = file.dir().filePath(tempFilePrefix + QStringLiteral("turn-") + QString::fromLatin1(hash.toHex()));
    const auto name = QFile::encodeName(path);
    const auto dateOf = [](const QString& changing) -> qint64 {
        const auto status = uncachedStatusOf(changing);
        return status ? status->stx_mtime.tv_sec * 1'000'000'000 + status->stx_mtime.tv_nsec : 0;
    };
    const auto scope = processIdScope();
    // Random, so that waiting processes do not all remove a stale lock at once. Otherwise, one of them could remove the
    // lock that another one has just created.
    const int staleLockTimeout = 10'000 + QRandomGenerator::global()->bounded(5'000);
    std::pair<qint64, qint64> lastDates;
    QElapsedTimer sinceChange;
    while (true) {
        const int descriptor = ::open(name.constData(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR);
        if (descriptor >= 0) {
            ::dprintf(descriptor, "%d%s", ::getpid(), scope.constData());
            ::close(descriptor);
            return ScopedRelease([name] { ::unlink(name.constData()); });
        }
        const bool isLocked = errno == EEXIST; // some network mounts report another error for an existing file
        const std::pair dates{dateOf(target), dateOf(path)};
        if (!isLocked && dates.second == 0) // the lock file cannot be created here
            return {};
        if (isLocked && removeLockOfEndedProcess(path))
            continue;
        if (dates != std::exchange(lastDates, dates))
            sinceChange.start();
        else if (sinceChange.hasExpired(staleLockTimeout) && ::unlink(name.constData()) != 0 && errno != ENOENT)
            return {};
        QThread::msleep(100);
    }
}

// Whether another program has written to the file at the same time. In a read-only folder, there is no lock file, and
// simultaneous writes mix both versions. Waits a second, because the other program may have started later.
bool isInterleaved(const QString& target, const QString& newFile)
{
    const auto hashOf = [](const QString& path) {
        QFile file(path);
        QCryptographicHash hash(QCryptographicHash::Md5);
        return file.open(QIODevice::ReadOnly) && hash.addData(&file) ? hash.result() : QByteArray();
    };
    QThread::msleep(1000);
    return hashOf(target) != hashOf(newFile);
}

// Implements both `replaceFile` functions. `checksVersion` is true if writing may take so long that another user saves
// the same file meanwhile.
void replace(const QString& path, const std::function<void(QIODevice&)>& write, bool checksVersion,
    const QDateTime& expectedDate = {})
{
    const auto target = resolveSymlinks(path);
    const auto folder = QFileInfo(target).absolutePath();
    auto old = statusOf(target);
    if (old && !S_ISREG(old->st_mode))
        throw StorageError(QStringLiteral("“%1” is not a file.").arg(path));
    // The path is a symlink to an existing file whose name is not valid UTF-8. QString cannot represent that name, so
    // this function would create a new file instead.
    if (!old && target.contains(QChar::ReplacementCharacter) && statusOf(path))
        throwStorageError(target, EILSEQ);
    if (expectedDate.isValid() && !old)
        throwStorageError(target, ENOENT);
    // Makes `checkVersion` also detect changes that were made between the expected date and this call.
    if (expectedDate.isValid())
        old->st_mtim.tv_sec = expectedDate.toSecsSinceEpoch();
    if (isReadOnlyFile(target))
        throw AccessDeniedError(QStringLiteral("“%1” is read-only.").arg(QFileInfo(path).fileName()));

    const bool usesGio = needsGioUpload(target);
    bool isInTargetFolder = !usesGio && canAddFilesTo(folder);
    if (!isInTargetFolder && !usesGio && !old)
        throwStorageError(folder, errno);

    QString newFile;
    try {
        newFile = writeNewFile(isInTargetFolder ? folder : QDir::tempPath(), usesGio || old, write);
    } catch (const NewFileRefusedError&) {
        if (!isInTargetFolder || !old)
            throw;
        // On some network mounts, the folder looks writable, although the server refuses new files.
        isInTargetFolder = false;
        newFile = writeNewFile(QDir::tempPath(), true, write);
    }
    const auto name = QFile::encodeName(newFile);
    const auto removeTempFile = qScopeGuard([&] { ::unlink(name.constData()); });
    // Throws instead of overwriting a change by another user or a cloud client.
    const auto refuseIf = [&](bool isChanged) {
        if (isChanged)
            throw StorageError(QStringLiteral("“%1” was changed by another application at the same moment.").arg(path));
    };
    const auto checkVersion = [&](const QString& file) {
        const auto present = uncachedStatusOf(file);
        refuseIf(checksVersion && old && present && !isSameVersion(*old, *present));
    };
    if (usesGio) {
        checkVersion(target);
        return uploadWithGio(newFile, target);
    }
    bool hasSameOwner = true;
    bool overwrites = false;
    if (old) {
        // On USB drives that are mounted for all users, all files have the same owner, and only root may call chown().
        // EPERM is accepted there if the owner is already correct.
        const auto newStatus = statusOf(newFile);
        hasSameOwner = ::chown(name.constData(), old->st_uid, old->st_gid) == 0
            || (errno == EPERM && newStatus && newStatus->st_uid == old->st_uid && newStatus->st_gid == old->st_gid);
        overwrites = !isInTargetFolder || hasHardLinks(target, *old) || (!hasSameOwner && canWriteInto(target));
        if (!overwrites) {
            copyExtendedAttributes(target, newFile);
            ::chmod(name.constData(), old->st_mode & 07777);
        }
    }
    // Locked as late as possible, because the calls above are slow on network mounts.
    auto lock = checksVersion && isInTargetFolder && old && old->st_size > 0 ? lockForSaving(target) : ScopedRelease();
    checkVersion(target);
    if (overwrites) {
        overwriteInPlace(target, newFile);
        return refuseIf(checksVersion && !isInTargetFolder && isInterleaved(target, newFile));
    }
    // Here, `!hasSameOwner` means that the owner of the new file cannot be changed, and the old file cannot be
    // overwritten. Only GVFS mounts refuse both.
    if (!hasSameOwner)
        return replaceOnGvfs(target, name, checkVersion);
    if (::rename(name.constData(), QFile::encodeName(target).constData()) != 0)
        throwStorageError(path, errno);
    lock.release();
    syncFolder(folder);
}

} // namespace

void throwStorageError(const QString& path, int errorNumber)
{
    auto text = QStringLiteral("“%1”: %2").arg(path, qt_error_string(errorNumber));
    if (path.contains(QChar::ReplacementCharacter))
        text = QStringLiteral("The name of “%1” has characters that are not valid UTF-8. Rename the file first.")
                   .arg(path);
    // USB drives and network mounts may reject characters that Windows does not allow in file names.
    static const QRegularExpression refused(QStringLiteral(R"([\\:*?"<>|])"));
    if (const auto name = QFileInfo(path).fileName(); errorNumber == EINVAL && name.contains(refused))
        text = QStringLiteral("“%1” is not a valid name on that disk. Leave out \\ : * ? \" < > and |.").arg(name);
    switch (errorNumber) {
    case ENOENT:
    case ENOTDIR:
        throw NotFoundError(text);
    case EACCES:
    case EPERM:
    case EROFS:
    case EBUSY:
    case ETXTBSY:
        throw AccessDeniedError(text);
    default:
        throw StorageError(text);
    }
}

bool mayOverwriteInPlace(const QString& path)
{
    const auto target = resolveSymlinks(path);
    const auto old = statusOf(target);
    return old
        && (hasHardLinks(target, *old) || old->st_uid != ::geteuid() || old->st_gid != ::getegid()
            || needsGioUpload(target) || !canAddFilesTo(QFileInfo(target).absolutePath()));
}

void replaceFile(const QString& path, const std::function<void(QIODevice&)>& write, const QDateTime& expectedDate)
{
    replace(path, write, true, expectedDate);
}

void replaceFile(const QString& path, const QByteArray& content)
{
    const auto write = [&](QIODevice& file) { file.write(content); };
    replace(path, write, false);
}

void removeStaleTempFiles(const QString& path)
{
    const QDir folder(QFileInfo(resolveSymlinks(path)).absolutePath());
    // On a network mount, the process may be running on another computer, so files of the last hour are kept.
    const auto longAgo = QDateTime::currentDateTime().addSecs(-3600);
    for (const auto& copy : folder.entryInfoList({tempFilePrefix + u'*'}, QDir::Files | QDir::Hidden)) {
        const int process = copy.fileName().section(u'-', 1, 1).toInt();
        if (process > 0 && ::kill(process, 0) != 0 && errno == ESRCH && copy.lastModified() < longAgo)
            ::unlink(QFile::encodeName(copy.filePath()).constData());
    }
}

std::optional<QByteArray> readFile(const QString& path)
{
    if (!statusOf(path))
        return std::nullopt;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        throw StorageError(QStringLiteral("Cannot read “%1”: %2").arg(path, file.errorString()));
    auto content = file.readAll();
    if (file.error() != QFileDevice::NoError)
        throw StorageError(QStringLiteral("Cannot read “%1”: %2").arg(path, file.errorString()));
    return content;
}

void renameMalformedFile(const QString& path)
{
    const auto target = unusedPath(path, malformedSuffix);
    if (::rename(QFile::encodeName(path).constData(), QFile::encodeName(target).constData()) != 0)
        throwStorageError(path, errno);
}

void syncFile(const QFileDevice& file)
{
    // Some file systems report a full disk only at fsync().
    if (::fsync(file.handle()) != 0 && errno != EINVAL && errno != ENOTSUP)
        throwStorageError(file.fileName(), errno);
}

bool canWriteInto(const QString& path)
{
    const int descriptor = ::open(QFile::encodeName(path).constData(), O_RDWR | O_CLOEXEC | O_NONBLOCK);
    if (descriptor >= 0)
        ::close(descriptor);
    else if (errno != ENOTSUP)
        throwStorageError(path, errno);
    return descriptor >= 0;
}

bool isReadOnlyFile(const QString& path)
{
    // A file without any write permission counts as read-only even for root, who could write to it.
    const auto name = QFile::encodeName(path);
    struct stat status = {};
    if (::stat(name.constData(), &status) != 0)
        return false;
    return (status.st_mode & (S_IWUSR | S_IWGRP | S_IWOTH)) == 0
        || ::faccessat(AT_FDCWD, name.constData(), W_OK, AT_EACCESS) != 0;
}

bool isTemporaryLocation(const QString& folder)
{
    const QStringList locations{QDir::tempPath() + u'/', QDir::homePath() + QStringLiteral("/."),
        qEnvironmentVariable("XDG_RUNTIME_DIR", QStringLiteral("/run/user")) + QStringLiteral("/doc/")};
    const auto isParent = [path = folder + u'/'](const QString& location) { return path.startsWith(location); };
    return std::ranges::any_of(locations, isParent) && !isOnHiddenMount(folder);
}

QDateTime creationDate(const QString& path)
{
    if (const auto first = attribute(QFile::encodeName(path), createdAttribute))
        if (const auto date = QDateTime::fromString(QString::fromLatin1(*first), Qt::ISODateWithMs); date.isValid())
            return date;
    const QFileInfo file(path);
    const auto birth = file.birthTime();
    return (birth.isValid() ? birth : file.lastModified()).toUTC();
}

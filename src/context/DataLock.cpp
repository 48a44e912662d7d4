#include <context/DataLock.h>
#include <framework/Delay.h>
#include <framework/Errors.h>
#include <framework/ReplaceFile.h>
#include <framework/Steps.h>

#include <QFileInfo>
#include <QUuid>
#include <sys/file.h>

using namespace std::chrono_literals;

namespace {

// Whether the file system supports flock(), which some network file systems do not. Also returns true if another
// process has locked the file.
bool canLock(const QFile& file)
{
    return ::flock(file.handle(), LOCK_EX | LOCK_NB) == 0 || (errno != ENOLCK && errno != ENOSYS && errno != ENOTSUP);
}

// Removes a stale lock file. If the file system does not support locks, the lock counts as stale only if it was created
// on this computer by a process that no longer runs.
bool removeStaleLock(QLockFile& lock)
{
    if (lock.removeStaleLockFile())
        return true;
    QFile file(lock.fileName());
    qint64 processId = 0;
    QString host;
    QString program;
    if (!file.open(QIODevice::ReadWrite | QIODevice::ExistingOnly) || canLock(file)
        || !lock.getLockInfo(&processId, &host, &program) || host != QSysInfo::machineHostName()
        || !file.readAll().contains(QSysInfo::machineUniqueId())) // the host name alone may not be unique
        return false;
    const QFileInfo executable(QStringLiteral("/proc/%1/exe").arg(processId));
    return !executable.symLinkTarget().contains(program) && file.remove();
}

QString takeoverNotePath(const QString& folder)
{
    return folder + QStringLiteral("/Taken.txt");
}

// Returns the content of the note that an instance writes when it takes over the folder from another computer. Each
// takeover has a different content. Returns an empty array if there is no note, and no value if it cannot be read.
std::optional<QByteArray> readTakeoverNote(const QString& folder)
{
    try {
        return readFile(takeoverNotePath(folder)).value_or(QByteArray());
    } catch (const StorageError&) {
        return std::nullopt;
    }
}

Task<> writeTakeoverNote(QString folder)
{
    co_await toPool();
    const auto note = QUuid::createUuid().toString(QUuid::WithoutBraces) + u' ' + QSysInfo::machineHostName();
    replaceFile(takeoverNotePath(folder), note.toUtf8());
}

} // namespace

DataLock::DataLock(const QString& folder, std::unique_ptr<QLockFile> file)
    : _folder(folder), _ownTakeoverNote(readTakeoverNote(folder)), _file(std::move(file))
{
}

Task<std::shared_ptr<DataLock>> DataLock::acquire(QString folder)
{
    auto lock = std::make_unique<QLockFile>(folder + "/Lock");
    lock->setStaleLockTime(0);
    const bool hadLockFile = QFileInfo::exists(lock->fileName());
    constexpr auto pause = 50ms;
    constexpr int attemptsBeforeStaleCheck = 10;
    constexpr int maxAttempts = 100;
    for (int attempt = 0; !lock->tryLock(); ++attempt) {
        if (lock->error() != QLockFile::LockFailedError)
            throw StorageError(QStringLiteral(
                "Quillmark cannot write to its folder “%1”. The disk may be full, or the folder read-only.")
                    .arg(folder));
        // If the host name has changed since the program crashed, QLockFile assumes that the remaining lock file
        // belongs to another computer, and never removes it. `removeStaleLock` removes the file, unless a running
        // process holds the lock.
        if (attempt == attemptsBeforeStaleCheck && removeStaleLock(*lock))
            continue;
        if (attempt == maxAttempts) {
            QString host;
            if (lock->getLockInfo(nullptr, &host, nullptr) && host != QSysInfo::machineHostName())
                throw InvalidOperationError(
                    QStringLiteral("Quillmark is still open on the computer “%1”. Close it there first.").arg(host));
            throw InvalidOperationError(QStringLiteral(
                "Quillmark is still closing, or is open on another screen. Please try again in a moment."));
        }
        co_await delay(pause);
    }
    // If another computer has created the lock file, the program may still run there. The note tells it to stop
    // writing.
    if (hadLockFile)
        co_await withLoggedFailure(writeTakeoverNote(folder));
    co_await toUi();
    co_return std::shared_ptr<DataLock>(new DataLock(folder, std::move(lock)));
}

Task<QString> DataLock::findTakeover(std::shared_ptr<const DataLock> lock)
{
    co_await toPool();
    auto message = lock ? lock->takeoverMessage() : QString();
    co_await toUi();
    co_return message;
}

QString DataLock::takeoverMessage() const
{
    const auto note = readTakeoverNote(_folder).value_or(QByteArray());
    if (!_ownTakeoverNote || note.isEmpty() || note == _ownTakeoverNote)
        return {};
    return QStringLiteral("Quillmark was opened on “%1” and is using your documents there.")
        .arg(QString::fromUtf8(note).section(u' ', 1));
}

void DataLock::release()
{
    // After a takeover, the lock file belongs to the other computer. The destructor of QLockFile would delete the file,
    // so the QLockFile is never destroyed.
    static auto& takenOver = *new std::vector<std::unique_ptr<QLockFile>>;
    if (_file && !takeoverMessage().isEmpty())
        takenOver.push_back(std::move(_file));
    _file.reset();
}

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

// Whether the file can be locked. Some network file systems do not support locks.
bool canLock(const QFile& file)
{
    return ::flock(file.handle(), LOCK_EX | LOCK_NB) == 0 || (errno != ENOLCK && errno != ENOSYS && errno != ENOTSUP);
}

// Removes a stale lock file. If the file system does not support locks, the lock counts as stale only if it was created
// on this computer by a process that no longer runs.
bool removeLeftLock(QLockFile& lock)
{
    if (lock.removeStaleLockFile())
        return true;
    QFile file(lock.fileName());
    qint64 process = 0;
    QString device;
    QString program;
    if (!file.open(QIODevice::ReadWrite | QIODevice::ExistingOnly) || canLock(file)
        || !lock.getLockInfo(&process, &device, &program) || device != QSysInfo::machineHostName()
        || !file.readAll().contains(QSysInfo::machineUniqueId())) // the host name alone may not be unique
        return false;
    const QFileInfo running(QStringLiteral("/proc/%1/exe").arg(process));
    return !running.symLinkTarget().contains(program) && file.remove();
}

QString takingNote(const QString& folder)
{
    return folder + QStringLiteral("/Taken.txt");
}

// Returns the takeover note, whose content is unique for each takeover. Empty if there is none; no value if it cannot
// be read at the moment.
std::optional<QByteArray> readTaking(const QString& folder)
{
    try {
        return readFile(takingNote(folder)).value_or(QByteArray());
    } catch (const StorageError&) {
        return std::nullopt;
    }
}

Task<> noteTaking(QString folder)
{
    co_await toPool();
    const auto note = QUuid::createUuid().toString(QUuid::WithoutBraces) + u' ' + QSysInfo::machineHostName();
    replaceFile(takingNote(folder), note.toUtf8());
}

} // namespace

DataLock::DataLock(const QString& folder, std::unique_ptr<QLockFile> file)
    : _folder(folder), _lastTaking(readTaking(folder)), _file(std::move(file))
{
}

Task<std::shared_ptr<DataLock>> DataLock::take(QString folder)
{
    auto lock = std::make_unique<QLockFile>(folder + "/Lock");
    lock->setStaleLockTime(0);
    const bool isLeft = QFileInfo::exists(lock->fileName());
    constexpr auto pause = 50ms;
    constexpr int childrensStart = 10;
    constexpr int longestEnd = 100;
    for (int attempt = 0; !lock->tryLock(); ++attempt) {
        if (lock->error() != QLockFile::LockFailedError)
            throw StorageError(QStringLiteral(
                "Quillmark cannot write to its folder “%1”. The disk may be full, or the folder read-only.")
                    .arg(folder));
        // If the host name has changed since a crash, QLockFile takes the remaining lock for that of another computer,
        // and never treats it as stale. `removeLeftLock` fails if the lock is still held.
        if (attempt == childrensStart && removeLeftLock(*lock))
            continue;
        if (attempt == longestEnd) {
            QString device;
            if (lock->getLockInfo(nullptr, &device, nullptr) && device != QSysInfo::machineHostName())
                throw InvalidOperationError(
                    QStringLiteral("Quillmark is still open on the computer “%1”. Close it there first.").arg(device));
            throw InvalidOperationError(QStringLiteral(
                "Quillmark is still closing, or is open on another screen. Please try again in a moment."));
        }
        co_await delay(pause);
    }
    if (isLeft) // the lock file may belong to an instance that still runs on another computer
        co_await withLoggedFailure(noteTaking(folder));
    co_await toUi();
    co_return std::shared_ptr<DataLock>(new DataLock(folder, std::move(lock)));
}

Task<QString> DataLock::findTakeover(std::shared_ptr<const DataLock> lock)
{
    co_await toPool();
    auto takeover = lock ? lock->takeover() : QString();
    co_await toUi();
    co_return takeover;
}

QString DataLock::takeover() const
{
    const auto taking = readTaking(_folder).value_or(QByteArray());
    if (!_lastTaking || taking.isEmpty() || taking == _lastTaking)
        return {};
    return QStringLiteral("Quillmark was opened on “%1” and is using your documents there.")
        .arg(QString::fromUtf8(taking).section(u' ', 1));
}

void DataLock::leave()
{
    static auto& lost = *new std::vector<std::unique_ptr<QLockFile>>;
    if (_file && !takeover().isEmpty())
        lost.push_back(std::move(_file));
    _file.reset();
}

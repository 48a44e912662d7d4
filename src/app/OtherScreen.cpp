#include "OtherScreen.h"

#include <csignal>
#include <framework/Delay.h>
#include <platform/DialogService.h>
#include <QFileInfo>
#include <QLockFile>
#include <QStandardPaths>

namespace {

QByteArray valueOf(const QByteArray& name, const QByteArrayList& environment)
{
    const auto start = QByteArray(name).append('=');
    for (const auto& variable : environment)
        if (variable.startsWith(start))
            return variable.mid(start.size());
    return {};
}

QByteArrayList environmentOf(const QString& process)
{
    QFile file(QStringLiteral("/proc/%1/environ").arg(process));
    return file.open(QIODevice::ReadOnly) ? file.readAll().split('\0') : QByteArrayList();
}

// Returns the process that has locked the data folder, if its window is on another screen. Also compares the name of
// the program, because after a crash the process id in the lock file may belong to another program.
std::optional<pid_t> findInstanceOnOtherDisplay()
{
    const auto data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    const QLockFile lock(data + QStringLiteral("/quillmark/Lock"));
    qint64 process = 0;
    QString program;
    if (!lock.getLockInfo(&process, nullptr, &program))
        return std::nullopt;
    const auto number = QString::number(process);
    const QFileInfo executable(QStringLiteral("/proc/%1/exe").arg(number));
    if (!executable.symLinkTarget().contains(program)
        || !areOnDifferentDisplays(environmentOf(number), environmentOf(QStringLiteral("self"))))
        return std::nullopt;
    return pid_t(process);
}

} // namespace

// Compares the X displays (DISPLAY), because Wayland sessions usually have one, too. If WAYLAND_DISPLAY is equal, the
// programs are on the same screen, even if a launcher has passed an outdated DISPLAY. Two ssh connections (such as
// localhost:10 and localhost:11) count as the same screen, because both may come from the same computer.
bool areOnDifferentDisplays(const QByteArrayList& environment, const QByteArrayList& otherEnvironment)
{
    const auto wayland = valueOf("WAYLAND_DISPLAY", environment);
    if (!wayland.isEmpty() && wayland == valueOf("WAYLAND_DISPLAY", otherEnvironment))
        return false;
    const auto display = valueOf("DISPLAY", environment);
    const auto otherDisplay = valueOf("DISPLAY", otherEnvironment);
    const auto server = [](const QByteArray& name) { return name.mid(name.lastIndexOf(':')).split('.').first(); };
    return display.contains(':') && otherDisplay.contains(':') && server(display) != server(otherDisplay)
        && (display.startsWith(':') || otherDisplay.startsWith(':'));
}

Task<bool> offerTakeover()
{
    if (!findInstanceOnOtherDisplay())
        co_return true;
    if (!co_await DialogService().confirm(QStringLiteral("Quillmark is open on another screen"),
            QStringLiteral("It can close there and continue here with all open documents."),
            QStringLiteral("Continue here"), QStringLiteral("Cancel"), Enter::Accepts))
        co_return false;
    if (const auto process = findInstanceOnOtherDisplay()) // searched again, because it may have ended meanwhile
        ::kill(*process, SIGTERM); // it stores its work, and may continue to print after that
    for (int attempt = 0; attempt < 200 && findInstanceOnOtherDisplay(); ++attempt)
        co_await delay(std::chrono::milliseconds(50));
    co_return true;
}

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

// Returns the process that has locked the data folder, if its window is on another screen. After a crash, the lock may
// name a process id that now belongs to another program.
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

// Compares the X displays, because Wayland sessions usually have one, too. Programs with the same WAYLAND_DISPLAY are
// on the same screen, even if a launcher has passed an outdated DISPLAY. Each ssh connection has its own display, so
// two of them may belong to the same screen.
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
    if (const auto process = findInstanceOnOtherDisplay()) // the user may have answered much later
        ::kill(*process, SIGTERM); // it stores its work, and may continue to print after that
    for (int attempt = 0; attempt < 200 && findInstanceOnOtherDisplay(); ++attempt)
        co_await delay(std::chrono::milliseconds(50));
    co_return true;
}

#include <framework/Debugging.h>

#include <csignal>
#include <QDebug>
#include <QFile>

namespace {

bool isDebuggerAttached()
{
    QFile status(QStringLiteral("/proc/self/status"));
    return status.open(QIODevice::ReadOnly) && !status.readAll().contains("\nTracerPid:\t0\n");
}

} // namespace

void Debugging::breakIf(bool condition)
{
    if (condition && isDebuggerAttached())
        std::raise(SIGTRAP);
}

void Debugging::write([[maybe_unused]] const QString& message)
{
#ifndef NDEBUG
    qDebug().noquote() << message;
#endif
}

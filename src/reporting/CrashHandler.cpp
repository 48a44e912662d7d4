#include <reporting/CrashHandler.h>

#include <array>
#include <csignal>
#include <cstring>
#include <execinfo.h>
#include <framework/ReplaceFile.h>
#include <QFile>
#include <unistd.h>

namespace {

constexpr int fatalSignals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};
constexpr int maxFrames = 64;

int file = -1;
std::array<char, 64 << 10> handlerStack; // stack of the signal handler, because the thread's own stack may be full

void print(const char* text)
{
    (void)!::write(file, text, std::strlen(text));
}

// Calls only async-signal-safe functions. `backtrace` is safe after its first call, which loads a library.
void onFatalSignal(int signal)
{
    const char digits[] = {char('0' + signal / 10), char('0' + signal % 10), '\n', '\0'};
    print("Signal ");
    print(digits);
    void* frames[maxFrames];
    ::backtrace_symbols_fd(frames, ::backtrace(frames, maxFrames), file);
    ::raise(signal); // delivered when this function returns, and handled by the default action
}

} // namespace

QString handleCrashes(const QString& path)
{
    const QString previousStack = QString::fromUtf8(readFile(path).value_or(QByteArray()));
    static QFile opened;
    opened.close();
    opened.setFileName(path);
    constexpr auto mode = QIODevice::WriteOnly | QIODevice::Truncate | QIODevice::Unbuffered;
    if (!opened.open(mode, QFile::ReadOwner | QFile::WriteOwner))
        return {}; // the file still contains the previous call stack, which would be reported again at every start
    file = opened.handle();

    void* frames[1];
    ::backtrace(frames, 1);
    const stack_t stack{.ss_sp = handlerStack.data(), .ss_flags = 0, .ss_size = handlerStack.size()};
    ::sigaltstack(&stack, nullptr);
    struct sigaction action = {};
    action.sa_handler = onFatalSignal;
    action.sa_flags = int(SA_ONSTACK | SA_RESETHAND);
    for (const int signal : fatalSignals)
        ::sigaction(signal, &action, nullptr);
    return previousStack;
}

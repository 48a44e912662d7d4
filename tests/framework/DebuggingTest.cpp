#include <framework/Debugging.h>
#include <gtest/gtest.h>

#include <csignal>
#include <sys/ptrace.h>
#include <sys/wait.h>
#include <unistd.h>

TEST(Debugging, breakIfHasNoEffectWithoutADebugger)
{
    Debugging::breakIf(true); // must do nothing, because without a debugger, a breakpoint would end the process

    const pid_t child = fork();
    if (child == 0) {
        if (ptrace(PTRACE_TRACEME, 0, nullptr, nullptr) != 0) // makes the parent process the debugger of this one
            _exit(1);
        Debugging::breakIf(false);
        Debugging::breakIf(true);
        _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    if (WIFEXITED(status) && WEXITSTATUS(status) == 1)
        GTEST_SKIP() << "This system does not allow debugging.";
    EXPECT_TRUE(WIFSTOPPED(status) && WSTOPSIG(status) == SIGTRAP) << status;
    kill(child, SIGKILL);
    waitpid(child, &status, 0);
}

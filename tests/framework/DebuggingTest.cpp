#include <framework/Debugging.h>
#include <gtest/gtest.h>

#include <csignal>
#include <sys/ptrace.h>
#include <sys/wait.h>
#include <unistd.h>

TEST(Debugging, stopsInADebuggerAndNowhereElse)
{
    Debugging::breakIf(true); // without a debugger this would be the end

    const pid_t child = fork();
    if (child == 0) {
        if (ptrace(PTRACE_TRACEME, 0, nullptr, nullptr) != 0) // now this test is its debugger
            _exit(1);
        Debugging::breakIf(false);
        Debugging::breakIf(true);
        _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    if (WIFEXITED(status) && WEXITSTATUS(status) == 1)
        GTEST_SKIP() << "This system lets nobody debug.";
    EXPECT_TRUE(WIFSTOPPED(status) && WSTOPSIG(status) == SIGTRAP) << status;
    kill(child, SIGKILL);
    waitpid(child, &status, 0);
}

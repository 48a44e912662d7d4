#pragma once

#include <sys/syscall.h>
#include <unistd.h>

// Takes root privileges away from this thread while it exists, because root can write to every folder.
struct OrdinaryUser {
    OrdinaryUser() { change(65534); }
    ~OrdinaryUser() { change(0); }
    void change(long user) const
    {
        if (isRoot)
            syscall(SYS_setresuid, user, user, 0);
    }
    const bool isRoot = geteuid() == 0;
};

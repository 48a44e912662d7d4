#pragma once

#include <sys/syscall.h>
#include <unistd.h>

// This thread without the superuser's rights, to whom every folder is open.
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

#pragma once

#include <csignal>
#include <sys/resource.h>

// While it exists, no file can grow beyond the given number of bytes (RLIMIT_FSIZE).
class FullDisk {
public:
    explicit FullDisk(rlim_t room) : _signal(std::signal(SIGXFSZ, SIG_IGN))
    {
        getrlimit(RLIMIT_FSIZE, &_before);
        const rlimit full{.rlim_cur = room, .rlim_max = _before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &full);
    }
    ~FullDisk()
    {
        setrlimit(RLIMIT_FSIZE, &_before);
        std::signal(SIGXFSZ, _signal);
    }
    FullDisk(const FullDisk&) = delete;
    FullDisk& operator=(const FullDisk&) = delete;

private:
    sighandler_t _signal;
    rlimit _before{};
};

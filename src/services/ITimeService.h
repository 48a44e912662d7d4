#pragma once

#include <framework/Task.h>

#include <QDateTime>

// Gets the current time from a network time server.
class ITimeService {
public:
    virtual ~ITimeService() = default;

    virtual Task<QDateTime> getCurrentTime() = 0;
};

#pragma once

#include <framework/Task.h>

#include <QDateTime>

// The time as a server on the network tells it.
class ITimeService {
public:
    virtual ~ITimeService() = default;

    virtual Task<QDateTime> getCurrentTime() = 0;
};

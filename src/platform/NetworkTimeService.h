#pragma once

#include <services/ITimeService.h>

// Gets the current time from an NTP server for each call. Throws if there is no response within five seconds.
class NetworkTimeService : public ITimeService {
public:
    explicit NetworkTimeService(QString hostName, quint16 port = 123);
    // Creates a service that uses a public NTP server.
    static std::shared_ptr<NetworkTimeService> fromWindowServer();

    Task<QDateTime> getCurrentTime() override;

private:
    const QString _hostName;
    const quint16 _port;
};

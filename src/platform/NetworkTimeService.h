#pragma once

#include <services/ITimeService.h>

// Asks a time server on the network, once for each call. Nobody waits longer than five seconds.
class NetworkTimeService : public ITimeService {
public:
    explicit NetworkTimeService(QString hostName, quint16 port = 123);
    static std::shared_ptr<NetworkTimeService> fromWindowServer(); // the default, public server

    Task<QDateTime> getCurrentTime() override;

private:
    const QString _hostName;
    const quint16 _port;
};

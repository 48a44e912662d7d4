#include <platform/NetworkTimeService.h>

#include <QDeadlineTimer>
#include <QtEndian>
#include <QUdpSocket>

namespace {

constexpr int packetSize = 48;
constexpr int serverReplyTime = 40; // where the time stands at which the server sent its answer

bool isFromServer(const QByteArray& packet)
{
    constexpr int serverMode = 4;
    return packet.size() >= packetSize && (packet[0] & 7) == serverMode;
}

// Seconds since 1900 and their 2^32nd parts.
QDateTime timeIn(const QByteArray& packet)
{
    const quint64 seconds = qFromBigEndian<quint32>(packet.constData() + serverReplyTime);
    const quint64 fraction = qFromBigEndian<quint32>(packet.constData() + serverReplyTime + 4);
    return QDateTime(QDate(1900, 1, 1), QTime(0, 0), Qt::UTC)
        .addMSecs(qint64(seconds * 1000 + (fraction * 1000 >> 32)));
}

} // namespace

NetworkTimeService::NetworkTimeService(QString hostName, quint16 port) : _hostName(std::move(hostName)), _port(port) { }

std::shared_ptr<NetworkTimeService> NetworkTimeService::fromWindowServer()
{
    return std::make_shared<NetworkTimeService>(QStringLiteral("pool.ntp.org"));
}

Task<QDateTime> NetworkTimeService::getCurrentTime()
{
    const auto hostName = _hostName;
    const auto port = _port;
    co_await toPool();

    const QDeadlineTimer limit(5000);
    QUdpSocket socket;
    socket.connectToHost(hostName, port); // a connected socket hears nobody but this server
    QByteArray request(packetSize, '\0');
    request[0] = 0x1B; // version 3, from a client
    if (!socket.waitForConnected(int(limit.remainingTime())) || socket.write(request) != packetSize)
        throw Error(QStringLiteral("The time server '%1' cannot be reached: %2").arg(hostName, socket.errorString()));

    while (socket.hasPendingDatagrams() || socket.waitForReadyRead(int(limit.remainingTime()))) {
        QByteArray packet(packetSize, '\0');
        packet.truncate(qMax<qint64>(0, socket.readDatagram(packet.data(), packetSize)));
        if (isFromServer(packet))
            co_return timeIn(packet);
    }
    throw Error(QStringLiteral("The time server '%1' did not answer.").arg(hostName));
}

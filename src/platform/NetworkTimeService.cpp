#include <platform/NetworkTimeService.h>

#include <QtEndian>
#include <QTimer>
#include <QUdpSocket>

namespace {

constexpr int packetSize = 48;
constexpr int serverReplyTime = 40; // offset of the transmit timestamp

bool isFromServer(const QByteArray& packet)
{
    constexpr int serverMode = 4;
    return packet.size() >= packetSize && (packet[0] & 7) == serverMode;
}

// Converts an NTP timestamp: seconds since 1900, and a 32-bit fraction of a second.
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
    co_await toUi();

    const TaskSource<QDateTime> answer;
    const auto fail = [&] {
        const Error error(QStringLiteral("The time server “%1” did not respond.").arg(hostName));
        answer.fail(std::make_exception_ptr(error));
    };
    QUdpSocket socket;
    QObject::connect(&socket, &QUdpSocket::errorOccurred, &socket, fail);
    QTimer::singleShot(5000, &socket, fail);
    QObject::connect(&socket, &QUdpSocket::connected, &socket, [&] {
        QByteArray request(packetSize, '\0');
        request[0] = 0x1B; // NTP version 3, client mode
        socket.write(request);
    });
    QObject::connect(&socket, &QUdpSocket::readyRead, &socket, [&] {
        while (socket.hasPendingDatagrams()) {
            QByteArray packet(packetSize, '\0');
            packet.truncate(qMax<qint64>(0, socket.readDatagram(packet.data(), packetSize)));
            if (isFromServer(packet))
                answer.complete(timeIn(packet));
        }
    });
    socket.connectToHost(hostName, port); // a connected UDP socket receives packets only from this server
    co_return co_await answer.task();
}

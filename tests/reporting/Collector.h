#pragma once

#include <QTcpServer>
#include <QTcpSocket>

// Local HTTP server that receives reports and stores them.
class Collector {
public:
    struct Post {
        QByteArray head;
        QByteArray body;
    };

    explicit Collector(quint16 port = 0)
    {
        _server.listen(QHostAddress::LocalHost, port);
        QObject::connect(&_server, &QTcpServer::newConnection, &_server, [this] {
            QTcpSocket* const socket = _server.nextPendingConnection();
            const auto received = std::make_shared<QByteArray>();
            QObject::connect(socket, &QTcpSocket::readyRead, socket, [this, socket, received] {
                *received += socket->readAll();
                take(*socket, *received);
            });
        });
    }

    QString address() const { return QStringLiteral("http://127.0.0.1:%1").arg(_server.serverPort()); }
    quint16 port() const { return _server.serverPort(); }

    std::vector<Post> posts;
    QByteArray status = "200 OK";

private:
    void take(QTcpSocket& socket, QByteArray& received)
    {
        const qsizetype headEnd = received.indexOf("\r\n\r\n") + 4;
        if (headEnd < 4)
            return;
        const QByteArray head = received.left(headEnd);
        const qsizetype lengthAt = head.toLower().indexOf("content-length:") + 15;
        const qsizetype length = head.mid(lengthAt, head.indexOf('\r', lengthAt) - lengthAt).trimmed().toLongLong();
        if (received.size() < headEnd + length)
            return;
        posts.push_back({head, received.mid(headEnd, length)});
        received.remove(0, headEnd + length);
        socket.write("HTTP/1.1 " + status + "\r\nContent-Length: 0\r\n\r\n");
    }

    QTcpServer _server;
};

/*
 * Serves prepared answers over HTTP on a free local port, driven by Qt's event loop. A complete
 * request head is counted, its path looked up among the answers, and the reply written by send.
 */
#include "platform/testing/webserver.h"

#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>

namespace Platform::Testing {

namespace {

void send(QTcpSocket& socket, const WebServer::Answer& answer) {
    if (answer.isSilent) return;
    std::string head = "HTTP/1.1 " + answer.status + "\r\nConnection: close\r\n" + answer.headers;
    // The whole body counts, even if it breaks off: 100 bytes cut after 40 still announce 100.
    if (answer.tellsLength) head += "Content-Length: " + std::to_string(answer.body.size()) + "\r\n";
    const std::string body = answer.body.substr(0, answer.breaksOffAfter);
    const std::size_t half = answer.pause > 0 ? body.size() / 2 : body.size();
    socket.write(QByteArray::fromStdString(head + "\r\n" + body.substr(0, half)));
    // The timer belongs to the socket: if that is deleted during the pause, the function never
    // runs on a dead reference. Without a pause the rest is empty, and this only closes the
    // connection.
    QTimer::singleShot(int(answer.pause * 1000), &socket, [&socket, rest = body.substr(half)] {
        socket.write(QByteArray::fromStdString(rest));
        socket.disconnectFromHost();
    });
}

}  // namespace

struct WebServer::Body {
    QTcpServer server;
};

WebServer::WebServer() : body(std::make_unique<Body>()) {
    qputenv("no_proxy", "127.0.0.1");
    body->server.listen(QHostAddress::LocalHost);
    QObject::connect(&body->server, &QTcpServer::newConnection, &body->server, [this] {
        QTcpSocket* const socket = body->server.nextPendingConnection();
        QObject::connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
        QObject::connect(socket, &QTcpSocket::readyRead, socket, [this, socket] {
            // Peeking leaves the bytes where they are, so a head that comes in pieces is looked at
            // again when more arrives.
            if (!socket->peek(1 << 16).contains("\r\n\r\n")) return;
            ++requests;
            const std::string path = socket->readAll().split(' ').value(1).toStdString();
            const auto found = answers.find(path);
            send(*socket, found == answers.end()
                              ? Answer{.status = "404 Not Found", .body = "<p>No such page"}
                              : found->second);
        });
    });
}

WebServer::~WebServer() = default;

std::wstring WebServer::address(const std::string& path) const {
    return QString("http://127.0.0.1:%1%2")
        .arg(body->server.serverPort())
        .arg(QString::fromStdString(path))
        .toStdWString();
}

}  // namespace Platform::Testing

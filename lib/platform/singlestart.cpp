#include "platform/internal/singlestart.h"

#include <QCryptographicHash>
#include <QDataStream>
#include <QDir>
#include <QLocalServer>
#include <QLocalSocket>
#include <QLockFile>
#include <QStandardPaths>
#include <QTimer>

#include "platform/eventkinds.h"
#include "platform/internal/window.h"
#include "platform/internal/workspace.h"
#include "platform/program.h"

namespace Platform::Internal {
namespace {

constexpr int patience = 3000;  // milliseconds
constexpr int mostBytes = 1 << 20;

// Lies in a folder that only the user can enter.
QString socketPath() {
    QString folder = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
    if (folder.isEmpty()) return {};
    QString path =
        QDir(folder).filePath(QString::fromStdString(program().identifier) + QStringLiteral(".start"));
    // The system takes no longer names for sockets.
    if (path.toUtf8().size() > 100)
        path = QDir(folder).filePath(QString::fromLatin1(
            QCryptographicHash::hash(path.toUtf8(), QCryptographicHash::Sha1).toHex().left(16)));
    return path;
}

// The files as a list of texts; the answer is one byte, so that the sender knows that they have arrived.
bool handOver(const QString& path, const std::vector<std::filesystem::path>& files) {
    QLocalSocket socket;
    socket.connectToServer(path);
    if (!socket.waitForConnected(patience)) return false;
    QStringList names;
    for (const auto& file : files) names << QString::fromStdString(file.string());
    QByteArray message;
    QDataStream stream(&message, QIODevice::WriteOnly);
    stream << names;
    socket.write(message);
    return socket.waitForBytesWritten(patience) && socket.waitForReadyRead(patience);
}

void receive(QLocalSocket& socket) {
    if (socket.bytesAvailable() > mostBytes) {
        socket.abort();
        return;
    }
    QDataStream stream(&socket);
    stream.startTransaction();
    QStringList names;
    stream >> names;
    if (!stream.commitTransaction()) return;  // more will come
    socket.write("k", 1);
    socket.flush();
    std::vector<std::filesystem::path> files;
    for (const QString& name : names) files.emplace_back(name.toStdString());
    requestFiles(files);
    workspaceArea().activateWindow();
    workspaceArea().raise();
}

}  // namespace

SingleStart::SingleStart() = default;
SingleStart::~SingleStart() = default;

bool SingleStart::begin(const std::vector<std::filesystem::path>& files) {
    const QString path = socketPath();
    if (path.isEmpty()) return true;
    // Of two that start at the same moment, one waits here until the other listens.
    QLockFile lock(path + QStringLiteral(".lock"));
    lock.setStaleLockTime(2 * patience);
    lock.tryLock(2 * patience);
    if (handOver(path, files)) return false;

    QLocalServer::removeServer(path);  // what a crash has left
    server = std::make_unique<QLocalServer>();
    server->setSocketOptions(QLocalServer::UserAccessOption);
    if (!server->listen(path)) return true;
    QObject::connect(server.get(), &QLocalServer::newConnection, server.get(), [this] {
        while (QLocalSocket* socket = server->nextPendingConnection()) {
            QObject::connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
            QObject::connect(socket, &QLocalSocket::readyRead, socket,
                             [socket] { guarded("files from another start", [&] { receive(*socket); }); });
        }
    });
    return true;
}

void requestFiles(const std::vector<std::filesystem::path>& files) {
    Event request(files.empty() ? Events::OpenApplication : Events::OpenDocuments);
    request.set(Params::Files, files);
    post(request);
}

}  // namespace Platform::Internal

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

QStringList namesOf(const std::vector<std::filesystem::path>& files) {
    QStringList names;
    for (const auto& file : files) names << QString::fromStdString(file.string());
    return names;
}

std::vector<std::filesystem::path> filesOf(const QStringList& names) {
    std::vector<std::filesystem::path> files;
    for (const QString& name : names) files.emplace_back(name.toStdString());
    return files;
}

// Two lists of texts. The answer is one byte; a program that is busy with long work sends it later, and gets
// the files all the same.
bool handOver(const QString& path, const FileRequest& files) {
    QLocalSocket socket;
    socket.connectToServer(path);
    if (!socket.waitForConnected(patience)) return false;
    QByteArray message;
    QDataStream stream(&message, QIODevice::WriteOnly);
    stream << namesOf(files.open) << namesOf(files.print);
    socket.write(message);
    if (!socket.waitForBytesWritten(patience)) return false;
    socket.waitForReadyRead(patience);
    return true;
}

void receive(QLocalSocket& socket) {
    if (socket.bytesAvailable() > mostBytes) {
        socket.abort();
        return;
    }
    QDataStream stream(&socket);
    stream.startTransaction();
    QStringList open, print;
    stream >> open >> print;
    if (!stream.commitTransaction()) return;  // more will come
    socket.write("k", 1);
    socket.flush();
    requestFiles({filesOf(open), filesOf(print)});
    QWidget& workspace = workspaceArea();
    workspace.setWindowState(workspace.windowState() & ~Qt::WindowMinimized);
    workspace.activateWindow();
    workspace.raise();
}

}  // namespace

SingleStart::SingleStart() = default;
SingleStart::~SingleStart() = default;

bool SingleStart::begin(const FileRequest& files) {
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

void requestFiles(const FileRequest& files) {
    const auto request = [](EventKind kind, const std::vector<std::filesystem::path>& which) {
        post(Event(kind).set(Params::Files, which));
    };
    if (!files.open.empty()) request(Events::OpenDocuments, files.open);
    if (!files.print.empty()) request(Events::PrintDocuments, files.print);
    if (files.open.empty() && files.print.empty()) request(Events::OpenApplication, {});
}

}  // namespace Platform::Internal

#include "platform/internal/singlestart.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDataStream>
#include <QDir>
#include <QFile>
#include <QLocalServer>
#include <QLocalSocket>
#include <QLockFile>
#include <QStandardPaths>
#include <QTimer>

#include "platform/eventkinds.h"
#include "platform/internal/startid.h"
#include "platform/internal/window.h"
#include "platform/program.h"

namespace Platform::Internal {
namespace {

constexpr int patience = 3000;  // milliseconds
constexpr int longWork = 60'000;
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

// As they stand on the disk, in whatever encoding.
QByteArrayList namesOf(const std::vector<std::filesystem::path>& files) {
    QByteArrayList names;
    for (const auto& file : files) names << QByteArray::fromStdString(file.native());
    return names;
}

std::vector<std::filesystem::path> filesOf(const QByteArrayList& names) {
    std::vector<std::filesystem::path> files;
    for (const QByteArray& name : names) files.emplace_back(name.toStdString());
    return files;
}

// What the desktop calls the screen that windows of this process show on: its names for both ways to draw,
// either of which may be missing.
QByteArrayList ownScreen() {
    QByteArray x11 = qgetenv("DISPLAY");  // ":0.0" is a part of ":0"
    if (const auto dot = x11.lastIndexOf('.'); dot > x11.lastIndexOf(':')) x11.truncate(dot);
    return {qgetenv("WAYLAND_DISPLAY"), x11};
}

QString runningFile(const QString& path) { return path + QStringLiteral(".running"); }

// The program's for as long as it lives, also while it ends and still writes its preferences: waits for that.
// Whoever comes later reads there on which screen it is.
void waitUntilAlone(const QString& path) {
    const int running = open(runningFile(path).toUtf8(), O_CREAT | O_RDWR | O_CLOEXEC, 0600);
    for (int waited = 0; running >= 0; waited += 20) {
        if (flock(running, LOCK_EX | LOCK_NB) == 0) {
            QFile screen(runningFile(path));
            if (screen.open(QIODevice::WriteOnly)) screen.write(ownScreen().join('\n'));
            return;
        }
        if (waited >= 3 * patience) return;
        usleep(20'000);
    }
}

bool runsElsewhere(const QString& path) {
    QFile running(runningFile(path));
    if (!running.open(QIODevice::ReadOnly)) return false;
    const QByteArrayList its = running.readAll().split('\n'), own = ownScreen();
    if (its.size() != own.size() || its.join().isEmpty() || own.join().isEmpty()) return false;
    for (int i = 0; i < own.size(); i++)
        if (!own[i].isEmpty() && own[i] == its[i]) return false;
    return true;
}

// Two lists of names, and the start's id. The answer is one byte; a program that is busy sends it later, and
// gets the files all the same, unless it ends meanwhile. When no other runs, or it has just ended, this start
// is the one that runs.
SingleStart::Outcome handOver(const QString& path, const FileRequest& files, const std::string& startId) {
    using Outcome = SingleStart::Outcome;
    QLocalSocket socket;
    socket.connectToServer(path);
    if (!socket.waitForConnected(patience)) return Outcome::Runs;
    if (runsElsewhere(path)) return Outcome::Elsewhere;
    QByteArray message;
    QDataStream stream(&message, QIODevice::WriteOnly);
    stream << namesOf(files.open) << namesOf(files.print) << QByteArray::fromStdString(startId);
    socket.write(message);
    const bool arrived =
        socket.waitForBytesWritten(patience) &&
        (socket.waitForReadyRead(longWork) || socket.state() == QLocalSocket::ConnectedState);
    return arrived ? Outcome::HandedOver : Outcome::Runs;
}

void receive(QLocalSocket& socket) {
    if (socket.bytesAvailable() > mostBytes) {
        socket.abort();
        return;
    }
    QDataStream stream(&socket);
    stream.startTransaction();
    QByteArrayList open, print;
    QByteArray startId;
    stream >> open >> print >> startId;
    if (!stream.commitTransaction()) return;  // more will come
    if (isQuitting()) {
        socket.abort();
        return;
    }
    socket.write("k", 1);
    socket.flush();
    requestFiles({filesOf(open), filesOf(print)});
    bringForward(startId.toStdString());
}

}  // namespace

SingleStart::SingleStart() = default;
SingleStart::~SingleStart() = default;

SingleStart::Outcome SingleStart::begin(const FileRequest& files, const std::string& startId) {
    const QString path = socketPath();
    if (path.isEmpty()) return Outcome::Runs;
    // Of two that start at the same moment, one waits here until the other listens.
    QLockFile lock(path + QStringLiteral(".lock"));
    lock.setStaleLockTime(2 * patience);
    lock.tryLock(2 * patience);
    if (const Outcome other = handOver(path, files, startId); other != Outcome::Runs) return other;
    waitUntilAlone(path);

    QLocalServer::removeServer(path);  // what a crash has left
    server = std::make_unique<QLocalServer>();
    server->setSocketOptions(QLocalServer::UserAccessOption);
    if (!server->listen(path)) return Outcome::Runs;
    // From now on nobody would open the files: another start does that itself.
    QObject::connect(qApp, &QCoreApplication::aboutToQuit, server.get(), [this] {
        server->close();
        for (QLocalSocket* socket : server->findChildren<QLocalSocket*>()) socket->abort();
    });
    QObject::connect(server.get(), &QLocalServer::newConnection, server.get(), [this] {
        while (QLocalSocket* socket = server->nextPendingConnection()) {
            QObject::connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
            QObject::connect(socket, &QLocalSocket::readyRead, socket, [socket] {
                guardedCommand("files from another start", [&] { receive(*socket); });
            });
        }
    });
    return Outcome::Runs;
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

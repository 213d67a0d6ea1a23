#include "platform/desktop.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QProcess>
#include <QUrl>

#include "platform/files.h"

namespace Platform {

namespace {

// The desktop's own opener finds the program. It gets the address as one argument.
Status open(const QUrl& url) {
    const bool started =
        QProcess::startDetached(QStringLiteral("xdg-open"), {QString::fromLatin1(url.toEncoded())});
    return started ? NoError : FileNotFound;
}

QUrl urlOf(const std::filesystem::path& path) {
    // Bytes, not characters: the name may not be UTF-8.
    const std::string& bytes = path.native();
    return QUrl::fromEncoded("file://" + QByteArray::fromStdString(bytes).toPercentEncoding("/"));
}

}  // namespace

Status openWebAddress(std::wstring_view address) {
    const QUrl url(QString::fromWCharArray(address.data(), static_cast<int>(address.size())));
    if (!url.isValid() || url.host().isEmpty() || (url.scheme() != "http" && url.scheme() != "https"))
        return BadParameter;
    return open(url);
}

Status openFolder(const std::filesystem::path& folder) {
    std::error_code error;
    if (!std::filesystem::is_directory(folder, error)) return FolderNotFound;
    return open(urlOf(std::filesystem::absolute(folder, error)));
}

Status openFile(const std::filesystem::path& file) {
    std::error_code error;
    if (!std::filesystem::is_regular_file(file, error)) return FileNotFound;
    return open(urlOf(std::filesystem::absolute(file, error)));
}

Status revealFile(const std::filesystem::path& file) {
    std::error_code error;
    if (!std::filesystem::exists(file, error)) return FileNotFound;
    const std::filesystem::path path = std::filesystem::absolute(file, error);

    const QDBusConnection session = QDBusConnection::sessionBus();
    if (!session.isConnected()) return openFolder(path.parent_path());
    auto message =
        QDBusMessage::createMethodCall("org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
                                       "org.freedesktop.FileManager1", "ShowItems");
    message << QStringList(QString::fromLatin1(urlOf(path).toEncoded())) << QString();
    auto* answer = new QDBusPendingCallWatcher(session.asyncCall(message));
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, [answer, path] {
        if (answer->isError()) openFolder(path.parent_path());
        answer->deleteLater();
    });
    return NoError;
}

}  // namespace Platform

#include "platform/desktop.h"

#include <unistd.h>

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QProcess>
#include <QTimer>
#include <QUrl>
#include <algorithm>
#include <memory>
#include <vector>

#include "platform/clock.h"
#include "platform/files.h"
#include "platform/internal/dispatch.h"

namespace Platform {

namespace {

// The desktop's own opener finds the program. It gets the address as one argument.
Status open(const QUrl& url, NothingOpens function = {}) {
    // Some openers run as long as the program that they have found, which is to outlive this one: a process
    // that is destroyed takes them along.
    static auto& running = *new std::vector<std::unique_ptr<QProcess>>;
    QProcess& opener = *running.emplace_back(std::make_unique<QProcess>());
    opener.setStandardInputFile(QProcess::nullDevice());
    opener.setStandardOutputFile(QProcess::nullDevice());
    opener.setStandardErrorFile(QProcess::nullDevice());
    opener.setChildProcessModifier([] { setsid(); });
    QObject::connect(
        &opener, &QProcess::finished,
        [&opener, start = eventTime(), function = std::move(function)](int code) {
            constexpr int noProgram = 3, failed = 4;
            constexpr double search = 5;  // seconds. Later it is a program that has failed, or was ended
            const auto own = std::ranges::find(running, &opener, &std::unique_ptr<QProcess>::get);
            own->release()->deleteLater();
            running.erase(own);
            // By a timer: while long work only looks for the cancel key, an alert would wait for input that
            // is held back. With 0 Qt doesn't take it for one.
            if (function && (code == noProgram || code == failed) && eventTime() - start < search)
                QTimer::singleShot(
                    1, [function] { Internal::guardedCommand("what no program opens", function); });
        });
    opener.start(QStringLiteral("xdg-open"), {QString::fromLatin1(url.toEncoded())});
    if (opener.waitForStarted()) return NoError;
    running.pop_back();
    return FileNotFound;
}

QUrl urlOf(const std::filesystem::path& path) {
    // Bytes, not characters: the name may not be UTF-8.
    const std::string& bytes = path.native();
    return QUrl::fromEncoded("file://" + QByteArray::fromStdString(bytes).toPercentEncoding("/"));
}

}  // namespace

Status openWebAddress(std::wstring_view address, NothingOpens function) {
    const QUrl url(QString::fromWCharArray(address.data(), static_cast<int>(address.size())));
    if (!url.isValid() || url.host().isEmpty() || (url.scheme() != "http" && url.scheme() != "https"))
        return BadParameter;
    return open(url, std::move(function));
}

Status openFolder(const std::filesystem::path& folder) {
    std::error_code error;
    if (!std::filesystem::is_directory(folder, error)) return FolderNotFound;
    return open(urlOf(std::filesystem::absolute(folder, error)));
}

Status openFile(const std::filesystem::path& file, NothingOpens function) {
    std::error_code error;
    if (!std::filesystem::is_regular_file(file, error)) return FileNotFound;
    return open(urlOf(std::filesystem::absolute(file, error)), std::move(function));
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

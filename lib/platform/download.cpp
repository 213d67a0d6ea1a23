/*
 * Fetches one file over http or https with Qt's asynchronous network classes and passes the
 * answer, the bytes and the outcome to the caller's functions. start sends the request and ties
 * the reply's signals to a shared Body, where deliver passes on bytes and finish judges the
 * outcome. Each of the caller's functions may cancel the download or destroy its object, so Body
 * tests its ended flag again after such calls, before it touches the reply. Names proposed by the
 * server are cut down to a plain file name first.
 */
#include "platform/download.h"

#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QRegularExpression>
#include <QUrl>
#include <utility>

#include "platform/internal/object.h"

namespace Platform {

namespace {

QUrl urlOf(std::wstring_view address) {
    const QUrl url(QString::fromWCharArray(address.data(), int(address.size())).trimmed());
    const bool isWeb = url.scheme() == "http" || url.scheme() == "https";
    return isWeb && !url.host().isEmpty() ? url : QUrl();
}

// What the server calls the file, or else the end of its address.
QString proposedName(const QNetworkReply& reply) {
    const QString header = QString::fromUtf8(reply.rawHeader("Content-Disposition"));
    constexpr auto anyCase = QRegularExpression::CaseInsensitiveOption;
    static const QRegularExpression encoded(R"(filename\*\s*=\s*UTF-8'[^']*'([^;\s]+))", anyCase);
    // The backslash before the last quote keeps the bracket and quote from closing the raw string
    // early.
    static const QRegularExpression quoted(R"(filename\s*=\s*"([^"]*)\")", anyCase);
    static const QRegularExpression plain(R"(filename\s*=\s*([^";\s]+))", anyCase);
    if (const auto found = encoded.match(header); found.hasMatch())
        return QUrl::fromPercentEncoding(found.captured(1).toLatin1());
    // Quoted goes before plain, which stops at a space and takes no quotes: filename="a b.txt"
    // gives a b.txt.
    for (const auto& form : {quoted, plain})
        if (const auto found = form.match(header); found.hasMatch()) return found.captured(1);
    return reply.url().fileName(QUrl::FullyDecoded);
}

// The server may propose any path: what counts is the last part of it, without signs that no name should
// have.
std::wstring plainName(QString name) {
    // Greedy, and the dot takes line breaks too, so it removes all up to the last slash or
    // backslash: a/b\c.txt becomes c.txt.
    static const QRegularExpression folders(R"(^.*[/\\])", QRegularExpression::DotMatchesEverythingOption);
    static const QRegularExpression controls(R"([\x00-\x1f\x7f])");
    name.remove(folders).remove(controls);
    constexpr int longest = 60;  // what is kept is its end, with the extension
    name = name.right(longest).trimmed();
    return name == "." || name == ".." ? std::wstring() : name.toStdWString();
}

}  // namespace

std::wstring webHost(std::wstring_view address) {
    const QUrl url = urlOf(address);
    const std::wstring host = url.host().toStdWString();
    // Qt gives -1 where the address names no port. An address that urlOf turns down has neither
    // host nor port and so gives an empty string.
    return url.port() < 0 ? host : host + L':' + std::to_wstring(url.port());
}

struct Download::Body {
    Events events;
    // Goes when no signal of it is under way any more.
    QNetworkAccessManager* network = new QNetworkAccessManager;
    // Null before start and after letGo; httpStatus and hasFile need it set.
    QNetworkReply* reply = nullptr;
    bool answered = false, ended = false;
    std::int64_t length = -1, received = 0;

    explicit Body(Events itsEvents) : events(std::move(itsEvents)) {}
    Body(const Body&) = delete;
    Body& operator=(const Body&) = delete;
    ~Body() { letGo(); }

    void letGo() {
        if (reply) {
            // Comes before abort, which itself emits finished and would otherwise lead back into
            // finish.
            reply->disconnect();
            reply->abort();
        }
        reply = nullptr;
        if (network) std::exchange(network, nullptr)->deleteLater();
    }

    int httpStatus() const { return reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt(); }
    bool hasFile() const { return httpStatus() >= 200 && httpStatus() < 300; }

    void answer() {
        // The flag is set before the call, so response can't come twice, even for an empty file,
        // where finish gets here through deliver.
        if (std::exchange(answered, true)) return;
        const QVariant told = reply->header(QNetworkRequest::ContentLengthHeader);
        if (told.isValid()) length = told.toLongLong();
        if (events.response) events.response({length, plainName(proposedName(*reply))});
    }

    // The page that comes with an error isn't the file.
    void deliver() {
        // ended is tested first: once it is set the reply may be null, and hasFile would read
        // through it.
        if (ended || !hasFile()) return;
        answer();
        // The response function may have cancelled, which leaves no reply to read.
        if (ended) return;
        const QByteArray bytes = reply->readAll();
        received += bytes.size();
        if (!bytes.isEmpty() && events.data) events.data({bytes.data(), std::size_t(bytes.size())});
    }

    void finish() {
        deliver();
        if (ended) return;
        const QNetworkReply::NetworkError error = reply->error();
        // Nobody here has cancelled it, so that was the timer.
        if (error == QNetworkReply::OperationCanceledError || error == QNetworkReply::TimeoutError)
            return end(Download::End::TimedOut, {});
        // Status 0 means that no HTTP answer came; such failures take Qt's own text below. A 404
        // gives its number and the server's phrase.
        if (httpStatus() != 0 && !hasFile()) {
            const QString phrase = reply->attribute(QNetworkRequest::HttpReasonPhraseAttribute).toString();
            return end(Download::End::Failed, QString("%1 %2").arg(httpStatus()).arg(phrase).toStdWString());
        }
        if (error != QNetworkReply::NoError)
            return end(Download::End::Failed, reply->errorString().toStdWString());
        // With 1000 bytes announced and 600 received the file counts as broken off. A length of -1
        // skips the test.
        if (length >= 0 && received != length)
            return end(Download::End::Failed, L"The connection broke off.");
        end(Download::End::Finished, {});
    }

    void end(Download::End how, const std::wstring& reason) {
        // Set before the caller hears of it, so a cancel from within the end function does
        // nothing.
        if (std::exchange(ended, true)) return;
        letGo();
        if (events.end) events.end(how, reason);
    }
};

Download::Download(Events events) : body(std::make_shared<Body>(std::move(events))) {}

Download::~Download() {
    // Body can outlive this object while a handler holds it; the flag then keeps it from calling
    // anything more.
    body->ended = true;
    body->letGo();
}

bool Download::start(std::wstring_view address, const Options& options) {
    const QUrl url = urlOf(address);
    if (url.isEmpty() || body->reply || body->ended) return false;
    QNetworkRequest request(url);
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::NoLessSafeRedirectPolicy);
    request.setAttribute(QNetworkRequest::CacheLoadControlAttribute,
                         options.reload ? QNetworkRequest::AlwaysNetwork : QNetworkRequest::PreferNetwork);
    request.setRawHeader("Accept-Encoding", "identity");  // so that its length is that of the file
    // Seconds to milliseconds: 60 becomes 60000. Qt takes 0 as no time limit.
    request.setTransferTimeout(int(options.patience * 1000));
    body->reply = body->network->get(request);

    const auto connect = [this](auto signal, void (Body::*heard)()) {
        // A weak pointer, since the reply holds this function and Body holds the reply: a shared
        // one would keep Body alive after the download has gone.
        QObject::connect(body->reply, signal, body->reply, [weak = std::weak_ptr(body), heard] {
            // It stays until the signal has been dealt with, though the program may end the download in it.
            if (const auto self = weak.lock()) Internal::guarded("a download", [&] { ((*self).*heard)(); });
        });
    };
    connect(&QNetworkReply::readyRead, &Body::deliver);
    connect(&QNetworkReply::finished, &Body::finish);
    return true;
}

void Download::cancel() {
    // The end function may destroy this object; the copy keeps Body until end has returned.
    const auto kept = body;
    kept->end(End::Cancelled, {});
}

}  // namespace Platform

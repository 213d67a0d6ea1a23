/*
 * Shows HTML files in a QTextBrowser and passes clicks on links to an action that the caller sets.
 * The functions at the end find the WebViewBody of a control and hand the call on to it.
 */
#include "platform/webview.h"

#include <QScrollBar>

#include "platform/internal/dispatch.h"
#include "platform/internal/webview.h"
#include "zuvcore/pathtext.h"

namespace Platform {
namespace Internal {
namespace {

QUrl urlOf(const std::filesystem::path& file) {
    return QUrl::fromLocalFile(QString::fromStdWString(Zuv::TextFromPath(file)));
}
std::filesystem::path fileOf(const QUrl& url) {
    return url.isLocalFile() ? Zuv::PathFromText(url.toLocalFile().toStdWString()) : std::filesystem::path();
}

}  // namespace

WebViewBody::WebViewBody(QTextBrowser* itsBrowser)
    : ControlBody(itsBrowser, ControlKind::WebView), browser(*itsBrowser) {
    // The browser still reports clicks but no longer follows links itself, so clicked alone
    // decides.
    browser.setOpenLinks(false);
    browser.setFocusPolicy(Qt::NoFocus);
    browser.setContextMenuPolicy(Qt::NoContextMenu);
    connect(itsBrowser, &QTextBrowser::anchorClicked, this, &WebViewBody::clicked);
}

void WebViewBody::show(const std::filesystem::path& file) {
    std::error_code error;
    if (!std::filesystem::is_regular_file(file, error)) {
        browser.clear();
        return;
    }
    const QUrl url = urlOf(file);
    // Read before the page is set, as loading may move the scroll bar. Another file starts at 0.
    const int place = url == browser.source() ? browser.verticalScrollBar()->value() : 0;
    browser.setSource(url, QTextDocument::HtmlResource);
    // Reads the file again even if its address is already set, so that changes in it appear.
    browser.reload();
    browser.verticalScrollBar()->setValue(place);
}

std::filesystem::path WebViewBody::shown() const { return fileOf(browser.source()); }

void WebViewBody::clicked(const QUrl& link) {
    // A link like "#part" has nothing but a fragment. It works without an action too.
    if (link.isRelative() && link.path().isEmpty()) return browser.scrollToAnchor(link.fragment());
    if (!follow) return;
    // On the page /help/a.html the link b.html becomes /help/b.html and fills file alone; a web
    // link fills address alone.
    const QUrl whole = browser.source().resolved(link);
    guarded("a link", [&] {
        const auto now = follow;  // it may set another
        now({fileOf(whole), whole.isLocalFile() ? std::wstring() : whole.toString().toStdWString()});
    });
}

}  // namespace Internal

namespace {

Internal::WebViewBody* bodyOf(Control view) {
    return Internal::onMainThread() ? Internal::find<Internal::WebViewBody>(view) : nullptr;
}

}  // namespace

Status showPage(Control view, const std::filesystem::path& file) {
    auto* body = bodyOf(view);
    if (!body) return InvalidControl;
    body->show(file);
    return NoError;
}

std::filesystem::path shownPage(Control view) {
    const auto* body = bodyOf(view);
    return body ? body->shown() : std::filesystem::path();
}

Status setLinkAction(Control view, std::function<void(const PageLink& link)> follow) {
    auto* body = bodyOf(view);
    if (!body) return InvalidControl;
    body->follow = std::move(follow);
    return NoError;
}

}  // namespace Platform

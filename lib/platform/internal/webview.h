#pragma once

#include <QTextBrowser>

#include "platform/internal/control.h"
#include "platform/webview.h"

namespace Platform::Internal {

// Never has the focus: the keys stay with the document while somebody reads.
class WebViewBody : public ControlBody {
public:
    explicit WebViewBody(QTextBrowser* itsBrowser);

    void show(const std::filesystem::path& file);
    std::filesystem::path shown() const;

    std::function<void(const PageLink& link)> follow;

protected:
    bool followsPress() const override { return true; }
    bool endsTyping() const override { return false; }

private:
    void clicked(const QUrl& link);

    QTextBrowser& browser;
};

}  // namespace Platform::Internal

#include "toolkit/webviewcontrol.h"

#include "platform/program.h"
#include "toolkit/webpages.h"

using namespace Platform;

Status WebViewControl::attach(Window window, int controlId) {
    if (const Status status = AnyControl::attach(window, controlId)) return status;
    installHandler(control(), {Events::ControlContextualClick});
    installSecondHandler(EventTarget::application(), {Events::ApplicationActivated});
    return setLinkAction(control(), [this](const PageLink& link) { follow(link); });
}

void WebViewControl::loadPage(const std::filesystem::path& file) { showPage(control(), file); }

void WebViewControl::follow(const PageLink& link) {
    if (link.file.empty()) {
        OpenWebPage(link.address);
        return;
    }
    const auto folder = link.file.parent_path();
    if (folder == shownPage(control()).lexically_normal().parent_path())
        loadPage(link.file);
    else if (folder.parent_path() == resource("help").lexically_normal())
        ShowHelpBook(folder.filename(), link.file.filename());
}

Status WebViewControl::handleEvent(HandlerCall& call, const Event& event) {
    if (event.is(Events::ControlContextualClick)) return NoError;  // it has no menu
    if (event.is(Events::ApplicationActivated)) {
        if (control().window().isVisible()) loadPage(shownPage(control()));  // it may have changed
        return EventNotHandled;
    }
    return AnyControl::handleEvent(call, event);
}

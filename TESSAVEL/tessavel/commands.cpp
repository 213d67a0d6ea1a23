#include "platform/eventkinds.h"
#include "tessavel/tessavelapp.h"

using namespace Platform;

Status CTessavelApp::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::OpenDocuments)) {
        for (const auto& file : event.valueOr(Params::Files, {})) openDocumentFile(file);
        return NoError;
    }
    if (event.is(Events::QuitApplication)) {
        quit();
        return NoError;
    }
    return EventNotHandled;
}

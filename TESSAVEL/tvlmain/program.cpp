#include "tvlmain/program.h"

#include "tvlmain/document/enginecontext.h"
#include "zuvcore/messages.h"

VumoViewBase::~VumoViewBase() {
    if (GetActiveView() == this) ReleaseActiveView();
}

bool UserDialogue::alertMessage(std::uint32_t message, AlertKind kind) {
    std::wstring text;
    Zuv::GetResourceString(message, text);
    return alertText(text, {}, kind);
}

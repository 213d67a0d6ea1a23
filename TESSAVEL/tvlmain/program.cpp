#include "tvlmain/program.h"

#include "tvlmain/document/enginecontext.h"
#include "zuvcore/messages.h"

VumoViewBase::~VumoViewBase() {
    if (GetActiveView() != this) return;
    const auto applicator = GetActiveApplicator();
    ReleaseActiveView();
    applicator->activate();  // its outline may be one of the run's
}

bool UserDialogue::alertMessage(std::uint32_t message, AlertKind kind) {
    std::wstring text;
    Zuv::GetResourceString(message, text);
    return alertText(text, {}, kind);
}

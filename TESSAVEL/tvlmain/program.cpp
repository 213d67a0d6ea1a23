/*
 * Gets a numbered message's text and passes it to alertText without explanation.
 */
#include "tvlmain/program.h"

#include "zuvcore/messages.h"

bool UserDialogue::alertMessage(std::uint32_t message, AlertKind kind) {
    std::wstring text;
    Zuv::GetResourceString(message, text);
    return alertText(text, {}, kind);
}

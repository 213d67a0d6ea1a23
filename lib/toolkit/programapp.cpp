/*
 * Keeps the parts that last the whole run in the order in which they were finished, and ends them
 * from the back. A part that asks for another in its constructor is listed after it and so goes
 * before it.
 */
#include "toolkit/programapp.h"

#include "platform/input.h"
#include "platform/locale.h"
#include "platform/workspace.h"
#include "zuvcore/widestring.h"

ProgramApp::ProgramApp() : decimalSeparator(Platform::decimalSeparator()) {}
ProgramApp::~ProgramApp() = default;

void* ProgramApp::findLasting(std::type_index type) const {
    for (const auto& [itsType, part] : lastingParts)
        if (itsType == type) return part.get();
    return nullptr;
}

void ProgramApp::endParts() {
    Platform::Workspace::disposeWindows();
    while (!lastingParts.empty()) {
        // Taken out of the list before it ends, so that nobody finds it half destroyed. A part
        // made meanwhile is ended by the same loop.
        const auto last = std::move(lastingParts.back());  // its end may ask for the others
        lastingParts.pop_back();
    }
}

std::wstring ProgramApp::localiseNumberText(const std::wstring& text) const {
    return Zuv::LocaliseNumberText(text, L",", decimalSeparator);
}

std::wstring ProgramApp::delocaliseNumberText(const std::wstring& text) const {
    return Zuv::DelocaliseNumberText(text, L",", decimalSeparator);
}

void ProgramApp::noteHeldKeys(std::uint32_t modifiers) {
    using namespace Platform;
    shiftHeld = modifiers & (ShiftKey | RightShiftKey);
    controlHeld = modifiers & (ControlKey | RightControlKey);
    optionHeld = modifiers & (OptionKey | RightOptionKey);
}

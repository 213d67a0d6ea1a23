/*
 * Saves the outline with its tool, and counts how many operations hide it. PseudoCursorHidden
 * joins both.
 */
#include "tvlmain/pseudocursor/hiding.h"

#include "tvlmain/document/enginecontext.h"
#include "tvlmain/program.h"

namespace {

int hideCount = 0;

}  // namespace

OutlineKept::OutlineKept() : tool_(GetCurrentApplicator()), outline_(GetPseudoCursor()) {}

void OutlineKept::bringBack() const {
    const auto tool = GetCurrentApplicator();
    SetPseudoCursor(tool == tool_ ? outline_ : nullptr);
    if (tool && tool != tool_) tool->activate();
}

void HidePseudoCursor() { ++hideCount; }
void ShowPseudoCursor() { --hideCount; }
bool IsPseudoCursorHidden() { return hideCount > 0; }

PseudoCursorHidden::PseudoCursorHidden() {
    // The member shown_ is built before this body runs, so it has saved the outline that is
    // cleared here.
    SetPseudoCursor(nullptr);
    HidePseudoCursor();
}

PseudoCursorHidden::~PseudoCursorHidden() {
    ShowPseudoCursor();
    shown_.bringBack();
}

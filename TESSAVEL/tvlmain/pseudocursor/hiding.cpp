#include "tvlmain/pseudocursor/hiding.h"

#include "tvlmain/program.h"

namespace {

int hideCount = 0;

}  // namespace

void HidePseudoCursor() { ++hideCount; }
void ShowPseudoCursor() { --hideCount; }
bool IsPseudoCursorHidden() { return hideCount > 0; }

PseudoCursorHidden::PseudoCursorHidden() : shown_(GetPseudoCursor()) {
    SetPseudoCursor(nullptr);
    HidePseudoCursor();
}

PseudoCursorHidden::~PseudoCursorHidden() {
    ShowPseudoCursor();
    SetPseudoCursor(shown_);
}

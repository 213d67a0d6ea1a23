#pragma once

#include "tvlmain/pseudocursor/pseudocursor.h"

// Long operations keep the outline under the mouse off the screen. The calls nest; while it is hidden, the
// program remembers what SetPseudoCursor gives it but draws nothing.
void HidePseudoCursor();
void ShowPseudoCursor();
bool IsPseudoCursorHidden();

// Hides it for as long as this lives, and then brings back the one that was there.
class PseudoCursorHidden {
public:
    PseudoCursorHidden();
    ~PseudoCursorHidden();
    PseudoCursorHidden(const PseudoCursorHidden&) = delete;
    PseudoCursorHidden& operator=(const PseudoCursorHidden&) = delete;

private:
    const Zuv::Handle<PseudoCursor> shown_;
};

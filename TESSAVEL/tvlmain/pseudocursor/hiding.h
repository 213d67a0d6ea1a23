#pragma once

#include "tvlmain/brush/applicator.h"
#include "tvlmain/pseudocursor/pseudocursor.h"

// The outline that is under the mouse now, to be brought back when others have been there. It may use the
// tool that made it: where another tool has been chosen since, that one's comes.
class OutlineKept {
public:
    OutlineKept();
    void bringBack() const;

private:
    Zuv::Handle<Applicator> tool_;
    Zuv::Handle<PseudoCursor> outline_;
};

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
    const OutlineKept shown_;
};

#pragma once

#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/programpart.h"

// The user changes placed cutouts with the mouse, for longer than one stroke.
class CutoutHost : public ProgramPart<CutoutHost> {
public:
    virtual bool isBusy() { return false; }
    virtual bool canUndo() { return false; }  // while it is busy, undo is its own
    virtual void undo() {}
};

// The windows that list the placed cutouts.
class CutoutLists : public ProgramPart<CutoutLists> {
public:
    virtual void selectionChanged(VumoDocument*) {}  // not by the list; null: of some document
};

#pragma once

#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/programpart.h"

// The windows that list and manage the placed cutouts of all documents.
class CutoutHost : public ProgramPart<CutoutHost> {
public:
    virtual bool isBusy() { return false; }   // the user changes placed cutouts with the mouse
    virtual bool canUndo() { return false; }  // then undo is its own
    virtual void undo() {}
    virtual void refreshList(VumoDocument&) {}       // other rows, or other contents
    virtual void selectionChanged(VumoDocument*) {}  // not by the list; null: of some document
};

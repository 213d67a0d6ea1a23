#pragma once

#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/programpart.h"
#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"

class VumoDocument;

// The tool that manages the placed cutouts of all documents.
class CutoutHost : public ProgramPart<CutoutHost> {
public:
    virtual bool isBusy() { return false; }
    virtual Zuv::Handle<CFloatingCutoutItem> placingCutout() { return {}; }  // not yet in its document
    virtual Zuv::Point<3> shadowOrigin() { return {}; }
    virtual void reimportCutouts(VumoDocument&) {}  // from what the reader of its file has left
};

inline Zuv::Handle<CFloatingCutoutItem> GetPlacingCutout() {
    return CutoutHost::current().placingCutout();
}

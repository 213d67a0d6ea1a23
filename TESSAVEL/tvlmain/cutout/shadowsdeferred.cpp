/*
 * A scope that counts itself in shadowDeferral and, once that count has gone down again, refreshes
 * the marked cutouts of the front document.
 */
#include "tvlmain/cutout/shadowsdeferred.h"

#include "toolkit/progress.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/program.h"

ShadowsDeferred::ShadowsDeferred() : casts(CurrentCutoutDefaults().castsShadowsNow()) {
    ++CurrentCutoutDefaults().shadowDeferral;
}

ShadowsDeferred::~ShadowsDeferred() {
    // Has to come before castsShadowsNow() is asked below, or this object's own deferral would
    // still count.
    --CurrentCutoutDefaults().shadowDeferral;
    VumoViewBase* const view = FrontDocumentView();
    CFloatingCutoutImp* const placed = view ? PlacedCutouts(view->document()) : nullptr;
    if (!placed || !CurrentCutoutDefaults().castsShadowsNow() || UserCancelled()) return;
    CutoutSet changed;
    placed->markedCutouts(0, changed);
    placed->refreshStaleCutouts(*view, changed);
}

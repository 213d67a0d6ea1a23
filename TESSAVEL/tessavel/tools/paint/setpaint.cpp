/*
 * Makes a new Restore the current effect tool while paint is being taken away, and a new Paint
 * otherwise.
 */
#include "tessavel/tools/paint/setpaint.h"

#include "tessavel/tools/toolboxstages.h"
#include "tvlmain/brush/paint.h"
#include "tvlmain/construct/restore.h"
#include "tvlmain/document/enginecontext.h"

void SetPaint::apply() {
    if (TakesPaintAway())
        SetCurrentEffectTool(Zuv::MakeHandle<Restore>());
    else
        SetCurrentEffectTool(Zuv::MakeHandle<Paint>());
}

#include "tessavel/tools/paint/setpaint.h"

#include "tvlmain/brush/paint.h"
#include "tvlmain/document/enginecontext.h"

void SetPaint::apply() { SetCurrentEffectTool(Zuv::MakeHandle<Paint>()); }

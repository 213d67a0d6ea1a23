#include "tessavel/tools/matte/setmatte.h"

#include "tvlmain/document/enginecontext.h"
#include "tvlmain/matte/matte.h"
#include "tvlmain/toolboxstate.h"

void SetMatte::apply() {
    const int mask = Toolbox().lockMask;
    const MatteLocks locks{.plane = (mask & PlaneLock) != 0,
                           .orientation = (mask & OrientationLock) != 0,
                           .material = (mask & MaterialLock) != 0,
                           .colour = (mask & ColourLock) != 0};
    SetCurrentMattingTool(mask ? Zuv::MakeHandle<Matte>(settings, locks) : Zuv::Handle<Matte>());
}

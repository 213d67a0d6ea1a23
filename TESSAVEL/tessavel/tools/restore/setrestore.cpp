/*
 * Installs a new Restore as the effect tool once the mode is chosen, and returns an empty window,
 * since there is only a toolbar.
 */
#include "tessavel/tools/restore/setrestore.h"

#include "platform/interfacefile.h"
#include "tvlmain/construct/restore.h"
#include "tvlmain/document/enginecontext.h"

using namespace Platform;

void SetRestore::apply() {
    mode.choose();
    SetCurrentEffectTool(Zuv::MakeHandle<Restore>());
}

Window SetRestore::createWindows() {
    InterfaceFile file;
    if (!InterfaceFile::open("restoresettings", file)) file.createWindow("RestoreToolbar", toolbar);
    return {};
}

#include "tessavel/stylebrowser/applystyle.h"

#include "toolkit/progress.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/tsvstyle.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

void ApplyChosenStyle(TsvStyle& style) {
    if (style.isCommand()) return;
    ClearUserCancel();
    ApplyStyle(style);
    const ToolMode wanted = style.toolMode();
    if (wanted != ToolMode::None && wanted != Toolbox().toolMode)
        UserDialogue::current().showStatusText(
            Zuv::FormatWideString(Zuv::MessageText(90102), style.toolState().toolText));
}

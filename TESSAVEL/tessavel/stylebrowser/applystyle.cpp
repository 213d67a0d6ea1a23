/*
 * Applies a style that the user has chosen, unless it is a command. The files it names go to the
 * web consent before ApplyStyle runs, so that a question can come up again.
 */
#include "tessavel/stylebrowser/applystyle.h"

#include <string>
#include <vector>

#include "tessavel/tessavelapp.h"
#include "tessavel/web/webconsent.h"
#include "toolkit/cancellablework.h"
#include "toolkit/progress.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/stylevalues.h"
#include "tvlmain/styles/tsvstyle.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

void ApplyChosenStyle(TsvStyle& style) {
    if (style.isCommand()) return;
    const CancellableWork work;
    std::vector<std::wstring> files;
    ForEachFilename(*style.dictionary(), [&](const std::wstring& file) { files.push_back(file); });
    TheApp().lasting<WebConsent>().askAgain(files);  // the user may have thought better of it
    ApplyStyle(style);
    const ToolMode wanted = style.toolMode();
    // The tool that the style wants may not be in use afterwards; the status text then tells the
    // user. A style without a tool shows nothing.
    if (wanted != ToolMode::None && wanted != Toolbox().toolMode)
        UserDialogue::current().showStatusText(
            Zuv::FormatWideString(Zuv::MessageText(90102), style.toolState().toolText));
}

/*
 * Keeps the choice of what a fill covers and shows it as a check box in two toolbars. The value
 * itself is in Toolbox(), and setFlood() writes it and calls apply(), which refreshes the panel
 * and installs a new Filler.
 */
#include "tessavel/tools/fill/setfill.h"

#include "platform/interfacefile.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/filler/filler.h"
#include "tvlmain/toolboxstate.h"

using namespace Platform;

void CSetFill::apply() const {
    if (Toolbox().toolMode != ToolMode::Fill) return;
    if (SetFill* panel = FillPanel()) panel->updateControls();
    // The Filler is given the flag when it is made, so a change needs a new one.
    SetCurrentApplicator(Zuv::MakeHandle<Filler>(flood()));
}

void CSetFill::reset() const { Toolbox().flood = true; }
// With nothing stored, the present value stays.
void CSetFill::load() const { setFlood(getInt(L"Flood", flood())); }
void CSetFill::save() const { putInt(L"Flood", flood()); }

bool CSetFill::flood() const { return Toolbox().flood; }

void CSetFill::setFlood(bool flood) const {
    Toolbox().flood = flood;
    apply();
}

std::span<const ControlRow<SetFill>> SetFill::controlRows() {
    using Row = ControlRow<SetFill>;
    static const Row rows[] = {
        Row::check(
            3, [](SetFill& panel) { return panel.settings.flood(); },
            [](SetFill& panel, bool flood) { panel.settings.setFlood(flood); }),
    };
    return rows;
}

SetFill::~SetFill() {
    toolbar.dispose();  // unless they have moved to where they show
    effectToolbar.dispose();
}

Window SetFill::createWindows() {
    InterfaceFile file;
    if (InterfaceFile::open("fillsettings", file)) return {};
    file.createWindow("FillToolbar", toolbar);
    file.createWindow("FillEffect", effectToolbar);
    // Both boxes use the same rows, and so the same flag.
    for (const Window window : {toolbar, effectToolbar}) controls.bind(window, controlRows());
    controls.refresh();
    return {};
}

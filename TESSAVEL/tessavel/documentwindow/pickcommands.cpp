/*
 * Turns command codes into calls of pickFor for an item of a panel. RunPickCommand looks the code
 * up in a table, whose rows tell what must be on or selected, and which mode and flag the panel
 * must have. All of that state is asked from ViewTools at each call, and none is kept here. A
 * known code that doesn't fit the state does nothing, but still counts as handled.
 */
#include "tessavel/documentwindow/viewcommands.h"
#include "tessavel/documentwindow/viewtools.h"

using namespace Platform;

namespace {

enum class While { Fog, Texture, Construct, Tool };  // is on, or selected
enum class Flag { Any, A, NotA, B, C };

// One bit for each mode, so modes(0, 1, 2) is 1 + 2 + 4 = 7, and ~modes(1) allows all but mode 1.
// A mode must be below the number of bits.
constexpr unsigned modes(auto... mode) { return ((1u << mode) | ...); }
constexpr unsigned AnyMode = ~0u;

struct PickCommand {
    Code code;
    PickPanel panel;
    int item;
    While when;
    int tool;        // of While::Tool
    unsigned modes;  // of the panel
    Flag flag = Flag::Any;
};

// A code may have several rows when its conditions can't be put into one: "AxPk" works in mode 4
// with any flag, but in mode 2 only with flagA. Rows of one code should exclude each other, as
// each one that fits calls pickFor.
constexpr PickCommand commands[] = {
    {"NnPk"_code, PickPanel::Fog, 1, While::Fog, 0, modes(0, 1, 2, 4, 5)},
    {"FuPk"_code, PickPanel::Fog, 2, While::Fog, 0, modes(0, 1, 2, 4, 5)},
    {"StPk"_code, PickPanel::Fog, 3, While::Fog, 0, modes(7, 8)},
    {"EnPk"_code, PickPanel::Fog, 4, While::Fog, 0, modes(7, 8)},
    {"AxPk"_code, PickPanel::Fog, 5, While::Fog, 0, modes(4)},
    {"AxPk"_code, PickPanel::Fog, 5, While::Fog, 0, modes(2), Flag::A},
    {"CnPk"_code, PickPanel::Fog, 6, While::Fog, 0, modes(3, 6)},
    {"RaPk"_code, PickPanel::Fog, 7, While::Fog, 0, modes(3, 6, 7, 8)},
    {"PkPl"_code, PickPanel::Texture, 1, While::Texture, 0, modes(2)},
    {"PkDk"_code, PickPanel::Texture, 2, While::Texture, 0, AnyMode, Flag::A},
    {"PkLt"_code, PickPanel::Texture, 3, While::Texture, 0, AnyMode, Flag::A},
    {"PkAx"_code, PickPanel::Texture, 6, While::Texture, 0, modes(4)},
    {"PlPk"_code, PickPanel::Construct, 1, While::Construct, 0, AnyMode, Flag::A},
    {"MtPk"_code, PickPanel::Construct, 2, While::Construct, 0, ~modes(1)},
    {"BaPk"_code, PickPanel::Construct, 3, While::Construct, 0, ~modes(1)},
    {"BrCo"_code, PickPanel::Brush, 1, While::Tool, ToolMode::Brush, modes(1)},
    {"PaPk"_code, PickPanel::Painter, 1, While::Tool, ToolMode::Painter, modes(3)},
    {"PnPk"_code, PickPanel::Pen, 1, While::Tool, ToolMode::Pen, modes(1), Flag::NotA},
    {"StCo"_code, PickPanel::Stamp, 1, While::Tool, ToolMode::Stamp, modes(1)},
    {"LiSt"_code, PickPanel::Light, 1, While::Tool, ToolMode::Light, modes(3), Flag::NotA},
    {"LiEn"_code, PickPanel::Light, 2, While::Tool, ToolMode::Light, modes(3), Flag::NotA},
    {"LiDi"_code, PickPanel::Light, 3, While::Tool, ToolMode::Light, modes(0, 2), Flag::B},
    {"LiCn"_code, PickPanel::Light, 4, While::Tool, ToolMode::Light, modes(1, 2), Flag::NotA},
    {"LiRa"_code, PickPanel::Light, 5, While::Tool, ToolMode::Light, modes(1, 2, 3), Flag::C},
};

bool isOn(const PickCommand& command) {
    ViewTools& tools = ViewTools::current();
    constexpr int constructing = 3;
    switch (command.when) {
        case While::Fog:
            return tools.fogIsOn();
        case While::Texture:
            return tools.textureIsOn();
        case While::Construct:
            return tools.effectType() == constructing;
        case While::Tool:
            return tools.toolMode() == command.tool;
    }
    return false;
}

bool fits(const PickCommand& command, const ViewTools::PanelState& panel) {
    // The range is checked before the shift, which is undefined for negative or too large counts.
    // Even AnyMode therefore refuses a mode of -1.
    if (panel.mode < 0 || panel.mode > 31 || !(command.modes >> panel.mode & 1)) return false;
    switch (command.flag) {
        case Flag::Any:
            return true;
        case Flag::A:
            return panel.flagA;
        case Flag::NotA:
            return !panel.flagA;
        case Flag::B:
            return panel.flagB;
        case Flag::C:
            return panel.flagC;
    }
    return false;
}

}  // namespace

bool RunPickCommand(Code code) {
    ViewTools& tools = ViewTools::current();
    // Stands apart from the table because it depends on no state.
    if (code == "Pick"_code) {
        tools.pickFor(PickPanel::Matte, 1);
        return true;
    }
    bool known = false;
    for (const PickCommand& command : commands) {
        if (command.code != code) continue;
        // Set before the conditions are tested, so the result tells whether the code belongs here,
        // not whether a pick began. The loop goes on after a match for the sake of codes with a
        // second row.
        known = true;
        if (isOn(command) && fits(command, tools.panelState(command.panel)))
            tools.pickFor(command.panel, command.item);
    }
    return known;
}

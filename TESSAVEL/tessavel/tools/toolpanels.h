#pragma once

#include <memory>
#include <vector>

#include "tessavel/tools/toolui.h"
#include "tvlmain/tools.h"

class SettingsStore;

// The panels of all tools. tools.cpp names them.

// The places of the panels.
enum class PanelIndex : int {
    Matte,
    Paint,
    Edge,
    Construct,
    Restore,
    Filter,
    Water,
    Light,
    Fog,
    Texture,
    Grain,
    Brush,
    Cutout,
    Fill,
    Painter,
    Pen,
    MultiFill,
    Stamp,
    MultiCutout,
};

// ---- Finding them: null when there is none

std::vector<CToolUI*> AllToolPanels();
CToolUI* ToolPanel(PanelIndex index);
CToolUI* ToolPanel(ToolMode mode);  // pan, zoom and colour pick have none
CToolUI* ToolPanel(EffectType type);
// As its own class. A tool's header ends with the accessor by which others know it:
//
//     inline SetFill* FillPanel() { return PanelAs<SetFill>(PanelIndex::Fill); }
template <class Panel>
Panel* PanelAs(PanelIndex index) {
    return dynamic_cast<Panel*>(ToolPanel(index));
}

// What the toolbox, menus and keys offer.
bool IsAvailable(ToolMode mode);
bool IsAvailable(EffectType type);

// ---- Which take part: their settings go into styles and are applied with them

bool IsToolPanelActive(PanelIndex index);
// show also brings the window that holds the panel to the front.
void SetToolPanelActive(PanelIndex index, bool on, bool show);
// The tool alone; or the effect and the tool that it is painted with.
void ActivateToolPanel(ToolMode mode, bool show);
void ActivateToolPanel(EffectType type, bool show);

// A command by which a button or a key asks for a point of the document. False when no active panel knows it.
bool BeginToolPick(Platform::Code command);
bool CanBeginToolPick(Platform::Code command);  // also: an active panel has use for it

// ---- All of them. They last until the program ends, and then save their settings

void CreateToolPanels();
// Resets it, loads it if the user wants the settings of the last run, and applies them.
void InstallToolPanel(PanelIndex index, std::unique_ptr<CToolUI> panel);

// What other programs have done to the pictures that they work with. Not while a placed cutout is being
// adjusted: that one has its picture.
void ReadToolFilesAgain();

// ---- For styles (SettingsStore::loadTools and its kin). The toolbox's state comes first. Each leaves the
// global store with the preferences, also when it ends with an exception.

void LoadToolPanels(const SettingsStore& store);  // what its fields select, then ApplyToolPanels
void SaveToolPanels(const SettingsStore& store);
void ApplyToolPanels();
void LoadCutoutPanel(const SettingsStore& store);
void SaveCutoutPanel(const SettingsStore& store);

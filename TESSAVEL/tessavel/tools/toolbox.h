#pragma once

#include "tvlmain/toolboxstate.h"

class SettingsStore;

// Every change to what the next stroke is made with. Each operation writes ToolboxState, rebuilds the stages
// of the engine that depend on it, and has the windows follow. With show it also brings the window to the
// front in which the thing is set up, as a double click asks for.

// ---- Tool, effect and locks

// As a button or a key does it: the tool with plain paint, or the effect with the tool that it was last
// painted with. Nothing for what isn't available (toolpanels.h).
void ChooseTool(ToolMode mode, bool show = false);
void ChooseEffect(EffectType type, bool show = false);
// The tool alone: the effect stays.
void SetToolState(ToolMode mode, bool show = false);

void SetLocks(int mask);                             // LockBits
void ToggleLock(LockBits lock, bool force = false);  // force sets it
void ClearLocks();

// ---- Optional stages. Percentages are brought into their range.

void ToggleFog(int group, bool force = false);  // 0 or 1: switches over to that group, or off when it shows
void ToggleTexture(bool show = false);
void EnableTexture(bool show = false);
void ToggleGrain(bool show = false);
void EnableGrain(bool show = false);
void SetTextureOpacity(int percent);
void SetCutoutOpacity(int percent);
void SetBlendMode(int mode);
void SetFade(int percent);

// ---- Colour

void SetRecolourColour(RgbPixel colour);
void SetRecolourAmount(int percent);
void SetFilterAmount(int percent);          // by the filter effect
void SetRecolourSuspended(bool suspended);  // while the pen is turned round
// Takes a colour from anywhere on the screen, then goes back to the tool before; or gives up doing so.
void ToggleColourPick(bool show = false);
void EndHeldColourPick();  // the key that has begun it is up
ToolMode ToolInUse();      // meanwhile the tool that comes back

// ---- What the tool in use has a need for; windows enable their controls by it

bool IsPaintingMode();
bool RecolourAvailable();
bool ColourPickAvailable();
bool TextureAvailable();
bool OpacityAvailable();

// ---- At the program's start and end

void SetUpTools();  // their panels, and what was in use at the end of the last run
void SaveToolboxOnQuit();

// ---- All at once

void ResetToolbox();
void ResetStages();
void ResetAllTools();  // and all that their panels hold

std::uint32_t StyleFieldsForCurrentMode();
void LoadToolboxState(const SettingsStore& store);  // nothing from a store without a style
void SaveToolboxState(const SettingsStore& store);
void LoadRecolourColour(const SettingsStore& store);

// ---- For windows

// A window that shows something of the toolbox. It hears after each change and reads ToolboxState.
class ToolboxWatcher {
public:
    ToolboxWatcher();
    ToolboxWatcher(const ToolboxWatcher&) = delete;
    ToolboxWatcher& operator=(const ToolboxWatcher&) = delete;
    virtual ~ToolboxWatcher();

    virtual void toolboxChanged() {}
    virtual void showColour(RgbPixel) {}  // to paint with or, while one is picked, under the mouse
};
void ShowToolboxColour(RgbPixel colour);  // to all of them
// For what isn't in ToolboxState: a panel's settings that other windows show, or a window that opens.
void NotifyToolboxWatchers();

// While it lives the program itself changes tools and settings: no window opens, and none follows before its
// end.
bool IsToolboxQuiet();
class QuietToolbox {
public:
    QuietToolbox();
    ~QuietToolbox();
    QuietToolbox(const QuietToolbox&) = delete;
    QuietToolbox& operator=(const QuietToolbox&) = delete;
};

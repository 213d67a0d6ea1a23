#pragma once

// What each part of ToolboxState means for the engine: these build the stages anew and tell the panels
// whether they take part. The toolbox's operations (toolbox.h) end with them; tools whose settings a stage
// depends on call them, too. Windows follow when the outermost one is done.

void SetToolboxMode(bool show);  // tool and effect, and all else that depends on them
// For a tool that the user has just chosen: commands for cutouts no longer mean those that he placed before.
void DeselectCutouts();
void ApplyEffectType(bool show);
void ApplyLocks(bool show);
void ApplyFog(bool show);
void ApplyTexture(bool show);
void ApplyGrain(bool show);
void ApplyRecolour();
void ApplyBlend();
// As Restore does, and the other end of a pen in place of paint.
bool TakesPaintAway();

// Windows follow at the end of the outermost one.
class ToolboxChange {
public:
    ToolboxChange();
    ~ToolboxChange();
    ToolboxChange(const ToolboxChange&) = delete;
    ToolboxChange& operator=(const ToolboxChange&) = delete;
};

// A style is being loaded: its panels apply their settings later, all at once.
class LoadingState {
public:
    LoadingState() { isOn = true; }
    ~LoadingState() { isOn = false; }
    LoadingState(const LoadingState&) = delete;
    LoadingState& operator=(const LoadingState&) = delete;

    static inline bool isOn = false;
};

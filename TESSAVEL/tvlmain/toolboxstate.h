#pragma once

#include "tvlmain/tools.h"
#include "zuvvumo/pixel.h"

// What the next stroke is made with, as the toolbox has it. Tools and stages read it; only the toolbox writes
// it (tessavel/tools/toolbox.h), since windows and stages must follow each change.
struct ToolboxState {
    ToolMode toolMode = ToolMode::Brush;
    EffectType effectType = EffectType::Paint;

    // Where painting may go: LockBits.
    int lockMask = 0;

    // Optional stages. Percentages unless the name says otherwise.
    bool textureOn = false, grainOn = false, fogOn = false;
    int fogGroup = 0;   // 0 or 1: each remembers the kind of fog last used in it
    bool flood = true;  // the fill tool fills what hangs together around the click, not everything
    int textureOpacity = 100;
    int cutoutOpacity = 100;  // of cutouts that are being placed
    int blendMode = 0;        // a BlendType
    int fade = 100;           // opacity of what is painted
    int recolourAmount = 100;
    RgbPixel recolourColour{255, 0, 0};
    int filterAmount = 100;          // how much the filter keeps of the picture's own colour
    bool recolourSuspended = false;  // the pen is turned round: strokes bring back the base picture

    float textureOpacityFactor() const { return float(textureOpacity) / 100; }
    float cutoutOpacityFactor() const { return float(cutoutOpacity) / 100; }
};

enum LockBits : int { PlaneLock = 0x1, MaterialLock = 0x2, ColourLock = 0x4, OrientationLock = 0x8 };

ToolboxState& Toolbox();

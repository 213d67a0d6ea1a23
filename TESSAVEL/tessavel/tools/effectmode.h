#pragma once

#include "tessavel/tools/toolbox.h"

// The tool that an effect is painted with, as its settings remember it: a member of each effect's settings
// object, behind setMode and getMode.
class EffectMode {
public:
    enum class Fills { Yes, No };
    enum class Scatters { Yes, No };
    explicit EffectMode(Fills itsFills = Fills::Yes, Scatters itsScatters = Scatters::No)
        : fills(itsFills), scatters(itsScatters) {}

    ToolMode get() const { return mode; }
    // Takes brush, fill, pen or stamp, for some the painter, and chooses it. Nothing for any other.
    void set(ToolMode wanted) {
        const bool carries = wanted == ToolMode::Brush || wanted == ToolMode::Pen ||
                             wanted == ToolMode::Stamp || (wanted == ToolMode::Fill && fills == Fills::Yes) ||
                             (wanted == ToolMode::Painter && scatters == Scatters::Yes);
        if (!carries) return;
        mode = wanted;
        SetToolState(mode);
    }
    // What apply begins with: another tool may have been chosen meanwhile.
    void choose() {
        if (Toolbox().toolMode != mode) set(mode);
    }

private:
    ToolMode mode = ToolMode::Brush;
    Fills fills;
    Scatters scatters;
};

#pragma once

#include <functional>
#include <span>

#include "platform/code.h"
#include "tvlmain/tools.h"

// What the toolbox's buttons choose, which keys do, too.
struct ToolChoice {
    int buttonId;  // in the toolbox
    Platform::Code command;
    ToolMode tool;      // None for an effect
    EffectType effect;  // Paint for a tool
    bool isText = false;

    bool isAvailable() const;
    bool isChosen() const;
    void choose(bool show) const;
    int styleFilter() const;  // for the styles that set it up: see CollectItems
};
std::span<const ToolChoice> ToolChoices();

// Commands that keys stand for: tools, effects, locks, and steps of the tool's size and angle.
bool IsToolCommand(Platform::Code command);
bool CanDoToolCommand(Platform::Code command);
void DoToolCommand(Platform::Code command);

// Comma and period step as < and > do: a key takes the step that it stands for with Shift. False when it is
// none.
bool StepByKeyWithoutShift(std::uint32_t keyCode);

// While somebody types into a field of brush or pen: what this key does to the tool in place of being typed,
// or nothing.
std::function<void()> ToolKeyInField(char32_t character, std::uint32_t modifiers);

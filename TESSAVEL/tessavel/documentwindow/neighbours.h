#pragma once

// What document windows ask of the toolbox and of windows that the program doesn't have yet.

// The tools, by the numbers that styles and settings store.
namespace ToolMode {
enum : int {
    Brush = 2001,
    Cutout = 2002,
    Painter = 2004,
    Hand = 2005,
    Zoom = 2006,
    Pick = 2007,
    Pen = 2008,
    Stamp = 2010,
    Light = 2016
};
}

struct ToolboxState {
    int toolMode = ToolMode::Brush;
    bool eraser = false;
};
ToolboxState& Toolbox();

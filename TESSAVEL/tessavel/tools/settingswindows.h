#pragma once

// The windows in which the panels of the tools show their settings. They watch the toolbox (toolbox.h) and
// show what belongs to the tool in use.

void ShowAdvancedSettings();  // of tool and effect. These bring the window to the front
void ShowGrainFade();
void ShowColourTexture();
void ShowMattePalette();

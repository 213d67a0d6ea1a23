#include "tessavel/tools/settingswindows.h"

void ShowAdvancedSettings() {}
void ShowGrainFade() {}
void ShowColourTexture() {}
void ShowMattePalette() {}

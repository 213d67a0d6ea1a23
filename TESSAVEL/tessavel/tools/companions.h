#pragma once

void ShowNavigator();  // navigator/navigator.cpp

// The palette of the cutouts (cutouts/cutoutmanager.cpp).
void ShowCutoutManager();
void ResetCutoutManager();    // what all cutouts share: light, shadows and mixing
void RefreshCutoutManager();  // its list

// What the cutout tool places: texts, or pictures and models (cutout/setcutout.cpp).
void SetCutoutKind(bool text);
bool IsTextCutout();

// Windows that the toolbox brings up or keeps in step, beside those that watch it (ToolboxWatcher in
// toolbox.h). The program doesn't have them yet.

inline void ShowHelpAssistantPage(int /*page*/) {}  // a ToolMode, or EffectRow::page

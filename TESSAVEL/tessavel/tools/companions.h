#pragma once

void ShowNavigator();  // navigator/navigator.cpp

// The palette of the cutouts (cutouts/cutoutmanager.cpp).
void ShowCutoutManager();
void ResetCutoutManager();    // what all cutouts share: light, shadows and mixing
void RefreshCutoutManager();  // its list

// What the cutout tool places: texts, or pictures and models (cutout/setcutout.cpp).
void SetCutoutKind(bool text);
bool IsTextCutout();

#pragma once

#include <string>

#include "tvlmain/cutout/cutoutsettings.h"
#include "tvlmain/styles/settingsstore.h"

struct MultiCutoutSettings {
    enum Source : int { Placed = 0, Library = 1, SourceCount };
    enum ManagerType : int { Selected = 0, OfGroup = 1, ManagerTypeCount };  // of the placed ones
    enum Mode : int { Single = 0, Line = 1, Grid = 2, ModeCount };

    int source = Placed, managerType = Selected, mode = Single;
    int repeatX = 2, repeatY = 2;  // along the line, or columns and rows
    std::wstring groupPath;
    std::wstring library, category, style;  // without a category all are used, without a style all in it
    Zuv::Angle angle;                       // of the grid on the surface
    bool random = false;                    // shakes them, each within its cell

    bool group = false;  // they go into one
    std::wstring targetGroup;
    bool newGroup = false;  // another one for each line or grid

    bool overrideColour = false;  // they get the toolbox's colour, grain, fade and blending
    bool overrideStyle = false;   // and what follows, in place of their own
    int cutoutStyle = CutoutSettings::Plain;
    int outlineWidth = 1;
    RgbPixel outlineColour, solidColour{255, 255, 255};
    Zuv::Angle blurAngle = Zuv::Angle::fromDegrees(30);
    int blurDistance = 8;

    MultiCutoutSettings();

    bool usesStyles() const { return source == Library; }
    bool movesSelection() const { return source == Placed && managerType == Selected; }
    void overrideStyleOf(CutoutSettings& cutout) const;  // if it is to be
};

void LoadMultiCutoutSettings(const SettingsStore& store, MultiCutoutSettings& settings);
void SaveMultiCutoutSettings(const SettingsStore& store, const MultiCutoutSettings& settings);

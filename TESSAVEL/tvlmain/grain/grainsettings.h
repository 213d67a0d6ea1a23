#pragma once

#include <string>

#include "zuvcore/angle.h"

class SettingsStore;

// What breaks marks up like the paper under them.
struct GrainSettings {
    enum Type : int { Noise, Raster, Cube, Rgb, Style, TypeCount };

    int type = Noise;
    bool invert = false;
    float bias = 0.5f;  // what a medium grey gives
    float scale = 1;
    float fractality = 1;  // noise: 0 rough to 10 smooth
    bool restore = false;  // rgb: the picture as it was loaded instead of as it is

    // Raster
    std::wstring filename;
    enum Mode : int {
        PixelByPixel,
        AcrossPicture,
        ModeCount
    };  // the image's own size, or once across; times scale
    int mode = PixelByPixel;
    float hookX = 0, hookY = 0;  // the image's pixel that lies on the picture's first one
    bool hookFloat = false;      // or where the stroke begins
    Zuv::Angle angle;
    bool repeatX = true, repeatY = true;

    std::wstring cubeFilename;

    std::wstring library, category;  // of the styles whose grains take turns
};

// From the preferences or a style, which holds only what its type of grain needs. Files that it doesn't name
// stay.
void LoadGrainSettings(const SettingsStore& store, GrainSettings& settings);
void SaveGrainSettings(const SettingsStore& store, const GrainSettings& settings);

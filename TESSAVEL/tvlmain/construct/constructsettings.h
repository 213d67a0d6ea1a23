#pragma once

#include <string>

#include "zuvcore/plane.h"

// A plane that is built into the picture by painting.
struct ConstructSettings {
    // Where what is there lies nearer than the plane, farther, or either.
    enum Mode : int { Near, Far, All, ModeCount };
    enum Channel : int { DepthAndMaterial, DepthOnly, MaterialOnly, ChannelCount };

    int mode = Far;
    bool include = false;  // also where it lies on the plane
    int channel = DepthAndMaterial;

    // The plane: a fixed one, or the surface where the stroke begins. Lengths in millimetres.
    bool fixed = false;
    Zuv::Plane plane;
    float offset = 0;  // along the plane's normal

    // The material: that of the place where the stroke begins, a new one for each stroke, or the one of that
    // name.
    bool materialAtMouse = true;
    bool newMaterial = true;
    std::wstring materialName;
    std::wstring materialBaseName;  // of new ones; empty: the standard name
};

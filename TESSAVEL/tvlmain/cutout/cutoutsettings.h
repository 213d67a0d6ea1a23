#pragma once

#include <cstdint>
#include <string>

#include "zuvcore/filestamp.h"
#include "zuvcore/geometry.h"
#include "zuvvumo/pixel.h"

struct SurfaceFrameOptions;

// What is known of the picture or model that a cutout is made from.
struct CutoutSourceInfo {
    enum Kind : int { Unknown = 0, HasHeight = 1, HasUnitLength = 2 };

    double value = 0;  // by the kind: its own height, or the length of one model unit, in millimetres
    int kind = Unknown;
    bool is3D = false;         // a model, or text with a thickness
    Zuv::FileStamp fileStamp;  // of its file when it was read
};

// The font of a text cutout. -1 stands for any.
struct CutoutFont {
    std::int32_t fontId = 0;  // 0 until it is looked up
    std::wstring face;
    std::int32_t platform = -1, script = -1, language = -1, pointHeight = -1;
    bool italic = false, bold = false;
};

// All that the user sets up for a cutout. Placed cutouts keep a copy.
struct CutoutSettings {
    // What `size` measures.
    enum Measure : int { Width = 0, Height = 1, Depth = 2, ModelUnit = 3, OwnSize = 4, MeasureCount };
    enum Style : int { Plain = 0, Outline = 1, Blur = 2, StyleCount };

    double hScale = 1, vScale = 1, dScale = 1;
    bool linkScales = true;
    bool reflectX = false, reflectY = false;

    // The point by which it hangs on the picture, in pixels of its image or units of its model.
    Zuv::Point<3> hookPoint;
    int hookType = 0;  // 0: put there by hand
    int measure = Height;
    Zuv::Angle angle;
    double size = 1800;  // this and the next two in millimetres
    double thickness = 0;
    double offset = 0;  // against the normal of the surface

    // How it stands on the surface.
    bool frontal = true;       // turned to the eye
    bool vertical = true;      // upright
    bool axisAligned = false;  // along the axes of the world; models only

    std::wstring fileName;
    float alphaThreshold = 0;
    CutoutSourceInfo sourceInfo;
    std::wstring name;
    int materials = 0;
    bool white = false, smooth = true;
    Zuv::Angle twist;  // of a model about its own vertical axis

    CutoutFont font;
    std::wstring text;
    bool suitsScriptAndSize = true;  // where its lines and columns begin. Once that was the same for all

    bool shadows = false;
    int cutoutStyle = Plain;
    int outlineWidth = 1;  // pixels
    RgbPixel outlineColour, solidColour{255, 255, 255};
    Zuv::Angle blurAngle = Zuv::Angle::fromDegrees(30);
    int blurDistance = 8;
    RgbPixel thumbBgColour{255, 255, 255};
    bool useThumbBg = false;

    SurfaceFrameOptions frameOptions() const;  // for VumoDocument::surfaceFrameAt
};

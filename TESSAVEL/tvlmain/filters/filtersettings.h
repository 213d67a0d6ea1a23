#pragma once

#include <array>

#include "tvlmain/edges/edgesettings.h"
#include "tvlmain/segment/classifysettings.h"

// All that the filter tool is set to: which filter it paints, and the values of each of them.
struct FilterSettings {
    enum Kind : int {
        Smooth,
        Emboss,
        Noise,
        Custom,
        Halftone,
        Brightness,
        Hue,
        Posterise,
        Majority,
        Sharpen,
        Classify,
        Edges,
        KindCount,  // of them all
    };

    int kind = Smooth;
    bool restore = false;  // filters the picture as it was loaded instead of as it is
    int amount = 100;      // percent

    // Smooth: a soft disc, or means that keep edges.
    bool keepEdge = false;
    int range = 5;   // radius of the disc, 0 to 100
    int kOrder = 5;  // side of the windows whose means keep edges, 3 to 9

    int emboss = 0;     // direction, 0 to 7
    int sharpness = 1;  // 0 to 5

    // Noise: pixels come from places up to dist away.
    float noise = 2.5f;  // pixels from one random value to the next
    float dist = 10;
    float size = 2;  // pixels that share a value

    // Custom: weights around the pixel, top row first, divided by scale; offset is added.
    using Weights = std::array<std::array<double, 5>, 5>;
    Weights weights = {{{}, {}, {0, 0, 1, 0, 0}, {}, {}}};
    double scale = 1;  // never 0
    int offset = 0;

    // Halftone
    enum HalftoneType : int { Diffusion, Ordered, Clustered, Hilbert, LineScreen, HalftoneCount };
    enum Ink : int { BlackInk, SepiaInk, PaintInk, InkCount };  // the last is the paint colour
    int halfType = Diffusion;
    int colourType = BlackInk;
    float bias = 0.5f;  // 0 dark to 1 light
    bool randomDither = false, errorDiffusion = true;
    int cluster = 4;       // side of a clustered dot, 4 to 255
    int interval = 11;     // length of the clusters along the Hilbert curve, 1 to 20
    float planeScale = 1;  // this and the rest for the line screen: a line takes 4 of it in pixels
    float smudge = 0;      // percent
    float freq = 1;        // of the noise that bends the lines
    float angle = 45;      // degrees
    bool align = true;     // the lines follow the surfaces
    bool crosshatch = false;

    float contrast = 0, brightness = 0;  // -100 to 100
    float saturation = 0;                // -100 to 100
    float hue = 0;                       // degrees

    // Posterise
    enum PosteriseType : int {
        Channels,
        HueLightnessSaturation,
        PickerPalette,
        PaletteOfSize,
        PaletteOfError,
        PosteriseCount,
    };
    int posteriseType = Channels;
    int levels = 30;  // 2 to 30
    int paletteSize = 16;
    float paletteError = 5;

    enum Winner : int { OneColour, OneBrightness, WinnerCount };
    int majorityType = OneColour;
    int kernel = 2;  // radius of the window that votes, 1 to 12

    ClassifySettings classify;
    Classification classification;  // the regions that were last found ahead of strokes

    // Edges: smooths along the edges in the picture.
    int edgeType = EdgeSettings::Depth;
    float edgeDirection = 0.5f;                                 // 0 level edges only, 1 upright ones only
    float edgeOrder = 0.5f, edgeK = 1, edgeKg = 1, edgeKl = 1;  // as in EdgeSettings
    int rgbStep = 25;
    bool contours = false;
};

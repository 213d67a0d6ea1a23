#pragma once

#include <span>

#include "zuvcore/geometry.h"
#include "zuvvumo/pixel.h"

class SettingsStore;
class VumoDocument;

// How marks fade with their place in the scene or on the screen: from nothing where the settings say none, to
// all where they say full. Lengths and points of the world are in millimetres.
struct FogSettings {
    enum Type : int {
        FogDepth = 0,
        FogHeight = 1,
        FogPoints = 2,  // along a direction in space
        FogCentre = 3,  // by the distance from a point
        FogElevation = 4,
        FogImageGradient = 5,
        FogImageCentre = 6,
        FogImageLine = 7,
        FogLine = 8,
        FogTypeCount,
    };

    static constexpr double Farthest = 1e15;            // of all lengths
    static constexpr double MostElevation = 2;          // of fullElev and noneElev
    static std::span<const int> typesOf(bool centred);  // in the order of their lists

    int fogType = FogDepth;
    int linearMode = FogDepth;  // the type last chosen between none and full,
    int twoD = FogCentre;       // and that around a centre or line

    bool isCentred() const;
    bool isOnScreen() const;        // goes by pixels, not by the world
    void selectFamily(int family);  // 0: back to linearMode, 1: to twoD

    bool transparent = true;  // fades the coverage; else the colour, towards this one
    RgbPixel colour;
    float amount = 0;  // what is always left of a mark, 0 to 1

    float full = 10000, none = 0;        // depth and height
    PixelPoint full2D{0, 200}, none2D;   // image gradient, and the ends of the image's line
    Zuv::Point<3> fullPoint, nonePoint;  // points, and the ends of the line
    bool fixed = false;                  // points: along the axis instead of from one to the other
    Zuv::Vector<3> axis{0, 0, 1};
    float fullElev = -1, noneElev = 1;  // elevation: how far the view goes along elevAxis
    Zuv::Vector<3> elevAxis{0, 0, 1};
    bool infiniteLine = false;  // lines go on beyond their ends

    Zuv::Point<3> centre;
    float range = 10000;  // around centre or line
    PixelPoint centre2D;
    float range2D = 100;         // pixels
    bool dense = true;           // full at the centre or line; else from the range on
    bool atmospheric = false;    // measured all along the view, not only at the surface
    bool dynamicCentre = false;  // the centre goes where the stroke begins
    float centrePickOffset = 0;  // from the surface to a centre that is picked on it
};

// From the preferences or a style, which holds only what its type needs. The oldest styles tell depths as
// parts of those in the document, if there is one.
void LoadFogSettings(const SettingsStore& store, FogSettings& settings, const VumoDocument* document);
void SaveFogSettings(const SettingsStore& store, const FogSettings& settings);

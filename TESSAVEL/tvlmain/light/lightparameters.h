#pragma once

#include "zuvcore/angle.h"
#include "zuvcore/geometry.h"

class SettingsStore;

// A lamp, and what of it each stroke sets anew. Lengths and points of the world are in millimetres.
struct LightParameters {
    enum Kind : int { Directional = 0, Point = 1, Cone = 2, Line = 3, KindCount };
    static constexpr double Farthest = 1e15;  // of all lengths

    int dirMode = Directional;
    int intensity = 100;  // percent

    // Where a lamp is: all but the directional light.
    bool dynamicPosition = true;  // each stroke says so
    Zuv::Point<3> dirCentre;
    Zuv::Point<3> fullPoint, nonePoint;  // the ends of a line
    bool infiniteLine = false;           // goes on beyond them
    float centrePickOffset = 0;          // from a surface to what is put there

    // How far it reaches.
    bool fixedRange = false;  // not as far as a stroke goes
    double dirRange = 10000;
    int rangeIntensity = 0;  // percent that are left there; 100: it gets no weaker with the distance

    // Unit vector. Of the directional light: towards it. Of the cone: the way it shines.
    Zuv::Vector<3> normal{0, 0, 1};
    bool fixedDirection = false;
    Zuv::Angle coneAngle = Zuv::Angle::fromDegrees(30);  // from the middle of the cone to its edge

    bool hasPlace() const { return dirMode != Directional; }
    bool hasCentre() const { return dirMode == Point || dirMode == Cone; }
    bool hasDirection() const { return dirMode == Directional || dirMode == Cone; }
    // Of the line, from the one end to the other. A line without length has one, too.
    Zuv::Vector<3> alongLine() const;
};

// The vector at unit length; the other one in place of a vector without a direction.
Zuv::Vector<3> DirectionOr(const Zuv::Vector<3>& vector, const Zuv::Vector<3>& otherwise);

// From the preferences or a style, which holds only what its kind of light needs.
void LoadLightParameters(const SettingsStore& store, LightParameters& light);
void SaveLightParameters(const SettingsStore& store, const LightParameters& light);

// The first styles with light kept it as a kind of fog. False when there is none.
bool LoadLightOfFog(const SettingsStore& store, LightParameters& light);

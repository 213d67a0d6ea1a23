/*
 * Loads and saves a light's settings, and can take a light over from the settings of a fog. Plain
 * values go through one table; points, direction and angle have helpers that check what was
 * stored. The mode is read before everything else, because the conditions for the other values
 * depend on it. What is absent or unusable leaves the light's present value, so the caller's light
 * serves as the default.
 */
#include "tvlmain/light/lightparameters.h"

#include <cmath>

#include "tvlmain/styles/settingstable.h"

using Light = LightParameters;

namespace {

constexpr wchar_t Section[] = L"Light";

bool hasPlace(const Light& light) { return light.hasPlace(); }
bool hasCentre(const Light& light) { return light.hasCentre(); }
bool hasDirection(const Light& light) { return light.hasDirection(); }
bool isCone(const Light& light) { return light.dirMode == Light::Cone; }
bool isLine(const Light& light) { return light.dirMode == Light::Line; }

// Loading and saving share this table, so a key changed here changes for both. A condition names
// the kinds of light to which a setting belongs.
constexpr Setting<Light> table[] = {
    {L"Intensity", &Light::intensity},
    {L"InfiniteLine", &Light::infiniteLine, isLine},
    {L"DynamicPosition", &Light::dynamicPosition, hasPlace},
    {L"FixedRange", &Light::fixedRange, hasPlace},
    {L"RangeIntensity", &Light::rangeIntensity, hasPlace},
    {L"FixedDirection", &Light::fixedDirection, hasDirection},
    {L"DirRange", &Light::dirRange, 0, Light::Farthest, hasPlace},
    {L"CentrePickOffset", &Light::centrePickOffset, 0, Light::Farthest, hasPlace},
};

// The points have their own rows because they are stored as vectors and checked by readPoint.
struct PointRow {
    const wchar_t* key;
    Zuv::Point<3> Light::*member;
    Setting<Light>::Condition condition;
};
constexpr PointRow points[] = {
    {L"FullPoint", &Light::fullPoint, isLine},
    {L"NonePoint", &Light::nonePoint, isLine},
    {L"DirCentre", &Light::dirCentre, hasCentre},
};

void readPoint(const SettingsStore& store, const wchar_t* section, const wchar_t* key, Zuv::Point<3>& point) {
    const Zuv::Vector<3> stored = store.getVector(section, key, ToVector(point));
    // One sum is enough for the check: a coordinate that is infinite or no number makes the sum so
    // as well.
    if (std::isfinite(stored.x + stored.y + stored.z)) point = ToPoint(stored);
}
void readDirection(const SettingsStore& store, const wchar_t* section, Light& light) {
    light.normal = DirectionOr(store.getVector(section, L"Normal", light.normal), light.normal);
}
void readAngle(const SettingsStore& store, const wchar_t* section, Light& light) {
    const double degrees = store.getDouble(section, L"ConeAngle", light.coneAngle.degrees());
    // A value that is no number fails both comparisons, so the old angle stays.
    if (degrees >= 0 && degrees <= 180) light.coneAngle = Zuv::Angle::fromDegrees(degrees);
}

}  // namespace

// Gives a vector of length 1: 0, 0, 5 becomes 0, 0, 1. A vector of length 0 has no direction, and
// otherwise is returned as it stands.
Zuv::Vector<3> DirectionOr(const Zuv::Vector<3>& vector, const Zuv::Vector<3>& otherwise) {
    const Zuv::Vector<3> direction = vector.unit();
    return std::isfinite(direction.x + direction.y + direction.z) ? direction : otherwise;
}

// Leads from the none point to the full point; when both coincide, it falls back on the z axis.
Zuv::Vector<3> Light::alongLine() const { return DirectionOr(fullPoint - nonePoint, {0, 0, 1}); }

void LoadLightParameters(const SettingsStore& store, Light& light) {
    // A missing key gives -1, which fails the next check and leaves the mode alone.
    const int kind = store.getInt(Section, L"DirMode", -1);
    if (kind >= Light::Directional && kind < Light::KindCount) light.dirMode = kind;
    LoadSettings(store, Section, table, light);

    // A store with a style holds just what suits the light's mode; one without holds everything,
    // whatever the mode.
    const auto isHeld = [&](auto condition) { return !store.hasStyle() || condition(light); };
    for (const PointRow& row : points)
        if (isHeld(row.condition)) readPoint(store, Section, row.key, light.*row.member);
    if (isHeld(hasDirection)) readDirection(store, Section, light);
    if (isHeld(isCone)) readAngle(store, Section, light);
}

// Leaves the light untouched and returns false unless the fog is of type 2. The intensity isn't
// read here and stays the caller's.
bool LoadLightOfFog(const SettingsStore& store, Light& light) {
    constexpr wchar_t fog[] = L"Fog";
    if (store.getInt(fog, L"FogType", -1) != 2) return false;
    const int kind = store.getInt(fog, L"DirMode", -1);
    if (kind >= Light::Directional && kind < Light::KindCount) light.dirMode = kind;

    constexpr Setting<Light> names[] = {
        {L"InfiniteLine", &Light::infiniteLine, isLine},
        {L"DynamicCentre", &Light::dynamicPosition, hasPlace},
        {L"DirRange", &Light::dirRange, 0, Light::Farthest, hasPlace},
        {L"CentrePickOffset", &Light::centrePickOffset, 0, Light::Farthest, hasPlace},
    };
    LoadSettings(store, fog, names, light);
    if (isLine(light)) {  // its ends had each other's names
        readPoint(store, fog, L"FullPoint", light.nonePoint);
        readPoint(store, fog, L"NonePoint", light.fullPoint);
    }
    // With 0 percent left at the range, Falloff makes the light end exactly at dirRange. The fixed
    // range keeps a stroke from offering to change it.
    if (hasPlace(light)) {
        light.fixedRange = true;
        light.rangeIntensity = 0;
    }
    // Here the mode alone decides, whether or not the store has a style.
    if (hasCentre(light)) readPoint(store, fog, L"DirCentre", light.dirCentre);
    if (hasDirection(light)) {
        readDirection(store, fog, light);
        light.fixedDirection = true;
    }
    if (isCone(light)) readAngle(store, fog, light);
    return true;
}

// Uses the same conditions as LoadLightParameters, so that what one writes for a mode is what the
// other looks for.
void SaveLightParameters(const SettingsStore& store, const Light& light) {
    store.putInt(Section, L"DirMode", light.dirMode);
    SaveSettings(store, Section, table, light);
    const auto isHeld = [&](auto condition) { return !store.hasStyle() || condition(light); };
    for (const PointRow& row : points)
        if (isHeld(row.condition)) store.putVector(Section, row.key, ToVector(light.*row.member));
    if (isHeld(hasDirection)) store.putVector(Section, L"Normal", light.normal);
    if (isHeld(isCone)) store.putDouble(Section, L"ConeAngle", light.coneAngle.degrees());
}

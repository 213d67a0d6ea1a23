/*
 * Rows of constant data say which presets exist and what values their parameters start from. Small
 * constexpr functions make the rows, and as() and hidden() return altered copies of them, so that
 * a table reads as a list of calls. A table is flat: a row of kind Preset opens a preset, and the
 * rows up to the next such row are its parameters. build() in shader.cpp walks a table in that
 * order and turns its rows into SHADER and MATTRIBUTE objects.
 */
#pragma once

#include <cstdint>
#include <span>

// The presets of each kind of shader with their parameters, as tables. The catalogue (shader.h) makes shaders
// of them. In the tables a preset's parameters follow it.
namespace Zuv::Presets {

// Scalar is 1, so the 0 in rows that give no unit is none of these. SHADER::saveRaw writes the
// numbers out, so they must not shift.
enum Unit : std::int32_t { Scalar = 1, Fraction, Distance, Degrees, Radians };
enum LightUnit : std::int32_t { Empirical = 0, Lux = 5, NIT = 8 };

// Kinds of parameters (shaderkind.h)
enum Kind : std::int32_t {
    Preset = 0,  // none: a new preset begins
    Float = 1,
    Integer = 2,
    Filename = 3,
    Boolean = 4,
    PointKind = 5,
    VectorKind = 6,
    ColourKind = 7,
    Detail = 9,
    FallOff = 10,
    CardinalRotation = 12,
    HardSoft = 100,
    IntensityUnits = 101,
    Replication = 102,
    Unsigned = 103,
    BrickBond = 104,
    SunAutoMode = 105,
    GraniteType = 106,
    ShadowCatch = 107,
    RoofTilePattern = 108,
    AspectModeBG = 109,
    MetalFlakes = 110,
    RoofShinglePattern = 111,
    TileShiftAxis = 112,
    ScatteringModel = 113,
    SkyType = 114,
    ToneHistogram = 115,
    AspectModeFG = 116,
    ToneMethod = 117,
    OrientationControl = 118,
    EnvKind = 119,
    EnvMapLayout = 120,
    SunSkyType = 121,
    Bounds = 512,
    DateTime = 513,
};

// The functions below fill the fields by position, so a new field belongs at the end.
struct Row {
    Kind kind;
    const wchar_t* name;
    std::uint32_t message;  // the number of the text that users would read
    double values[3] = {};
    std::int32_t second = 0;                  // a unit
    const wchar_t* word = nullptr;            // a value by its name
    const wchar_t* implementation = nullptr;  // what a renderer calls it; null for the same name
    bool visible = true;

    constexpr Row as(const wchar_t* other) const {
        Row row = *this;
        row.implementation = other;
        return row;
    }
    // The parameter becomes Invisible, not InvisibleTemp, so SHADER::saveRaw still writes it.
    constexpr Row hidden() const {
        Row row = *this;
        row.visible = false;
        return row;
    }
};

constexpr Row preset(const wchar_t* name, std::uint32_t message, const wchar_t* implementation = nullptr) {
    return Row{Preset, name, message}.as(implementation);
}
constexpr Row real(const wchar_t* name, std::uint32_t message, double value, Unit unit = Scalar) {
    return {Float, name, message, {value}, unit};
}
constexpr Row integer(const wchar_t* name, std::uint32_t message, int value) {
    return {Integer, name, message, {double(value)}};
}
constexpr Row count(const wchar_t* name, std::uint32_t message, unsigned value) {
    return {Unsigned, name, message, {double(value)}};
}
// No file yet.
constexpr Row file(const wchar_t* name, std::uint32_t message) { return {Filename, name, message}; }
constexpr Row flag(const wchar_t* name, std::uint32_t message, bool on) {
    return {Boolean, name, message, {double(on)}};
}
constexpr Row point(const wchar_t* name, std::uint32_t message, double x, double y, double z) {
    return {PointKind, name, message, {x, y, z}};
}
constexpr Row direction(const wchar_t* name, std::uint32_t message, double x, double y, double z) {
    return {VectorKind, name, message, {x, y, z}};
}
constexpr Row colour(const wchar_t* name, std::uint32_t message, double red, double green, double blue) {
    return {ColourKind, name, message, {red, green, blue}};
}
// The value stays a word until attributeOf looks up its number, so it must be spelt as in the
// texts of that kind.
constexpr Row word(const wchar_t* name, std::uint32_t message, Kind kind, const wchar_t* value) {
    return {kind, name, message, {}, 0, value};
}
constexpr Row intensityUnits(const wchar_t* name, std::uint32_t message, LightUnit unit, int second) {
    return {IntensityUnits, name, message, {double(unit)}, second};
}
// Code 3 is no turn: the codes count quarter turns from -270 degrees, and -270 + 3 * 90 = 0.
constexpr Row unturned(const wchar_t* name, std::uint32_t message) {
    return {CardinalRotation, name, message, {3}};
}
constexpr Row noBounds(const wchar_t* name, std::uint32_t message) { return {Bounds, name, message}; }
// When the preset is made.
constexpr Row now(const wchar_t* name, std::uint32_t message) { return {DateTime, name, message}; }

// A constant is local to its file unless it was declared extern, so a file with a table must
// include this header before it defines the span.
extern const std::span<const Row> colourPresets, reflectancePresets, transparencyPresets, displacementPresets,
    textureSpacePresets, foregroundPresets, backgroundPresets, environmentPresets, lightPresets, tonePresets,
    postProcessPresets;

}  // namespace Zuv::Presets

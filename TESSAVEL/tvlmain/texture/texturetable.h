/*
 * Ties the name under which each of these settings is kept to its member, to limits if it is a
 * number, and to a test for the types of texture that need it. Rows without a test, those of the
 * threshold, apply to every type. The limits serve elsewhere too: a sheet sized with the mouse
 * looks up the row of hScale to keep its scales in range. Type, mode and file names have no row
 * here.
 */
#pragma once

#include "tvlmain/styles/settingstable.h"
#include "tvlmain/texture/texturesettings.h"

// True if the type is one of those listed. For Noise and PlaneNoise with type 2 it checks 2 == 0,
// then 2 == 2. Every instance has the same signature, so the table can hold them as plain function
// pointers.
template <int... types>
bool IsTexture(const TextureSettings& settings) {
    return ((settings.type == types) || ...);
}
inline constexpr auto IsImageTexture = IsTexture<TextureSettings::Image>;
// Plane noise passes this test and the next one, so it has the rows of both: scale and bias as
// well as frequency and amplitude.
inline constexpr auto IsNoiseTexture = IsTexture<TextureSettings::Noise, TextureSettings::PlaneNoise>;
inline constexpr auto IsPlaneNoise = IsTexture<TextureSettings::PlaneNoise>;

// How preferences and styles hold the texture, and the limits.
inline constexpr Setting<TextureSettings> TextureTable[] = {
    {L"Threshold", &TextureSettings::threshold},
    {L"ThreshCurrent", &TextureSettings::threshCurrent},
    {L"Dark", &TextureSettings::dark, -1e6, 1e6},
    {L"Light", &TextureSettings::light, -1e6, 1e6},
    {L"ThresholdSoft", &TextureSettings::thresholdSoft, 0, 1},

    {L"Angle", &TextureSettings::angle, IsImageTexture},
    {L"RepeatX", &TextureSettings::repeatX, IsImageTexture},
    {L"RepeatY", &TextureSettings::repeatY, IsImageTexture},
    {L"HookX", &TextureSettings::hookX, -1e8, 1e8, IsImageTexture},
    {L"HookY", &TextureSettings::hookY, -1e8, 1e8, IsImageTexture},
    {L"Size", &TextureSettings::size, 1e-10, 1e12, IsImageTexture},
    {L"Measure", &TextureSettings::measure, 0, TextureSettings::MeasureCount - 1, IsImageTexture},
    {L"ReflectX", &TextureSettings::reflectX, IsImageTexture},
    {L"ReflectY", &TextureSettings::reflectY, IsImageTexture},
    {L"Tiled", &TextureSettings::tiled, IsImageTexture},
    {L"HookFloat", &TextureSettings::hookFloat, IsImageTexture},
    {L"HScale", &TextureSettings::hScale, 1e-10, 1e9, IsImageTexture},
    {L"VScale", &TextureSettings::vScale, 1e-10, 1e9, IsImageTexture},
    {L"LinkScales", &TextureSettings::linkScales, IsImageTexture},

    {L"CubeAngle", &TextureSettings::cubeAngle, IsTexture<TextureSettings::CubeMap>},

    {L"CaptureDist", &TextureSettings::captureDist, 0, 10, IsTexture<TextureSettings::Captured>},
    {L"CaptureNoise", &TextureSettings::captureNoise, 0.1, 1e9, IsTexture<TextureSettings::Captured>},

    {L"Scale", &TextureSettings::scale, 1e-10, 1e9, IsNoiseTexture},
    {L"Bias", &TextureSettings::bias, 0, 1, IsNoiseTexture},
    {L"Complexity", &TextureSettings::complexity, 0, 10, IsNoiseTexture},
    {L"Invert", &TextureSettings::invert, IsNoiseTexture},

    {L"Frequency", &TextureSettings::frequency, 0, 1000, IsPlaneNoise},
    {L"Amplitude", &TextureSettings::amplitude, 0, 1e6, IsPlaneNoise},
    {L"Symmetric", &TextureSettings::symmetric, IsPlaneNoise},
};

// Of the offset that is stored with the plane's direction, in millimetres.
inline constexpr double FarthestTexturePlane = 1e9;

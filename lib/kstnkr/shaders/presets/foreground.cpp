/*
 * Lists the presets for FG_SHADER, what lies between the viewer and the scene: fogs, snow, a
 * scattering medium or a picture with a mask. Rows with Distance are lengths and those with
 * Fraction are shares, so a "max density" of 1 is the whole. Parameters that presets have in
 * common, such as "fog colour", repeat the same name and text number. In the catalogue each preset
 * has its own copy, so a changed value here touches one preset alone.
 */
#include "kstnkr/shaders/presets.h"

namespace Zuv::Presets {
namespace {

// clang-format off
constexpr Row rows[] = {
  preset(L"depth cue", 15100),
    colour(L"background colour", 15018, 0, 0, 0),
    real(L"near", 15250, 0, Distance),
    real(L"far", 15120, 1000, Distance),
  preset(L"fog", 15130),
    colour(L"fog colour", 15131, 1, 1, 1),
    real(L"distance", 15107, 1000, Distance),
    real(L"max density", 15216, 1, Fraction),
    flag(L"ignore background", 15187, true),
  preset(L"fog light", 15135),
    real(L"fog density", 15132, 0.01),
  preset(L"ground fog", 15168),
    colour(L"fog colour", 15131, 1, 1, 1),
    real(L"fog distance", 15133, 1000, Distance),
    real(L"fog height", 15134, 0, Distance),
    point(L"ground point", 15170, 0, 0, 0),
    direction(L"ground normal", 15169, 0, 0, 1),
    real(L"max density", 15216, 1, Fraction),
    flag(L"ignore background", 15187, true),
  preset(L"none", 15256),
  preset(L"scaled image", 15330),
    file(L"file name", 15122),
    file(L"mask file name", 15214),
    unturned(L"rotation", 15314),
    word(L"aspect mode", 15011, AspectModeFG, L"AspectModeStretch"),
    real(L"x offset", 15454, 0),
    real(L"y offset", 15456, 0),
    real(L"image brightness", 15189, 1),
    real(L"coverage", 15085, 1, Fraction),
    flag(L"invert mask", 15193, false),
    flag(L"use alpha channel", 15556, false),
    real(L"softness", 15363, 1),
  preset(L"scattering medium", 15491),
    real(L"medium density", 15483, 0.01),
    colour(L"medium colour", 15482, 1, 1, 1),
    flag(L"medium shadows", 15484, true),
    real(L"error bound", 15470, 0.1),
    real(L"min lod", 15485, 0.1),
    real(L"max lod", 15479, 1),
    word(L"scattering model", 15492, ScatteringModel, L"ScatteringIsotropic"),
    real(L"eccentricity", 15467, 0.5),
    real(L"max depth", 15478, 100000, Distance),
    flag(L"bounds on", 15463, false),
    noBounds(L"bounds volume", 15464),
  preset(L"snow", 15362),
    colour(L"flake colour", 15126, 1, 1, 1),
    real(L"near scale", 15251, 0.1),
    real(L"far scale", 15121, 0.02),
    real(L"flake size", 15128, 0.4, Fraction),
    real(L"flake density", 15127, 0.4, Fraction),
    real(L"noise amplitude", 15254, 0.2, Fraction),
    real(L"noise scale", 15255, 0.03),
    integer(L"random seed", 15297, 0),
};
// clang-format on

}  // namespace

// A shader takes these values when it gets a preset's name. One that is merged with a preset keeps
// its own values where names agree, so a changed default reaches it just for parameters it lacked.
const std::span<const Row> foregroundPresets = rows;

}  // namespace Zuv::Presets

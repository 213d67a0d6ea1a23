/*
 * Lists the presets for BG_SHADER, from a plain colour to a scaled picture, with the values that
 * their parameters start from. The catalogue reads the rows once, when this kind is first asked
 * for. Drawings store the readable names, so a changed name would no longer match what was saved,
 * while the names given to the renderer ("imageSI", "aspect mode") are looked up again from here.
 * Colours are red, green and blue from 0 to 1.
 */
#include "kstnkr/shaders/presets.h"

namespace Zuv::Presets {
namespace {

// clang-format off
constexpr Row rows[] = {
  preset(L"clouds", 15057),
    real(L"scale", 15326, 1),
    colour(L"background colour", 15018, 0, 0, 1),
    colour(L"clouds colour", 15058, 1, 1, 1),
    word(L"detail", 15102, Detail, L"DetLow"),
  preset(L"environment", 15529),
    real(L"intensity", 15191, 1),
    real(L"angle", 15008, 0, Radians),
  preset(L"graduated", 15149),
    colour(L"top colour", 15391, 0, 0, 0),
    colour(L"bottom colour", 15032, 1, 1, 1),
  preset(L"graduated three colour", 15325),
    colour(L"top colour", 15391, 1, 0, 0),
    colour(L"middle colour", 15508, 0.5, 0.5, 0.5),
    colour(L"bottom colour", 15032, 0, 1, 0),
  preset(L"grid", 15159),
    integer(L"grid width", 15164, 10),
    integer(L"grid height", 15162, 10),
    colour(L"background colour", 15018, 0, 0, 0),
    colour(L"grid colour", 15160, 1, 1, 1),
  preset(L"horizon", 15514),
    colour(L"sky colour", 15515, 0, 0, 1),
    colour(L"horizon sky colour", 15516, 0.8, 0.8, 1),
    colour(L"horizon ground colour", 15517, 0.6, 1, 1),
    colour(L"ground colour", 15167, 0.2, 0.6, 0.6),
    real(L"horizon blend", 15518, 0),
  preset(L"image", 15188, L"imageSI"),
    file(L"file name", 15122),
  preset(L"none", 15256),
  preset(L"plain", 15285),
    colour(L"colour", 15061, 0, 0, 0),
  preset(L"scaled image", 15330),
    file(L"file name", 15122),
    unturned(L"rotation", 15314),
    word(L"keep aspect", 15011, AspectModeBG, L"AspectModeStretch").as(L"aspect mode"),
    real(L"x offset", 15454, 0),
    real(L"y offset", 15456, 0),
    real(L"image brightness", 15189, 1),
    colour(L"border colour", 15030, 0, 0, 0),
    real(L"softness", 15363, 1),
};
// clang-format on

}  // namespace

// The array has static storage, so the span stays valid. The order of its presets is that of
// AClass::list().
const std::span<const Row> backgroundPresets = rows;

}  // namespace Zuv::Presets

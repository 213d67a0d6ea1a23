/*
 * Lists the presets for TSPACE, the ways to lay a texture on a surface: on planes, along axes,
 * round a cylinder or a sphere. Scales start at 1, and the directions are unit vectors along an
 * axis. Where a preset has both a normal and an up vector, they start at right angles, as (0, 0,
 * 1) and (0, 1, 0) do. In "auto plane" the six orientations each lie across their own axis: z for
 * the sides of x, x for those of y, and y for those of z, with the sign of the side.
 */
#include "kstnkr/shaders/presets.h"

namespace Zuv::Presets {
namespace {

// clang-format off
constexpr Row rows[] = {
  preset(L"arbitrary plane", 15010),
    real(L"scale", 15326, 1),
    real(L"aspect ratio", 15012, 1),
    point(L"origin", 15267, 0, 0, 0),
    direction(L"normal vector", 15257, 0, 0, 1),
    direction(L"up vector", 15406, 0, 1, 0).as(L"up"),
  preset(L"auto axis", 15013),
    real(L"scale", 15326, 1),
  preset(L"auto directed plane", 15532),
    real(L"scale", 15326, 1),
    real(L"aspect ratio", 15012, 1),
    point(L"origin", 15267, 0, 0, 0),
    direction(L"axis direction", 15015, 0, 1, 0),
    direction(L"local up", 15533, 0, 0, 1),
  preset(L"auto plane", 15014),
    real(L"scale", 15326, 1),
    real(L"aspect ratio", 15012, 1),
    point(L"origin", 15267, 0, 0, 0),
    direction(L"axis direction", 15015, 0, 1, 0),
    direction(L"world up", 15418, 0, 0, 1),
    flag(L"local coordinates", 15208, true),
    word(L"texture orientation control", 15599, OrientationControl, L"OrientationControlWorldUp"),
    direction(L"x negative orientation", 15605, 0, 0, -1),
    flag(L"x negative texture reverse", 15606, false),
    direction(L"x positive orientation", 15607, 0, 0, 1),
    flag(L"x positive texture reverse", 15608, false),
    direction(L"y negative orientation", 15610, -1, 0, 0),
    flag(L"y negative texture reverse", 15611, false),
    direction(L"y positive orientation", 15612, 1, 0, 0),
    flag(L"y positive texture reverse", 15613, false),
    direction(L"z negative orientation", 15614, 0, -1, 0),
    flag(L"z negative texture reverse", 15615, false),
    direction(L"z positive orientation", 15616, 0, 1, 0),
    flag(L"z positive texture reverse", 15617, false),
  preset(L"cylindrical", 15094),
    real(L"radius", 15295, 0, Distance),
    real(L"scale around axis", 15328, 1),
    real(L"scale along axis", 15327, 1),
    point(L"centre point", 15050, 0, 0, 0),
    point(L"origin", 15267, 1, 0, 0),
    direction(L"axis direction", 15015, 0, 0, 1),
  preset(L"object axis", 15259, L"local auto axis"),
    real(L"scale", 15326, 1),
  preset(L"object x plane", 15260),
    real(L"scale", 15326, 1),
    real(L"aspect ratio", 15012, 1),
  preset(L"object xy axis", 15261),
    real(L"scale", 15326, 1),
  preset(L"object y plane", 15262),
    real(L"scale", 15326, 1),
    real(L"aspect ratio", 15012, 1),
  preset(L"object z plane", 15263),
    real(L"scale", 15326, 1),
    real(L"aspect ratio", 15012, 1),
  preset(L"spherical", 15368),
    real(L"radius", 15295, 0, Distance),
    real(L"latitude scale", 15211, 1),
    real(L"longitude scale", 15203, 1),
    point(L"centre point", 15050, 0, 0, 0),
    point(L"origin", 15267, 1, 0, 0),
    direction(L"axis direction", 15015, 0, 0, 1),
};
// clang-format on

}  // namespace

// SHADER::noPreset turns the older "x plane", "y plane" and "z plane" into the "object" planes of
// this table, so those three names must stay. The "origin" of the cylinder and the sphere starts
// at (1, 0, 0), one unit off the axis through the centre.
const std::span<const Row> textureSpacePresets = rows;

}  // namespace Zuv::Presets

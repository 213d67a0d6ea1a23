/*
 * Lists the presets for ENV_SHADER, what surrounds a scene. The readable names of the cube's six
 * files tell the side, while the renderer gets the axis. SHADER::saveRaw and noPreset rely on the
 * name "cube map" and its parameter "kind".
 */
#include "kstnkr/shaders/presets.h"

namespace Zuv::Presets {
namespace {

// clang-format off
constexpr Row rows[] = {
  preset(L"none", 15256, L""),
  preset(L"auto", 15558),
    file(L"file name", 15122),
    word(L"layout", 15204, EnvMapLayout, L"EnvMapAuto"),
    word(L"kind", 15624, EnvKind, L"EnvInfinite"),
    point(L"centre point", 15050, 0, 0, 0).as(L"centre"),
    real(L"size", 15356, 10000, Distance),
    direction(L"up", 15500, 0, 0, 1),
    real(L"twist", 15625, 0, Degrees),
  preset(L"cube map", 15626),
    file(L"front (+x)", 15144).as(L"positive x file name"),
    file(L"back (-x)", 15017).as(L"negative x file name"),
    file(L"left (+y)", 15205).as(L"positive y file name"),
    file(L"right (-y)", 15306).as(L"negative y file name"),
    file(L"top (+z)", 15392).as(L"positive z file name"),
    file(L"bottom (-z)", 15033).as(L"negative z file name"),
    word(L"kind", 15624, EnvKind, L"EnvInfinite"),
    point(L"centre point", 15050, 0, 0, 0).as(L"centre"),
    real(L"size", 15356, 10000, Distance),
    direction(L"up", 15500, 0, 0, 1),
    real(L"twist", 15625, 0, Degrees),
  preset(L"render cube", 15303, L""),
    integer(L"resolution", 15305, 128).as(L""),
};
// clang-format on

}  // namespace

// Both presets with a "kind" start from the same placement: centre at the origin, size 10000, up
// along z.
const std::span<const Row> environmentPresets = rows;

}  // namespace Zuv::Presets

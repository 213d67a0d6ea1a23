/*
 * Lists the presets for TRANSP_SHADER, which let a surface be seen through evenly, by a pattern or
 * by a picture. Some parameters have a readable name that differs from the renderer's:
 * "transparent factor" goes out as "coverage", and the checker's "size" as "scale". Such a pair
 * must be changed with care, as drawings keep the first and the renderer reads the second.
 */
#include "kstnkr/shaders/presets.h"

namespace Zuv::Presets {
namespace {

// clang-format off
constexpr Row rows[] = {
  preset(L"eroded", 15113),
    real(L"scale", 15326, 1),
    real(L"coverage", 15085, 0.5, Fraction),
    real(L"fuzz", 15145, 0.1, Fraction),
  preset(L"none", 15256),
  preset(L"plain", 15285),
    colour(L"colour", 15061, 0.5, 0.5, 0.5),
  preset(L"fractional", 15139, L"plain coverage"),
    real(L"transparent factor", 15085, 0.5, Fraction).as(L"coverage"),
  preset(L"wrapped alpha", 15531),
    file(L"file name", 15122),
    real(L"width", 15414, 1, Distance),
    real(L"height", 15171, 1, Distance),
    flag(L"invert mask", 15193, false),
  preset(L"wrapped checker", 15424),
    real(L"size", 15356, 100, Distance).as(L"scale"),
    real(L"odd coverage", 15265, 1, Fraction),
    real(L"even coverage", 15115, 0, Fraction),
    real(L"fuzz", 15145, 0, Fraction),
  preset(L"wrapped grid", 15430),
    real(L"scale", 15326, 1),
    real(L"width", 15414, 80, Distance),
    real(L"height", 15171, 80, Distance),
    real(L"grid size", 15163, 20, Distance),
    real(L"transparency", 15397, 0),
    real(L"fuzz", 15145, 0.5, Fraction),
  preset(L"wrapped image", 15432),
    file(L"file name", 15122),
    real(L"width", 15414, 1, Distance),
    real(L"height", 15171, 1, Distance),
    real(L"softness", 15363, 1),
  preset(L"wrapped mask", 15436),
    file(L"file name", 15122),
    real(L"width", 15414, 1, Distance),
    real(L"height", 15171, 1, Distance),
    flag(L"invert mask", 15193, false),
    real(L"softness", 15363, 1),
  preset(L"wrapped stencil", 15448),
    file(L"file name", 15122),
    real(L"width", 15414, 1, Distance),
    real(L"height", 15171, 1, Distance),
    colour(L"transparent colour", 15398, 1, 1, 1),
  preset(L"x ray", 15609),
    real(L"min coverage", 15581, 0, Fraction),
    real(L"max coverage", 15575, 1, Fraction),
};
// clang-format on

}  // namespace

// The width and height of 1 in presets with a "file name" are not what a newly named shader gets,
// since SHADER::setName makes them 100. "wrapped grid" has no file and keeps its 80.
const std::span<const Row> transparencyPresets = rows;

}  // namespace Zuv::Presets

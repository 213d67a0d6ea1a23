/*
 * Lists the presets for TONE_SHADER: none, a polynomial approximation with its logarithm switched
 * on, and a plain scale factor.
 */
#include "kstnkr/shaders/presets.h"

namespace Zuv::Presets {
namespace {

// clang-format off
constexpr Row rows[] = {
  preset(L"none", 15256),
  preset(L"polynomial approximation", 15522),
    flag(L"logarithm", 15523, true),
  preset(L"scale", 15326),
    real(L"scale factor", 15329, 1),
};
// clang-format on

}  // namespace

const std::span<const Row> tonePresets = rows;

}  // namespace Zuv::Presets

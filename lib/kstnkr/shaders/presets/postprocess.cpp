/*
 * Lists the presets for POSTPROCESS_SHADER, which fit luminance to a display.
 */
#include "kstnkr/shaders/presets.h"

namespace Zuv::Presets {
namespace {

// clang-format off
constexpr Row rows[] = {
  preset(L"none", 15256),
  preset(L"tone contrast scale", 15524),
    real(L"max display luminance", 15525, 100),
  preset(L"tone linear ceiling", 15526),
    real(L"max display luminance", 15525, 100),
    real(L"min display luminance", 15528, 3),
    word(L"method", 15527, ToneHistogram, L"ToneHistogramHumanCeiling"),
    real(L"bias", 15025, 0.5),
};
// clang-format on

}  // namespace

// toneOperatorClass() copies both tone presets by name, so a new name here must be repeated there.
const std::span<const Row> postProcessPresets = rows;

}  // namespace Zuv::Presets

#include "tvlmain/cutout/cutoutloading.h"

#include <utility>

namespace {

SurfaceFrame currentCutoutFrame;
bool cutoutLoadStopped = false, loadingCutoutStyle = false;

}  // namespace

const SurfaceFrame& GetCurrentCutoutFrame() { return currentCutoutFrame; }
void SetCurrentCutoutFrame(const SurfaceFrame& frame) { currentCutoutFrame = frame; }

CutoutStyleLoading::CutoutStyleLoading() : outer_(std::exchange(loadingCutoutStyle, true)) {
    cutoutLoadStopped = false;
}
CutoutStyleLoading::~CutoutStyleLoading() { loadingCutoutStyle = outer_; }
bool IsLoadingCutoutStyle() { return loadingCutoutStyle; }

void StopCutoutLoading() { cutoutLoadStopped = true; }
bool IsCutoutLoadingStopped() { return cutoutLoadStopped; }

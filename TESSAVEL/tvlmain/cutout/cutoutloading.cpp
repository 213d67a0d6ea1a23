/*
 * Keeps the frame of the current cutout and the flags of a running load in variables that outlive
 * any one call. A CutoutStyleLoading raises the flags for its scope and puts back the earlier
 * values, so that such scopes can nest.
 */
#include "tvlmain/cutout/cutoutloading.h"

#include <utility>

#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/tsvstyle.h"

namespace {

SurfaceFrame currentCutoutFrame;
bool cutoutLoadStopped = false, loadingCutoutStyle = false, importingCutouts = false;

}  // namespace

const SurfaceFrame& GetCurrentCutoutFrame() { return currentCutoutFrame; }
void SetCurrentCutoutFrame(const SurfaceFrame& frame) { currentCutoutFrame = frame; }

CutoutStyleLoading::CutoutStyleLoading(bool isImport)
    : outer_(std::exchange(loadingCutoutStyle, true)), outerImport_(importingCutouts) {
    // A scope inside an import counts as one even if it doesn't say so, as that of
    // LoadToolsOfCutout.
    importingCutouts |= isImport;
    cutoutLoadStopped = false;
}
CutoutStyleLoading::~CutoutStyleLoading() {
    loadingCutoutStyle = outer_;
    importingCutouts = outerImport_;
}

void LoadToolsOfCutout(TsvStyle& style, std::uint32_t fieldsThatStay) {
    const CutoutStyleLoading loading;
    const std::uint32_t all = style.activeFields;
    // The store is made under the narrowed mask; the style has its full one back before any tool
    // loads.
    style.activeFields &= ~fieldsThatStay;
    SettingsStore store(&style);
    style.activeFields = all;
    store.loadTools();
}

bool IsLoadingCutoutStyle() { return loadingCutoutStyle; }
bool IsImportingCutouts() { return importingCutouts; }

void StopCutoutLoading() { cutoutLoadStopped = true; }
bool IsCutoutLoadingStopped() { return cutoutLoadStopped; }

#include "tvlmain/compositing/depthtolerance.h"

#include "tvlmain/document/document.h"
#include "zuvvumo/toleranceshare.h"

DepthTolerance::DepthTolerance(const VumoDocument& document)
    : most(float(std::min(document.depthTolerance, 0x7fffff80u))), atFirst(most) {
    constexpr double leeway = 10;  // what hangs on a frame belongs to the canvas behind it, too
    const auto projection = document.projection();
    if (!projection) return;
    const ToleranceShare share(*projection, leeway);
    atFirst = float(most * share.atFirstCode);
    per256 = float(most * share.perCode * 256);
}

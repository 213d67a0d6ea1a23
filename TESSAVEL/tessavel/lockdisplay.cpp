#include "tessavel/lockdisplay.h"

#include <algorithm>
#include <cstring>

#include "platform/clock.h"
#include "platform/input.h"
#include "tessavel/documentwindow/lockdisplaystate.h"
#include "tessavel/documentwindow/viewtools.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tvlmain/cutout/cutouthost.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/stages/pipelinetool.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubicdrawable.h"

using namespace Platform;

namespace {

constexpr int rowsBetweenLooks = 64;  // at the mouse

}  // namespace

LockDisplay::LockDisplay(PixelPoint pixel, const VumoView& view, double mostSeconds)
    : mouse(mouseLocation()), deadline(eventTime() + mostSeconds) {
    const Zuv::Handle<MattingTool> matte = GetCurrentMattingTool();
    if (!matte || !LockDisplayState::instance().isOn() || GetActiveView()) return;
    if (AreToolsBusy()) return;
    VumoDocument& document = view.document();
    if (!document.tiles.contains(pixel.x, pixel.y) ||
        view.pixelAt(View::convert(mouse, {}, view.contentView())) != pixel)
        return;

    const RgbPixel colour = Toolbox().recolourColour;
    const std::uint8_t bytes[] = {128, colour.red, colour.green, colour.blue};
    std::memcpy(&mark, bytes, sizeof mark);
    width = document.width();
    height = document.height();
    pixels = makePixels(width, height);
    if (!pixels) return;
    const FaceRects shown = view.visibleFaceRects();
    for (int face = 0; face < shown.count(); face++) inSight |= shown[face];

    EnsureDocumentBuffers(document.paintingState);
    matte->beginStroke(pixel.x, pixel.y, document);
    if (Toolbox().toolMode == ToolMode::Fill && Toolbox().flood) {
        if (!LocalFill::fill(pixel, document, *matte, *this)) marked = {};
    } else {
        for (int face = 0; face < shown.count(); face++)
            if (!scan(document, *matte, shown[face])) break;
    }
    if (isLate) marked = {};
    if (document.isCubeMap() && !marked.isEmpty()) showInPanorama(view);
}

LockDisplay::Pixels LockDisplay::makePixels(int width, int height) {
    return {static_cast<std::uint32_t*>(std::calloc(std::size_t(width) * height, sizeof(std::uint32_t))),
            Free()};
}

bool LockDisplay::mustStop(int row) {
    isLate = eventTime() > deadline;
    if (isLate || row % rowsBetweenLooks) return isLate;
    const Point now = mouseLocation();
    return now.x != mouse.x || now.y != mouse.y;
}

void LockDisplay::markRun(int first, int end, int y) {
    const Zuv::IntExtent run = Zuv::IntExtent({first, y}, {end - 1, y}) & inSight;
    if (run.isEmpty()) return;
    std::fill_n(pixels.get() + std::size_t(y) * width + run.min.x, run.max.x - run.min.x + 1, mark);
    marked |= run;
}

bool LockDisplay::process(int first, int end, int y, VumoDocument&) {
    markRun(first, end, y);
    return !mustStop(y);
}

// False when the mouse has moved, or it takes too long.
bool LockDisplay::scan(VumoDocument& document, MattingTool& matte, const Zuv::IntExtent& part) {
    for (int y = part.min.y; y <= part.max.y; y++) {
        if (mustStop(y)) return false;
        for (int from = part.min.x; from <= part.max.x;) {
            int first = from, end = part.max.x + 1;
            if (!matte.nextSpan(first, end, y, MattingTool::RangeToScan, document)) break;
            markRun(first, end, y);
            from = end + 1;  // the pixel at the end was refused
        }
    }
    return true;
}

// Looks up each of the view's pixels among those of the cube map.
void LockDisplay::showInPanorama(const VumoView& view) {
    marked = {};
    const auto* picture = dynamic_cast<const CubicDrawable*>(&view);
    const Zuv::IntExtent shown = view.contentBounds();
    if (!picture || shown.isEmpty()) return;
    const Pixels cube = std::move(pixels);
    const int cubeWidth = width, cubeHeight = height;
    width = shown.max.x - shown.min.x + 1;
    height = shown.max.y - shown.min.y + 1;
    pixels = makePixels(width, height);
    if (!pixels) return;
    for (int y = 0; y < height; y++) {
        for (int x = 0, last = 0; x < width; x = last + 1) {
            int face = 0;
            Zuv::Point<3> at;
            Zuv::Vector<3> step;
            last = std::max(x, picture->faceSpan(x, y, face, width - 1, at, step));
            for (int column = x; column <= last; column++, at = at + step) {
                const int px = std::clamp(Zuv::RoundToPixel(at.x / at.z), 0, cubeWidth - 1);
                const int py = std::clamp(Zuv::RoundToPixel(at.y / at.z), 0, cubeHeight - 1);
                if (!cube.get()[std::size_t(py) * cubeWidth + px]) continue;
                pixels.get()[std::size_t(y) * width + column] = mark;
                marked |= Zuv::IntExtent({column, y}, {column, y});
            }
        }
    }
}

Image LockDisplay::image() const {
    if (marked.isEmpty()) return {};
    return Image::over(pixels.get(), {width, height, PixelForm::Argb}, [kept = pixels] {});
}

/*
 * Works out which pixels in sight the current matting tool leaves open to paint, and marks them in
 * a see-through picture to lay over the view. The constructor does it all: it brings the composite
 * up to date, then lets a local fill or a scan of the visible faces mark runs of pixels, and for a
 * cube map carries the marks over to the view. mustStop() is asked throughout, so that the user
 * isn't kept waiting. An empty marked means that there is nothing to show, and image() is empty
 * then.
 */
#include "tessavel/lockdisplay.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "platform/clock.h"
#include "platform/input.h"
#include "platform/runloop.h"
#include "tessavel/documentwindow/lockdisplaystate.h"
#include "tessavel/documentwindow/viewtools.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tvlmain/compositing/compositing.h"
#include "tvlmain/cutout/cutouthost.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/stages/pipelinetool.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/parallel.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubicdrawable.h"

using namespace Platform;

namespace {

constexpr int PixelsAtOnce = 1 << 17;         // are shared among the cores
constexpr double SecondsBetweenLooks = 0.01;  // at what the user does

}  // namespace

// Each early return leaves marked empty.
LockDisplay::LockDisplay(PixelPoint pixel, const VumoView& view, double mostSeconds)
    : mouse(mouseLocation()),
      deadline(eventTime() + mostSeconds),
      nextLook(eventTime() + SecondsBetweenLooks) {
    const Zuv::Handle<MattingTool> matte = GetCurrentMattingTool();
    if (!matte || !LockDisplayState::instance().isOn() || GetActiveView()) return;
    if (AreToolsBusy() || !view.window().isActive()) return;  // a click there wouldn't paint
    VumoDocument& document = view.document();
    // The view may have moved or the mouse gone elsewhere since the pixel was found, so it must
    // still be the one under the mouse.
    if (!document.tiles.contains(pixel.x, pixel.y) ||
        view.pixelAt(View::convert(mouse, {}, view.contentView())) != pixel)
        return;

    const RgbPixel colour = Toolbox().recolourColour;
    // Alpha comes first, at about half, in the byte order of PixelForm::Argb; copying bytes makes
    // this hold on any processor. As alpha isn't 0, a mark is never 0, which showInPanorama relies
    // on.
    const std::uint8_t bytes[] = {128, colour.red, colour.green, colour.blue};
    std::memcpy(&mark, bytes, sizeof mark);
    width = document.width();
    height = document.height();
    pixels = makePixels(width, height);
    if (!pixels) return;
    const FaceRects shown = view.visibleFaceRects();
    for (int face = 0; face < shown.count(); face++) inSight |= shown[face];

    if (!compose(document)) return;
    EnsureDocumentBuffers(document.paintingState);
    matte->beginStroke(pixel.x, pixel.y, document);
    if (Toolbox().toolMode == ToolMode::Fill && Toolbox().flood) {
        if (!LocalFill::fill(pixel, document, *matte, *this)) marked = {};
    } else {
        for (int face = 0; face < shown.count(); face++)
            if (!scan(document, *matte, shown[face])) break;
    }
    // Time ran out or input is waiting, so marks that are only partly done are dropped.
    if (isLate) marked = {};
    if (document.isCubeMap() && !marked.isEmpty()) showInPanorama(view);
}

// Zeroed memory is both transparent and unmarked. The pointer is null when memory runs out, so
// callers check it. The size is reckoned in size_t, as width times height could overflow an int.
LockDisplay::Pixels LockDisplay::makePixels(int width, int height) {
    return {static_cast<std::uint32_t*>(std::calloc(std::size_t(width) * height, sizeof(std::uint32_t))),
            Free()};
}

// The deadline is checked at each call, input and mouse only every 0.01 seconds. A moved mouse
// stops the work without setting isLate.
bool LockDisplay::mustStop() {
    const double time = eventTime();
    isLate = time > deadline;
    if (isLate || time < nextLook) return isLate;
    nextLook = time + SecondsBetweenLooks;
    isLate = inputIsWaiting();
    const Point now = mouseLocation();
    return isLate || now.x != mouse.x || now.y != mouse.y;
}

// Locks look at the whole composite, much of which may not have been needed yet.
bool LockDisplay::compose(VumoDocument& document) {
    // Goes down by one row of tiles at a time, to have a chance to stop in between.
    const int rows = document.tiles.tileHeight;
    for (int top = 0; top < height; top += rows) {
        if (mustStop()) return false;
        FlattenDocumentLayers(document, Zuv::IntExtent({0, top}, {width - 1, top + rows - 1}));
    }
    return true;
}

// Returns what of the run is in sight.
Zuv::IntExtent LockDisplay::markRun(int first, int end, int y) const {
    // end is one past the run, while extents include their last pixel: 10 and 15 mark columns 10
    // to 14. Nothing shared but the run's own pixels is written, so that scan() can call this from
    // several cores; the caller adds the result to marked.
    const Zuv::IntExtent run = Zuv::IntExtent({first, y}, {end - 1, y}) & inSight;
    if (!run.isEmpty())
        std::fill_n(pixels.get() + std::size_t(y) * width + run.min.x, run.max.x - run.min.x + 1, mark);
    return run;
}

// Called by the local fill for its runs, which gets this object; false tells it to give up.
bool LockDisplay::process(int first, int end, int y, VumoDocument&) {
    marked |= markRun(first, end, y);
    return !mustStop();
}

// False when it was given up.
bool LockDisplay::scan(VumoDocument& document, MattingTool& matte, const Zuv::IntExtent& part) {
    if (part.isEmpty()) return true;  // a face that isn't seen
    // A part 1000 pixels wide is done 132 rows at a time. The 1 added keeps the step above 0 for
    // very wide parts.
    const int across = part.max.x - part.min.x + 1, rows = PixelsAtOnce / across + 1;
    for (int top = part.min.y; top <= part.max.y; top += rows) {
        if (mustStop()) return false;
        // Each row has an extent of its own, so the cores never write to the same one; they are
        // joined once all rows are done.
        std::vector<Zuv::IntExtent> found(std::size_t(std::min(rows, part.max.y - top + 1)));
        SharePixelsAmongCores(std::int64_t(found.size()) * across, int(found.size()), [&](int row) {
            const int y = top + row;
            std::vector<float> coverage(std::size_t(across), 1.0f);
            matte.processAcrossTiles(document, part.min.x, y, coverage);
            const auto column = [&](auto at) { return part.min.x + int(at - coverage.begin()); };
            // Coverage of 0, 1, 1, 0 from column 10 on gives a run from 11 up to 13, which marks
            // 11 and 12. With no 1 left, first and end are both at the end and nothing is marked.
            for (auto end = coverage.begin(); end != coverage.end();) {
                const auto first = std::find(end, coverage.end(), 1.0f);
                end = std::find(first, coverage.end(), 0.0f);
                if (first != end) found[std::size_t(row)] |= markRun(column(first), column(end), y);
            }
        });
        for (const Zuv::IntExtent& run : found) marked |= run;
    }
    return true;
}

// Looks up each of the view's pixels among those of the cube map.
void LockDisplay::showInPanorama(const VumoView& view) {
    // The marks so far are in the cube map's coordinates; from here on they are in the view's. On
    // an early return nothing is shown.
    marked = {};
    const auto* picture = dynamic_cast<const CubicDrawable*>(&view);
    const Zuv::IntExtent shown = view.contentBounds();
    if (!picture || shown.isEmpty()) return;
    // Keeps the cube's pixels and size under other names, because the members now take those of
    // the view.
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
            // Gives the last column that lies on the same face as x. Taking at least x makes the
            // loop move on by one column or more.
            last = std::max(x, picture->faceSpan(x, y, face, width - 1, at, step));
            for (int column = x; column <= last; column++, at = at + step) {
                // The position moves by equal steps along the span, and dividing by z gives the
                // pixel: (200, 100, 2) falls on 100, 50. Clamping keeps a position rounded over
                // the edge inside the buffer.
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
    // The function holds a share in the pixels, so they outlive this object for as long as the
    // image keeps it.
    return Image::over(pixels.get(), {width, height, PixelForm::Argb}, [kept = pixels] {});
}

/*
 * Turns the user's stereo settings into an angle and a distance, and a document into one or two
 * new layers. A capture has a fixed order: CompositeForCapture feeds the StereoCapturer, its
 * cutouts are flushed, and only then are both eyes' pictures read. They become two layers or are
 * mixed into one, and are put on top of the others under the layer interlock.
 */
#include "tvlmain/stereo/stereopair.h"

#include <algorithm>
#include <vector>

#include "toolkit/progress.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/program.h"
#include "tvlmain/stereo/stereocapturer.h"
#include "zuvcore/messages.h"

// ---- Settings

double StereoSettings::convergenceDistance(const VumoDocument& document) const {
    // The share runs evenly from near to far: 2, 10 and 0.25 give 2 + 8 * 0.25 = 4 world units,
    // which are then turned into millimetres.
    const ProjectionParams& camera = document.camera;
    return (camera.nearDepth + (camera.farDepth - camera.nearDepth) * convergence) *
           MillimetresPerWorldUnit(camera);
}

void StereoSettings::setConvergenceDistance(const VumoDocument& document, double millimetres) {
    const ProjectionParams& camera = document.camera;
    const double range = camera.farDepth - camera.nearDepth;
    // Undoes that sum: 4 units give (4 - 2) / 8 = 0.25. Without a range it would divide by zero,
    // so the share stays as it was.
    if (range != 0) convergence = (millimetres / MillimetresPerWorldUnit(camera) - camera.nearDepth) / range;
}

Zuv::Angle StereoSettings::halfAngle(const VumoDocument& document) const {
    if (mode == ByAngle) return Zuv::Angle::fromRadians(angle.radians() / 2);
    const double distance = convergenceDistance(document);
    // Half the separation over the distance is the tangent: 75 mm at 3000 mm give 0.0125. At no
    // distance there is no such triangle, and the angle is zero.
    return distance > 0 ? Zuv::Angle::fromXY(distance, eyeSeparation / 2) : Zuv::Angle();
}

double UsualConvergence(const VumoDocument& document) {
    constexpr double halfWay = 0.5, near = 0.05;
    // However large the picture is, fewer than 200 rows are looked at: 1000 rows give a step of
    // 10, begun at 5.
    const int step = std::max(1, document.height() / 100);
    std::vector<std::uint32_t> depths;
    for (int y = step / 2; y < document.height(); y += step)
        for (int x = step / 2; x < document.width(); x += step)
            if (const std::uint32_t depth = document.baseDepthAt(x, y); depth != NoDepth)
                depths.push_back(depth);
    // With nothing but NoDepth there would be no element for middle to point to.
    if (depths.empty()) return halfWay;
    const auto middle = depths.begin() + std::ptrdiff_t(depths.size() / 2);
    // Only the median has to be in its place. Values move within the vector, so middle stays
    // valid.
    std::ranges::nth_element(depths, middle);
    const double share = *middle / double(NoDepth);
    return share < near ? share : halfWay;
}

// ---- Layers

namespace {

// Each pixel is as opaque as the more opaque of both. What the other one lacks counts as white.
RgbaPixel mixed(RgbaPixel left, RgbaPixel right, StereoSettings::Layout layout) {
    const int alpha = std::max(left.alpha, right.alpha);
    if (alpha == 0) return {};
    const auto faded = [alpha](int colour, int own) {
        // Laid over white, this shows what the eye's own pixel would: 100 at alpha 51, beside an
        // opaque one, gives (100 * 51 + 255 * 204) / 255 = 224. As own never exceeds alpha, it
        // fits a byte.
        return std::uint8_t((colour * own + 255 * (alpha - own)) / alpha);
    };
    const bool greenIsLeft = layout == StereoSettings::RedGreen_Blue;
    return {faded(left.red, left.alpha),
            greenIsLeft ? faded(left.green, left.alpha) : faded(right.green, right.alpha),
            faded(right.blue, right.alpha), std::uint8_t(alpha)};
}

Zuv::Handle<RgbaBitmap> anaglyph(const VumoDocument& document, const RgbaBitmap& left,
                                 const RgbaBitmap& right, StereoSettings::Layout layout) {
    const auto both = Zuv::MakeHandle<RgbaBitmap>(document);
    for (int tile = 0; tile < both->slotCount(); ++tile) {
        if (left.isEmptyTile(tile) && right.isEmptyTile(tile)) continue;
        const TileArea area = document.tiles.area(tile);
        TileHandle holders[3];
        const RgbaPixel *fromLeft = left.tileForRead(tile, holders[0]),
                        *fromRight = right.tileForRead(tile, holders[1]);
        RgbaPixel* to = both->tileForWrite(tile, holders[2]);
        std::transform(fromLeft, fromLeft + area.width * area.height, fromRight, to,
                       [layout](RgbaPixel l, RgbaPixel r) { return mixed(l, r, layout); });
    }
    return both;
}

std::vector<DocumentLayer> BuildStereoLayers(const VumoDocument& document, StereoCapturer& capturer,
                                             StereoSettings::Layout layout) {
    constexpr std::uint32_t leftName = 10729, rightName = 10730;
    capturer.flushCutouts();
    std::vector<DocumentLayer> layers;
    const auto add = [&](const std::wstring& name, const Zuv::Handle<RgbaBitmap>& colour) {
        // The capturer fills each face by itself, but a face's edge pixels also lie on the next
        // one, so they are copied before this becomes a layer.
        if (document.projection()->isCubeMap()) colour->copyCubeFaceEdges(document.height());
        DocumentLayer& layer = layers.emplace_back();
        layer.name = name;
        layer.colour = colour;
    };
    if (layout == StereoSettings::TwoLayers) {
        add(Zuv::MessageText(leftName), capturer.leftColour());
        add(Zuv::MessageText(rightName), capturer.rightColour());
    } else {
        add(document.nextLayerName(),
            anaglyph(document, *capturer.leftColour(), *capturer.rightColour(), layout));
    }
    return layers;
}

}  // namespace

void CaptureStereoPair(VumoDocument& document, StereoSettings::Layout layout, Zuv::Angle halfAngle,
                       double convergenceDepth) {
    // The capturer's constructor uses the projection straight away.
    if (!document.projection()) return;
    constexpr std::uint32_t message = 10731;
    const WaitCursorShown waiting;  // the progress window comes later
    const ProgressLevel level(message);
    ProgressRange progress(0.9);
    StereoCapturer capturer(document, halfAngle, convergenceDepth);
    CompositeForCapture(document, capturer);
    progress.step(1);
    // Done before the interlock is taken, so that it's held only while the layers are put in.
    const std::vector<DocumentLayer> layers = BuildStereoLayers(document, capturer, layout);
    {
        const Zuv::ExclusiveInterlock writing(document.layerInterlock);
        // Must be asked before the layers are added, for the size grows with them: 3 of 3 is on
        // top, 3 of 5 isn't.
        const bool cutoutsOnTop = document.cutoutLayerPosition == int(document.layers.size());
        for (const DocumentLayer& layer : layers) {
            document.layers.push_back(layer);
            document.invalidateLayer(layer);
        }
        // The new layers hide the cutouts that they show. Where there are none, their place stays on top.
        if (cutoutsOnTop && (!document.floatingCutouts || document.floatingCutouts->isEmpty()))
            document.cutoutLayerPosition = int(document.layers.size());
    }
    DocumentChanged(document, Changed::Picture | Changed::Layers);
}

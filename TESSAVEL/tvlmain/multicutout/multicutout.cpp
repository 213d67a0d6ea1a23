/*
 * Runs the drag that places many cutouts, from the press of the mouse to its release. beginStroke
 * collects what is to be placed and fills drag_, addPoint moves the end and sets or drops the
 * anchor, and endStroke hands both to placeAll and notes in lostBecause why nothing shows.
 * targetAt turns a pixel into a point and a normal: on the surface before a drag, on the plane
 * stored by takePlane during one. load keeps one cutout with its outline in loaded_, which the
 * cursor, the status text and the placing share.
 */
#include "tvlmain/multicutout/multicutout.h"

#include "platform/input.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/cutoutimp.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/program.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

enum Message : std::uint32_t {
    UndoName = 1125,
    Position = 10227,
    NothingToStandOn = 10309,
    NothingToStandOnForAll = 10310,
    PositionOfAll = 10311,
    FromTo = 10312,
    DragToPlace = 90218,
};
enum Cursor : int { Free = 523, Confined = 530 };

bool isShiftDown(const StrokePoint& point) {
    return point.flags & (Platform::ShiftKey | Platform::RightShiftKey);
}
// The mouse with this key would mean another thing before a stroke, where Meta does it; then Ctrl does, too.
bool isControlDown(const StrokePoint& point) {
    return point.flags & (Platform::ControlKey | Platform::RightControlKey | Platform::CommandKey);
}

}  // namespace

bool MultiCutout::setSettings(const MultiCutoutSettings& settings) {
    if (drag_) return false;
    // A style that is loaded already makes load() return early, so without this it would keep the
    // overrides of the old settings.
    loaded_ = {};
    settings_ = settings;
    if (GetCurrentApplicator().get() == this) activate();
    return true;
}

int MultiCutout::undoMessage() const { return UndoName; }

void MultiCutout::activate() {
    SetToolCursor(Toolbox().lockMask ? Confined : Free);
    SetPseudoCursor(NewMultiCutoutCursor(this));
}

const MultiCutout::Loaded& MultiCutout::load(const CutoutSources& sources, std::size_t index,
                                             const VumoDocument& document) {
    // The list that has something decides what index counts in. The index must be within it, so
    // callers turn back on empty sources first. What is returned is loaded_ itself, and a later
    // call with another index changes it under the caller.
    const Zuv::Handle<Zuv::Handlable> from = sources.placed.empty()
                                                 ? Zuv::Handle<Zuv::Handlable>(sources.styles[index].get())
                                                 : Zuv::Handle<Zuv::Handlable>(sources.placed[index].get());
    const bool isSame = loaded_.from == from;
    if (sources.placed.empty()) {
        if (isSame) return loaded_;
        loaded_.cutout = CutoutOfStyle(*sources.styles[index], document);
    } else {
        const CFloatingCutoutItemImp& item = *sources.placed[index];
        loaded_.cutout = {item.settings, item.source, item.isText};  // which can have changed meanwhile
    }
    // Comes before the next return, because a placed cutout's settings have just been read anew,
    // without the overrides.
    settings_.overrideStyleOf(loaded_.cutout.settings);
    if (isSame) return loaded_;  // to find its outline takes long
    loaded_.shape = loaded_.cutout.source ? ShapeOfCutout(loaded_.cutout.source) : CutoutShape();
    if (!settings_.overrideColour) {
        TsvStyle& tools = sources.placed.empty() ? *sources.styles[index] : sources.placed[index]->style();
        loaded_.shape.picture.tools = ToolsOfCutout(tools);
    }
    // Set last, when the shape belongs to it: an equal from makes the next call skip the outline.
    loaded_.from = from;
    return loaded_;
}

// ---- The drag

std::optional<MultiCutout::Target> MultiCutout::targetAt(VumoDocument& document, PixelPoint pixel) const {
    const auto projection = document.projection();
    if (!projection) return {};
    // In a drag the depth under the mouse isn't asked for. The pixel is put on the kept plane, so
    // each target has that plane's normal, and there is none at all if the plane was taken where
    // there is no depth.
    if (drag_) {
        if (!drag_->hasDepth) return {};
        PixelPoint at = pixel;
        const double depth = drag_->plane.clippedDepthAt(drag_->planeStart, at);
        return Target{projection->pixelToWorld(at.x, at.y, depth), drag_->plane.plane().normal()};
    }
    const std::uint32_t depth = document.compositeDepthAt(pixel.x, pixel.y);
    bool noDepth = false;
    const Vector<3> normal = document.surfacePlaneWithCutouts(pixel, nullptr, noDepth).normal();
    if (depth == NoDepth) return {};
    return Target{document.pixelToWorld(pixel.x, pixel.y, depth), normal};
}

void MultiCutout::takePlane(VumoDocument& document, PixelPoint pixel) {
    // Plane, start pixel and hasDepth are replaced together, since targetAt reckons the depth from
    // planeStart on this plane.
    bool noDepth = false;
    drag_->plane = WorldPlane(document.surfacePlaneWithCutouts(pixel, nullptr, noDepth), document, 0.0);
    drag_->planeStart = pixel;
    drag_->hasDepth = !noDepth;
}

void MultiCutout::showPosition(const VumoDocument& document, const std::optional<Target>& at) const {
    if (IsProgressActive()) return;
    const bool isSingle = settings_.mode == MultiCutoutSettings::Single;
    // Says whether the text speaks of one cutout or of several. Single with three selected cutouts
    // moves all three, so this is false; Single with the cutouts of a group places just one of
    // them, so it is true.
    const bool isOne = isSingle && !(settings_.movesSelection() && drag_->sources.count() > 1);
    if (!at) return ShowStatusMessage(isOne ? NothingToStandOn : NothingToStandOnForAll);
    const auto textOf = [&](const Target& target) {
        return CutoutPositionText(document, {.origin = target.point, .normal = target.normal},
                                  loaded_.cutout.settings);
    };
    const std::wstring here = textOf(*at);
    // The anchor is described with the normal of the end, not its own, as placeAll gives each
    // position the end's normal, too.
    UserDialogue::current().showStatusText(
        !isSingle && drag_->anchor
            ? Zuv::FormatWideString(Zuv::MessageText(FromTo), textOf({drag_->anchor->point, at->normal}),
                                    here)
            : Zuv::FormatWideString(Zuv::MessageText(isOne ? Position : PositionOfAll), here));
}

void MultiCutout::beginStroke(VumoDocument& document, VumoViewBase& view, const StrokePoint& point) {
    Applicator::beginStroke(document, view, point);
    lostBecause = 0;
    CutoutSources sources = CollectCutoutSources(settings_, document, false);
    // Stops before drag_ exists. By that endStroke knows that there was nothing to place, and
    // collects once more to tell the user.
    if (sources.isEmpty()) return stop();
    const PixelPoint pixel{point.x, point.y};
    const std::size_t first = settings_.movesSelection() ? 0 : nextSource(sources);
    const StyledCutout& cutout = load(sources, first, document).cutout;
    drag_.emplace();
    drag_->start = pixel;
    // The frame by which the cutouts are turned later: for a style, the one that the surface gives
    // where the mouse was pressed; for a placed cutout, its own.
    drag_->reference = settings_.usesStyles() ? document.surfaceFrameAt(pixel, cutout.settings.frameOptions(),
                                                                        cutout.isText, nullptr)
                                              : sources.placed[first]->data().frame;
    // Moved only now, as the lines above still read the list. It then stays the same for the whole
    // drag, whatever is selected meanwhile.
    drag_->sources = std::move(sources);
    drag_->current = pixel;
    // Has to come before targetAt, which goes by this plane as soon as drag_ is there.
    takePlane(document, pixel);
    const auto at = targetAt(document, pixel);
    if (!isControlDown(point)) {
        drag_->anchor = at;
        drag_->anchorPixel = pixel;
    }
    activate();
    showPosition(document, at);
    if (PollUserCancel()) stop();
}

bool MultiCutout::addPoint(VumoDocument& document, VumoViewBase&, const StrokePoint& point) {
    if (PollUserCancel()) stop();
    if (hasStopped() || !drag_) return false;
    const PixelPoint pixel{point.x, point.y};
    const bool followed = drag_->followsSurface, follows = isShiftDown(point);
    if (follows || followed) {  // the first point without Shift has the plane on which it goes on
        // No plane is taken outside the picture. followsSurface stays as it was, so if Shift is
        // released out there, the next point inside still takes its plane.
        if (!document.tiles.contains(point.x, point.y)) return false;
        takePlane(document, pixel);
        drag_->followsSurface = follows;
    }
    drag_->current = pixel;
    const auto at = targetAt(document, pixel);
    // Pressing Control again drops the anchor, so a row can begin anew within the same drag. The
    // first later point without Control that has a target becomes the new anchor; one without a
    // target leaves it open.
    if (isControlDown(point)) {
        drag_->anchor.reset();
    } else if (!drag_->anchor && at) {
        drag_->anchor = at;
        drag_->anchorPixel = pixel;
    }
    showPosition(document, at);
    return true;
}

// A row without length, or one as long as a hand trembles.
bool MultiCutout::isClick(const VumoViewBase& view) const {
    // Measured in the view and not in the picture, so that the zoom doesn't matter. At full size,
    // a way of 3 by 3 pixels is 4.2 long and a click; 3 by 4 is exactly 5 and a drag. Without an
    // anchor it is no click.
    constexpr double reach = 5;  // in the view
    const auto inView = [&](PixelPoint p) { return view.pixelToView({double(p.x), double(p.y)}); };
    return drag_->anchor && (inView(drag_->anchorPixel) - inView(drag_->current)).length() < reach;
}

void MultiCutout::endStroke(VumoDocument& document, VumoViewBase& view) {
    // Three ways out: a stroke that found no sources reports that, one that ran through places its
    // cutouts, and one that the user stopped places nothing and leaves lostBecause at 0.
    if (hasStopped() && !drag_) {
        CollectCutoutSources(settings_, document, true);  // tells what is missing
    } else if (drag_ && !hasStopped() && !PollUserCancel()) {
        const auto end = targetAt(document, drag_->current);
        const bool isSingle = settings_.mode == MultiCutoutSettings::Single;
        CutoutSet placed;
        // Single does without an anchor, as when Control was held to the end; placeAll then uses
        // the end for both. A line or a grid without one places nothing.
        if (end && (isSingle || drag_->anchor)) placed = placeAll(document, view, *end);
        if (!end)
            lostBecause = isSingle ? NothingToStandOn : NothingToStandOnForAll;
        else if (!isSingle && isClick(view))
            lostBecause = DragToPlace;
        else
            lostBecause = WhyCutoutsAreUnseen(document, placed, drag_->current, bool(matte));
    }
    drag_.reset();
    Applicator::endStroke(document, view);
    if (!IsProgressActive()) HideProgressWindow();
}

void MultiCutout::applyStroke(VumoDocument& document, VumoViewBase& view,
                              const std::vector<StrokePoint>& points) {
    // There must be at least one point. endStroke runs even if the stroke stopped early, since it
    // clears drag_ and tells what was missing.
    beginStroke(document, view, points.front());
    for (std::size_t i = 1; i < points.size() && !hasStopped(); ++i) addPoint(document, view, points[i]);
    endStroke(document, view);
}

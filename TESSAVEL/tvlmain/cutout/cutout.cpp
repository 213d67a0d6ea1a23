/*
 * Carries a picture, text or model from the press of the mouse to its place in the document.
 * beginStroke fixes the frame and an anchor plane, addPoint slides the outline along that plane
 * or, with Shift, over whatever shows, and endStroke hands the final frame to place. The frame,
 * the current pixel and the anchor are shared between these steps, so beginStroke has to come
 * first. applyStroke runs the same steps without the mouse, or puts a cutout that was just undone
 * back with other settings.
 */
#include "tvlmain/cutout/cutout.h"

#include "platform/input.h"
#include "platform/locale.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/commonplane.h"
#include "tvlmain/cutout/cutoutimp.h"
#include "tvlmain/cutout/cutoutloading.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/cutoutscene/cutoutlook.h"
#include "tvlmain/document/displayunit.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/surfacequeries.h"
#include "tvlmain/program.h"
#include "tvlmain/pseudocursor/cutoutpc.h"
#include "tvlmain/pseudocursor/dragpc.h"
#include "tvlmain/pseudocursor/hiding.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/messages.h"
#include "zuvcore/units.h"
#include "zuvcore/widestring.h"

namespace {

enum Message : std::uint32_t {
    CutoutName = 1101,
    TextCutoutName = 1126,
    Position = 10227,
    NoImage = 10230,
    NoText = 10301,
    NothingToStandOn = 10309,
    TextCantBePlaced = 90079,
    HasNoColour = 90231,
};

struct Cursors {
    int free, confined;
};
constexpr Cursors CutoutCursors{521, 528}, TextCursors{533, 534};

bool isShiftDown(const StrokePoint& point) {
    return point.flags & (Platform::ShiftKey | Platform::RightShiftKey);
}

void deselectCutouts(const VumoDocument& document) {
    if (CFloatingCutoutImp* placed = PlacedCutouts(document)) placed->deselectAll();
}

// For use only when there is no source. Text that was typed but gave no source gets a message of
// its own.
void tellWhatIsMissing(const CutoutSettings& settings, bool isText) {
    const Message message = !isText ? NoImage : settings.text.empty() ? NoText : TextCantBePlaced;
    UserDialogue::current().alertMessage(message, AlertKind::Caution);
}

// It takes the toolbox's colour, of which the user wants nothing.
bool showsNothing(const CutoutSettings& settings, const CutoutSource& source) {
    // Only an image can report colours here; for a model the look is told that it is one.
    const bool hasColours = source.image && source.image->channels() & Texture2d::HasColour;
    return LookOfCutout(settings, ToolsForNextCutout(), bool(source.model), hasColours).opacity <= 0;
}

}  // namespace

Zuv::Handle<Cutout> Cutout::createForImage(const Zuv::Handle<RasterTexture>& image,
                                           const CutoutSettings& settings, bool isText) {
    return createFor(CutoutSource{image, {}}, settings, isText);
}

Zuv::Handle<Cutout> Cutout::createForModel(const Zuv::Handle<Zuv::Model>& model,
                                           const CutoutSettings& settings, bool isText) {
    return createFor(CutoutSource{{}, model}, settings, isText);
}

Zuv::Handle<Cutout> Cutout::createFor(const CutoutSource& source, const CutoutSettings& settings,
                                      bool isText) {
    return Zuv::MakeHandle<CutoutImp>(source, settings, isText);
}

Zuv::Handle<Cutout> Cutout::createFor(const CFloatingCutoutItemImp& item) {
    CutoutSettings settings = item.settings;
    // Whether it casts a shadow is asked of the item itself, which overrides what its settings
    // say.
    settings.shadows = item.castsShadow();
    return Zuv::MakeHandle<CutoutImp>(item.source, settings, item.isText);
}

// The three setters ignore their argument and make the cutout's own stages. They read the source
// and settings, so those must be initialised before the body runs.
CutoutImp::CutoutImp(CutoutSource source, const CutoutSettings& settings, bool isText)
    : source_(std::move(source)), settings_(settings), isText_(isText) {
    setEffectTool(nullptr);
    setTextureTool(nullptr);
    setBlendTool(nullptr);
}

int CutoutImp::undoMessage() const { return isText_ ? TextCutoutName : CutoutName; }

// An outline always uses it. Otherwise a model does unless it is white, and an image if it has
// colours. Without either, a picture counts as coloured and text doesn't.
bool CutoutImp::usesColourStrength() const {
    if (source_.model) return !settings_.white || settings_.cutoutStyle == CutoutSettings::Outline;
    const bool hasColour = source_.image ? source_.image->channels() & Texture2d::HasColour : !isText_;
    return hasColour || settings_.cutoutStyle == CutoutSettings::Outline;
}

// A cutout draws with stages of its own in place of the toolbox's.
void CutoutImp::setEffectTool(const Zuv::Handle<EffectTool>&) {
    // The same object is kept twice, as the general stage and under its own type. Only the handle
    // that fits the source is set. An outlined model uses one material for all its parts.
    if (source_.model)
        effect = model3dEffect = Zuv::MakeHandle<Cutout3dEffect>(
            settings_.cutoutStyle == CutoutSettings::Outline ? int(Cutout3dEffect::OneForAll)
                                                             : settings_.materials);
    else
        effect = cutoutEffect = Zuv::MakeHandle<CutoutEffect>();
}
void CutoutImp::setTextureTool(const Zuv::Handle<TextureTool>&) {
    if (source_.model)
        texture = model3dTexture = Zuv::MakeHandle<Cutout3dTexture>(usesColourStrength());
    else
        texture = cutoutTexture = Zuv::MakeHandle<CutoutTexture>(settings_);
}
void CutoutImp::setBlendTool(const Zuv::Handle<BlendTool>&) {
    blend = cutoutBlender = Zuv::MakeHandle<CutoutBlender>();
}

// ---- While the mouse is down

void CutoutImp::activate() {
    const Cursors& cursors = isText_ ? TextCursors : CutoutCursors;
    SetToolCursor(Toolbox().lockMask ? cursors.confined : cursors.free);
    SetPseudoCursor(source_ ? Poly3dPC::create(ShapeOfCutout(source_), settings_, isText_) : nullptr);
}

// What is under the pixel: on the anchor's plane or, while Shift lets the cutout go, on whatever shows there.
CutoutImp::SurfacePoint CutoutImp::pointUnder(VumoDocument& document, PixelPoint pixel) const {
    if (anchored) {
        // The world position is taken at target, which clippedDepthAt is given to work on, and not
        // at the pixel itself.
        PixelPoint target = pixel;
        const double depth = anchorPlane.clippedDepthAt(anchor, target);
        const auto projection = document.projection();
        if (!projection) return {};
        return {projection->pixelToWorld(target.x, target.y, depth), anchorPlane.plane().normal(), !noDepth};
    }
    // A cutout that shows here comes before the picture. Depth and plane must be from the same one
    // of them, or the normal wouldn't belong to the point.
    const auto under = CutoutShownAt(document, pixel);
    const std::uint32_t depth =
        under ? under->data().depthAt(pixel.x, pixel.y) : document.compositeDepthAt(pixel.x, pixel.y);
    const Zuv::Plane surface =
        under ? under->data().planeAt(pixel.x, pixel.y) : document.surfacePlaneAt(pixel.x, pixel.y);
    return {document.pixelToWorld(pixel.x, pixel.y, depth), surface.normal(), depth != NoDepth};
}

void CutoutImp::anchorAt(VumoDocument& document, PixelPoint pixel, bool anchors) {
    // This also finds out whether there is any depth here, which pointUnder and the choice of
    // cursor below depend on.
    const Zuv::Plane surface = document.surfacePlaneWithCutouts(pixel, nullptr, noDepth);
    anchorPlane = WorldPlane(surface, document, 0.0);
    anchor = pixel;
    // While Shift stays down the free outline is there already, so only the anchor moves along. A
    // new cursor is needed just when the cutout is let go or anchored again.
    if (!anchored && !anchors) return;
    anchored = anchors;
    Zuv::Handle<PseudoCursor> cursor;
    if (source_ && anchors && noDepth)
        cursor = DragLinePC::create(pixel);
    else if (source_ && anchors)
        cursor = PolyPlaneHook3dPC::create(ShapeOfCutout(source_), settings_, frame, anchor, anchorPlane);
    else if (source_)
        cursor = PolyOriented3dPC::create(ShapeOfCutout(source_), settings_, frame);
    SetPseudoCursor(cursor);
}

void CutoutImp::showPosition(const VumoDocument& document, const SurfacePoint& point) const {
    // The status bar is left alone while something is being drawn.
    if (IsProgressActive()) return;
    if (!point.hasDepth) return ShowStatusMessage(NothingToStandOn);
    ShowCutoutPosition(document, {.origin = point.world, .normal = point.normal}, settings_);
}

std::wstring CutoutPositionText(const VumoDocument& document, const SurfaceFrame& frame,
                                const CutoutSettings& settings) {
    const int unit = GetDisplayUnitType(&document);
    const double millimetres = MillimetresPerWorldUnit(document.camera);
    // The offset is in millimetres and is taken back along the normal. With 2 mm to a world unit,
    // an offset of 10 moves the point by 5 units. Shown in centimetres, the scale is 2 / 10, so x
    // = 50 reads 10.000.
    const Zuv::Point<3> at = frame.origin - frame.normal * (settings.offset / millimetres);
    const double scale = millimetres / Zuv::MillimetresPerUnit(unit);
    const std::wstring numbers = Zuv::LocaliseNumberText(
        Zuv::FormatWideString(L"%.3f/%.3f/%.3f", at.x * scale, at.y * scale, at.z * scale), L",",
        Platform::decimalSeparator());
    // The text for the unit serves as the format that the numbers are put into.
    return Zuv::FormatWideString(Zuv::MessageText(Zuv::UnitNameMessage(unit)), numbers);
}

void ShowCutoutPosition(const VumoDocument& document, const SurfaceFrame& frame,
                        const CutoutSettings& settings) {
    UserDialogue::current().showStatusText(
        Zuv::FormatWideString(Zuv::MessageText(Position), CutoutPositionText(document, frame, settings)));
}

void CutoutImp::beginStroke(VumoDocument& document, VumoViewBase& view, const StrokePoint& point) {
    Applicator::beginStroke(document, view, point);
    strokeStart = point;
    placedInStroke = false;
    lostBecause = 0;
    // Must be cleared before anchorAt, and the frame must be found before it too, since the
    // outline is made from it.
    anchored = false;
    current = {point.x, point.y};
    frame = document.surfaceFrameAt(current, settings_.frameOptions(), isText_, nullptr);
    anchorAt(document, current, true);
    showPosition(document, pointUnder(document, current));
    if (PollUserCancel()) stop();
}

bool CutoutImp::addPoint(VumoDocument& document, VumoViewBase&, const StrokePoint& point) {
    if (PollUserCancel()) stop();
    if (hasStopped()) return false;
    const bool follows = isShiftDown(point);
    // The surface is looked up at the pixel in these cases, so it must be within the picture. An
    // anchored cutout may be dragged beyond the edge, because its plane goes on there.
    if ((follows || !anchored) && !document.tiles.contains(point.x, point.y)) return false;
    current = {point.x, point.y};
    // Letting go of Shift anchors the cutout anew at this pixel. The frame isn't found again: its
    // axes stay those of the press.
    if (follows || !anchored) anchorAt(document, current, !follows);
    showPosition(document, pointUnder(document, current));
    return true;
}

void CutoutImp::endStroke(VumoDocument& document, VumoViewBase& view) {
    // A stroke that was cancelled or has placed its cutout already is only finished here. The base
    // class's endStroke runs in each case.
    if (!placedInStroke && !hasStopped() && !PollUserCancel()) {
        if (!source_) {
            tellWhatIsMissing(settings_, isText_);
        } else if (const SurfacePoint point = pointUnder(document, current); point.hasDepth) {
            // The axes are from the press, while origin and normal are from where the mouse was
            // let go.
            SurfaceFrame at = frame;
            at.scale = {1, 1, 1};
            at.origin = point.world;
            at.normal = point.normal;
            SetPseudoCursor(nullptr);
            deselectCutouts(document);
            const auto item =
                place(document, view, InPlaneOfCutoutBelow(document, source_, settings_, at), {});
            // Missing colour is told first, as it would leave the cutout unseen wherever it stood.
            // Without an item there is no reason to give.
            if (item)
                lostBecause = showsNothing(settings_, source_)
                                  ? HasNoColour
                                  : WhyCutoutsAreUnseen(document, {item}, current, bool(matte));
        } else {
            lostBecause = NothingToStandOn;
        }
    }
    Applicator::endStroke(document, view);
    if (!IsProgressActive()) HideProgressWindow();
}

// The same cutout with other settings stands where it did.
void CutoutImp::applyStroke(VumoDocument& document, VumoViewBase& view,
                            const std::vector<StrokePoint>& points) {
    if (!source_) {
        tellWhatIsMissing(settings_, isText_);
        return;
    }
    const PseudoCursorHidden hidden;
    const auto undo = document.paintingState.undoBuffer();
    // This is the cutout that was just undone, and it counts only if the last run placed one. It
    // is what the new settings are meant for.
    const Zuv::Handle<CFloatingCutoutItemImp> before = undo && document.paintingState.lastRunWasCutout()
                                                           ? PlacedItem(undo->redoAddedCutout().get())
                                                           : nullptr;
    if (before) {
        deselectCutouts(document);
        if (!IsCurrentCutoutItem(*before)) {  // meanwhile others were placed, perhaps in another document
            MakeCurrentCutoutItem(before);
            RefreshCurrentPlacing(settings_, isText_);
        }
        // The points are taken to be at least one, here and below.
        beginAgain(*before, view, points.front());
        const std::wstring path = undo->redoCutoutPath();
        // If the undone cutout had itself replaced another, the new one has to take that one's
        // place. Else it joins the group that the undone one was in.
        if (const Zuv::Handle<CFloatingCutoutItemImp> old = PlacedItem(undo->redoReplacedCutout().get()))
            PlaceInstead(*this, old, path, GetCurrentCutoutFrame(), view);
        else
            place(document, view, GetCurrentCutoutFrame(), {.path = path});
    } else {
        // Nothing to go by, so the stroke is gone through again, and endStroke places the cutout
        // where it ends.
        beginStroke(document, view, points.front());
        for (const StrokePoint& point : points) addPoint(document, view, point);
    }
    endStroke(document, view);
}

void CutoutImp::stop() {
    Applicator::stop();
    // A cancelled cutout may stay as far as it was drawn, so its seams are matched here.
    if (const auto item = CurrentCutoutItem()) item->data().matchCubeSeams();
    anchored = false;
    HideProgressWindow();
    // Brings back the cursor and the outline from before the stroke, ready for the next press.
    activate();
}

/*
 * Lets the user set up a texture by pointing into the document: a plane, an axis, the dark and
 * light levels, and handles that move an image after it has been painted. toggle starts and ends
 * these picks, and their results go into the panel's settings, which are then applied. The handles
 * go further: lay stores the new placement and repaint does the last stroke over with it. The
 * first placement is kept in before until the handles end, so that undo can return to it and a
 * series of moves is recorded as one style.
 */
#include "tessavel/tools/texture/texturepicks.h"

#include "platform/input.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/texture/settexture.h"
#include "toolkit/numbertext.h"
#include "tvlmain/document/document.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/pseudocursor/dragpc.h"
#include "tvlmain/styles/stylehosts.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

using namespace Platform;

TexturePicks::TexturePicks(SetTexture& itsPanel)
    : panel(itsPanel),
      planePicker(726,
                  [this](const std::optional<Zuv::Plane>& plane) {
                      TextureSettings& texture = panel.settings.texture;
                      // A pick that was broken off brings no plane: the settings stay as they are,
                      // but the panel is applied all the same.
                      if (plane) texture.planeNormal = plane->normal();
                      if (plane) texture.planeOffset = float(plane->offset());
                      panel.apply();
                  }),
      axisPicker([this](const std::optional<Zuv::Vector<3>>& axis) {
          if (axis && Views().pick.document) {
              const ProjectionParams& camera = Views().pick.document->camera;
              panel.settings.texture.cubeAxis =
                  Zuv::Vector<3>{dot(*axis, camera.viewXAxis), dot(*axis, camera.viewYAxis),
                                 dot(*axis, camera.viewDirection)}
                      .unit();
          }
          panel.apply();
      }),
      brightnessPicker(itsPanel) {
    install();
}

bool TexturePicks::isPicking(Sample what) const {
    switch (what) {
        case Sample::Plane:
            return planePicker.isPicking();
        case Sample::Axis:
            return axisPicker.isPicking();
        case Sample::Handles:
            return handles.isPicking();
        default:
            // Dark and light share one picker, so it must also be set to the level asked about.
            return brightnessPicker.isPicking() && brightnessPicker.isDark == (what == Sample::Dark);
    }
}

bool TexturePicks::isPicking() const {
    return planePicker.isPicking() || axisPicker.isPicking() || brightnessPicker.isPicking() ||
           handles.isPicking();
}

// The same sample again ends its pick. The other brightness level only turns the running pick
// over, and the remaining cases start a new one, after ending what was going on.
void TexturePicks::toggle(Sample what) {
    const bool isBrightness = what == Sample::Dark || what == Sample::Light;
    if (isPicking(what)) {
        EndPointPick(0);
    } else if (isBrightness && brightnessPicker.isPicking()) {
        brightnessPicker.turnTo(what == Sample::Dark);
    } else if (what == Sample::Axis) {
        axisPicker.toggle();
    } else {
        EndPointPick(0);
        if (!FrontDocumentView()) return;
        if (what == Sample::Plane) planePicker.start();
        if (what == Sample::Handles) handles.start();
        if (isBrightness) brightnessPicker.start(what == Sample::Dark);
    }
    panel.updateControls();
}

// ---- Brightness

namespace {

constexpr std::uint32_t AskForBrightness = 10654, BrightnessThere = 10653;

// Of the picture without its layers; none where that is clear.
std::optional<double> brightnessAt(const PickPlace& place) {
    if (!place.hit || !place.document) return {};
    const RgbaPixel pixel = place.document->baseColourAt(place.pixel.x, place.pixel.y);
    if (pixel.alpha == 0) return {};
    // 765 is 3 * 255, so the result runs from 0 to 1 with the channels weighted alike: pure red
    // gives 0.33.
    return (pixel.red + pixel.green + pixel.blue) / 765.0;
}

}  // namespace

void TexturePicks::BrightnessPicker::start(bool dark) {
    // A reading left from an earlier pick would otherwise be used by ended when the new one finds
    // none.
    pressedBrightness.reset();
    if (!begin(0)) return;
    turnTo(dark);
    ShowStatusMessage(AskForBrightness);
}

void TexturePicks::BrightnessPicker::turnTo(bool dark) {
    isDark = dark;
    SetToolCursor(isDark ? 728 : 727);
    SetPseudoCursor(nullptr);
}

void TexturePicks::BrightnessPicker::pressed(const PickPlace& place) {
    if (!place.hit) return cancel();
    // This stays empty over a clear pixel; the drag may still end on one that has a colour.
    pressedBrightness = brightnessAt(place);
    SetPseudoCursor(DragLinePC::create(place.pixel));
}

void TexturePicks::BrightnessPicker::moved(const PickPlace& place) {
    if (!place.hit) return ShowStatusMessage(AskForBrightness);
    // Over a clear pixel the message is left as it was.
    if (const auto brightness = brightnessAt(place))
        Views().showStatusMessage(
            Zuv::FormatWideString(Zuv::MessageText(BrightnessThere), NumberToText(*brightness, 2)));
}

// A drag goes from the one level to the other.
void TexturePicks::BrightnessPicker::ended(const PickPlace& place, Pick how) {
    HideProgressWindow();
    if (how != Pick::Cancelled && place.hit) {
        TextureSettings& texture = panel.settings.texture;
        float &picked = isDark ? texture.dark : texture.light, &other = isDark ? texture.light : texture.dark;
        const auto released = brightnessAt(place);
        // Picking dark, a drag from 0.2 to 0.7 sets dark to 0.2 and light to 0.7. A click, or a
        // drag with a reading at one end alone, sets just the picked level, from the release if
        // that has one.
        if (how == Pick::Drag && released && pressedBrightness) {
            picked = float(*pressedBrightness);
            other = float(*released);
        } else if (const auto brightness = released ? released : pressedBrightness) {
            picked = float(*brightness);
        }
    }
    panel.apply();
}

// ---- The handles of an image that has been painted

TextureSheet SheetOutline::shown(PixelPoint mouse) const {
    if (!grip) return sheet;
    const std::uint32_t keys = currentModifiers();
    return sheet.dragged(*grip, mouse,
                         {.alike = (keys & (ShiftKey | RightShiftKey)) != 0,
                          .aboutHook = (keys & (OptionKey | RightOptionKey)) != 0});
}

void SheetOutline::draw(Context& context, PixelPoint mouse, VumoViewBase& view) {
    // Other documents may be on view too, and the outline belongs to just one.
    if (&view.document() == document) shown(mouse).draw(context, view, !grip);
}

namespace {

constexpr int NotAllowed = 18;
constexpr std::uint32_t AskForHandle = 10249;

struct Hint {
    int cursor;
    std::uint32_t message;
};
Hint hintFor(const std::optional<TextureGrip>& grip) {
    if (!grip) return {523, AskForHandle};
    if (grip->kind == TextureGrip::Move) return {764, 10250};
    if (grip->kind != TextureGrip::Size) return {736, 10253};
    const Zuv::Vector<2>& way = grip->way;
    // The cursor depends on way, not on right and down. At a corner its signs decide, 1, 1 giving
    // 740 and 1, -1 giving 739; at a side its longer part does, so 3, 1 gives 737.
    if (grip->right != 0 && grip->down != 0) return {way.x * way.y > 0 ? 740 : 739, 10251};
    return {std::abs(way.x) > std::abs(way.y) ? 737 : 738, 10252};
}

}  // namespace

// Besides an image that is loaded and a document that was painted, this asks that no other pick is
// running. The handles themselves don't count, and a flat image is refused on a cube map.
bool TexturePicks::canShowHandles() const {
    CSetTexture& settings = panel.settings;
    const VumoDocument* document = settings.document();
    if (!document || !FrontDocumentView() || settings.texture.type != TextureSettings::Image) return false;
    return settings.images().raster && (!settings.texture.isFlat() || !document->isCubeMap()) &&
           (!isPicking() || handles.isPicking());
}

void TexturePicks::HandlePicker::start() {
    CSetTexture& settings = picks.panel.settings;
    // Other picks must end first, because canShowHandles refuses while one is running.
    EndPointPick(0);
    isPressed = false;
    if (!picks.canShowHandles() || !begin(523)) return;
    ShowStatusMessage(AskForHandle);
    // The sheet is built from the current settings, so calling start again after a move shows the
    // new placement. canShowHandles has made sure of the raster and the document used here.
    outline = Zuv::MakeHandle<SheetOutline>(
        TextureSheet(settings.texture, *settings.images().raster, settings.placement(), *settings.document(),
                     settings.start()),
        *settings.document());
    SetPseudoCursor(outline);
}

void TexturePicks::HandlePicker::pressed(const PickPlace& place) {
    if (place.document != outline->document) return cancel();
    isPressed = true;
    keys = currentModifiers();
    // The grip stays empty when the press misses the sheet, and ended then lays nothing.
    outline->grip = outline->sheet.gripAt(*Views().pick.view, place.pixel);
}

void TexturePicks::HandlePicker::moved(const PickPlace& place) {
    if (isPressed) {  // the outline follows the mouse by itself, but not the keys
        if (std::exchange(keys, currentModifiers()) != currentModifiers()) Views().pick.view->redrawOverlay();
        return;
    }
    const bool isHere = place.document == outline->document;
    const Hint hint = isHere ? hintFor(outline->sheet.gripAt(*Views().pick.view, place.pixel))
                             : Hint{NotAllowed, AskForHandle};
    SetToolCursor(hint.cursor);
    ShowStatusMessage(hint.message);
}

void TexturePicks::HandlePicker::ended(const PickPlace& place, Pick how) {
    HideProgressWindow();
    // The outline is taken out before anything else, since start below may set a new one.
    const Zuv::Handle<SheetOutline> moved = std::exchange(outline, {});
    if (isGoingOn) return;
    if (how != Pick::Cancelled) {
        // A click without movement lays nothing, but the handles come back for the next drag.
        if (moved->grip && place.pixel != pressedAt().pixel)
            picks.lay(moved->sheet, moved->shown(place.pixel));
        start();
    }
    // Reached with a kept placement when the handles are really over. The moves are recorded here
    // as one style, with their final result.
    if (!isPicking() && picks.before) {
        picks.before.reset();
        if (VumoViewBase* view = FrontDocumentView()) RecordStyle(view->document());
    }
    picks.panel.updateControls();
}

// Moves it by steps, in pixels or in millimetres of the scene.
bool TexturePicks::HandlePicker::arrowKey(char32_t key, std::uint32_t modifiers) {
    if (isPressed) return false;
    double step = 0;
    if (modifiers & (ShiftKey | RightShiftKey))
        GetPrefTweakShiftDistance(step);
    else
        GetPrefTweakNormalDistance(step);
    // A copy, because cancel makes ended let go of the outline.
    const TextureSheet sheet = outline->sheet;
    // The step is in pixels for a flat texture. Otherwise it is in millimetres and becomes world
    // units: 10 mm at 2 mm to the unit is 5.
    if (!picks.panel.settings.texture.isFlat()) step /= MillimetresPerWorldUnit(outline->document->camera);
    const int right = key == KeyChar::Right  ? 1
                      : key == KeyChar::Left ? -1
                                             : 0,
              down = key == KeyChar::Down ? 1
                     : key == KeyChar::Up ? -1
                                          : 0;
    // Without this flag, ended would take the cancel for the end of the handles, recording a style
    // and forgetting the first placement at each key press.
    isGoingOn = true;
    cancel();
    isGoingOn = false;
    picks.lay(sheet, sheet.moved(right * step, down * step));
    start();
    picks.panel.updateControls();
    return true;
}

void TexturePicks::lay(const TextureSheet& from, const TextureSheet& to) {
    CSetTexture& settings = panel.settings;
    LaidTexture laid = settings.laid();
    // Set by the first move alone, so that undo goes back past the whole series.
    if (!before) before = laid;
    from.store(to, *settings.images().raster, laid.texture, laid.placement);
    // The stroke's start moves along to the middle of the sheet; if there is no middle, the old
    // start stays.
    laid.start = to.middle().value_or(laid.start);
    settings.lay(laid);
    repaint();
}

// The last stroke, if it is still the last thing that was done.
void TexturePicks::repaint() {
    // Painting again would otherwise add a style for each move; ended records the final one.
    const StyleRecordingPaused paused;
    VumoView* view = TheApp().frontDocumentView();
    if (view && &view->document() == panel.settings.document() && view->canReapply())
        view->reapplyLastOperation();
}

void TexturePicks::undo() {
    if (!before) return;
    // Copied first, because cancel leads to ended, which empties before.
    const LaidTexture laid = *before;
    handles.cancel();
    panel.settings.lay(laid);
    repaint();
    handles.start();
    panel.updateControls();
}

void TexturePicks::toolsChange() {
    // Tools also change while no handles are showing, and then there is nothing to end.
    if (!handles.isPicking()) return;
    before.reset();  // or the stroke would be recorded as one of the new tools
    handles.cancel();
}

// Unlike toolsChange this keeps before, so ended still records the moves made so far.
void TexturePicks::placementForgotten() { handles.cancel(); }

// Showing in the picture where the light is, and dragging its handles.
#include <array>

#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/light/setlight.h"
#include "toolkit/numbertext.h"
#include "tvlmain/document/displayunit.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/light/lightapplicator.h"
#include "tvlmain/pseudocursor/dragpc.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

using namespace Platform;

using Light = LightParameters;

namespace {

// How one part of the light is picked. The first cursor is for the time until the mouse is
// pressed, the second for the drag. The prompt is a whole message, while readOut is a format that
// takes the text of the part.
struct PickRow {
    LightPart part;
    Code command;
    int cursor, dragCursor;
    std::uint32_t prompt, readOut;
};
constexpr PickRow picks[] = {
    {LightPart::FullPoint, "LiSt"_code, 769, 517, 10457, 10456},
    {LightPart::NonePoint, "LiEn"_code, 769, 517, 10457, 10456},
    {LightPart::Direction, "LiDi"_code, 518, 518, 10443, 10444},
    {LightPart::Centre, "LiCn"_code, 723, 724, 10437, 10438},
    {LightPart::Range, "LiRa"_code, 724, 724, 10439, 10440},
};
// The found row is used unchecked, so each part that can be picked must have one in the table.
const PickRow& rowOf(LightPart part) { return *std::ranges::find(picks, part, &PickRow::part); }

// The document decides the unit of lengths. A direction has no unit and is written as bare
// numbers. The default case is the range.
std::wstring textOf(const Light& light, LightPart part, const VumoDocument* document) {
    const auto point = [&](const Zuv::Point<3>& p) {
        return LengthsText(std::array{p.x, p.y, p.z}, document);
    };
    switch (part) {
        case LightPart::FullPoint:
            return point(light.fullPoint);
        case LightPart::NonePoint:
            return point(light.nonePoint);
        case LightPart::Direction:
            return NumbersToText(std::array{light.normal.x, light.normal.y, light.normal.z}, 3);
        case LightPart::Centre:
            return point(light.dirCentre);
        default:
            return LengthsText(std::array{light.dirRange}, document);
    }
}

// What a drag sets beside where it began.
LightPart draggedPart(LightPart part) {
    // A tube's drag begins at one end and sets the other: when FullPoint is pressed, the mouse
    // moves NonePoint, and the reverse. From a centre it sets the range, and the other parts are
    // their own.
    if (part == LightPart::FullPoint) return LightPart::NonePoint;
    if (part == LightPart::NonePoint) return LightPart::FullPoint;
    return part == LightPart::Centre ? LightPart::Range : part;
}

}  // namespace

// What was being picked ends first, so that its own end can't disturb the new state. The part is
// set before begin() because its row gives the cursor, and from is emptied so that moved() doesn't
// take the mouse for dragging before it is pressed.
void SetLight::Picker::start(LightPart what) {
    EndPointPick(0);
    from.reset();
    part = what;
    if (FrontDocumentView() && begin(rowOf(part).cursor)) ShowStatusMessage(rowOf(part).prompt);
}

// A press beside the picture gives up the pick. Otherwise the place is kept for the whole drag,
// since lightAt() needs it again at each move.
void SetLight::Picker::pressed(const PickPlace& place) {
    if (!place.hit || !place.document) return cancel();
    from = PickedLitPlace(*place.document);
    // The range has no line to draw and keeps its cursor. Its place is still stored above, because
    // ended() takes nothing over without one.
    if (part == LightPart::Range) return;
    SetToolCursor(rowOf(part).dragCursor);
    // The line begins where the lamp is put, maybe before the surface.
    const double offset = part == LightPart::Direction ? 0
                                                       : panel.settings.light.centrePickOffset /
                                                             MillimetresPerWorldUnit(place.document->camera);
    // The offset is in millimetres and is divided into world units: 800 mm at 2 mm per unit are
    // 400 units. The normal is subtracted because it points into the surface, so the lamp comes to
    // hang before it.
    const Zuv::Point<3> start = GetPickedPoint().world - from->normal * offset;
    // A point that has no pixel in the picture lets the line begin under the mouse instead.
    const PixelPoint pixel =
        HandleSpace(*place.document, HandleSpace::World).pixelOf(start).value_or(place.pixel);
    const bool isLine = part == LightPart::FullPoint || part == LightPart::NonePoint;
    SetPseudoCursor(isLine ? DragOffsetLinePC::create(pixel, offset) : DragLinePC::create(pixel));
}

// Works on a copy, so moved() can show what would come of it without touching the settings, and
// ended() takes over exactly what was shown. The caller must have checked that there is a
// document.
Light SetLight::Picker::lightAt(const PickPlace& at, bool isDrag) const {
    Light light = panel.settings.light;
    const LitPlace to = PickedLitPlace(*at.document);
    // The place of the press counts, also for a click, where the mouse may have moved a little
    // since. Only a real drag hands over the second place, which sets what draggedPart() names.
    // The range alone is measured to where the mouse is now.
    const bool fromPress = from && part != LightPart::Range;
    PickLightPart(light, part, fromPress ? *from : to, fromPress && isDrag ? &to : nullptr);
    return light;
}

// Before the press it reads out the part itself under the mouse, and in a drag the part that the
// drag sets. Dragging from FullPoint thus shows the text and message of NonePoint. Off the picture
// the prompt returns.
void SetLight::Picker::moved(const PickPlace& at) {
    if (!at.hit || !at.document) return ShowStatusMessage(rowOf(part).prompt);
    const bool isDrag = from && isDragging();
    const LightPart shown = isDrag ? draggedPart(part) : part;
    const Light light = lightAt(at, isDrag);
    const std::wstring text = textOf(light, shown, at.document);
    constexpr std::uint32_t rangeAndDirection = 10446;
    // Dragging a cone from its centre sets two things at once, how far it reaches and where it
    // points. Its message therefore takes two texts, the range first.
    Views().showStatusMessage(isDrag && part == LightPart::Centre && light.dirMode == Light::Cone
                                  ? Zuv::FormatWideString(Zuv::MessageText(rangeAndDirection), text,
                                                          textOf(light, LightPart::Direction, at.document))
                                  : Zuv::FormatWideString(Zuv::MessageText(rowOf(shown).readOut), text));
}

// The settings change only if the mouse was pressed and released on the picture. The rest is done
// after a cancelled pick too, because the buttons show whether one is under way.
void SetLight::Picker::ended(const PickPlace& at, Pick how) {
    HideProgressWindow();
    if (how != Pick::Cancelled && from && at.hit && at.document) {
        panel.settings.light = lightAt(at, how == Pick::Drag);
        panel.settings.changed();
    }
    from.reset();
    panel.updateControls();
}

// Picking another part needs no cancelling here, as start() ends whatever pick there is.
void SetLight::togglePick(LightPart part) {
    if (isPicking(part)) return picker.cancel();
    picker.start(part);
    updateControls();
}

// ---- By its handles

bool SetLight::canTweak() const {
    // The light must have been set in the picture that is in front now, and must hang somewhere. A
    // directional light has no place and so no handles.
    const VumoViewBase* view = FrontDocumentView();
    return view && &view->document() == GetLastLightDocument() && GetLastLightParameters().hasPlace();
}

void SetLight::toggleTweak() {
    // When start() refuses, updating the controls takes the tick off the button again.
    if (isTweaking()) return handles.cancel();
    EndPointPick(0);
    handles.start();
    updateControls();
}

// Also called by ended() for the next drag, so everything is asked anew: the picture may have
// changed in between. canTweak() comes first because it makes sure that there is a front view. The
// outline is made from the last light each time and so begins where the light hangs now.
void SetLight::Handles::start() {
    isPressed = false;
    if (!panel.canTweak() || !TheApp().frontDocumentView()->canReapply() || !begin(522)) return;
    outline = CreateLightTweakCursor(GetLastLightParameters());
    SetPseudoCursor(outline);
    ShowStatusMessage(10447);
}

// The press settles which handle is held. From then on moved() drags it and no longer looks for
// one under the mouse.
void SetLight::Handles::pressed(const PickPlace& place) {
    isPressed = true;
    if (const VumoView* view = Views().pick.view) outline->hitTest(true, place.pixel, *view);
}

void SetLight::Handles::moved(const PickPlace& at) {
    const VumoView* view = Views().pick.view;
    if (!view || !at.document) return;
    if (isPressed)
        outline->dragUpdate(*view, true);
    else
        outline->hitTest(false, at.pixel, *view);
}

// The outline is taken out first because start() puts a new one in its place, while the old one
// still has to tell the light it was dragged to. Nothing is painted if dragUpdate() reports no
// change, as after a mere click.
void SetLight::Handles::ended(const PickPlace&, Pick how) {
    HideProgressWindow();
    const Zuv::Handle<TweakLightPC> dragged = std::exchange(outline, {});
    const VumoView* view = Views().pick.view;
    if (how != Pick::Cancelled) {
        if (view && panel.canTweak() && view->canReapply() && dragged->dragUpdate(*view, false)) {
            panel.relight(dragged->light());
            hasChanged = true;
        }
        start();
    }
    // After a drag start() is normally picking again, and hasChanged is left as it is. Once the
    // user ends it, however many drags there were, the style is recorded a single time with the
    // final light.
    if (!isPicking() && std::exchange(hasChanged, false) && FrontDocumentView()) {
        VumoDocument& document = FrontDocumentView()->document();
        panel.keepMoved(document.paintingState, [&] { RecordStyle(document); });
    }
    panel.updateControls();
}

// In place of the light that was set last.
void SetLight::relight(const Light& tweaked) {
    // The settings and the painting state must know the new place before the stroke is repeated.
    // Recording is paused meanwhile, since ended() records the result when all dragging is over.
    VumoView& view = *TheApp().frontDocumentView();
    settings.follow(tweaked);
    noteMoved(view.document().paintingState);
    const StyleRecordingPaused paused;
    view.reapplyLastOperation();
}

void SetLight::noteMoved(PaintingState& state) const { state.setMovedLight(settings.light); }

// Does the work with a light whose place, direction and range are all fixed, so that the stroke's
// points can't set them. Then the user's own choice of what strokes set comes back.
void SetLight::keepMoved(PaintingState& state, const std::function<void()>& work) {
    const std::optional<Light> moved = state.movedLight();  // the work may set the stroke's points anew
    Light& light = settings.light;
    // With another kind or distance, the stroke tells again where it hangs.
    if (Toolbox().toolMode != ToolMode::Light || !moved || moved->dirMode != light.dirMode ||
        moved->centrePickOffset != light.centrePickOffset)
        return work();

    // Gives back the three flags however the function is left, also by an exception. Only the
    // flags return: the place that was put into the settings stays. Each change goes through
    // apply(), because the applicator in use was made from the earlier settings.
    struct Held {
        explicit Held(SetLight& itsPanel) : panel(itsPanel), before(itsPanel.settings.light) {}
        ~Held() { set(before.dynamicPosition, before.fixedDirection, before.fixedRange); }
        void set(bool byStrokes, bool fixedDirection, bool fixedRange) {
            Light& light = panel.settings.light;
            light.dynamicPosition = byStrokes;
            light.fixedDirection = fixedDirection;
            light.fixedRange = fixedRange;
            panel.apply();
        }
        SetLight& panel;
        const Light before;
    } held(*this);
    // What strokes set. Meanwhile those in other pictures may have done so.
    if (light.dynamicPosition) {
        light.dirCentre = moved->dirCentre;
        light.fullPoint = moved->fullPoint;
        light.nonePoint = moved->nonePoint;
    }
    // A direction or range that the user fixed is kept as it is in the settings, even if it was
    // changed after the stroke.
    if (!light.fixedDirection) light.normal = moved->normal;
    if (!light.fixedRange) light.dirRange = moved->dirRange;
    held.set(false, true, true);
    work();
    // The work may have replaced the moved light in the state, so it is stored again for the next
    // repetition.
    noteMoved(state);
}

// ---- Buttons and keys

bool SetLight::canPick(Code command) const {
    const Light& light = settings.light;
    switch (command) {
        case "LiSt"_code:
        case "LiEn"_code:
            return light.dirMode == Light::Line && !light.dynamicPosition;
        case "LiDi"_code:
            return light.hasDirection() && light.fixedDirection;
        case "LiCn"_code:
            return light.hasCentre() && !light.dynamicPosition;
        case "LiRa"_code:
            return light.hasPlace() && light.fixedRange;
    }
    return false;
}

// The result tells whether the command is one of these, not whether a pick began: the one for the
// handles is answered with true even when there is no light to move. The same command a second
// time ends its pick.
bool SetLight::beginPick(Code command) {
    if (command == "LiTw"_code) {
        if (isTweaking() || canTweak()) toggleTweak();
        return true;
    }
    const auto row = std::ranges::find(picks, command, &PickRow::command);
    if (row == std::end(picks)) return false;
    togglePick(row->part);
    return true;
}

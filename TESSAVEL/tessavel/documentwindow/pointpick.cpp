#include "tessavel/documentwindow/pointpick.h"

#include "platform/eventkinds.h"
#include "platform/helptag.h"
#include "platform/input.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/viewtools.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tvlmain/document/document.h"
#include "zuvcore/rounding.h"

using namespace Platform;

bool BeginPointPick(EventTarget target, bool preset) { return Views().pick.begin(target, preset); }

bool PointPick::begin(EventTarget itsTarget, bool itsPreset) {
    if (active) return false;
    active = true;
    target = itsTarget;
    preset = itsPreset;
    hit = false;
    cancelKey = Handler::install(EventTarget::userFocus(), {Events::KeyDown},
                                 [this](HandlerCall&, const Event& event) -> Status {
                                     if (!isCancelKey(event)) return EventNotHandled;
                                     end(0);
                                     return NoError;
                                 });
    if (VumoView* front = preset ? TheApp().frontDocumentView() : nullptr) {
        view = front;
        document = &front->document();
    }
    return true;
}

void PointPick::end(int reason) {
    hideHelpTag();
    if (!active) return;
    active = false;
    cancelKey.remove();
    const EventTarget asking = std::exchange(target, {});
    Event event(KindOf(ProgramEvent::SampleEnd));
    event.set(PickParams::Hit, hit).set(PickParams::Reason, reason);
    if (asking.id()) Platform::send(event, asking);
}

void PointPick::note(Point where, PixelPoint itsPixel) {
    viewPoint = where;
    pixel = itsPixel;
}

void PointPick::take(VumoView& itsView, bool isHit) {
    view = &itsView;
    document = &itsView.document();
    displayMode = itsView.displayMode();
    zoom = itsView.zoom();
    hit = isHit;
}

void PointPick::send(ProgramEvent kind, VumoDocument* about, PixelPoint where) {
    if (!hasTarget()) return;
    Event event(KindOf(kind));
    event.set(PickParams::Hit, hit).set(PickParams::Pixel, where);
    if (kind == ProgramEvent::SampleUpdate) event.set(PickParams::Document, about);
    Platform::send(event, target);
}

void PointPick::sendDown() { send(ProgramEvent::SampleDown, document, pixel); }
void PointPick::sendMove() { send(ProgramEvent::SampleUpdate, document, pixel); }

void PointPick::sendLeave(PixelPoint where) {
    hit = false;
    send(ProgramEvent::SampleUpdate, nullptr, where);
}

Status PointPick::sendKey(const Event& key) {
    if (!hasTarget()) return EventNotHandled;
    Event event(KindOf(ProgramEvent::SampleKey));
    event.set(Params::KeyCharacter, key.valueOr(Params::KeyCharacter, 0));
    event.set(Params::KeyModifiers, key.valueOr(Params::KeyModifiers, 0));
    return Platform::send(event, target);
}

void PointPick::pickFromScreenPoint(Point where) {
    if (!hasTarget()) return;
    viewPoint = where;
    hit = false;
    if (view) {
        viewPoint = View::convert(where, {}, view->contentView());
        pixel = view->pixelAt(viewPoint);
        displayMode = view->displayMode();
        zoom = view->zoom();
        hit = view->isInPicture(pixel);
    }
    sendMove();
    if (ViewTools::current().toolMode() == ToolMode::Pick) ShowColourTag(where);
}

void PointPick::forget(const VumoView& going) {
    if (view == &going) {
        end(0);
        view = nullptr;
        document = nullptr;
    }
}

void PointPick::forget(const VumoDocument& going) {
    if (document == &going) {
        end(0);
        view = nullptr;
        document = nullptr;
    }
}

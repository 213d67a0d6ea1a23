/*
 * Makes a plain view that can have the focus, and moves focus and views about. CreateFocusView
 * registers the class with runClass, which installs handleEvent on each object as it is
 * constructed. From then on handleEvent marks the window with KeepsPlainKeys while the view has
 * the focus.
 */
#include "toolkit/focusview.h"

#include "platform/control.h"
#include "platform/program.h"
#include "platform/window.h"
#include "toolkit/eventhandler.h"

using namespace Platform;

namespace {

constexpr const char* ClassId = "toolkit.focusview";

Status handleEvent(HandlerCall& call, const Event& event) {
    if (event.is(Events::ControlInitialize)) {
        // The rest of the way runs first, so that it can't overwrite the features set after it.
        const Status status = call.callNext(event);
        event.set(Params::Features, ControlFeature::SupportsFocus | ControlFeature::SupportsEmbedding);
        return status;
    }
    const Window window = event.valueOr(Params::View, {}).window();
    if (event.valueOr(Params::Part, 0) == Window::FocusNone)
        window.removeProperty(program().signature, KeepsPlainKeys);
    else
        window.setProperty(program().signature, KeepsPlainKeys, true);
    // Only the property is kept up to date here; the change of focus itself is left to the
    // handlers behind.
    return EventNotHandled;
}

Status runClass(HandlerCall& call, const Event& event, void*) {
    if (event.is(Events::ObjectInitialize)) return call.callNext(event);
    if (event.is(Events::ObjectConstruct))
        Handler::install(event.valueOr(Params::ConstructedObject, {}),
                         {Events::ControlInitialize, Events::ControlSetFocusPart}, handleEvent);
    return NoError;
}

}  // namespace

Status CreateFocusView(View& view) {
    registerClass(ClassId, PlainViewClass, runClass);  // once: it stays
    return View::create(ClassId, view);
}

void TakeFocus(View view) {
    const Window window = view.window();
    if (Window::userFocus() != window) Window::setUserFocus(window);
    window.setFocus(view);
}

void TakePlaceOf(View placeholder, View view) {
    // It must have the same parent before it can be placed next to the placeholder, which goes
    // last because everything is read from it.
    placeholder.parent().addSubview(view);
    view.placeInFrontOf(placeholder);
    view.setFrame(placeholder.frame());
    view.setLayout(placeholder.layout());
    view.setControlId(placeholder.controlId());
    view.setVisible(placeholder.isLatentlyVisible());
    placeholder.dispose();
}

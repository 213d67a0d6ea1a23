/*
 * Lays an edit field over a view and hands its text to a callback when the edit is accepted.
 * Whatever ends the edit goes through close, which empties the members before it disposes of the
 * control, so that events arriving meanwhile find nothing open.
 */
#include "tessavel/layers/renamefield.h"

#include <utility>

#include "platform/eventkinds.h"
#include "platform/input.h"
#include "toolkit/textcontrol.h"

using namespace Platform;

void RenameField::open(View over, const Rect& place, const std::wstring& text, Accept whenAccepted) {
    close(false);
    field = Control::create(ControlKind::UnicodeEditText, place);
    over.addSubview(field);
    field.setText(text);
    accept = std::move(whenAccepted);
    const Window window = over.window();
    Window::setUserFocus(window);
    window.setFocus(field);
    field.selectText(0, int(text.size()));
    typedOver = text;
    Handler::install(
        field,
        {Events::KeyDown, Events::ControlSetFocusPart, Events::CommandUpdateStatus, Events::CommandProcess},
        [this](HandlerCall&, const Event& event) { return handleEvent(event); });
}

void RenameField::close(bool accepted) {
    // Emptied first: a loss of focus during disposal enters close again, finds no field and
    // returns, so the callback can't run twice.
    const Control closing = std::exchange(field, {});
    if (!closing) return;
    const std::wstring text = closing.text();
    const Accept whenAccepted = std::exchange(accept, {});
    // Asked before disposal, because only now does it tell whether the control had already gone by
    // itself.
    const bool existed = closing.exists();
    closing.dispose();
    if (accepted && existed && whenAccepted) whenAccepted(text);
}

Status RenameField::handleEvent(const Event& event) {
    if (event.is(Events::ControlSetFocusPart)) {
        if (event.valueOr(Params::Part, 0) == Window::FocusNone) close(true);
        return EventNotHandled;
    }
    if (event.eventClass() == Events::CommandClass) {
        // Whoever saves or closes the document means it with the new name, which may be all there is to save.
        const bool isNews = event.is(Events::CommandProcess) || field.text() != typedOver;
        if (isNews && endsEdit(event)) close(true);
        return EventNotHandled;
    }
    const char32_t character = event.valueOr(Params::KeyCharacter, 0);
    const bool accepts =
        character == KeyChar::Return || character == KeyChar::Enter || character == KeyChar::Tab;
    if (!accepts && !isCancelKey(event)) return EventNotHandled;
    // Fetched before close, which empties field.
    const View list = field.parent();
    close(accepts);
    list.window().setFocus(list);  // where the keys came from
    return NoError;
}

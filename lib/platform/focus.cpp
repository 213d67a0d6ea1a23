/*
 * Decides which view of a window gets the keys and which button shows that Return presses it. A
 * window keeps the id of its focused view; moveFocus changes it by telling the old view, then the
 * new one, and afterwards brings the Return button up to date. Tab order is worked out anew from
 * Qt's focus chain when it is needed. Palettes get keys only while they are the user focus, and
 * fields of Qt's own dialogs keep their focus in Qt, so both are treated apart.
 */
#include "platform/internal/focus.h"

#include <QLineEdit>
#include <algorithm>
#include <functional>
#include <unordered_map>

#include "platform/eventkinds.h"
#include "platform/input.h"
#include "platform/internal/control.h"
#include "platform/internal/frame.h"
#include "platform/internal/workspace.h"

namespace Platform {
namespace Internal {
namespace {

// Climbs from the inner view through the views around it. A view lies in itself, and one that
// can't be found lies in nothing.
bool liesIn(std::uint64_t inner, std::uint64_t outer) {
    const auto* view = find<ViewBody>(View(inner));
    for (; view; view = ViewBody::around(view->widget()->parentWidget()))
        if (view->id() == outer) return true;
    return false;
}

bool isPalette(const WindowBody& window) {
    return window.windowClass() == WindowClass::Floating || window.windowClass() == WindowClass::Utility;
}

// Does the field belong to a dialog of Qt's?
bool isGuests(const QWidget* field) {
    const ViewBody* view = field ? ViewBody::around(field) : nullptr;
    return view && view->isGuest();
}

// The part goes both ways: the handler may answer with another one, and FocusNone means that the
// view declines. Without an answer it stays as it was.
Status sendFocusPart(View view, int& part) {
    Event event(Events::ControlSetFocusPart);
    event.set(Params::View, view).set(Params::Part, part);
    const Status status = send(event, view);
    part = event.valueOr(Params::Part, part);
    return status;
}

bool canFocus(const ViewBody& view, const WindowBody& window) {
    const ViewBody::Focusing focusing = view.focusing();
    if (focusing == ViewBody::Focusing::Never) return false;
    // The keys belong to the document until the user goes into a palette.
    if (focusing == ViewBody::Focusing::ByTab && isPalette(window) &&
        Window::userFocus() != window.reference())
        return false;
    // isVisibleTo asks only about what lies between the view and the root, so a window that isn't
    // shown yet can already be given a focus.
    return view.widget()->isEnabled() && view.widget()->isVisibleTo(window.root().widget());
}

// The order in which Tab goes through a window: that of the interface file, with what the program has put
// into a view at that view's place.
std::vector<const ViewBody*> viewsInOrder(const WindowBody& window) {
    std::unordered_map<const QWidget*, int> places;  // Qt's chain goes round through all of the workspace
    const QWidget* const start = window.root().widget();
    // The first widget that is already in the map ends the loop: the chain has come round. The
    // start gets place 0, the next one 1.
    for (const QWidget* widget = start; places.emplace(widget, int(places.size())).second;)
        widget = widget->nextInFocusChain();
    std::vector<const ViewBody*> all;
    // Depth first, each view before what is in it: a root with A, which holds A1, and B gives A,
    // A1, B. The root itself isn't listed.
    const std::function<void(const ViewBody&)> add = [&](const ViewBody& view) {
        std::vector<ViewBody*> inner = view.subviews();
        std::stable_sort(inner.begin(), inner.end(), [&](const ViewBody* a, const ViewBody* b) {
            return places[a->widget()] < places[b->widget()];
        });
        for (const ViewBody* subview : inner) {
            all.push_back(subview);
            add(*subview);
        }
    };
    add(window.root());
    return all;
}

// Takes the focus from the old view, then offers it to the new one. An empty view only takes it
// away.
Status changeFocus(WindowBody& window, View to, int part) {
    const Window owner = window.reference();
    // Handlers may do anything, even move the focus themselves: all is looked up anew after each.
    WindowBody* body = &window;
    // A handler that loses the focus may set another one, which then has to be told as well. The
    // limit keeps two handlers from passing it back and forth forever.
    for (int tries = 0; body && body->focus && tries < 4; tries++) {
        const View old(body->focus);
        // Cleared before the event, so a handler that asks finds no focus and can set one without
        // this view being told twice.
        body->focus = 0;
        int none = Window::FocusNone;
        if (old.exists()) sendFocusPart(old, none);
        body = find<WindowBody>(owner);
    }
    if (!body) return InvalidWindow;
    if (!to) {
        // A palette without a focus gives the keys back.
        if (isPalette(*body) && Window::userFocus() == owner) Window::setUserFocus({});
        return NoError;
    }
    if (!to.exists()) return InvalidControl;
    // Set before the event, so that the view already finds itself focused while it handles it.
    body->focus = to.id();
    const Status status = sendFocusPart(to, part);
    body = find<WindowBody>(owner);
    // The view declined. The id is compared again because its handler may have moved the focus
    // elsewhere, and that choice stands.
    if (body && body->focus == to.id() && part == Window::FocusNone) body->focus = 0;
    return status;
}

}  // namespace

// A view that already has the focus isn't told again, whatever the part. The window is found anew
// before its button is changed, since handlers may have closed it.
Status moveFocus(WindowBody& window, View to, int part) {
    if (to.id() == window.focus) return NoError;
    const Window owner = window.reference();
    const Status status = changeFocus(window, to, part);
    if (auto* body = find<WindowBody>(owner)) showReturnButton(*body);
    return status;
}

// A field is a view that takes the focus by click. If the window's focus is in one already, it
// stays there.
void startInFirstField(WindowBody& window) {
    const auto isField = [](const ViewBody& view) { return view.focusing() == ViewBody::Focusing::ByClick; };
    const auto* now = find<ViewBody>(View(window.focus));
    if (now && isField(*now)) return;
    for (const ViewBody* view : viewsInOrder(window)) {
        // A guest that comes before the first usable field ends the search. Its first visible,
        // enabled line gets Qt's focus, unless the guest has a focus widget already.
        if (view->isGuest()) {  // it has fields of its own, and perhaps knows already which is first
            if (view->widget()->focusWidget()) break;
            for (QLineEdit* field : view->widget()->findChildren<QLineEdit*>())
                if (field->isVisible() && field->isEnabled()) {
                    field->setFocus(Qt::TabFocusReason);
                    break;
                }
            break;
        }
        if (!isField(*view) || !canFocus(*view, window)) continue;
        moveFocus(window, view->reference(), Window::FocusNext);
        return;
    }
    // Reached when there is no field or a guest took over: the window's own focus is given up, so
    // a button doesn't keep it.
    moveFocus(window, {}, Window::FocusNone);
}

// A focused push button takes Return over from the default button. With default 7 and the focus on
// button 9, 9 is marked; once the focus goes to a text field, 7 is again.
void showReturnButton(WindowBody& window) {
    const auto* focused = dynamic_cast<const ControlBody*>(find<ViewBody>(View(window.focus)));
    const bool isButton = focused && focused->kind == ControlKind::PushButton;
    const std::uint64_t button = isButton ? window.focus : window.defaultButton;
    if (button == window.returnButton) return;
    // The new id is stored before the old button is unmarked.
    markAsDefault(View(std::exchange(window.returnButton, button)), false);
    markAsDefault(View(window.returnButton), true);
}

// Also covers a focus deeper inside the view, and the focused view is told that it loses it.
void leaveFocus(WindowBody& window, std::uint64_t view) {
    if (window.focus && liesIn(window.focus, view)) moveFocus(window, {}, Window::FocusNone);
}

// Unlike leaveFocus, this sends no event and concerns only the view itself, not what lies in it.
void forgetFocus(WindowBody& window, std::uint64_t view) {
    if (window.focus != view) return;
    window.focus = 0;
    showReturnButton(window);
}

// Brings Qt's focus into line with the window's. With no focused view, Qt's is cleared, unless a
// guest's field has it.
void showFocus(const WindowBody& window) {
    if (auto* view = find<ViewBody>(View(window.focus)))
        view->focusChanged(Window::FocusNext);
    else if (QWidget* focused = workspaceArea().window()->focusWidget(); focused && !isGuests(focused))
        focused->clearFocus();
}

// Gives Qt's focus to the guest field remembered in the user focus window, or takes it from a
// guest when that window has none.
void showGuestFocus() {
    auto* window = find<WindowBody>(Window::userFocus());
    QWidget* field = window ? window->frame().focusWidget() : nullptr;
    if (isGuests(field))
        field->setFocus();
    else if (isGuests(workspaceArea().window()->focusWidget()))
        workspaceArea().setFocus(Qt::ActiveWindowFocusReason);  // the field keeps what is selected
}

void placeInTabOrder(QWidget& other, QWidget& widget) {
    // Qt passes over whatever can't take the focus from it, as our views can't.
    QWidget* const concerned[] = {&other, &widget, widget.previousInFocusChain()};
    Qt::FocusPolicy policies[3];
    // All three are saved before any is changed: the widget before may be the other one, and its
    // policy would then be saved as TabFocus.
    for (int i = 0; i < 3; i++) policies[i] = concerned[i]->focusPolicy();
    for (QWidget* each : concerned) each->setFocusPolicy(Qt::TabFocus);
    QWidget::setTabOrder(&other, &widget);
    for (int i = 0; i < 3; i++) concerned[i]->setFocusPolicy(policies[i]);
}

// Returns true when the key is used up here. Cancel leaves a palette; F6 with the command key goes
// on to the next one.
bool changePalette(const Event& key) {
    const Window now = Window::userFocus();
    const auto* focused = find<WindowBody>(now);
    const bool isInside = focused && isPalette(*focused);
    const char32_t character = key.valueOr(Params::KeyCharacter, 0);
    if (isInside && isCancelKey(key)) {
        moveFocus(*find<WindowBody>(now), {}, Window::FocusNone);
        // Needed as well, since moveFocus does nothing when the palette has no focused view.
        Window::setUserFocus({});
        return true;
    }
    const bool isF6 = character == KeyChar::F1 + 5 && (key.valueOr(Params::KeyModifiers, 0) & CommandKey);
    if (!isF6 || (focused && !isInside && focused->level == WindowLevel::Modal)) return false;
    std::vector<Window> palettes;
    for (const WindowBody* window : WindowBody::all())
        if (isPalette(*window) && window->isVisible() && !window->isCollapsed() && window->takesInput())
            palettes.push_back(window->reference());
    std::sort(palettes.begin(), palettes.end());  // as they were made, since the one in front changes
    for (const Window palette : palettes) {
        // With palettes 3, 5 and 8 and the keys in 5, 8 is next. From 8 none is left, and the loop
        // ends with the keys back outside the palettes.
        if (isInside && palette <= now) continue;
        // Has to come before advanceFocus: canFocus turns down views reached by Tab while their
        // palette isn't the user focus.
        Window::setUserFocus(palette);
        if (!palette.focus()) palette.advanceFocus();
        if (!palette.focus()) continue;  // nothing in it takes keys
        palette.bringToFront();
        return true;
    }
    Window::setUserFocus({});
    return true;
}

}  // namespace Internal

View Window::focus() const {
    const auto* body = Internal::find<Internal::WindowBody>(*this);
    return body ? View(body->focus) : View();
}

Status Window::setFocus(View view, int part) const {
    auto* body = Internal::find<Internal::WindowBody>(*this);
    if (!body) return InvalidWindow;
    if (part == FocusNone) {
        // FocusNone takes the focus only from the view that has it; for another view nothing
        // changes and that is no error.
        if (view.id() == body->focus) Internal::moveFocus(*body, {}, FocusNone);
        return NoError;
    }
    if (view.window() != *this) return InvalidControl;
    return Internal::moveFocus(*body, view, part);
}

Status Window::clearFocus() const {
    auto* body = Internal::find<Internal::WindowBody>(*this);
    return body ? Internal::moveFocus(*body, {}, FocusNone) : InvalidWindow;
}

// Goes to the next view that can take the focus, round the end if need be. If there is none, the
// focus stays and the result is still NoError.
Status Window::advanceFocus(bool backwards) const {
    auto* body = Internal::find<Internal::WindowBody>(*this);
    if (!body) return InvalidWindow;
    std::vector<const Internal::ViewBody*> views = Internal::viewsInOrder(*body);
    if (backwards) std::reverse(views.begin(), views.end());
    const auto isFocus = [&](const Internal::ViewBody* view) { return view->id() == body->focus; };
    const auto from = std::find_if(views.begin(), views.end(), isFocus);
    // Puts the focused view last: A B C D with the focus on B becomes C D A B. Without a focus the
    // search starts at the first view, or backwards at the last.
    if (from != views.end()) std::rotate(views.begin(), from + 1, views.end());
    for (const Internal::ViewBody* view : views)
        if (!isFocus(view) && Internal::canFocus(*view, *body))
            return Internal::moveFocus(*body, view->reference(), backwards ? FocusPrevious : FocusNext);
    return NoError;
}

}  // namespace Platform

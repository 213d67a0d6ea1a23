/*
 * Sends commands as CommandProcess events and carries out the standard ones. sendCommand packs a
 * command into an event for a target; standardOfApplication looks the command up in a table and
 * calls its function, which acts on the active window, on the visible documents or on the
 * application. Functions for several windows first gather them in a list, then change them.
 */
#include <algorithm>

#include "platform/internal/dispatch.h"
#include "platform/internal/input.h"
#include "platform/internal/window.h"
#include "platform/runloop.h"
#include "platform/workspace.h"

// Commands on their way to the program, and the few that the layer knows itself.
namespace Platform::Internal {
namespace {

// Returns a list of its own, so that callers can raise and move windows without disturbing the
// walk over all().
std::vector<Window> visibleDocuments() {
    std::vector<Window> found;
    for (const WindowBody* window : WindowBody::all())
        if (window->windowClass() == WindowClass::Document && window->isVisible())
            found.push_back(window->reference());
    return found;
}

void closeActive() {
    if (const WindowBody* window = activeWindow()) window->reference().close();
}

void collapseActive() {
    if (WindowBody* window = activeWindow()) window->setCollapsed(!window->isCollapsed());
}

void collapseAll() {
    for (const Window window : visibleDocuments()) window.setCollapsed(true);
}

// Collapsed ones whose title bars lie under palettes, or under each other, come to where they can be seen.
void freeTitleBars(const std::vector<Window>& windows) {
    std::vector<Bounds> taken;
    for (const Window window : windows) {
        const auto* body = find<WindowBody>(window);
        if (!body || !body->isCollapsed()) continue;
        const Bounds room = body->zoomed(Workspace::usableBounds());  // of the content, below the title bar
        const Bounds bar = body->bounds(WindowPart::Structure);
        const int height = bar.height(), top = room.top - height;
        // The lower limit wins when the limits cross, which std::clamp doesn't allow. A bar wider
        // than the room thus starts at the left edge: within(50, 0, -20) gives 0.
        const auto within = [](int wanted, int least, int most) {
            return std::max(least, std::min(wanted, most));
        };
        Bounds place = bar.offset(within(bar.left, room.left, room.right - bar.width()) - bar.left,
                                  within(bar.top, top, room.bottom - height) - bar.top);
        const auto covers = [&](const Bounds& other) { return other.rect().intersects(place.rect()); };
        // Moves down one bar at a time and from the bottom back to the top. The count ends the
        // search when no place is free: a room of 600 with bars of 24 gets 25 tries, after which
        // the bar stays where it is, covered or not.
        for (int tries = (room.bottom - top) / height; std::ranges::any_of(taken, covers) && tries > 0;
             tries--)
            place = place.offset(0, place.bottom + height > room.bottom ? top - place.top : height);
        // Later windows in the list avoid this place, so the earlier ones move least.
        taken.push_back(place);
        window.setBounds(WindowPart::Structure, place);
    }
}

void bringAllToFront() {
    const std::vector<Window> windows = visibleDocuments();
    // From the last to the first, so that the first of the list ends up in front and the order
    // among the documents is kept.
    for (auto window = windows.rbegin(); window != windows.rend(); ++window) window->bringToFront();
    freeTitleBars(windows);
}

// Each a title bar below and right of the one behind it, beside the palettes at the edges.
void arrangeInFront() {
    const std::vector<Window> windows = visibleDocuments();
    int step = 0;
    // The last of the list gets no offset, the next 24 to the right and down, the third 48.
    for (auto window = windows.rbegin(); window != windows.rend(); ++window, step += 24) {
        const Bounds room = find<WindowBody>(*window)->zoomed(Workspace::usableBounds());
        window->move(room.left + step, room.top + step);
        window->bringToFront();
    }
}

void quit() {
    // The loop ends here only when no handler took the event. A handler that takes it decides
    // about quitting itself.
    if (send(Event(Events::QuitApplication), EventTarget::application()) == EventNotHandled)
        quitApplicationLoop();
}

constexpr struct {
    Code command;
    void (*act)();
} standardCommands[] = {
    {"clos"_code, closeActive},     {"mini"_code, collapseActive}, {"mina"_code, collapseAll},
    {"bfrt"_code, bringAllToFront}, {"frnt"_code, arrangeInFront}, {"quit"_code, quit},
};

}  // namespace

Status sendCommand(const Command& command, std::uint32_t menuContext, EventTarget from) {
    Event event(Events::CommandProcess);
    event.set(Params::Command, command).set(Params::MenuContext, menuContext);
    return send(event, from);
}

Status standardOfApplication(const Event& event) {
    if (!event.is(Events::CommandProcess)) return EventNotHandled;
    const Command command = event.valueOr(Params::Command, {});
    for (const auto& known : standardCommands)
        if (known.command == command.id) {
            // A known command counts as handled even when there was nothing to act on, such as
            // closing without an active window.
            known.act();
            return NoError;
        }
    return EventNotHandled;
}

}  // namespace Platform::Internal

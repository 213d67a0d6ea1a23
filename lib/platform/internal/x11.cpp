/*
 * Speaks to the X server through the connection that Qt already holds. Each function asks for that
 * connection first and does nothing, or returns 0 or false, when there is none, so callers needn't
 * check the platform. The functions share no state besides the connection.
 */
#include "platform/internal/x11.h"

#include <QGuiApplication>
#include <algorithm>

// The headers of X11 define common words as macros: nothing of the layer's or Qt's may come after them.
#include <X11/XKBlib.h>
#include <X11/Xatom.h>
#include <xkbcommon/xkbcommon.h>

namespace Platform::Internal {
namespace {

// Null before the application object exists, too. The connection stays Qt's and must not be closed
// here.
Display* display() {
    const auto* x11 = qGuiApp ? qGuiApp->nativeInterface<QNativeInterface::QX11Application>() : nullptr;
    return x11 ? x11->display() : nullptr;
}

}  // namespace

bool isOnX11() { return display() != nullptr; }

void askForOneEndOfKeys() {
    // The setting holds for one connection. As this one is Qt's, it changes the key events that Qt
    // gets.
    if (Display* const server = display()) XkbSetDetectableAutoRepeat(server, True, nullptr);
}

char32_t characterOnKeyboard(std::uint32_t keyCode, bool shift) {
    Display* const server = display();
    if (!server) return 0;
    XkbStateRec state{};
    XkbGetState(server, XkbUseCoreKbd, &state);
    // The group is the present layout, the last argument the level: 0 plain, 1 with Shift. Other
    // modifiers that are held don't count.
    return xkb_keysym_to_utf32(static_cast<xkb_keysym_t>(
        XkbKeycodeToKeysym(server, static_cast<KeyCode>(keyCode), state.group, shift ? 1 : 0)));
}

void setStartOf(std::uintptr_t window, const std::string& id) {
    Display* const server = display();
    if (!server) return;
    XChangeProperty(server, window, XInternAtom(server, "_NET_STARTUP_ID", False),
                    XInternAtom(server, "UTF8_STRING", False), 8, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(id.data()), static_cast<int>(id.size()));
    // Xlib collects requests; without this the property could wait until something else is sent.
    XFlush(server);
}

void tellStartIsOver(const std::string& id) {
    Display* const server = display();
    if (!server) return;
    std::string text = "remove: ID=\"";
    for (const char c : id) {
        if (c == '"' || c == '\\') text += '\\';
        text += c;
    }
    text += '"';
    text += '\0';  // ends the message
    // It goes to all who listen at the root window, in pieces that the sender's window holds together.
    const Window root = DefaultRootWindow(server);
    const Window sender = XCreateSimpleWindow(server, root, -1, -1, 1, 1, 0, 0, 0);
    // What a client message of format 8 holds. A text of 45 bytes goes as 20, 20 and 5, the rest
    // of the last event staying zero.
    constexpr std::size_t piece = 20;
    for (std::size_t at = 0; at < text.size(); at += piece) {
        XEvent event{};
        event.xclient.type = ClientMessage;
        event.xclient.window = sender;
        event.xclient.message_type =
            XInternAtom(server, at == 0 ? "_NET_STARTUP_INFO_BEGIN" : "_NET_STARTUP_INFO", False);
        event.xclient.format = 8;
        std::copy_n(text.data() + at, std::min(piece, text.size() - at), event.xclient.data.b);
        XSendEvent(server, root, False, PropertyChangeMask, &event);
    }
    XDestroyWindow(server, sender);
    XFlush(server);
}

}  // namespace Platform::Internal

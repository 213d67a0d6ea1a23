#include "platform/internal/x11.h"

#include <QGuiApplication>

// The headers of X11 define common words as macros: nothing of the layer's or Qt's may come after them.
#include <X11/XKBlib.h>
#include <xkbcommon/xkbcommon.h>

namespace Platform::Internal {
namespace {

Display* display() {
    const auto* x11 = qGuiApp ? qGuiApp->nativeInterface<QNativeInterface::QX11Application>() : nullptr;
    return x11 ? x11->display() : nullptr;
}

}  // namespace

bool isOnX11() { return display() != nullptr; }

char32_t characterOnKeyboard(std::uint32_t keyCode, bool shift) {
    Display* const server = display();
    if (!server) return 0;
    XkbStateRec state{};
    XkbGetState(server, XkbUseCoreKbd, &state);
    return xkb_keysym_to_utf32(static_cast<xkb_keysym_t>(
        XkbKeycodeToKeysym(server, static_cast<KeyCode>(keyCode), state.group, shift ? 1 : 0)));
}

}  // namespace Platform::Internal

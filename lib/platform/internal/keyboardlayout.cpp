#include "platform/internal/keyboardlayout.h"

#include <QGuiApplication>

// The headers of X11 define common words as macros: nothing of the layer's or Qt's may come after them.
#include <X11/XKBlib.h>
#include <xkbcommon/xkbcommon.h>

char32_t Platform::Internal::characterOnKeyboard(std::uint32_t keyCode, bool shift) {
    const auto* x11 = qGuiApp ? qGuiApp->nativeInterface<QNativeInterface::QX11Application>() : nullptr;
    if (!x11 || !x11->display()) return 0;
    XkbStateRec state{};
    XkbGetState(x11->display(), XkbUseCoreKbd, &state);
    return xkb_keysym_to_utf32(static_cast<xkb_keysym_t>(
        XkbKeycodeToKeysym(x11->display(), static_cast<KeyCode>(keyCode), state.group, shift ? 1 : 0)));
}

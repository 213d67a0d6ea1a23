#include "platform/cursor.h"

#include <QCursor>
#include <QGuiApplication>
#include <QPixmap>
#include <map>
#include <optional>

#include "platform/internal/dispatch.h"
#include "platform/internal/painting.h"
#include "platform/internal/x11.h"

namespace Platform {

namespace {

struct Picture {
    Icon drawing;
    int side = 0;
    Point hotSpot;
};

// Qt's cursors go with its application object, so none is kept here.
struct Shown {
    std::map<std::string, Picture> registered;
    std::optional<Picture> picture;
    Qt::CursorShape shape = Qt::ArrowCursor;  // when there is no picture
    bool waiting = false;
};

Shown& shown() {
    static Shown state;
    return state;
}

QCursor cursorOf(const Picture& picture) {
    const double scale = qGuiApp->devicePixelRatio();
    QPixmap pixels =
        QPixmap::fromImage(Internal::screenImage(picture.drawing.image(qRound(picture.side * scale))));
    // Under X11 Qt hands on the picture and the hot spot as they are: there both count pixels of the screen.
    const bool countsPixels = Internal::isOnX11();
    if (!countsPixels) pixels.setDevicePixelRatio(scale);
    const double point = countsPixels ? scale : 1;
    return QCursor(pixels, qRound(picture.hotSpot.x * point), qRound(picture.hotSpot.y * point));
}

// One cursor stands over all widgets, or none: then each shows its own.
Status show() {
    if (!qGuiApp) return BadParameter;
    const Shown& now = shown();
    QCursor cursor(now.shape);
    if (now.waiting) {
        cursor = Qt::WaitCursor;
    } else if (now.picture) {
        cursor = cursorOf(*now.picture);
    }
    const bool own = cursor.shape() == Qt::ArrowCursor;
    if (own && QGuiApplication::overrideCursor())
        QGuiApplication::restoreOverrideCursor();
    else if (!own && QGuiApplication::overrideCursor())
        QGuiApplication::changeOverrideCursor(cursor);
    else if (!own)
        QGuiApplication::setOverrideCursor(cursor);
    return NoError;
}

Qt::CursorShape themeShape(int number) {
    constexpr Qt::CursorShape shapes[] = {
        Qt::ArrowCursor,         // 0
        Qt::DragCopyCursor,      // 1 copies what is dragged
        Qt::DragLinkCursor,      // 2 links to it
        Qt::ArrowCursor,         // 3 with a menu
        Qt::IBeamCursor,         // 4
        Qt::CrossCursor,         // 5
        Qt::CrossCursor,         // 6 plus
        Qt::WaitCursor,          // 7
        Qt::ClosedHandCursor,    // 8
        Qt::OpenHandCursor,      // 9
        Qt::PointingHandCursor,  // 10
        Qt::WaitCursor,          // 11 to 14: counting and spinning
        Qt::WaitCursor,          //
        Qt::WaitCursor,          //
        Qt::WaitCursor,          //
        Qt::SizeHorCursor,       // 15 left
        Qt::SizeHorCursor,       // 16 right
        Qt::SizeHorCursor,       // 17 both
        Qt::ForbiddenCursor,     // 18
        Qt::SizeVerCursor,       // 19 up
        Qt::SizeVerCursor,       // 20 down
        Qt::SizeVerCursor,       // 21 both
    };
    return number >= 0 && number < static_cast<int>(std::size(shapes)) ? shapes[number] : Qt::ArrowCursor;
}

}  // namespace

Status registerCursor(const std::string& name, const Icon& drawing, int side, Point hotSpot) {
    if (!Internal::onMainThread()) return WrongThread;
    if (!drawing || side < 1) return BadParameter;
    shown().registered[name] = {.drawing = drawing, .side = side, .hotSpot = hotSpot};
    return NoError;
}

void unregisterCursor(const std::string& name) {
    if (Internal::onMainThread()) shown().registered.erase(name);
}

Status showCursor(const std::string& name) {
    if (!Internal::onMainThread()) return WrongThread;
    const auto found = shown().registered.find(name);
    if (found == shown().registered.end()) return BadParameter;
    shown().picture = found->second;
    return show();
}

Status showThemeCursor(int number) {
    if (!Internal::onMainThread()) return WrongThread;
    shown().picture.reset();
    shown().shape = themeShape(number);
    return show();
}

void showWaitCursor(bool on) {
    if (!Internal::onMainThread()) return;
    shown().waiting = on;
    show();
}

}  // namespace Platform

/*
 * Keeps the one top-level widget that the program's windows live in, and lays them out anew when
 * its size changes. The functions at the end reach it through workspace(), which builds it on
 * first use; remembering and closing look at widget() instead, so they never build one. A resize
 * runs in a fixed order: palettes follow the right edge and are constrained, then documents are
 * fitted into the room beside them and constrained too. Size and state go into the preferences in
 * remember() and come back in the constructor through readMemory().
 */
#include "platform/workspace.h"

#include <QApplication>
#include <QCloseEvent>
#include <QGuiApplication>
#include <QPainter>
#include <QScreen>

#include "platform/eventkinds.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/drops.h"
#include "platform/internal/input.h"
#include "platform/internal/look.h"
#include "platform/internal/window.h"
#include "platform/internal/workspace.h"
#include "platform/preferences.h"
#include "platform/program.h"

namespace Platform {
namespace Internal {
namespace {

// Read only by the widget's constructor, so it has to be set before anything calls workspace().
// When set, it shuts out the remembered size, state and width.
QSize firstSize;

// What the workspace was when the program ended the last time: its size, maximised or not, and the width that
// it really had.
constexpr wchar_t Remembered[] = L"Workspace";
struct Memory {
    QSize size;
    bool maximised = false;
    int width = 0;
};

// Expects four numbers in the order in which remember() writes them. Another count gives an empty
// Memory, and an item that isn't an integer counts as 0. The clamp comes before the narrowing to
// int, so a huge saved value becomes 100000 instead of overflowing.
Memory readMemory() {
    const auto* saved = preferences().get<PropertyArrayRef>(Remembered);
    if (!saved || (*saved)->items.size() != 4) return {};
    std::int64_t values[4] = {};
    for (int i = 0; i < 4; i++)
        if (const auto* value = std::get_if<std::int64_t>(&(*saved)->items[std::size_t(i)]))
            values[i] = std::clamp<std::int64_t>(*value, 0, 100'000);
    return {{int(values[0]), int(values[1])}, values[2] != 0, int(values[3])};
}

// Where a document window is, and what it could have filled.
struct Place {
    Window window;
    Bounds room;
};

std::vector<Place> placesOfDocuments(const Bounds& usable) {
    std::vector<Place> places;
    for (const WindowBody* window : WindowBody::all())
        if (window->windowClass() == WindowClass::Document)
            places.push_back({window->reference(), window->zoomed(usable)});
    return places;
}

bool showsDocument() {
    return std::ranges::any_of(WindowBody::all(), [](const WindowBody* window) {
        return window->windowClass() == WindowClass::Document && window->isVisible();
    });
}

// Edges that were inside the room stay inside: the window shrinks, and moves when it would become too small.
struct Span {
    int from = 0, to = 0;
};
// Works on one axis. When the room shrinks from 0..1000 to 0..800, a window at 100..1000 becomes
// 100..800, while one at 700..1000 moves to 500..800, because it shrinks to 300 at the least. One
// smaller than that keeps its size where the room allows. An edge that already stuck out of the
// old room triggers nothing.
void keepInside(int& near, int& far, Span before, Span now) {
    const int least = std::min(far - near, 300);
    if (far <= before.to && far > now.to) {
        near = std::max(std::min(near, now.from), std::min(near, now.to - least));
        far = now.to;
    }
    if (near >= before.from && near < now.from) {
        near = now.from;
        far = std::max(far, near + least);
    }
}

void followRoom(const std::vector<Place>& before, const Bounds& usable) {
    for (const Place& place : before) {
        auto* body = find<WindowBody>(place.window);
        if (!body) continue;
        const Bounds room = body->zoomed(usable);
        Bounds content = body->bounds(WindowPart::Content);
        // A document that filled its old room exactly fills the new one, and so can grow;
        // keepInside only shrinks or moves.
        if (content == place.room) {
            content = room;
        } else {
            keepInside(content.left, content.right, {place.room.left, place.room.right},
                       {room.left, room.right});
            keepInside(content.top, content.bottom, {place.room.top, place.room.bottom},
                       {room.top, room.bottom});
        }
        body->changeContent(content);
    }
}

// Palettes at the right edge go with it, and with each go those that stand left of it or in its column. What
// only stands somewhere below a toolbar stays.
void keepPalettesAtRight(int before, int now) {
    struct Palette {
        Window window;
        Bounds frame;
        bool isVisible;
    };
    std::vector<Palette> others;
    for (const WindowBody* window : WindowBody::all())
        if (window->isPalette())
            others.push_back(
                {window->reference(), window->bounds(WindowPart::Structure), window->isVisible()});
    const auto meet = [](int a, int b) { return std::abs(a - b) <= 3; };
    // Edges count as touching within 3 pixels. With the workspace's edge at 1000, a palette at
    // 800..1000 goes along; so does one at 600..800 that overlaps it in height, and one that hangs
    // right under it with the same left side.
    const auto goesWith = [&](const Palette& palette, const Palette& moving) {
        const Bounds &its = palette.frame, &next = moving.frame;
        if (palette.isVisible && !moving.isVisible) return false;  // to the user it stands alone
        if (meet(its.left, 0) && !meet(its.right, before)) return false;
        return meet(its.right, next.right) ||
               (meet(its.right, next.left) && its.top < next.bottom && its.bottom > next.top) ||
               (meet(its.top, next.bottom) && meet(its.left, next.left));
    };
    std::vector<Palette> moving{{{}, {before, 0, before, 0}, true}};  // the edge
    // The list grows while it is walked, so this goes by index: each palette taken in may bring
    // further ones. Those taken leave the others, so the walk ends.
    for (std::size_t i = 0; i < moving.size(); ++i) {
        const Palette by = moving[i];
        const auto staying =
            std::partition(others.begin(), others.end(), [&](const Palette& p) { return goesWith(p, by); });
        moving.insert(moving.end(), others.begin(), staying);
        others.erase(others.begin(), staying);
    }
    for (const Palette& palette : moving)
        palette.window.setBounds(WindowPart::Structure, palette.frame.offset(now - before, 0));
}

// Either the palettes or the others.
void constrain(bool palettes) {
    std::vector<Window> windows;
    for (const WindowBody* window : WindowBody::all())
        if (window->windowClass() != WindowClass::Overlay && window->isPalette() == palettes)
            windows.push_back(window->reference());
    for (const Window window : windows) {
        Event event(Events::WindowConstrain);
        event.set(Params::Window, window).set(Params::AvailableBounds, Workspace::usableBounds());
        send(event, window);
    }
}

class WorkspaceWidget final : public QWidget {
public:
    // The size is that of setFirstSize, else the remembered one cut to the screen, else a share of
    // the screen: with 1920 by 1040 free, 1700 by 1040 times 0.92, so 1564 by 957. A screen
    // narrower than 1400 starts maximised when nothing is remembered.
    WorkspaceWidget() : bar(this) {
        setWindowTitle(QString::fromStdWString(program().name));
        // Qt then doesn't clear the background, so paintEvent has to fill all of the rectangle
        // that it is given.
        setAttribute(Qt::WA_OpaquePaintEvent);
        setFocusPolicy(Qt::StrongFocus);
        setMouseTracking(true);
        bar.setFocusPolicy(Qt::NoFocus);
        constexpr int titleBar = 40;  // which the desktop adds
        const QSize screen = QGuiApplication::primaryScreen()->availableSize() - QSize(0, titleBar);
        Memory last = firstSize.isEmpty() ? readMemory() : Memory();
        if (firstSize.isEmpty() && last.size.isEmpty() && screen.width() < 1400) {  // no room to give away
            last.size = screen;
            last.maximised = true;
        }
        resize(!firstSize.isEmpty()   ? firstSize
               : !last.size.isEmpty() ? last.size.boundedTo(screen)
                                      : screen.boundedTo({1700, 1100}) * 0.92);
        if (last.maximised) setWindowState(Qt::WindowMaximized);
        widthBefore = last.width;
        setMinimumSize(QSize(720, 560).boundedTo(screen));  // holds every dialog
        placeMenuBar();
        QObject::connect(
            qApp, &QGuiApplication::applicationStateChanged, this, [](Qt::ApplicationState state) {
                const bool active = state == Qt::ApplicationActive;
                guarded("activation", [=] {
                    send(Event(active ? Events::ApplicationActivated : Events::ApplicationDeactivated),
                         EventTarget::application());
                });
            });
    }

    QMenuBar bar;
    QString invitation;
    // Kept apart from the bar's own isVisible(), which is false as long as the workspace itself
    // isn't shown; usableBounds goes by this one.
    bool barIsVisible = true;
    int widthBefore = 0;

    // Stores the size outside of the maximised or full-screen state, but the real width. Maximised
    // to 1920 over a normal 1500 by 900, it writes 1500, 900, 1, 1920. A change of number or order
    // needs the same change in readMemory.
    void remember() const {
        const auto saved = std::make_shared<PropertyArray>();
        const QSize normal = isMaximized() || isFullScreen() ? normalGeometry().size() : size();
        for (const int value : {normal.width(), normal.height(), int(isMaximized()), width()})
            saved->items.emplace_back(std::int64_t(value));
        preferences().set(Remembered, saved);
    }

    void placeMenuBar() { bar.setGeometry(0, 0, width(), bar.sizeHint().height()); }

protected:
    void paintEvent(QPaintEvent* event) override {
        QPainter painter(this);
        painter.fillRect(event->rect(), QColor(0x8e, 0x94, 0x9d));
        if (invitation.isEmpty() || showsDocument()) return;
        QFont font = fontFor(SystemFont::System);
        font.setPixelSize(15);
        painter.setFont(font);
        painter.setPen(QColor(0x22, 0x26, 0x2d));
        painter.drawText(rect().adjusted(0, bar.height(), 0, 0), Qt::AlignCenter, invitation);
    }

    void resizeEvent(QResizeEvent* event) override {
        placeMenuBar();
        // Documents get their old places back after the full screen.
        const bool documentsFollow = !isFullScreen() && !wasFullScreen;
        // Updated after the test above, so that both the resize into full screen and the one out
        // of it leave the documents alone.
        wasFullScreen = isFullScreen();
        guarded("a change of the workspace's size", [&] {
            const QSize before = event->oldSize();
            const Bounds usable = Workspace::usableBounds();
            std::vector<Place> places;
            // Qt gives the first resize an invalid old size: there is nothing to follow then, and
            // the windows are only constrained.
            if (before.isValid()) {
                places = placesOfDocuments({0, usable.top, before.width(), before.height()});
                keepPalettesAtRight(before.width(), width());
            }
            constrain(true);
            if (documentsFollow) followRoom(places, usable);  // beside the palettes as they stand now
            constrain(false);
        });
    }

    // The program decides whether it ends.
    void closeEvent(QCloseEvent* event) override {
        event->ignore();
        guardedCommand("closing the workspace", [] { sendCommand({.id = "quit"_code}); });
    }

private:
    bool wasFullScreen = false;
};

std::unique_ptr<WorkspaceWidget>& widget() {
    // The holder is never destroyed, so a workspace that is still there at exit isn't deleted
    // after QApplication is gone.
    static auto& only = *new std::unique_ptr<WorkspaceWidget>;
    return only;
}

// The widget's constructor must not call this function: the pointer is still null then, and a
// second widget would be built.
WorkspaceWidget& workspace() {
    if (!widget()) {
        widget() = std::make_unique<WorkspaceWidget>();
        acceptDrops(*widget());
    }
    return *widget();
}

}  // namespace

void setFirstSize(QSize size) { firstSize = size; }

QWidget& workspaceArea() { return workspace(); }
QMenuBar& menuBar() { return workspace().bar; }
void placeMenuBar() { workspace().placeMenuBar(); }

void showWorkspace() {
    if (!workspace().isVisible()) workspace().show();
}

void rememberWorkspace() {
    if (widget()) widget()->remember();
}

// The order matters: the windows end first, then their deferred deletions run, and only then goes
// the widget that they stand in. A later call of workspace() would build a new one.
void closeWorkspace() {
    if (!widget()) return;
    Workspace::disposeWindows();
    Workspace::freeClosedWindows();
    widget().reset();
}

void constrainWindows() {
    constrain(true);
    constrain(false);
}

}  // namespace Internal

namespace Workspace {

using namespace Internal;

Bounds bounds() { return {0, 0, workspace().width(), workspace().height()}; }

void setInvitation(const std::wstring& text) {
    workspace().invitation = QString::fromStdWString(text);
    workspace().update();
}

void disposeWindows() {
    // Asks for the list anew each time, because disposing of one window can end others. The loop
    // relies on disposeOf taking its window out of the list.
    for (std::vector<WindowBody*> left; !(left = WindowBody::all()).empty();) disposeOf(*left.front());
}

// Deletes at once all objects, of whatever kind, that wait after deleteLater, so no caller may
// still be using one.
void freeClosedWindows() { QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); }

Bounds usableBounds() {
    Bounds usable = bounds();
    if (workspace().barIsVisible) usable.top = workspace().bar.height();
    return usable;
}

Bounds roomBesidePalettes(Window document) {
    const auto* body = find<WindowBody>(document);
    return body ? body->roomBesidePalettes(usableBounds()) : usableBounds();
}

int widthBefore() { return workspace().widthBefore; }

bool isFullScreen() { return workspace().isFullScreen(); }

Status setFullScreen(bool on) {
    // Toggling just this one bit keeps the maximised state, so that it is there again after the
    // full screen.
    if (on != isFullScreen()) workspace().setWindowState(workspace().windowState() ^ Qt::WindowFullScreen);
    return NoError;
}

bool isMenuBarVisible() { return workspace().barIsVisible; }

Status setMenuBarVisible(bool visible) {
    if (workspace().barIsVisible == visible) return NoError;
    workspace().barIsVisible = visible;
    workspace().bar.setVisible(visible);
    constrainWindows();
    return NoError;
}

void invalidate() {
    workspace().update();
    for (QWidget* inner : workspace().findChildren<QWidget*>())
        if (ViewBody* view = ViewBody::of(inner))
            view->markDirty(inner->rect());
        else
            inner->update();
}

Colour colourAt(Point where) {
    // Holds the last colour that could be read, for when a grab fails; until one succeeds the
    // answer is black.
    static QColor colour;
    const QPoint at = QPointF(where.x, where.y).toPoint();
    QImage pixel;
    if (workspace().rect().contains(at)) {
        pixel = workspace().grab(QRect(at, QSize(1, 1))).toImage();
    } else {
        const QPoint global = workspace().mapToGlobal(at);
        if (QScreen* screen = QGuiApplication::screenAt(global)) {
            // grabWindow counts from the corner of the screen: on a second screen that begins at
            // 1920, a global 2000 becomes 80.
            const QPoint onScreen = global - screen->geometry().topLeft();
            pixel = screen->grabWindow(0, onScreen.x(), onScreen.y(), 1, 1).toImage();
        }
    }
    if (!pixel.isNull()) colour = pixel.pixelColor(0, 0);
    return {colour.redF(), colour.greenF(), colour.blueF()};
}

void beep() { QApplication::beep(); }

}  // namespace Workspace
}  // namespace Platform

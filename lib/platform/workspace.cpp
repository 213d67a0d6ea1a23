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
#include "platform/internal/window.h"
#include "platform/internal/workspace.h"
#include "platform/program.h"

namespace Platform {
namespace Internal {
namespace {

QSize firstSize;

// Palettes at the right edge go with it.
void keepPalettesAtRight(int before, int now) {
    constexpr int touching = 3;
    std::vector<Window> palettes;
    for (const WindowBody* window : WindowBody::all())
        if (window->isPalette()) palettes.push_back(window->reference());
    for (const Window palette : palettes) {
        const Bounds frame = palette.bounds(WindowPart::Structure);
        if (std::abs(frame.right - before) <= touching)
            palette.setBounds(WindowPart::Structure, frame.offset(now - before, 0));
    }
}

class WorkspaceWidget final : public QWidget {
public:
    WorkspaceWidget() : bar(this) {
        setWindowTitle(QString::fromStdWString(program().name));
        setAttribute(Qt::WA_OpaquePaintEvent);
        setFocusPolicy(Qt::StrongFocus);
        setMouseTracking(true);
        bar.setFocusPolicy(Qt::NoFocus);
        const QSize screen = QGuiApplication::primaryScreen()->availableSize();
        resize(firstSize.isEmpty() ? screen.boundedTo({1700, 1100}) * 0.92 : firstSize);
        setMinimumSize(640, 400);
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
    bool barIsVisible = true;

    void placeMenuBar() { bar.setGeometry(0, 0, width(), bar.sizeHint().height()); }

protected:
    void paintEvent(QPaintEvent* event) override {
        QPainter painter(this);
        painter.fillRect(event->rect(), QColor(0x8e, 0x94, 0x9d));
    }

    void resizeEvent(QResizeEvent* event) override {
        placeMenuBar();
        guarded("a change of the workspace's size", [&] {
            if (event->oldSize().isValid())
                keepPalettesAtRight(event->oldSize().width(), event->size().width());
            constrainWindows();
        });
    }

    // The program decides whether it ends.
    void closeEvent(QCloseEvent* event) override {
        event->ignore();
        guarded("closing the workspace", [] { sendCommand({.id = "quit"_code}); });
    }
};

std::unique_ptr<WorkspaceWidget>& widget() {
    static auto& only = *new std::unique_ptr<WorkspaceWidget>;
    return only;
}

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

void closeWorkspace() {
    if (!widget()) return;
    Workspace::disposeWindows();
    // Their widgets wait for a loop that won't run any more.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    widget().reset();
}

void constrainWindows() {
    std::vector<Window> windows;
    for (const WindowBody* window : WindowBody::all())
        if (window->windowClass() != WindowClass::Overlay) windows.push_back(window->reference());
    for (const Window window : windows) {
        Event event(Events::WindowConstrain);
        event.set(Params::Window, window).set(Params::AvailableBounds, Workspace::usableBounds());
        send(event, window);
    }
}

}  // namespace Internal

namespace Workspace {

using namespace Internal;

Bounds bounds() { return {0, 0, workspace().width(), workspace().height()}; }

void disposeWindows() {
    for (std::vector<WindowBody*> left; !(left = WindowBody::all()).empty();) disposeOf(*left.front());
}

Bounds usableBounds() {
    Bounds usable = bounds();
    if (workspace().barIsVisible) usable.top = workspace().bar.height();
    return usable;
}

bool isFullScreen() { return workspace().isFullScreen(); }

Status setFullScreen(bool on) {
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
    static QColor colour;
    const QPoint at = QPointF(where.x, where.y).toPoint();
    QImage pixel;
    if (workspace().rect().contains(at)) {
        pixel = workspace().grab(QRect(at, QSize(1, 1))).toImage();
    } else {
        const QPoint global = workspace().mapToGlobal(at);
        if (QScreen* screen = QGuiApplication::screenAt(global)) {
            const QPoint onScreen = global - screen->geometry().topLeft();
            pixel = screen->grabWindow(0, onScreen.x(), onScreen.y(), 1, 1).toImage();
        }
    }
    if (!pixel.isNull()) colour = pixel.pixelColor(0, 0);
    return {colour.redF(), colour.greenF(), colour.blueF()};
}

bool isProgramActive() { return QGuiApplication::applicationState() == Qt::ApplicationActive; }

void beep() { QApplication::beep(); }

}  // namespace Workspace
}  // namespace Platform

/*
 * Turns files dragged over the workspace into events for the view under the mouse. An event filter
 * on the workspace receives Qt's drag events, and moveTo() translates them into one leave and one
 * enter event per change of view, remembering whether the view refused. A drop goes through
 * receive(), which offers the files to the view first and otherwise asks for them to be opened as
 * documents. Enter and leave events go only to windows that have drag tracking switched on.
 */
#include "platform/internal/drops.h"

#include <QDropEvent>
#include <QMimeData>
#include <QUrl>

#include "platform/eventkinds.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/window.h"
#include "zuvcore/pathtext.h"

namespace Platform::Internal {
namespace {

std::vector<std::filesystem::path> filesOf(const QMimeData& data) {
    std::vector<std::filesystem::path> files;
    // Links that aren't local files are left out, so a drag of nothing else yields an empty list
    // and isn't accepted.
    for (const QUrl& url : data.urls())
        if (url.isLocalFile()) files.push_back(Zuv::PathFromText(url.toLocalFile().toStdWString()));
    return files;
}

class Drops : public QObject {
public:
    explicit Drops(QWidget& itsWorkspace) : QObject(&itsWorkspace), workspace(itsWorkspace) {
        workspace.setAcceptDrops(true);
        workspace.installEventFilter(this);
    }

protected:
    bool eventFilter(QObject*, QEvent* event) override {
        switch (event->type()) {
            case QEvent::DragEnter:
            case QEvent::DragMove: {
                // Qt derives its enter and move events from QDropEvent, so one cast serves both.
                auto* drag = static_cast<QDropEvent*>(event);
                const auto files = filesOf(*drag->mimeData());
                // Must come before the answer below, as it may change refused.
                guarded("a drag", [&] { moveTo(viewAt(*drag), files); });
                // Always a copy: after a move the source might delete its files.
                drag->setDropAction(Qt::CopyAction);
                // Refused where it enters, a drag tells no more, and a dialog may be waiting for it.
                const bool isWanted = event->type() == QEvent::DragEnter || (!refused && takesInput(*drag));
                drag->setAccepted(!files.empty() && isWanted);
                return true;
            }
            case QEvent::DragLeave:
                guarded("a drag", [&] { moveTo({}, {}); });
                return true;
            case QEvent::Drop: {
                auto* drop = static_cast<QDropEvent*>(event);
                guardedCommand("a drop", [&] { receive(viewAt(*drop), filesOf(*drop->mimeData())); });
                drop->accept();
                return true;
            }
            default:
                return false;
        }
    }

private:
    const QWidget* widgetAt(const QDropEvent& event) const {
        return workspace.childAt(event.position().toPoint());
    }

    bool takesInput(const QDropEvent& event) const {
        const WindowBody* window = WindowBody::around(widgetAt(event));
        // Over the bare workspace there is no window to ask; files are welcome there unless a
        // dialog is open.
        return window ? window->takesInput() : !modalWindow();
    }

    View viewAt(const QDropEvent& event) const {
        const QWidget* widget = widgetAt(event);
        const WindowBody* window = WindowBody::around(widget);
        // A view in a window that takes no input counts as no view at all.
        const ViewBody* view = window && window->takesInput() ? ViewBody::around(widget) : nullptr;
        return view ? view->reference() : View();
    }

    static Event eventFor(EventKind kind, View view, const std::vector<std::filesystem::path>& files) {
        Event event(kind);
        event.set(Params::View, view).set(Params::Files, files);
        return event;
    }

    static bool tracks(View view) {
        const auto* window = find<WindowBody>(view.window());
        return window && window->tracksDrags;
    }

    void moveTo(View view, const std::vector<std::filesystem::path>& files) {
        if (view == over) return;
        // The new view is recorded before any event goes out, so a nested call from a handler
        // compares with the present state.
        const View left = std::exchange(over, view);
        refused = false;
        if (tracks(left)) send(eventFor(Events::ControlDragLeave, left, files), left);
        if (!tracks(view)) return;
        const Event enter = eventFor(Events::ControlDragEnter, view, files);
        // Refusing takes two things: a handler that took the event and a false AcceptsDrop.
        // Silence counts as consent.
        refused = send(enter, view) == NoError && !enter.valueOr(Params::AcceptsDrop, true);
    }

    void receive(View view, const std::vector<std::filesystem::path>& files) {
        // Brings over and refused up to date, in case the drop lands on another view than the last
        // move.
        moveTo(view, files);
        // Cleared directly, without a leave event: the view hears of the drop instead.
        over = {};
        if (files.empty() || refused) return;
        // Handlers of the enter event may have disposed of the view. An error from the view still
        // counts as taking the files; only EventNotHandled lets them be opened.
        if (view.exists() && send(eventFor(Events::ControlDragReceive, view, files), view) != EventNotHandled)
            return;
        if (modalWindow()) return;  // nothing opens behind a dialog
        Event open(Events::OpenDocuments);
        open.set(Params::Files, files);
        post(open);
    }

    QWidget& workspace;
    View over;  // the mouse is
    bool refused = false;
};

}  // namespace

// The workspace is the filter's parent and deletes it, so no pointer is kept.
void acceptDrops(QWidget& workspace) { new Drops(workspace); }

}  // namespace Platform::Internal

namespace Platform {

// Off the main thread the window isn't even looked up, and the answer is InvalidWindow. The
// setting is read at each change of view, so it also affects a drag under way.
Status Window::setAutomaticDragTracking(bool on) const {
    auto* body = Internal::onMainThread() ? Internal::find<Internal::WindowBody>(*this) : nullptr;
    if (!body) return InvalidWindow;
    body->tracksDrags = on;
    return NoError;
}

}  // namespace Platform

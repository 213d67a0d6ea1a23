/*
 * Finds the id that the desktop gave this start, and uses such an id to bring the workspace to the
 * front. Either way, an id counts only if isStartId accepts it.
 */
#include "platform/internal/startid.h"

#include <QWidget>
#include <algorithm>

#include "platform/internal/window.h"
#include "platform/internal/x11.h"

namespace Platform::Internal {
namespace {

constexpr const char* waylandName = "XDG_ACTIVATION_TOKEN";

}  // namespace

std::string ownStartId() {
    // An unset variable reads as empty, which isStartId refuses, so the second name gets its turn.
    for (const char* name : {waylandName, "DESKTOP_STARTUP_ID"})
        if (std::string id = qgetenv(name).toStdString(); isStartId(id)) return id;
    return {};
}

bool isStartId(const std::string& id) {
    constexpr std::size_t longest = 1000;
    return !id.empty() && id.size() <= longest &&
           std::ranges::all_of(id, [](char c) { return c >= ' ' && c <= '~'; });
}

void bringForward(const std::string& startId) {
    QWidget& workspace = workspaceArea();
    workspace.setWindowState(workspace.windowState() & ~Qt::WindowMinimized);
    const bool hasId = isStartId(startId);
    if (hasId) {
        setStartOf(workspace.winId(), startId);
        qputenv(waylandName, QByteArray::fromStdString(startId));  // where Qt looks for it
    }
    workspace.activateWindow();
    workspace.raise();
    if (!hasId) return;
    // The id serves this one activation; left set, ownStartId would find it and child processes
    // would inherit it.
    qunsetenv(waylandName);
    tellStartIsOver(startId);
}

}  // namespace Platform::Internal

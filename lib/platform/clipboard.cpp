/*
 * Passes text between wide strings and Qt's clipboard, on the main thread and while a
 * QGuiApplication exists; otherwise writing returns an error status and reading gives an empty
 * string.
 */
#include "platform/clipboard.h"

#include <QClipboard>
#include <QGuiApplication>

#include "platform/internal/dispatch.h"

namespace Platform {

Status putTextOnClipboard(std::wstring_view text) {
    if (!Internal::onMainThread()) return WrongThread;
    if (!qGuiApp) return BadParameter;
    QGuiApplication::clipboard()->setText(QString::fromWCharArray(text.data(), qsizetype(text.size())));
    return NoError;
}

std::wstring textOnClipboard() {
    return qGuiApp && Internal::onMainThread() ? QGuiApplication::clipboard()->text().toStdWString() : L"";
}

}  // namespace Platform

#include "platform/clipboard.h"

#include <QClipboard>
#include <QGuiApplication>

namespace Platform {

Status putTextOnClipboard(std::wstring_view text) {
    if (!qGuiApp) return BadParameter;
    QGuiApplication::clipboard()->setText(QString::fromWCharArray(text.data(), qsizetype(text.size())));
    return NoError;
}

std::wstring textOnClipboard() { return qGuiApp ? QGuiApplication::clipboard()->text().toStdWString() : L""; }

}  // namespace Platform

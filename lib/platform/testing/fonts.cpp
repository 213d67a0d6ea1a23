/*
 * Registers a font file with Qt, whose negative id means that it failed.
 */
#include "platform/testing/fonts.h"

#include <QFontDatabase>

namespace Platform::Testing {

bool addFont(const std::filesystem::path& file) {
    return QFontDatabase::addApplicationFont(QString::fromStdWString(file.wstring())) >= 0;
}

}  // namespace Platform::Testing

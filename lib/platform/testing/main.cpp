#include <gtest/gtest.h>

#include <QString>
#include <cstdlib>
#include <filesystem>

#include "platform/application.h"
#include "platform/testing/driver.h"

namespace {

// Qt's platform without a display complains about each menu that opens.
void report(QtMsgType, const QMessageLogContext&, const QString& text) {
    if (!text.startsWith(QLatin1String("This plugin does not support")))
        fprintf(stderr, "%s\n", qPrintable(text));
}

// Tests fill and empty folders in their home, which mustn't be the user's.
bool hasOwnHome() {
    const char* const home = std::getenv("HOME");
    return home && std::filesystem::temp_directory_path() == std::filesystem::path(home) / "tmp";
}

}  // namespace

// Tests run inside the layer, as programs do. Nothing is shown until a test shows a window.
int main(int argc, char** argv) {
    ::testing::InitGoogleTest(&argc, argv);
    if (!hasOwnHome()) {
        fprintf(stderr, "tools/run-test %s gives it a home folder of its own, which it needs.\n", argv[0]);
        return 1;
    }
    qInstallMessageHandler(report);
    const Platform::Application application(argc, argv, Platform::Starts::Freely);
    Platform::Testing::setWorkspaceSize(1200, 800);
    return RUN_ALL_TESTS();
}

#include <gtest/gtest.h>

#include <QString>

#include "platform/application.h"
#include "platform/testing/driver.h"

namespace {

// Qt's platform without a display complains about each menu that opens.
void report(QtMsgType, const QMessageLogContext&, const QString& text) {
    if (!text.startsWith(QLatin1String("This plugin does not support")))
        fprintf(stderr, "%s\n", qPrintable(text));
}

}  // namespace

// Tests run inside the layer, as programs do. Nothing is shown until a test shows a window.
int main(int argc, char** argv) {
    ::testing::InitGoogleTest(&argc, argv);
    qInstallMessageHandler(report);
    const Platform::Application application(argc, argv, Platform::Starts::Freely);
    Platform::Testing::setWorkspaceSize(1200, 800);
    return RUN_ALL_TESTS();
}

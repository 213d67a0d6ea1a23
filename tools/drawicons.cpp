/*
 * Draws one SVG as nine square PNG files, such as FOLDER/16x16/apps/NAME.png. It stops at the
 * first failed write with 1, leaving the sizes already written.
 */
#include <iostream>

#include "platform/application.h"
#include "platform/icon.h"
#include "platform/imagefile.h"

// Draws a program's icon in the sizes that desktops ask for: drawicons DRAWING.svg FOLDER NAME

using namespace Platform;

int main(int argc, char** argv) {
    const Application application(argc, argv, Starts::Freely);
    // A wrong argument count gives an empty icon, so one test catches it before argv[2] and
    // argv[3] are read.
    const Icon icon = argc == 4 ? Icon::fromFile(argv[1]) : Icon();
    if (!icon) {
        std::cerr << "usage: drawicons DRAWING.svg FOLDER NAME\n";
        return 2;
    }
    for (const int side : {16, 22, 24, 32, 48, 64, 128, 256, 512}) {
        const std::string size = std::to_string(side);
        const auto folder = std::filesystem::path(argv[2]) / (size + 'x' + size) / "apps";
        std::filesystem::create_directories(folder);
        ImageExporter exporter("PNGf"_code, folder / (std::string(argv[3]) + ".png"));
        // A status that tests true is an error.
        if (const Status status = exporter.write(icon.image(side))) {
            std::cerr << "drawicons: error " << status << " with " << folder << '\n';
            return 1;
        }
    }
}

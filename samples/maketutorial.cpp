// Makes the pictures of the tutorial from those that the tests of the journey leave in the build folder.

#include <cstdio>
#include <filesystem>
#include <string>

#include "platform/application.h"
#include "platform/context.h"
#include "platform/imagefile.h"

using namespace Platform;
namespace fs = std::filesystem;

namespace {

// Pictures of wider parts are shrunk to this width; narrower ones keep their own size.
constexpr int Width = 960;  // half as much again as a help page is wide, for fine screens

// In pixels of a screen picture. The defaults take 1280 by 800 from the upper left corner.
struct Part {
    int left = 0, top = 0, width = 1280, height = 800;
};
constexpr Part Viewer{0, 0, 1280, 735}, Window{0, 0, 1280, 765}, Picture{76, 100, 948, 632};

constexpr struct {
    const char *name, *step;
    Part part;
} pictures[] = {
    {"model", "Model-*-sun.png", Viewer},
    {"render", "FromAModel-*-render.png", Picture},
    {"colours", "FromAModel-*-surfaces.png", Window},
    {"floor", "FromAModel-*-boards-chosen.png", Window},
    {"photo", "FromAModel-*-plant.png", Window},
    {"things", "FromAModel-*-text.png", Window},
    {"trees", "FromAModel-*-trees.png", {560, 100, 464, 300}},
    {"light", "FromAModel-*-light.png", Window},
    {"restore", "FromAModel-*-mistake.png", Window},
    {"finished", "FromAModel-*-again.png", Window},
};

// The step's number stands for the asterisk.
fs::path find(const fs::path& folder, const std::string& step) {
    // Only digits may stand between the two ends of the name. For "Model-12-sun.png" the first
    // character after "Model-" that is no digit is at 8, which is also 16 - 8, where "-sun.png"
    // starts. If several files fit, the first that the directory gives is taken, and that order
    // isn't fixed.
    const auto asterisk = step.find('*');
    const std::string start = step.substr(0, asterisk), end = step.substr(asterisk + 1);
    for (const auto& entry : fs::directory_iterator(folder)) {
        const std::string name = entry.path().filename();
        if (name.starts_with(start) && name.ends_with(end) &&
            name.find_first_not_of("0123456789", start.size()) == name.size() - end.size())
            return entry.path();
    }
    // main() takes the empty path as a failure.
    return {};
}

Image cut(const Image& screen, const Part& part) {
    // Window, 1280 wide, gets the scale 0.75 and becomes 960 by 573; Picture, 948 wide, stays at
    // 1.
    const double scale = std::min(1.0, double(Width) / part.width);
    BitmapContext context(int(part.width * scale), int(part.height * scale), PixelForm::Rgbx);
    // The whole screen is drawn, moved so that the part's corner comes to (0, 0); the edges of the
    // context cut off the rest.
    context.drawImage(
        {-part.left * scale, -part.top * scale, screen.width() * scale, screen.height() * scale}, screen);
    return context.image();
}

}  // namespace

int main(int argc, char** argv) {
    int own = 1;  // the folders are no files to open
    const Application application(own, argv, Starts::Unseen);
    if (argc != 3) return std::fputs("maketutorial JOURNEY FOLDER\n", stderr), 2;
    for (const auto& [name, step, part] : pictures) {
        const fs::path source = find(argv[1], step);
        ImageFile screen;
        ImageExporter exporter("JPEG"_code, fs::path(argv[2]) / (std::string(name) + ".jpg"));
        // The order matters: the image is cut only once it has been read. The first failure ends
        // the program, and the pictures made before it stay in the folder.
        if (source.empty() || readImageFile(source, screen) || exporter.write(cut(screen.image, part))) {
            std::fprintf(stderr, "maketutorial: %s can't be made of %s\n", name, step);
            return 1;
        }
    }
}

// Makes the library that is open at the first start. It works the program as its user does: sets the tools
// up, paints with them in the sample room, and keeps them as a style with a picture of that. The same way it
// makes the pictures of the help assistant, and the one of the room's depths and materials.
//
//     tools/run-test makestyles samples     from room.vmx there

#include <cstdio>

#include "firststyles.h"
#include "helppictures.h"
#include "platform/application.h"
#include "platform/context.h"
#include "platform/imagefile.h"
#include "platform/testing/driver.h"
#include "roompainter.h"
#include "stylepictures.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/stylebrowser/stylelibraries.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolpanels.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylelib.h"

using namespace Platform;
namespace fs = std::filesystem;

namespace {

constexpr int Side = 120;  // of the styles' pictures

PixelPoint cornerOf(FirstStyle::Place place) {
    constexpr PixelPoint corners[] = {{290, 170}, {160, 440}, {680, 260}, {430, 130}, {400, 300}};
    return corners[int(place)];
}

void paint(const RoomPainter& painter, FirstStyle::Way way) {
    switch (way) {
        case FirstStyle::Way::Stroke:
            return painter.wave();
        case FirstStyle::Way::Cover:
            return painter.cover();
        case FirstStyle::Way::Click:
            return painter.click({0.5, 0.5});
        case FirstStyle::Way::Put:
            return painter.click({0.5, 0.8});
        case FirstStyle::Way::Drag:
            return painter.stroke({{0.85, 0.9}, {0.2, 0.4}});
        case FirstStyle::Way::Lines:
            painter.stroke({{0.15, 0.8}, {0.5, 0.2}});
            painter.stroke({{0.5, 0.2}, {0.85, 0.8}});
            return painter.stroke({{0.2, 0.6}, {0.8, 0.6}});
        case FirstStyle::Way::None:
            return;
    }
}

class Maker : ::Testing::Session {
public:
    explicit Maker(fs::path itsFolder) : folder(std::move(itsFolder)) {}

    bool run() {
        bool written = false;
        runProgram([&] {
            view = TheApp().openDocumentFile(folder / "room.vmx");
            if (!view) return;
            Platform::Testing::settle();
            Platform::Testing::key('1', CommandKey);  // what isn't stretched is drawn fastest
            saveChannels(folder / "screenshots/channels.png");
            if (StyleLib* const library = makeLibrary()) {
                MakeHelpPictures(*view, folder);
                written = CloseStyleLibrary(library);
            }
        });
        return written;
    }

private:
    // Depths and materials side by side, as the program shows them.
    void saveChannels(const fs::path& file) const {
        constexpr int width = 516, height = 344;
        const double scale = double(width) / view->document().width();
        const Point corner = ::Testing::onWorkspace(*view, 0, 0);
        const auto channel = [&](char32_t itsKey) {
            Platform::Testing::key(itsKey, CommandKey | OptionKey);
            const Image screen = Platform::Testing::screen();
            BitmapContext room(width, height, PixelForm::Rgbx);
            room.drawImage(
                {-corner.x * scale, -corner.y * scale, screen.width() * scale, screen.height() * scale},
                screen);
            return room.image();
        };
        BitmapContext both(2 * width, height, PixelForm::Rgbx);
        both.drawImage({0, 0, width, height}, channel('2'));
        both.drawImage({width, 0, width, height}, channel('3'));
        ImageExporter("PNGf"_code, file).write(both.image());
        Platform::Testing::key('1', CommandKey | OptionKey);
    }

    // It is open meanwhile: some of its styles go by others.
    StyleLib* makeLibrary() const {
        fs::create_directories(folder / "styles");
        MakeStylePictures(view->document(), folder / "styles");
        StyleLib* const library = TheApp().lasting<StyleLibraries>().create(folder / "styles.xml");
        if (!library) return nullptr;
        const Zuv::Handle<StyleCat> given = library->categories().front();
        library->setName(FirstLibraryName);
        library->setDesc(L"Settings to begin with, for all tools");
        library->setInt(L"LibID", 1);  // the selector's first state names it
        for (const FirstStyle& row : FirstStyles(folder / "styles")) make(*library, row);
        library->removeCategory(*given);
        return library;
    }

    void make(StyleLib& library, const FirstStyle& row) const {
        ResetAllTools();
        ClearLocks();
        SetRecolourColour({214, 84, 40});
        row.setUp();
        ApplyToolPanels();

        StyleCat* category = library.findCategory(row.category);
        if (!category) category = library.addCategory(nullptr, row.category);
        TsvStyle* const style = category->addStyle(row.name);
        style->setDesc(row.description);
        for (const wchar_t* fields : {L"FldActive", L"FldAvail"}) style->setInt(fields, int(row.fields));
        if (row.way != FirstStyle::Way::None) {
            const std::wstring picture = L"styles/" + std::wstring(row.category) + L" " + row.name + L".png";
            const RoomPainter painter(*view, cornerOf(row.place), Side, Side);
            paint(painter, row.way);
            painter.savePicture(folder / picture);
            style->setString(L"ThumbFile", picture);
        }
        style->readStyleKeys();
        SettingsStore(style).saveTools();
    }

    const fs::path folder;
    VumoView* view = nullptr;
};

}  // namespace

int main(int argc, char** argv) {
    int own = 1;  // the folder is no file to open
    const Application application(own, argv, Starts::Unseen);
    if (argc != 2) return std::fputs("makestyles FOLDER\n", stderr), 2;
    Platform::Testing::setWorkspaceSize(1900, 1200);
    return Maker(fs::absolute(argv[1])).run() ? 0 : 1;
}

/*
 * Goes through the painting tools on a rendered room and takes a picture at each stage. The
 * viewer's tests run first as a separate program and leave the room in the home folder, from which
 * this program then opens it.
 */
#include "tessavel/tests/journey.h"

#include "tessavel/tools/settingswindows.h"
#include "tvlmain/toolboxstate.h"

// From a model to a painted picture: what both programs exist for.

namespace {

class PaintedRoom : public Journey {
protected:
    // The viewer's own journey, which leaves the picture in the home folder.
    static void renderModels() { ASSERT_EQ(std::system(TARVEK_TESTS " --gtest_filter=Journey.*"), 0); }

    static void takeColour(int red, int green, int blue) {
        const Window picker = TheApp().lasting<ColourTexture>().window();
        if (!picker.isVisible()) use(L"Colour");
        for (const auto& [field, value] : {std::pair{6, red}, {9, green}, {12, blue}}) {
            click(picker.findControl({program().signature, field}), 2);
            type(std::to_wstring(value) + L"\r");
        }
        ASSERT_EQ(Toolbox().recolourColour,
                  (RgbPixel{std::uint8_t(red), std::uint8_t(green), std::uint8_t(blue)}));
    }

    const fs::path pictures = fs::path(TEST_DATA) / "../../../samples/pictures";
};

TEST_F(PaintedRoom, FromAModel) {
    // Has to come first, since the file opened below is one that this run writes.
    renderModels();
    setWorkspaceSize(1280, 800);
    useProgram([&](CTessavelApp& app) {
        VumoView* view = openFromMenu(app, home / "Rendered room.vmx");
        ASSERT_TRUE(view);
        see("render");
        use(L"Colour");
        see("colour");
        use(L"Texture", 2);
        see("texture");
        use(L"Cutout");
        see("cutout");
        use(L"Light");
        see("light");
        use(L"Fade", 2);
        see("fade");
        // Marks the document as unchanged, so that there is nothing to save when the program ends.
        view->document().setModified(false);
    });
}

}  // namespace

#include "tessavel/journeys/tests/journey.h"

#include "platform/files.h"
#include "platform/runloop.h"
#include "platform/safefile.h"
#include "tessavel/tools/brush/setbrush.h"
#include "tessavel/tools/settingswindows.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/toolboxstate.h"

// From a model to a painted picture: what both programs exist for.

namespace {

class PaintedRoom : public Journey {
protected:
    // One of the viewer's own journeys, which leaves its picture in the home folder.
    static void render(const std::string& journey) {
        ASSERT_EQ(std::system((TARVEK_TESTS " --gtest_filter=Journey." + journey).c_str()), 0);
    }

    static void takeColour(RgbPixel colour) {
        use(L"Colour and texture");
        const Window picker = TheApp().lasting<ColourTexture>().window();
        ASSERT_TRUE(picker.isVisible());
        const struct {
            int field, value;
        } numbers[] = {{6, colour.red}, {9, colour.green}, {12, colour.blue}};
        for (const auto& [field, value] : numbers) {
            click(picker.findControl({program().signature, field}), 2);
            type(std::to_wstring(value) + L"\r");
        }
        use(L"Colour and texture");  // it would lie over the picture
        EXPECT_EQ(Toolbox().recolourColour, colour);
    }
    // Answers the dialog that the button opens.
    static void chooseFile(const std::wstring& button, const fs::path& file) {
        whenAsked([&] { EXPECT_TRUE(answer({file})); });
        use(button);
    }
    static void newLayer(const std::wstring& name, const std::wstring& blending) {
        use(L"New layer");
        whenAsked([&] { type(name + L"\r"); });
        use(L"Name and notes");
        if (!blending.empty()) choose(L"How the selected layers mix with what lies below them", blending);
    }
    void clickAt(int x, int y) const { click(at(*view, x, y)); }

    // White surfaces take colours as they take light: multiplied.
    void paintSurfaces() {
        newLayer(L"Colours", L"Multiply");
        const struct {
            const wchar_t* material;
            PixelPoint at;
            RgbPixel colour;
        } surfaces[] = {
            {L"Blue wall", {96, 162}, {112, 160, 152}}, {L"Wall", {681, 260}, {255, 242, 220}},
            {L"Sofa", {291, 299}, {214, 196, 166}},     {L"Cushions", {205, 236}, {232, 164, 62}},
            {L"Walnut", {466, 304}, {140, 92, 60}},     {L"Clay pot", {476, 248}, {204, 116, 78}},
            {L"Leaves", {482, 182}, {96, 142, 72}},     {L"Lamp shade", {29, 101}, {255, 236, 196}},
            {L"Books", {384, 318}, {150, 60, 60}},
        };
        use(L"Fill");
        use(L"Only what hangs together");
        use(L"Lock material");
        for (const auto& [material, place, colour] : surfaces) {
            EXPECT_EQ(view->document().materialNameCopy(view->document().baseMaterialAt(place.x, place.y)),
                      material);
            takeColour(colour);
            clickAt(place.x, place.y);
        }
        see("surfaces");
    }

    void layBoardsAndRug() {
        use(L"Texture");
        use(L"Colour and texture");
        choose(L"What the texture is made of", L"Picture");
        see("texture");
        const struct {
            const char* picture;
            const wchar_t* width;
            PixelPoint at;
        } surfaces[] = {{"boards.png", L"50", {681, 474}}, {"rug.png", L"17", {388, 455}}};
        for (const auto& [picture, width, place] : surfaces) {
            chooseFile(L"Choose the picture", pictures / picture);
            enter(L"In the scene, at scale 1", width);
            see(fs::path(picture).stem().string() + "-chosen");
            use(L"Colour and texture");
            clickAt(place.x, place.y);
            see(fs::path(picture).stem());
            use(L"Colour and texture");
        }
        use(L"Colour and texture");
        use(L"Texture");
    }

    void plantGarden() {
        newLayer(L"Garden", {});
        takeColour({168, 204, 232});
        clickAt(622, 55);
        takeColour({132, 160, 88});
        clickAt(622, 133);
        see("garden");
        use(L"Unlock all");  // cutouts would keep to the ground, too
        use(L"Cutout");
        chooseFile(L"Choose the picture or 3D model to be placed", pictures / "tree.png");
        choose(L"What the size measures", L"Height");
        enter(L"Its size in the scene", L"230");
        clickAt(588, 112);
        see("tree");
        use(L"Multiple cutout");
        choose(L"How they stand", L"Line");
        use(L"Tool settings");
        enter(L"How many stand in a line, or side by side", L"4");
        see("trees-chosen");
        use(L"Tool settings");
        drag(at(*view, 618, 110), at(*view, 748, 114));
        see("trees");
    }

    void furnish() {
        use(L"Cutout");
        chooseFile(L"Choose the picture or 3D model to be placed", pictures / "../styles/painting.png");
        choose(L"How it stands", L"On surface");
        choose(L"What the size measures", L"Width");
        enter(L"Its size in the scene", L"39.4");
        see("painting-chosen");
        clickAt(271, 111);
        see("painting");

        chooseFile(L"Choose the picture or 3D model to be placed", pictures / "palm.png");
        choose(L"How it stands", L"Faces you");
        choose(L"What the size measures", L"Height");
        enter(L"Its size in the scene", L"66");
        use(L"Cast a shadow");
        clickAt(115, 309);
        see("palm");

        takeColour({250, 240, 215});
        use(L"Text");
        use(L"The text");
        type(L"Sunday");
        use(L"Cast a shadow");
        choose(L"How it stands", L"On surface");
        enter(L"Its size in the scene", L"34");
        see("text-chosen");
        clickAt(426, 98);
        see("text");
    }

    void addHaze() {
        newLayer(L"Haze", {});
        use(L"Fill");
        takeColour({236, 236, 224});
        use(L"Fade");
        use(L"Grain and fade");
        enter(L"Where paint is most faded", L"180");
        enter(L"Where paint doesn’t fade", L"700");
        see("fade");
        use(L"Grain and fade");
        clickAt(390, 390);
        use(L"Fade");
        enter(L"How much the selected layers cover, in percent", L"70");
        see("haze");
        // The garden has its own sky: it goes above.
        auto& list = TheApp().lasting<LayerManager>().list();
        const Rect second = list.rowRect(3);
        click(View::convert({120, second.y + second.height / 2}, list.listView(), {}));
        use(L"Move up");
        EXPECT_EQ(view->document().layers.back().name, L"Garden");
        see("ordered");
    }

    void inkEdges() {
        newLayer(L"Ink", L"Multiply");
        takeColour({70, 48, 40});
        use(L"Edge");
        use(L"With the fill");
        see("edge-chosen");
        clickAt(390, 390);
        see("ink");
    }

    void paintClouds() {
        newLayer(L"Clouds", {});
        use(L"Brush");
        use(L"Lock material");
        takeColour({255, 255, 255});
        use(L"Grain", 2);
        see("grain");
        use(L"Grain and fade");
        drag(at(*view, 601, 46), at(*view, 748, 58));
        see("clouds");
        use(L"Grain");
        use(L"Unlock all");
    }

    void lightLamp() {
        newLayer(L"Light", L"Screen");
        use(L"Light");
        choose(L"Kind of light", L"Lamp");
        takeColour({255, 206, 130});
        enter(L"How far the lamp hangs before the surface that you click", L"14");
        see("light-chosen");
        drag(at(*view, 39, 130), at(*view, 169, 214));  // as far as it is to reach
        see("light");
    }

    void makeMistake() {
        use(L"Brush");
        takeColour({255, 0, 0});
        drag(at(*view, 260, 292), at(*view, 403, 325));
        see("mistake");
        use(L"Restore");
        enter(L"Size of the mark", L"70");
        see("restore-chosen");
        drag(at(*view, 254, 291), at(*view, 410, 326));
        see("restored");
    }

    void keepBrushAsStyle() {
        use(L"Brush");
        use(L"Rectangular");
        enter(L"Size of the mark", L"33");
        whenAsked([&] {
            see("styles");
            whenAsked([&] {
                type(L"Brush of the day");
                see("new-style");
                key(KeyChar::Return);
            });
            use(L"New style…");
            see("style-kept");
            use(L"Styles");  // the button closes what it has opened
        });
        use(L"Styles");
        use(L"Reset");
        EXPECT_NE(BrushPanel()->settings.brush.size, 33);
        whenAsked([&] {
            constexpr int icons = 11;
            const View list = Window::userFocus().findControl({program().signature, icons});
            click(View::convert({25, 25}, list, {}), 2);
        });
        use(L"Styles");
        EXPECT_EQ(BrushPanel()->settings.brush.size, 33);
        EXPECT_EQ(BrushPanel()->settings.brush.type, RectangularBrush);
        see("style-used");
    }

    void printToFile(const fs::path& file) {
        EXPECT_TRUE(chooseFromMenuBar("prnt"_code));
        const Bounds sheet = Window::first().bounds(WindowPart::Content);
        click(Point{sheet.left + 300.0, sheet.top + 129.0}, 3);  // the field with the file's name
        type(textFromPath(file));
        see("print");
        key(KeyChar::Return);
        EXPECT_TRUE(fs::exists(file));
    }

    const fs::path pictures = fs::path(SAMPLES) / "pictures";
    VumoView* view = nullptr;
};

TEST_F(PaintedRoom, FromAModel) {
    render("FromAModelToADepthImage");
    const fs::path painted = home / "Painted room.vmx";
    TestDocument saved;
    int cutouts = 0;
    setWorkspaceSize(1280, 800);
    useProgram([&](CTessavelApp& app) {
        view = openFromMenu(app, home / "Rendered room.vmx");
        ASSERT_TRUE(view);
        see("render");
        paintSurfaces();
        layBoardsAndRug();
        plantGarden();
        furnish();
        addHaze();
        inkEdges();
        paintClouds();
        lightLamp();
        makeMistake();
        keepBrushAsStyle();

        saveUnderNewName(painted);
        exportAs(fileKind(L".png"), home / "Painted room.png");
        exportAs(fileKind(L".psd"), home / "Painted room.psd");
        printToFile(home / "Painted room.pdf");
        keep(view->document(), saved);
        cutouts = PlacedCutouts(view->document())->cutoutCount();
        EXPECT_EQ(cutouts, 8);
        key('q', CommandKey);
    });
    // The finished sample is a copy of it.
    fs::copy_file(painted, fs::path(BUILD_FOLDER) / "journey" / painted.filename(),
                  fs::copy_options::overwrite_existing);
    for (const char* format : {".png", ".psd", ".pdf"})
        EXPECT_TRUE(fs::exists(fs::path(painted).replace_extension(format))) << format;
    useProgram([&](CTessavelApp& app) {
        view = openFromMenu(app, painted);
        ASSERT_TRUE(view);
        see("again");
        const VumoDocument& document = view->document();
        ASSERT_EQ(document.layers.size(), saved.layers.size());
        for (std::size_t i = 0; i < saved.layers.size(); ++i)
            ExpectSameLayer(document.layers[i], saved.layers[i]);
        EXPECT_EQ(PlacedCutouts(document)->cutoutCount(), cutouts);
        key('q', CommandKey);
    });
}

TEST_F(PaintedRoom, FromADrawing) {
    render("FromADrawingToAPanorama");
    const fs::path painted = home / "Painted panorama.vmp";
    TestDocument saved;
    setWorkspaceSize(1280, 800);
    useProgram([&](CTessavelApp& app) {
        view = openFromMenu(app, home / "Drawn room.vmp");
        ASSERT_TRUE(view);
        see("render");
        const Rect room = view->contentView().bounds();
        const auto in = [&](double x, double y) {
            return View::convert({std::floor(room.width * x), std::floor(room.height * y)},
                                 view->contentView(), {});
        };
        newLayer(L"Colours", L"Multiply");
        use(L"Fill");
        use(L"Lock material");
        takeColour({226, 190, 140});
        click(in(0.5, 0.3));
        see("wall");
        use(L"Texture");
        use(L"Colour and texture");
        choose(L"What the texture is made of", L"Picture");
        chooseFile(L"Choose the picture", pictures / "boards.png");
        use(L"Colour and texture");
        click(in(0.35, 0.93));
        see("boards");
        use(L"Texture");
        use(L"Unlock all");

        saveUnderNewName(painted);
        keep(view->document(), saved);
        key('q', CommandKey);
    });
    useProgram([&](CTessavelApp& app) {
        view = openFromMenu(app, painted);
        ASSERT_TRUE(view);
        see("again");
        // Edges of faces have copies on others, which are made alike.
        const int face = saved.height();
        int changed = 0;
        for (int y = 1; y < face - 1; ++y)
            for (int x = 0; x < saved.width(); ++x)
                changed += x % face % (face - 1) != 0 &&
                           !(view->document().compositeColourAt(x, y) == saved.compositeColourAt(x, y));
        EXPECT_EQ(changed, 0);
        key('q', CommandKey);
    });
}

// What is done to one picture is done to all in a folder.
TEST_F(PaintedRoom, ScriptPaintsAFolder) {
    const fs::path album = home / "album", script = home / "walls.txt";
    fs::create_directory(album);
    for (const char* name : {"room.vmx", "room.vmp"}) fs::rename(home / name, album / name);
    ASSERT_EQ(replaceFile(script, "material \"Blue wall\" \"First Styles\" Fills \"Paint a wall\"\n"),
              NoError);
    useProgram([&](CTessavelApp& app) {
        const auto blueAt = [&](const char* name, PixelPoint pixel) {
            view = openFromMenu(app, album / name);
            const int blue = view->document().compositeColourAt(pixel.x, pixel.y).blue;
            key('w', CommandKey);
            return blue;
        };
        const PixelPoint wall{640, 120};
        const int before = blueAt("room.vmx", wall);
        Timer whichFolder([&] { EXPECT_TRUE(answer({album})); });
        whenAsked([&] {
            EXPECT_TRUE(answer({script}));
            whichFolder.fireIn(0);
        });
        EXPECT_TRUE(chooseFromMenuBar("rCmf"_code));
        see("done");
        EXPECT_LT(blueAt("room.vmx", wall), before - 40) << "the colour is red";
    });
}

}  // namespace

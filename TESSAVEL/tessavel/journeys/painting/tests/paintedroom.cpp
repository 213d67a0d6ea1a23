/*
 * Plays whole working sessions through the program's windows, menus, keys and mouse: a rendered
 * model and a drawn panorama are painted, saved, opened again and compared, and a script paints a
 * folder. The steps of PaintedRoom take over the tools, locks, colour and selected layer that
 * earlier steps left, so they can't be reordered freely. Files pass from step to step through the
 * home folder. What was saved is kept in a TestDocument, against which the reopened picture is
 * measured.
 */
#include "tessavel/journeys/painting/tests/exported.h"
#include "tessavel/journeys/tests/journey.h"

#include "platform/runloop.h"
#include "platform/safefile.h"
#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/testing/waystopaint.h"
#include "tessavel/tools/brush/setbrush.h"
#include "tessavel/tools/settingswindows.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/pathtext.h"

// From a model to a painted picture: what both programs exist for.

namespace {

// The steps that the tests are made of. view isn't owned: it is the picture in front, set by
// makePictureFrom and by the tests after an opening, and has to be set before anything clicks into
// the picture.
class PaintedRoom : public Journey {
protected:
    // What hangs and stands in the room lies beside its picture, which then names it without a folder.
    PaintedRoom() {
        // palm.png isn't among them: cutOutOfPhoto makes it from palm.jpg. Overwriting lets a
        // second run start in a folder that still has the first one's files.
        for (const char* name : {"boards.png", "hills.png", "palm.jpg", "rug.png", "tree.png"})
            fs::copy_file(fs::path(SAMPLES) / "pictures" / name, home / name,
                          fs::copy_options::overwrite_existing);
    }

    // One of the viewer's own journeys, which leaves its picture in the home folder.
    static void render(const std::string& journey) {
        // A failed assertion leaves only this function; the test that called it goes on.
        ASSERT_EQ(std::system((TARVEK_TESTS " --gtest_filter=Journey." + journey).c_str()), 0);
    }

    // Needs the picker closed, since the same button opens and closes it. For {255, 206, 130} it
    // types 255 into field 6, 206 into 9 and 130 into 12; the double click selects the old number,
    // so that typing replaces it, and Return enters the new one.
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
        // Arranged before the button is pressed, because the press brings up the dialog that this
        // answers.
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

    // One answer goes through the whole dialog, and chooseFile arranges another within it for the
    // file. The new picture is in front afterwards, so view has to be taken anew.
    void makePictureFrom(const fs::path& image) {
        whenAsked([&] {
            constexpr int kinds = 101;
            click(Window::first().findControl({program().signature, kinds}));  // the middle one
            use(L"Next");
            chooseFile(L"Choose…", image);
            see("new-picture");
            use(L"Create");
        });
        EXPECT_TRUE(chooseFromMenuBar("new "_code));
        view = TheApp().frontDocumentView();
    }

    // What stands before a wall on a photo becomes a picture with nothing around it.
    void cutOutOfPhoto(const fs::path& photo, const fs::path& plant) {
        makePictureFrom(photo);
        use(L"Fill");
        use(L"Only what hangs together");
        use(L"Lock colour");
        takeColour({255, 255, 255});
        clickAt(30, 100);
        see("wall");
        clickAt(30, 690);
        see("plant");
        use(L"Unlock all");
        exportAs(fileKind(L".png"), plant);
        // The picture itself is given up unsaved: only palm.png, which furnish needs, is to
        // remain.
        key('w', CommandKey);
        constexpr int dontSave = 3;
        EXPECT_TRUE(answer(dontSave));
    }

    // White surfaces take colours as they take light: multiplied.
    void paintSurfaces() {
        newLayer(L"Colours", L"Multiply");
        const struct {
            const wchar_t* material;
            PixelPoint at;
            RgbPixel colour;
        } surfaces[] = {
            {L"Blue wall", {96, 162}, {112, 160, 152}},    {L"Wall", {681, 260}, {255, 242, 220}},
            {L"Sofa", {291, 299}, {214, 196, 166}},        {L"Cushions", {205, 236}, {232, 164, 62}},
            {L"Walnut", {466, 304}, {140, 92, 60}},        {L"Clay pot", {476, 248}, {204, 116, 78}},
            {L"Leaves", {482, 182}, {96, 142, 72}},        {L"Lamp shade", {29, 101}, {255, 236, 196}},
            {L"Red cushion", {353, 222}, {198, 84, 60}},   {L"Red books", {384, 318}, {150, 60, 60}},
            {L"Yellow books", {378, 304}, {232, 186, 96}},
        };
        use(L"Fill");
        use(L"Lock material");
        // The material's name is checked first, so a changed model shows up as a wrong name and
        // not just as paint on the wrong thing. The lock then keeps the fill to the material that
        // was clicked.
        for (const auto& [material, place, colour] : surfaces) {
            EXPECT_EQ(view->document().materialNameCopy(view->document().baseMaterialAt(place.x, place.y)),
                      material);
            takeColour(colour);
            clickAt(place.x, place.y);
        }
        see("surfaces");
    }

    // Works on the layer Colours with Fill and Lock material still on from paintSurfaces. The
    // picker is open while a picture is chosen, closed for the click into the view and opened
    // again for the next round. The last two presses close it and turn the texture off, so that
    // later fills are plain colour.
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
            chooseFile(L"Choose the picture", home / picture);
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

    // The first two clicks still fill by material, for sky and ground. One tree is placed alone
    // and then four in a line, which makes five of the eight cutouts that the test counts later.
    void plantGarden() {
        newLayer(L"Garden", {});
        takeColour({168, 204, 232});
        clickAt(622, 55);
        takeColour({132, 160, 88});
        clickAt(622, 133);
        see("garden");
        use(L"Unlock all");  // cutouts would keep to the ground, too
        use(L"Cutout");
        chooseCutout("tree.png", L"Faces you", L"Height", L"100");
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

    // Needs the cutout tool in use. The measure is chosen before the size, since the number counts
    // for it: Height with 66 makes the palm 66 high.
    void chooseCutout(const char* picture, const wchar_t* stands, const wchar_t* measure,
                      const wchar_t* size) {
        chooseFile(L"Choose the picture or 3D model to be placed", home / picture);
        choose(L"How it stands", stands);
        choose(L"What the size measures", measure);
        enter(L"Its size in the scene", size);
        see(fs::path(picture).stem().string() + "-chosen");
    }
    // Only gets the text ready; the caller's next click places it.
    static void writeOnWall(const wchar_t* text, const wchar_t* width) {
        takeColour({250, 240, 215});
        use(L"Text");
        use(L"The text");
        type(text);
        choose(L"How it stands", L"On surface");
        enter(L"Its size in the scene", width);
    }

    // Adds the other three cutouts: hills, palm and text. The shadow is turned on for the palm
    // alone and off again before the text.
    void furnish() {
        use(L"Cutout");
        chooseCutout("hills.png", L"On surface", L"Width", L"41.5");
        clickAt(273, 111);
        see("hills");
        chooseCutout("palm.png", L"Faces you", L"Height", L"66");
        use(L"Cast a shadow");
        clickAt(112, 322);  // so far from the wall that its leaves stay before it
        see("palm");
        use(L"Cast a shadow");
        writeOnWall(L"Sunday", L"50");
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
        selectLayer(L"Garden");
        // One step is enough: Haze was the last layer added, and Garden lay right below it. layers
        // runs from the bottom up, so its last entry is the topmost.
        use(L"Move up");
        EXPECT_EQ(view->document().layers.back().name, L"Garden");
        see("ordered");
    }

    void inkEdges() {
        newLayer(L"Ink", L"Multiply");
        takeColour({70, 48, 40});
        use(L"Edge");
        const View slider = named(L"Outlines or bends");
        const Rect bounds = slider.bounds();
        drag(View::convert({bounds.width / 2, bounds.height / 2}, slider, {}),
             View::convert({0, bounds.height / 2}, slider, {}));  // round things stay smooth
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
        // Taken after the settings and before the stroke, so that only the clouds count as a
        // difference. More than 3000 parts of colours have to change by over 8 levels, which takes
        // at least 1001 pixels.
        const std::string clear = ColoursShown(view->document());
        drag(at(*view, 601, 38), at(*view, 748, 46));
        EXPECT_GT(CountOthers(ColoursShown(view->document()), clear, 8), 3000) << "no clouds above the trees";
        see("clouds");
        use(L"Grain");
        use(L"Unlock all");
    }

    void lightLamp() {
        // Screen can only brighten what lies below, as light does.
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
        // Runs a little past both ends of the red stroke, from 254 to 410 against 260 to 403, so
        // that the ends are covered too.
        drag(at(*view, 254, 291), at(*view, 410, 326));
        see("restored");
    }

    void keepBrushAsStyle() {
        use(L"Brush");
        use(L"Rectangular");
        enter(L"Size of the mark", L"33");
        // The answers are nested: this one works in the list of styles, and the inner one waits
        // for the name that "New style…" asks for.
        whenAsked([&] {
            see("styles");
            whenAsked([&] {
                // Counts on through the process, so a repeated test doesn't give the same name
                // twice.
                static int day = 0;
                type(L"Brush of day " + std::to_wstring(++day));
                see("new-style");
                key(KeyChar::Return);
            });
            use(L"New style…");
            see("style-kept");
            use(L"Styles");  // the button closes what it has opened
        });
        use(L"Styles");
        use(L"Reset");
        // Shows that Reset took effect; otherwise the 33 found further down wouldn't prove that
        // the style brought it back.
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

    // Nothing of what was saved is fixed.
    void changeAgain() {
        // F8. It brings up the cutout list here and puts it away at the end.
        key(KeyChar::F1 + 7);
        CutoutListControl& cutouts = TheApp().lasting<CutoutManager>().list();
        constexpr int last = 8;  // half of it shows
        click(View::convert({120, cutouts.rowRect(last).y + 4}, cutouts.listView(), {}), 2);
        see("text-again");
        use(L"The text");
        key('a', CommandKey);
        type(L"Monday");
        see("other-text");
        key('r', CommandKey);
        see("text-changed");

        moveTo(at(*view, 118, 285));
        key('y');
        see("palm-handles");
        drag(at(*view, 118, 285), at(*view, 60, 400));
        see("palm-moved");
        clickAt(600, 480);
        selectLayer(L"Ink");
        choose(L"How the selected layers mix with what lies below them", L"Normal");
        see("ink-covers");
        key(KeyChar::F1 + 7);  // the cutouts would lie over the next picture
    }
    static void selectLayer(const std::wstring& name) {
        LayerListControl& list = TheApp().lasting<LayerManager>().list();
        const auto& layers = TheApp().frontDocumentView()->document().layers;
        int row = 2;  // below the cutouts
        // The list shows the topmost layer first, while layers begins with the lowest, so the
        // search runs backwards. With Colours, Garden and Haze, Haze has row 2 and Garden row 3. A
        // name that isn't there ends up one row below the last layer.
        for (auto layer = layers.rbegin(); layer != layers.rend() && layer->name != name; ++layer) ++row;
        const Rect place = list.rowRect(row);
        click(View::convert({120, place.y + place.height / 2}, list.listView(), {}));
    }

    // As a file for other programs keeps them: their names begin with the picture's, and placed cutouts and
    // their shadows have become layers, too.
    void expectLayersLike(TestDocument& painted) {
        const VumoDocument& document = view->document();
        // One more layer for the cutouts and one for their shadows. They lie above the painted
        // ones, so equal indices still match; the assertion keeps the loop within both lists.
        ASSERT_EQ(document.layers.size(), painted.layers.size() + 2);
        for (std::size_t i = 0; i < painted.layers.size(); ++i) {
            const DocumentLayer &layer = document.layers[i], &original = painted.layers[i];
            EXPECT_TRUE(layer.name.ends_with(original.name)) << Zuv::WideToUtf8(layer.name);
            EXPECT_EQ(layer.blendType, original.blendType);
            // The file keeps opacity in one byte: 70 percent is 178.5 of 255, and as 178 or 179 it
            // comes back off by about 0.002.
            EXPECT_NEAR(layer.opacity, original.opacity, 1.0 / 255);
        }
        const std::string colours = ColoursShown(painted);
        // Differences of up to 2 levels don't count; larger ones have to stay below one part in
        // 200.
        const int others = CountOthers(ColoursShown(view->document()), colours, 2);
        EXPECT_LT(others, int(colours.size()) / 200) << "not only where soft edges lie over each other";
    }

    void printToFile(const fs::path& file) {
        // Otherwise a file from an earlier run would pass the check at the end.
        fs::remove(file);
        EXPECT_TRUE(chooseFromMenuBar("prnt"_code));
        const Bounds sheet = Window::first().bounds(WindowPart::Content);
        click(Point{sheet.left + 300.0, sheet.top + 129.0}, 3);  // the field with the file's name
        type(Zuv::TextFromPath(file));
        see("print");
        key(KeyChar::Return);
        EXPECT_TRUE(fs::exists(file));
    }

    VumoView* view = nullptr;
};

TEST_F(PaintedRoom, FromAModel) {
    render("FromAModelToADepthImage");
    const fs::path painted = home / "Painted room.vmx";
    TestDocument saved;
    int cutouts = 0;
    // The steps click at fixed pixels, so what is in view must not depend on the screen.
    setWorkspaceSize(1280, 800);
    useProgram([&](CTessavelApp& app) {
        // Comes first, as it sets view to a picture of its own, and palm.png must be there when
        // furnish places it.
        cutOutOfPhoto(home / "palm.jpg", home / "palm.png");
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
        const std::string shown = ColoursShown(view->document());
        // Compared inside EXPECT_TRUE, since EXPECT_EQ would print the bytes of both pictures when
        // they differ.
        EXPECT_TRUE(ColoursInImage(home / "Painted room.png") == shown);
        EXPECT_TRUE(ColoursInPdf(home / "Painted room.pdf") == shown);
        // One tree, four in a line, hills, palm and text: 1 + 4 + 1 + 1 + 1 = 8.
        cutouts = PlacedCutouts(view->document())->cutoutCount();
        EXPECT_EQ(cutouts, 8);
        key('q', CommandKey);
    });
    // From there it becomes a sample.
    fs::copy_file(painted, fs::path(BUILD_FOLDER) / "journey/paintedroom.vmx",
                  fs::copy_options::overwrite_existing);
    useProgram([&](CTessavelApp& app) {
        view = openFromMenu(app, painted);
        ASSERT_TRUE(view);
        see("again");
        const VumoDocument& document = view->document();
        ASSERT_EQ(document.layers.size(), saved.layers.size());
        for (std::size_t i = 0; i < saved.layers.size(); ++i)
            ExpectSameLayer(document.layers[i], saved.layers[i]);
        EXPECT_EQ(PlacedCutouts(document)->cutoutCount(), cutouts);

        const ::Testing::KeptPicture opened(view->document());
        changeAgain();
        const ::Testing::KeptPicture changed(view->document());
        int undone = 0;
        // Undoes until the document counts as unmodified and notes how often, so that exactly as
        // many redos must bring the changes back.
        for (; view->macDocument().isModified(); ++undone) key('z', CommandKey);
        opened.expectIn(view->document());
        while (undone--) key('z', CommandKey | ShiftKey);
        changed.expectIn(view->document());
        const std::string shown = ColoursShown(view->document());
        key('s', CommandKey);
        view->macDocument().closeWindows();
        // Closing the windows ends the old view, so the pointer has to be set again.
        view = openFromMenu(app, painted);
        // The moved palm is drawn anew, and rounds otherwise where it meets the floor.
        EXPECT_LT(CountOthers(ColoursShown(view->document()), shown, 0), 100);
        view->macDocument().closeWindows();

        makePictureFrom(home / "Painted room.psd");
        see("layers-elsewhere");
        expectLayersLike(saved);
        view->macDocument().closeWindows();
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
        // Gives a point as shares of the view, because a panorama's pixels don't lie in the view
        // as those of a flat picture do. Rounded down to whole points: 0.5 of 801 is 400.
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
        chooseFile(L"Choose the picture", home / "boards.png");
        use(L"Colour and texture");
        click(in(0.35, 0.93));
        see("boards");
        use(L"Texture");
        use(L"Unlock all");
        use(L"Cutout");  // a drawing's lengths have no unit: these are its own, millimetres
        chooseCutout("hills.png", L"On surface", L"Width", L"1054");
        click(in(0.53, 0.405));
        see("hills");
        chooseCutout("tree.png", L"Faces you", L"Height", L"1600");
        use(L"Cast a shadow");
        click(in(0.3, 0.8));
        see("tree");
        use(L"Cast a shadow");
        writeOnWall(L"Sunday", L"900");
        click(in(0.35, 0.3));
        see("text");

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
        // Rows 0 and face - 1 are left out by the loop, the columns by the remainders. With faces
        // 512 wide, x = 511 gives 511 % 511 = 0 and x = 512 gives 0 % 511 = 0, so both sides of a
        // seam are skipped.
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
        // Opens the picture, reads the pixel and closes it again, so that the script finds it
        // closed and the second call reads what the file then holds.
        const auto blueAt = [&](const char* name, PixelPoint pixel) {
            view = openFromMenu(app, album / name);
            const int blue = view->document().compositeColourAt(pixel.x, pixel.y).blue;
            key('w', CommandKey);
            return blue;
        };
        takeColour({255, 0, 0});
        const PixelPoint wall{640, 120};
        const int before = blueAt("room.vmx", wall);
        // Two dialogs come one after the other: for the script's file, then for the folder. The
        // timer is started only once the first is answered, and fires when the run loop turns
        // again, with the second one up.
        Timer whichFolder([&] { EXPECT_TRUE(answer({album})); });
        whenAsked([&] {
            EXPECT_TRUE(answer({script}));
            whichFolder.fireIn(0);
        });
        EXPECT_TRUE(chooseFromMenuBar("rCmf"_code));
        see("done");
        EXPECT_LT(blueAt("room.vmx", wall), before - 40);
    });
}

}  // namespace

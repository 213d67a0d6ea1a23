/*
 * Drives the materials palette as a user would, with clicks, keys and answers to dialogs, and
 * checks the document behind it. Each test opens a small document with known materials inside
 * runProgram, acts on rows and controls, and compares names, colours, links or pixels afterwards.
 * Between them they cover renaming, merging, recolouring and links, including refused names and
 * cancelled dialogs. The rows are addressed by number, so the tests depend on how the names sort.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "platform/control.h"
#include "platform/files.h"
#include "platform/program.h"
#include "platform/safefile.h"
#include "platform/testing/driver.h"
#include "tessavel/materials/materialswindow.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/rastexpo/rasterexport.h"

using namespace Platform;
using namespace Platform::Testing;
namespace fs = std::filesystem;

namespace {

// Gives the tests a session of the program, a document with three named materials and shortcuts to
// the palette's controls.
class MaterialsWindow : public testing::Test, protected ::Testing::Session {
protected:
    // Upper half oak, lower half wall.
    Zuv::Handle<MacVumoDocument> openWithMaterials(int kind) {
        const auto document = Zuv::MakeHandle<MacVumoDocument>();
        const bool isPanorama = kind == NewDocumentParams::CubeMap;
        // A cube map has six square faces: 6 times 64 is 384.
        document->createNew(BlankParams(isPanorama ? 384 : 64, 64, kind));
        document->addMaterial(Oak, L"Oak", {120, 80, 40}, false);
        document->addMaterial(Wall, L"wall", {200, 200, 200}, false);
        document->addMaterial(Air, L"Air", {0, 0, 255}, false);
        {
            // The access to the pixels ends with this block, before the document is prepared for
            // editing.
            TileBitmapAccess<std::uint16_t> pixels(document->baseMaterial);
            for (int y = 0; y < 64; ++y)
                for (int x = 0; x < document->width(); ++x) pixels.write(x, y, y < 32 ? Oak : Wall);
        }
        document->layers.clear();
        document->prepareForEditing();
        ::Testing::openInWindow(document);
        return document;
    }
    CWndMatInfo& palette() { return app.lasting<CWndMatInfo>(); }
    Control control(int id) { return Control(palette().window().findControl({program().signature, id})); }
    void clickRow(int row, std::uint32_t modifiers = 0) {
        // 60 from the left lies beyond the square of colour, which is as wide as the row is high,
        // and so meets the name.
        const Rect place = palette().list().rowRect(row);
        click(View::convert(Point{place.x + 60, place.y + place.height / 2}, palette().list().listView(), {}),
              1, modifiers);
    }
    static void clickInFrontWindow(double x, double y) {
        // Hidden windows may come first in the order, so they are passed over. The loop relies on
        // one being visible.
        Window front = Window::first();
        while (!front.isVisible()) front = front.next();
        const Bounds place = front.bounds(WindowPart::Content);
        click(Point{place.left + x, place.top + y});
    }
    static void keepPicture(const char* name) {
        // Pictures are saved only when the environment variable PICTURES names a folder; otherwise
        // the tests leave none behind.
        if (const char* folder = std::getenv("PICTURES")) savePicture(fs::path(folder) / name);
    }
    void rename(const std::wstring& name) {
        // The triple click selects the old name, so that typing replaces it; Return then ends the
        // typing, which triggers the renaming.
        click(control(NameField), 3);
        type(name);
        key(KeyChar::Return);
    }

    // Air is beyond 255 on purpose of range: cut to one byte it would become 44 and no longer be
    // found.
    static constexpr std::uint16_t Oak = 3, Wall = 4, Air = 300;
    static constexpr int NameField = 3, Colour = 4, Merge = 5, Link = 6;
};

TEST_F(MaterialsWindow, NamesAreUniqueAndStayWithUndo) {
    runProgram([&] {
        const auto document = openWithMaterials(NewDocumentParams::Plan);
        ASSERT_TRUE(chooseFromMenuBar("mtOn"_code));
        EXPECT_FALSE(control(Link).isVisible()) << "only panoramas lead somewhere";
        EXPECT_FALSE(control(NameField).isEnabled());
        // Oak is in row 2 here and the wall in row 3.
        clickRow(2);
        // In turn: the wall's name in capitals, nothing, blanks alone, and 32 characters, one more
        // than allowed.
        for (const auto* refused : {L"WALL", L"", L"  ", L"12345678901234567890123456789012"}) {
            rename(refused);
            EXPECT_EQ(document->materialNameCopy(Oak), L"Oak");
            EXPECT_EQ(control(NameField).text(), L"Oak");
        }
        // Refused names must leave no trace, not even a mark that the document needs saving.
        EXPECT_FALSE(document->isModified());
        rename(L" Zebra wood ");
        EXPECT_EQ(document->materialNameCopy(Oak), L"Zebra wood");
        EXPECT_EQ(palette().list().getSelectedItems(), NSSList::Items{Oak});
        EXPECT_EQ(palette().list().rowOfItem(Oak), 2) << "capitals come first";

        // The click that ends the typing finds the rows where they were.
        click(control(NameField), 3);
        // No Return here: the click on row 3 is what ends the typing. By its new name Oak belongs
        // in row 3, below the wall, but the click must still meet the wall, because the list is
        // sorted again only after the event.
        type(L"zebra");
        clickRow(3);
        EXPECT_EQ(palette().list().getSelectedItems(), NSSList::Items{Wall});
        EXPECT_EQ(palette().list().rowOfItem(Oak), 3);

        // Undo takes back the levels but not the renaming, so the document must still count as
        // modified.
        DoDocumentOperation(document->paintingState, DocumentOperation::AutoLevels);
        DoDocumentOperation(document->paintingState, DocumentOperation::Undo);
        EXPECT_TRUE(document->isModified()) << "the new name isn't in the file";
        document->setModified(false);
    });
}

TEST_F(MaterialsWindow, MergesWhatIsSelected) {
    runProgram([&] {
        const auto document = openWithMaterials(NewDocumentParams::Plan);
        palette().show();
        clickRow(2);
        // One material alone can't be merged; the click with the command key adds the second.
        EXPECT_FALSE(control(Merge).isEnabled());
        clickRow(3, CommandKey);
        // The answer is prepared before the click, since the alert is waited for within the
        // command. Button 2 cancels, and the wall must still be there.
        whenAsked([] { EXPECT_TRUE(answer(2)); });
        click(control(Merge));
        EXPECT_TRUE(document->hasMaterial(Wall) && !document->isModified());
        whenAsked([] { EXPECT_TRUE(answer(1)); });
        click(control(Merge));
        // This point is in the lower half, which was wall. It turns to Oak because Oak's row comes
        // first.
        EXPECT_EQ(document->compositeMaterialAt(5, 60), Oak);
        EXPECT_FALSE(document->hasMaterial(Wall));
        EXPECT_EQ(palette().list().getSelectedItems(), NSSList::Items{Oak});

        document->setModified(false);
        document->close();
        // Lets the events of the closing run, after which the palette must have let go of the
        // document.
        settle();
        EXPECT_EQ(palette().list().rowCount(), 0);
    });
}

TEST_F(MaterialsWindow, AllSelectedOnesTakeThePickedColour) {
    runProgram([&] {
        const auto document = openWithMaterials(NewDocumentParams::Plan);
        palette().show();
        clickRow(2);
        clickRow(3, CommandKey);
        click(control(Colour));
        settle();
        keepPicture("colour.png");
        // Which colour lies there isn't checked, only that it differs from Oak's old one and that
        // both selected materials get the same.
        clickInFrontWindow(40, 60);  // among the basic colours
        keepPicture("picked.png");
        ASSERT_TRUE(answer(1));
        const RgbPixel picked = document->materialColour(Oak);
        EXPECT_NE(picked, (RgbPixel{120, 80, 40}));
        EXPECT_EQ(document->materialColour(Wall), picked);
        // Air wasn't selected, so it must keep its colour.
        EXPECT_EQ(document->materialColour(Air), (RgbPixel{0, 0, 255}));
        EXPECT_EQ(document->materialNameCopy(Wall), L"wall");
        EXPECT_TRUE(document->changedBeyondUndo);

        click(control(Colour));
        // Cancelled this time: the colour picked before must stay.
        ASSERT_TRUE(answer(2));
        EXPECT_EQ(document->materialColour(Oak), picked);
        document->setModified(false);
    });
}

TEST_F(MaterialsWindow, LinksLeadFromThePanoramasMovie) {
    const fs::path movie = fs::temp_directory_path() / "links.mov";
    runProgram([&] {
        const auto document = openWithMaterials(NewDocumentParams::CubeMap);
        palette().show();
        clickRow(2);
        // Typed without a click into a field, as the dialog starts in the one for the address.
        whenAsked([] {
            type(L"https://example.org/oak");
            key(KeyChar::Return);
        });
        click(control(Link));
        EXPECT_EQ(document->materialLink(Oak).address, L"https://example.org/oak");
        EXPECT_TRUE(document->changedBeyondUndo);

        ExportRequest request;
        request.view = app.frontDocumentView();
        request.path = movie;
        request.format = RasterFormat::PanoramaMovie;
        // Keeps the export from opening a dialog that nothing here would answer.
        request.asksSettings = false;
        ASSERT_EQ(DoDocumentOperation(document->paintingState, DocumentOperation::Export, &request), 0);
        std::string contents;
        readFile(movie, contents);
        // The address is searched for as plain bytes in the whole file, without reading the
        // movie's structure.
        EXPECT_NE(contents.find("https://example.org/oak"), contents.npos);
        document->setModified(false);
    });
    fs::remove(movie);
}

TEST_F(MaterialsWindow, BrowsedFilesAreLinkedFromThePicturesFolder) {
    const fs::path folder = fs::temp_directory_path() / "linked";
    fs::create_directories(folder / "pages");
    replaceFile(folder / "pages" / "oak.html", "<p>Oak</p>");
    runProgram([&] {
        const auto document = openWithMaterials(NewDocumentParams::CubeMap);
        // Saved first, because a path is shortened only for a document that has a folder: here it
        // loses everything up to "linked/".
        ASSERT_EQ(document->saveTo(folder / "room.vmp"), 0);
        palette().show();
        clickRow(2);
        const auto browse = [&](std::function<void()> then) {
            // Two dialogs are nested: the outer function runs in the link dialog, and its click on
            // the browse button opens the file dialog that the inner one answers. The inner one
            // must therefore be set before that click.
            whenAsked([&, then] {
                whenAsked([&] { EXPECT_TRUE(answer({folder / "pages" / "oak.html"})); });
                clickInFrontWindow(400, 32);
                keepPicture("link.png");
                then();
                key(KeyChar::Return);
            });
            click(control(Link));
        };
        browse([] {});
        EXPECT_EQ(document->materialLink(Oak).address, L"pages/oak.html");
        EXPECT_TRUE(document->materialLink(Oak).isFile);
        // After browsing, the focus is back in the address, so the x changes the path just shown
        // and the link stops being a file.
        browse([] { type(L"x"); });
        EXPECT_FALSE(document->materialLink(Oak).isFile) << "it was typed";
        document->setModified(false);
    });
    fs::remove_all(folder);
}

}  // namespace

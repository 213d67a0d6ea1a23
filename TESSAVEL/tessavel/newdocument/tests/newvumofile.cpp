#include "tessavel/newdocument/newvumofile.h"

#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/folders.h"
#include "platform/imagefile.h"
#include "platform/input.h"
#include "platform/program.h"
#include "platform/safefile.h"
#include "platform/testing/driver.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/testing/session.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class NewPicture : public testing::Test, protected ::Testing::Session {
protected:
    NewPicture() {
        makeFolder(PaperSizesFile().parent_path());
        replaceFile(PaperSizesFile(), "A4,mm,297,210,0,0,0,0\nBroken,mm,1\nCard,in,4,6,0,0,0,0\n");
    }
    static Control control(int id) {
        for (Window window = Window::first(); window; window = window.next())
            if (const View found = window.findControl({program().signature, id}); found && window.isVisible())
                return Control(found);
        return {};
    }
    static void enter(int id, const std::wstring& text) {
        click(control(id));
        key('a', CommandKey);
        type(text);
        key(KeyChar::Tab);
    }
    static void choose(int id, const std::wstring& item) {
        whenAsked([=] { EXPECT_TRUE(chooseFromOpenMenu(item)); });
        click(control(id));
    }
    static void chooseKind(int kind) {
        const Rect group = control(101).bounds();
        click(View::convert({10, (kind - 0.5) * group.height / 3}, control(101), {}));
        click(control(2));
    }
    static void keepPicture(const std::string& name) {
        settle();
        if (const char* folder = std::getenv("GALLERY"))
            savePicture(std::filesystem::path(folder) / (name + ".png"));
    }
    std::optional<NewDocumentParams> run(std::function<void()> user) {
        whenAsked(std::move(user));
        return app.lasting<NewVumoFile>().run();
    }
};

TEST_F(NewPicture, TakesTheSizeOfAPaper) {
    const auto params = run([] {
        keepPicture("new 0");
        chooseKind(1);
        keepPicture("new 1");
        EXPECT_EQ(control(201).menu().item(control(201).value()).text(), L"1280 × 1024");
        choose(201, L"A4");
        EXPECT_EQ(control(202).text() + L" " + control(203).text(), L"3508 2480");
        choose(208, L"Portrait");
        EXPECT_EQ(control(202).text() + L" " + control(203).text(), L"2480 3508");
        enter(202, L"2000");
        EXPECT_EQ(control(201).value(), 1) << "none of the known sizes";
        enter(202, L"2480");
        EXPECT_EQ(control(201).menu().item(control(201).value()).text(), L"A4");
        choose(201, L"Card");  // after a line that makes no sense
        choose(208, L"Landscape");
        choose(208, L"Portrait");
        enter(209, L"100");
        EXPECT_EQ(control(202).text() + L" " + control(203).text(), L"400 600");
        key(KeyChar::Return);
    });
    ASSERT_TRUE(params);
    EXPECT_EQ(params->width, 400);
    EXPECT_EQ(params->height, 600);
    EXPECT_EQ(params->farDepth, 400);
    EXPECT_NEAR(params->xResolution, 3937, 0.1);

    const auto inCentimetres = run([] {
        chooseKind(1);
        choose(210, L"pixels per centimetre");
        key(KeyChar::Return);
    });
    ASSERT_TRUE(inCentimetres);
    EXPECT_EQ(inCentimetres->width, 1016);
    EXPECT_EQ(inCentimetres->xResolution, 10000);
}

TEST_F(NewPicture, RefusesWhatIsTooLarge) {
    const auto params = run([] {
        chooseKind(1);
        enter(202, L"100000");
        enter(203, L"100000");  // more than 32 bits can count
        EXPECT_TRUE(control(5).isVisible());
        EXPECT_FALSE(control(3).isEnabled());
        keepPicture("new too large");
        key(KeyChar::Return);
        EXPECT_TRUE(control(5).isVisible());
        enter(203, L"3");
        EXPECT_EQ(control(203).text(), L"16");
        EXPECT_TRUE(control(3).isEnabled());
        key(KeyChar::Escape);
    });
    EXPECT_FALSE(params);
    run([] {
        chooseKind(1);
        EXPECT_EQ(control(202).text(), L"100000") << "the next one starts from the last one";
        key(KeyChar::Escape);
    });
}

TEST_F(NewPicture, SidesOfPanoramasAreMultiplesOfFour) {
    for (const auto& [typed, face] : {std::pair(L"10", 16), {L"1001", 1004}, {L"4130", 4128}}) {
        const auto params = run([typed = typed] {
            chooseKind(3);
            choose(401, L"Custom");
            enter(402, typed);
            keepPicture("new 3");
            click(control(3));
        });
        ASSERT_TRUE(params);
        EXPECT_EQ(params->height, face);
        EXPECT_EQ(params->width, 6 * face);
        EXPECT_EQ(params->kind, NewDocumentParams::CubeMap);
    }
}

TEST_F(NewPicture, IsMadeFromAnImageThatIsDroppedOrChosen) {
    const auto file = std::filesystem::path(std::getenv("HOME")) / "image.png";
    ASSERT_EQ(ImageExporter("PNGf"_code, file)
                  .write(Image::owning(std::vector<std::uint8_t>(40 * 30 * 4, 99),
                                       {.width = 40, .height = 30, .form = PixelForm::Rgba})),
              NoError);
    const auto params = run([&] {
        chooseKind(2);
        EXPECT_FALSE(control(3).isEnabled());
        dropFiles(middleOf(control(304)), {file});
        EXPECT_EQ(control(301).text(), L"image.png");
        EXPECT_EQ(control(305).text(), L"40 × 30 pixels");
        const Point middle = middleOf(control(304));
        const Image shown = screen();
        const std::size_t at = std::size_t(middle.y) * shown.width() + std::size_t(middle.x);
        EXPECT_NEAR(shown.pixels(PixelForm::Rgb).at(3 * at), 194, 2) << "clear parts are white";
        keepPicture("new 2");
        click(control(3));
    });
    ASSERT_TRUE(params);
    EXPECT_EQ(params->source, NewDocumentParams::Picture);
    EXPECT_EQ(params->farDepth, 30);
    run([] {
        chooseKind(2);
        EXPECT_FALSE(control(3).isEnabled()) << "starts without an image";
        key(KeyChar::Escape);
    });
}

TEST_F(NewPicture, OpensInItsWindow) {
    runProgram([this] {
        whenAsked([] {
            chooseKind(1);
            choose(201, L"800 × 600");
            key(KeyChar::Return);
        });
        key('n', CommandKey);
        ASSERT_EQ(app.documents().size(), 1u);
        const MacVumoDocument& document = *app.documents()[0];
        EXPECT_EQ(document.width(), 800);
        EXPECT_EQ(document.height(), 600);
        EXPECT_FALSE(document.isModified());
        EXPECT_EQ(app.frontDocumentView(), document.views()[0].get());
        keepPicture("new 4");
    });
}

}  // namespace

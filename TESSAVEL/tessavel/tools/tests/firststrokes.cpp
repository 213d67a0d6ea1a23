#include <gtest/gtest.h>

#include "platform/testing/driver.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/filter/setfilter.h"
#include "tessavel/tools/light/setlight.h"
#include "tessavel/tools/toolbox.h"
#include "zuvcore/messages.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class FirstStrokes : public testing::Test, protected ::Testing::Session {
protected:
    static std::wstring status(const VumoView& view) {
        constexpr int position = 3;
        return Control(view.window().findControl({"TSVL"_code, position})).text();
    }
    static void drawIn(const VumoView& view) {
        const Point middle = middleOf(view.contentView());
        drag(middle, {middle.x + 40, middle.y + 20});
    }
    static Zuv::Handle<MacVumoDocument> openPage(int kind, int width, int height) {
        const auto document = Zuv::MakeHandle<MacVumoDocument>();
        document->createNew(BlankParams(width, height, kind));
        ::Testing::openInWindow(document);
        return document;
    }
};

template <int kind>
void setLight() {
    ChooseTool(ToolMode::Light);
    LightPanel()->settings.light.dirMode = kind;
    LightPanel()->apply();
}
template <int kind>
void filter() {
    ChooseEffect(EffectType::Filter);
    FilterPanel()->settings.filter.kind = kind;
    FilterPanel()->apply();
}

// On pages without depth many tools find nothing to do as they stand at first.
TEST_F(FirstStrokes, SayWhyThePictureStaysAsItWas) {
    enum : std::uint32_t { Nothing = 90210, Edges, Light, Lamp, Filter, Paint };
    const struct {
        const char* what;
        void (*choose)();
        std::uint32_t reason;
    } cases[] = {
        {"white paint on white",
         [] {
             SetRecolourColour({255, 255, 255});
         },
         Nothing},
        {"edges", [] { ChooseEffect(EffectType::Edge); }, Edges},
        {"parallel light", setLight<LightParameters::Directional>, Light},
        {"lamp", setLight<LightParameters::Point>, Lamp},
        {"cone", setLight<LightParameters::Cone>, Lamp},
        {"tube", setLight<LightParameters::Line>, Lamp},
        {"brightness", filter<FilterSettings::Brightness>, Filter},
        {"hue", filter<FilterSettings::Hue>, Filter},
        {"own filter", filter<FilterSettings::Custom>, Filter},
        {"restore", [] { ChooseEffect(EffectType::Restore); }, Paint},
    };
    runProgram([&] {
        for (const int kind : {NewDocumentParams::Plan, NewDocumentParams::CubeMap}) {
            const auto document =
                kind == NewDocumentParams::CubeMap ? openPage(kind, 768, 128) : openPage(kind, 320, 240);
            const VumoView& view = *document->views()[0];
            for (const auto& c : cases) {
                SCOPED_TRACE(std::string(c.what) + " in " + std::to_string(kind));
                ResetAllTools();
                c.choose();
                drawIn(view);
                EXPECT_EQ(status(view), Zuv::MessageText(c.reason));
                EXPECT_FALSE(document->paintingState.canUndo());
                EXPECT_FALSE(document->isModified());
            }
        }
    });
}

TEST_F(FirstStrokes, ThatHaveLeftNothingAreDoneAgainWithOtherSettings) {
    runProgram([&] {
        const auto document = openPage(NewDocumentParams::Plan, 320, 240);
        VumoView& view = *document->views()[0];
        ResetAllTools();
        filter<FilterSettings::Brightness>();
        drawIn(view);
        FilterPanel()->settings.filter.brightness = -50;
        FilterPanel()->apply();
        key(U'r', CommandKey);
        const auto isDarkened = [&] { return document->compositeColourAt(162, 121).red < 200; };
        EXPECT_TRUE(isDarkened());
        EXPECT_EQ(status(view).find(Zuv::MessageText(90214)), std::wstring::npos);
        key(U'z', CommandKey);
        EXPECT_FALSE(isDarkened());
        EXPECT_FALSE(document->paintingState.canUndo());
    });
}

}  // namespace

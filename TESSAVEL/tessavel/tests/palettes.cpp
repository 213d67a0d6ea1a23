#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/testing/driver.h"
#include "tessavel/layers/layermanager.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class ShownPalettes : public testing::Test, protected ::Testing::Session {};

TEST_F(ShownPalettes, SnapToDocuments) {
    runProgram([&] {
        const auto document = ::Testing::openRoom();
        const Window picture = document->views()[0]->window();
        picture.setBounds(WindowPart::Structure, {300, 60, 800, 500});
        auto& layers = TheApp().lasting<LayerManager>();
        layers.show();
        const Bounds bar = layers.window().bounds(WindowPart::TitleBar);
        const Point from{bar.left + 60.0, bar.top + 8.0};
        drag(from, {from.x + 805 - bar.left, from.y + 64 - bar.top});
        const Bounds place = layers.window().bounds(WindowPart::Structure);
        EXPECT_EQ(place.left, 801);
        EXPECT_EQ(place.top, 60);
        if (const char* folder = std::getenv("PICTURES"))
            savePicture(std::filesystem::path(folder) / "program.png");
    });
}

}  // namespace

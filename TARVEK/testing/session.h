#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <optional>
#include <stdexcept>

#include "platform/program.h"
#include "platform/runloop.h"
#include "platform/testing/driver.h"
#include "tarvek/app/tarvekapp.h"
#include "tarvek/document/tarvekdoc.h"
#include "tarvek/identity.h"
#include "tarvek/view/thumbwheel.h"
#include "toolkit/texts.h"

namespace Testing {

// The viewer, for a test that works it from start to end.
class Session : public testing::Test {
protected:
    Session() {
        Platform::setProgram(TarvekIdentity());
        EXPECT_FALSE(LoadTexts());
        app.emplace();
    }

    void runProgram(std::function<void()> user) {
        Platform::Timer whenStarted([&] {
            user();
            Platform::quitApplicationLoop();
        });
        whenStarted.fireIn(0);
        EXPECT_EQ(app->run(), 0);
    }

    // ---- For its user

    static std::filesystem::path sample(const char* name) { return Platform::program().samples / name; }

    CTarvekDoc& openSample(const char* name = "room.thf") {
        CTarvekDoc* document = app->openDocumentFile(sample(name));
        if (!document) throw std::runtime_error("the sample can't be opened");
        finishPictures();
        return *document;
    }
    void finishPictures() {
        for (int i = 0; i < 2; ++i) {  // the first may lead to others
            Platform::Testing::settle();
            app->renderQueue().waitIdle();
        }
        Platform::Testing::settle();
    }

    // In the model's picture, as parts of its width and height. Beyond 1 are the wheels.
    static Platform::Point at(const CTarvekDoc& document, double x, double y) {
        constexpr double wheel = Thumbwheel::thickness;
        const Platform::View picture = document.window.contentView().subviews().front();
        const Platform::Rect bounds = picture.bounds();
        return Platform::View::convert(
            {std::floor(x * (bounds.width - wheel)), std::floor(y * (bounds.height - wheel))}, picture, {});
    }

    std::optional<CTarvekApp> app;
};

}  // namespace Testing

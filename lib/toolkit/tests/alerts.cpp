/*
 * Answers modal alerts from within: whenAsked has to get its callback before AlertText, which
 * returns only after a key has closed the alert.
 */
#include "toolkit/alerts.h"

#include <gtest/gtest.h>

#include "platform/input.h"
#include "platform/testing/driver.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

TEST(Alerts, OnlyPressingOkMeansYes) {
    const struct {
        AlertKind kind;
        char32_t key;
        bool agreed;
    } cases[] = {
        {AlertKind::Note, KeyChar::Return, true},
        {AlertKind::CautionWithCancel, KeyChar::Return, true},
        {AlertKind::CautionWithCancel, KeyChar::Escape, false},
        {AlertKind::NoteWithCancel, KeyChar::Escape, false},
    };
    for (const auto& c : cases) {
        whenAsked([&] { key(c.key); });
        EXPECT_EQ(AlertText(L"Go on?", {}, c.kind), c.agreed);
    }

    // Both keys are sent to one alert. Escape decides, and the Return that follows must not turn
    // the refusal into consent.
    whenAsked([] {  // typed in haste
        key(KeyChar::Escape);
        key(KeyChar::Return);
    });
    EXPECT_FALSE(AlertText(L"Go on?", {}, AlertKind::CautionWithCancel));
}

TEST(Alerts, ShowTheWholeOfALongFileName) {
    const auto height = [](const std::wstring& message) {
        int found = 0;
        whenAsked([&] {
            // The height can be read only while the alert is open, so Return comes after it.
            found = Window::first().bounds(WindowPart::Content).height();
            key(KeyChar::Return);
        });
        AlertText(message, {}, AlertKind::Caution);
        return found;
    };
    EXPECT_GT(height(std::wstring(300, L'm')), height(L"m"));
}

}  // namespace

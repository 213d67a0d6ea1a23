/*
 * Compares whole error messages with expected ones, built from a looked-up or fallback text, a
 * detail, a line and a file name. The lookup is shared by the program, so it is set first and
 * cleared at the end.
 */
#include "zuvtarve/errors.h"

#include <cerrno>
#include <cstring>

#include <gtest/gtest.h>

#include "zuvcore/widestring.h"

using namespace Zuv;

TEST(BadFile, OnlyCodesUpToSixtyHaveTextsOfTheirOwn) {
    SetTextLookup([](std::uint32_t number, std::wstring& text) {
        if (number == 16060) text = L"sixty: %ls";
        // Found by the lookup, yet they must not be used: codes 61 and 0 keep their fallback.
        if (number == 16061 || number == 16000) text = L"wrong";
        return number == 16060 || number == 16061 || number == 16000;
    });
    const struct {
        BadFile error;
        std::wstring text;
    } cases[] = {
        {{60, L"fallback", std::wstring(L"detail"), "a.thf"}, L"sixty: detail in a.thf"},
        {{61, L"fallback", "a.thf"}, L"fallback in a.thf"},
        {{0, L"fallback %ls", std::wstring(L"detail"), ""}, L"fallback detail"},
        {{59, L"fallback", "a.thf", 0}, L"fallback at line 0 in a.thf"},
    };
    for (const auto& c : cases) EXPECT_EQ(c.error.wideWhat(), c.text);
    SetTextLookup({});
}

TEST(OSError, KeepsTheReasonOfTheSystem) {
    // Set right before the error is made, which reads it.
    errno = ENOENT;
    const OSError error(L"room.thf");
    EXPECT_EQ(error.number(), ENOENT);
    EXPECT_EQ(error.wideWhat(), L"room.thf: " + MultibyteToWide(std::strerror(ENOENT)));
}

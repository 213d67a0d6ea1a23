/*
 * Checks that a long list of missing pictures becomes one short line, using a lookup that answers
 * for any number.
 */
#include "zuvtarve/leftout.h"

#include <gtest/gtest.h>

#include "zuvcore/messages.h"

using namespace Zuv;

TEST(LeftOut, TellsOfManyPicturesInFewWords) {
    SetTextLookup([](std::uint32_t number, std::wstring& text) {
        text = number == 16006 ? L"Missing: %ls" : L"%ls and %d more";
        return true;
    });
    LeftOut leftOut;
    // Of 300 names the first five are told, without their folders, which leaves 295.
    for (int i = 100; i < 400; ++i) leftOut.addPicture(L"C:\\maps\\" + std::to_wstring(i));
    EXPECT_EQ(leftOut.text(), L"Missing: 100, 101, 102, 103, 104 and 295 more");
    leftOut.pictures.clear();
    // Cut to 100 characters, with line breaks turned into spaces.
    leftOut.addPicture(L"maps/" + std::wstring(5000, L'\n'));
    EXPECT_EQ(leftOut.text(), L"Missing: " + std::wstring(100, L' '));
    SetTextLookup({});
}

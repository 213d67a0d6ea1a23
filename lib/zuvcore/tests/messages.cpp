/*
 * Checks how texts are looked up by number and what stands in when one is lacking. The fixture
 * installs a lookup that reads its own texts map, so a test changes the program's texts by filling
 * that map. Message and status texts are compared with and without entries, and Narrowed is
 * checked at the edges of integer types.
 */
#include <gtest/gtest.h>

#include <map>

#include "zuvcore/errors.h"

using namespace Zuv;

namespace {

class Messages : public testing::Test {
protected:
    void SetUp() override {
        SetTextLookup([this](std::uint32_t number, std::wstring& text) {
            const auto found = texts.find(number);
            if (found != texts.end()) text = found->second;
            return found != texts.end();
        });
    }
    // The lookup holds a pointer to this fixture and must go before the fixture does.
    void TearDown() override { SetTextLookup(nullptr); }

    std::map<std::uint32_t, std::wstring> texts;
};

TEST_F(Messages, MissingTextsNameTheirNumber) {
    std::wstring text;
    EXPECT_FALSE(GetResourceString(5000, text));
    EXPECT_EQ(text, L"<<Resource string 5000>>");
    EXPECT_EQ(MessageText(1), L"Undefined message %u");
    EXPECT_EQ(MessageText(5000), L"Undefined message 5000");

    // Text 1 is the pattern for numbers without a text: 5001 is put in place of its %u.
    texts = {{1, L"No text for %u"}, {5000, L"Hello"}};
    EXPECT_TRUE(GetResourceString(5000, text));
    EXPECT_EQ(text, L"Hello");
    EXPECT_EQ(MessageText(5001), L"No text for 5001");
}

TEST_F(Messages, StatusCodesHaveTextsOrShowTheirNumber) {
    EXPECT_EQ(ErrorText(-30), L"<<Error -30>>");
    // A status s is looked up as 11100 - s, so -29 finds 11129. -30 would land on 11130, the
    // pattern for unknown codes, and is shown through it as a number, as is -5, which has no text.
    texts = {{11100, L"Fine"}, {11129, L"Last"}, {11130, L"Error %d"}};
    const struct {
        int status;
        std::wstring text;
    } cases[] = {{0, L"Fine"}, {-29, L"Last"}, {-30, L"Error -30"}, {1, L"Error 1"}, {-5, L"Error -5"}};
    for (const auto& c : cases) EXPECT_EQ(ErrorText(c.status), c.text);
}

TEST_F(Messages, NumberedErrorsNeverTakeTheProgramsTexts) {
    texts = {{1149, L"Quit?"}};
    const NumberedError error(1149, L"file");
    EXPECT_EQ(error.messageNumber(), 1149u);
    EXPECT_STREQ(error.wideWhat(), L"Undefined message 1149");
    EXPECT_STREQ(error.what(), "Undefined message 1149");
    EXPECT_STREQ(NumberedErrorBase(0).what(), "");
}

TEST(Narrowed, ThrowsWhereTheValueDoesNotFit) {
    EXPECT_EQ(Narrowed<std::int16_t>(-32768), -32768);
    EXPECT_THROW(Narrowed<std::uint16_t>(-1), ZuvError);
    EXPECT_THROW(Narrowed<std::int32_t>(0x80000000u), ZuvError);
}

}  // namespace

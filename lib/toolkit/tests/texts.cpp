/*
 * Tests the lookup of texts by number and the encoding of addresses. The lookup goes through
 * LoadTexts, which reads the shared texts and those of the current program, so the first test
 * points the program's resources at a folder of its own.
 */
#include "toolkit/texts.h"

#include <gtest/gtest.h>

#include "platform/locale.h"
#include "platform/program.h"
#include "platform/safefile.h"
#include "zuvcore/messages.h"
#include "zuvcore/textfile.h"
#include "zuvcore/units.h"

TEST(Texts, TheProgramsOwnComeFirst) {
    const auto folder = std::filesystem::temp_directory_path() / "texts";
    std::filesystem::create_directories(folder / "texts");
    ASSERT_EQ(Platform::replaceFile(folder / "texts/en.strings", "\"10000\" = \"Paint\"; \"249\" = \"Own\";"),
              Platform::NoError);
    auto identity = Platform::program();
    identity.resources = folder;
    Platform::setProgram(identity);
    ASSERT_EQ(LoadTexts(), Platform::NoError);

    std::wstring text;
    EXPECT_TRUE(Zuv::GetResourceString(10000, text));
    EXPECT_EQ(text, L"Paint");
    EXPECT_EQ(Zuv::MessageText(249), L"Own");
    // Neither file has this number, so each function makes up its own substitute that names it.
    EXPECT_EQ(Zuv::MessageText(4711), L"Undefined message 4711");
    EXPECT_FALSE(Zuv::GetResourceString(4711, text));
    EXPECT_EQ(text, L"<<Resource string 4711>>");
    std::filesystem::remove_all(folder);
}

TEST(Texts, ProblemsWithFilesNameCharacterAndFile) {
    LoadTexts();
    Zuv::TextWriter writer =
        Zuv::TextWriter::open(L"/dev/null", Zuv::TextWriter::Create, Zuv::TextEncoding::Utf8);
    try {
        // U+D800 is half of a surrogate pair and has no encoding in UTF-8 by itself, so the writer
        // has to refuse it.
        writer.write(std::wstring(1, wchar_t(0xD800)));
        FAIL();
    } catch (const Zuv::ZuvError& error) {
        EXPECT_STREQ(error.wideWhat(),
                     L"The character U+D800 can\u2019t be written to the file \u201C/dev/null\u201D.");
    }
}

TEST(Texts, EachUnitOfLengthHasItsOwn) {
    LoadTexts();
    std::wstring text;
    for (std::int32_t unit = Zuv::NoLengthUnit; unit < Zuv::LengthUnitCount; ++unit)
        for (const auto message : {Zuv::UnitNameMessage, Zuv::UnitSymbolMessage, Zuv::UnitListMessage})
            EXPECT_TRUE(Zuv::GetResourceString(message(unit), text)) << unit << text;
}

TEST(Texts, PercentEncoding) {
    Platform::setUpLocale();
    // The colon is a reserved character and gets encoded here, while the backslashes turn into
    // slashes.
    EXPECT_EQ(PercentEncodeUrl(L"C:\\My maps\\a.jpg", false, true), "C%3a/My%20maps/a.jpg");
    EXPECT_EQ(PercentEncodeUrl(L"q=1&r=50%", true, true), "q=1&r=50%");
    // The percent sign is encoded as well, so that 50% can't be taken for the start of a code.
    EXPECT_EQ(PercentEncodeUrl(L"q=1&r=50%", false, true), "q%3d1%26r%3d50%25");
    // In UTF-8 the first character takes two bytes and the second three; each byte gets its own
    // code.
    EXPECT_EQ(PercentEncodeUrl(L"\u00FC\u20AC", true, true), "%c3%bc%e2%82%ac");
}

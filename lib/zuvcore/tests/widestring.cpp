/*
 * Checks formatting, conversions between wide, multibyte, UTF-8 and UTF-16 text, character
 * classes, and walks over lines and wildcards. Formatting with accented text and multibyte
 * conversion follow the locale of the process, so those tests use the Locale fixture; the UTF-8
 * and UTF-16 tests do without it. A wide character has to hold a whole code point here, so that
 * characters beyond U+FFFF are one element.
 */
#include "zuvcore/widestring.h"

#include <gtest/gtest.h>

#include <clocale>
#include <limits>
#include <set>

#include "zuvcore/characters.h"
#include "zuvcore/textwalk.h"

using namespace Zuv;

namespace {

// Tests run in the C.UTF-8 locale, which a program has to ask for.
class Locale : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(std::setlocale(LC_CTYPE, "C.UTF-8")); }
    // The locale belongs to the whole process and would otherwise carry over into later tests.
    void TearDown() override { std::setlocale(LC_CTYPE, "C"); }
};

TEST_F(Locale, FormatFillsInEveryKindOfArgument) {
    EXPECT_EQ(FormatWideString(L"%d of %ls: %s, %s", 3, L"élan", std::string("\xC3\xA9"), std::wstring(L"w")),
              L"3 of élan: é, w");
    // 2.25 lies exactly between 2.2 and 2.3 and goes to the even digit. The l of %04lX does not
    // demand a long argument.
    EXPECT_EQ(FormatWideString(L"%.3f/%5.1f|%-4d|%04lX|%+d|%%|%lc", 1.0f / 3, 2.25, 7, 0x2028u, 5, L'é'),
              L"0.333/  2.2|7   |2028|+5|%|é");
    // The star takes the width 3 from the arguments before the text, and a precision cuts the text
    // to that many characters.
    EXPECT_EQ(FormatWideString(L"%-*s|%.2ls|%4ls", 3, "a", L"bcd", L"é"), L"a  |bc|   é");
    // An int is still an int in a longer conversion.
    EXPECT_EQ(FormatWideString(L"%u %llu %d", -1, std::uint64_t{1} << 63, 0xFFFFFFFFu),
              L"4294967295 9223372036854775808 -1");
    // Small integers are widened to int first, so -1 in eight bits prints eight hexadecimal
    // digits.
    EXPECT_EQ(FormatWideString(L"%d %d %x", std::uint8_t{200}, std::uint16_t{40000}, std::int8_t{-1}),
              L"200 40000 ffffffff");
    EXPECT_EQ(FormatWideString(L"%5000d", 1).size(), 5000u);
    EXPECT_EQ(FormatWideString(L"%.0f", std::numeric_limits<double>::max()).size(), 309u);
    EXPECT_EQ(FormatString("%s\xC3\xA9", L"è"), "\xC3\xA8\xC3\xA9");
}

TEST(Format, GivesItselfWhereItDoesNotMatchTheArguments) {
    // One argument for two places, text for a number, a lone %, a conversion that writes through a
    // pointer, a width beyond int, and text for a fraction.
    for (const std::wstring format : {L"%s of %d", L"%d", L"100%", L"%n", L"%99999999999d", L"%f"})
        EXPECT_EQ(FormatWideString(format, L"text"), format);
    EXPECT_EQ(FormatWideString(L"no places", 1, L"text"), L"no places");
}

TEST_F(Locale, MultibyteDropsWhatDoesNotConvert) {
    // The length of 8 takes in the zero byte and the first two bytes of a three-byte character.
    // The bad byte, the zero and the cut character are dropped.
    EXPECT_EQ(MultibyteToWide(std::string_view("a\xC3\xA9\xFF\0b\xE2\x82", 8)), L"aéb");
    EXPECT_EQ(WideToMultibyte(std::wstring(L"é") + wchar_t(0xD800) + L"b"),
              "\xC3\xA9"
              "b");
    // In the C locale the euro sign has no bytes and drops out.
    std::setlocale(LC_CTYPE, "C");
    EXPECT_EQ(WideToMultibyte(L"caf\u20AC!"), "caf!");
}

TEST(WideString, Utf8IsReadAsFarAsItGoes) {
    // A sequence that is cut short or invalid becomes one U+FFFD, while a stray 0x80 stays as it
    // is. In the last case 0xFC announces six bytes, so it swallows 0x20, the space and the word
    // after it, and reading resumes at the exclamation mark.
    const struct {
        std::string bytes;
        std::wstring text;
    } cases[] = {{"\xC3\xA9", L"é"},
                 {"a\xE2", L"a\xFFFD"},
                 {"\xE2\x82", L"\xFFFD"},
                 {"\x80", L"\x80"},
                 {"\xE2\x82\xAC", L"€"},
                 {"\xF0\x9F\x98\x80", L"\U0001F600"},
                 {"\xFD\xBF\xBF\xBF\xBF\xBF", L"\xFFFD"},
                 {"a\xFC\x20 for!", L"a\xFFFD!"}};
    for (const auto& c : cases) EXPECT_EQ(Utf8ToWide(c.bytes), c.text);
    // U+07FF is the last character of two bytes and U+0800 the first of three.
    for (const std::wstring text : {L"\U0001F600€éa", L"\x7FF\x800\xFFFF"})
        EXPECT_EQ(Utf8ToWide(WideToUtf8(text)), text);

    char bytes[3];
    // The character needs three bytes; with room for two the result is 0, not a partial length.
    EXPECT_EQ(EncodeUtf8(0x20AC, bytes, 2), 0u);
    EXPECT_EQ(EncodeUtf8(0x20AC, bytes, 3), 3u);
}

TEST(WideString, Utf16PairsAreOneCharacter) {
    EXPECT_EQ(WideToUnichars(L"\U0001F600€"), u"\xD83D\xDE00€");
    EXPECT_EQ(WideToUnichars(std::wstring(1, wchar_t(0x110000))), u"\xFFFD");
    // A high half without its partner takes the next unit with it, so the A is lost; a lone low
    // half is passed on unchanged.
    const struct {
        std::u16string units;
        std::wstring text;
    } cases[] = {{u"\xD83D\xDE00z", L"\U0001F600z"},
                 {{0xD83D, 'A'}, L"\xFFFD"},
                 {{0xD83D}, L"\xFFFD"},
                 {{0xDE00}, {0xDE00}}};
    for (const auto& c : cases) EXPECT_EQ(UnicharsToWide(c.units), c.text);

    // Two halves left as separate wide characters are still read as one code point.
    const std::wstring unconverted{0xD83D, 0xDE00};
    CodePointEnumerator c(unconverted);
    EXPECT_EQ(*c, U'\U0001F600');
    EXPECT_FALSE(++c);
    EXPECT_THROW(*c, std::logic_error);
    EXPECT_THROW(++c, std::logic_error);
}

TEST(Characters, ClassesAreThoseOfUnicode5) {
    // U+0242 is assigned in Unicode 5 and U+0370 only later, so newer tables would fail here.
    const struct {
        bool (*is)(char32_t);
        std::u32string yes, no;
    } cases[] = {
        {IsLetter,
         {'A', 'a', 0x1C5, 0x2B0, 0x5D0, 0x242, 0xAA, 0x13A0},
         {'0', ' ', 0x370, 0x110000, 0xFFFFFFFF}},
        {IsNumber, {'7', 0xB2, 0x2160}, {'a', 0x110000}},
        {IsAlphanumeric, {'7', 'a'}, {'_', '-'}},
        {IsPunctuation, {'_', '-', '.', 0x5BE}, {'+', '$', 'a'}},
        {IsSpace, {9, 13, ' ', 0xA0, 0x2028, 0x2029, 0xFEFF, 0x180E}, {0x200B, 8, 14, 'a'}},
        {IsPrintable, {' ', 'a', '+', 0x300, 0xFEFF}, {0, 0xAD, 0xD800, 0xE000, 0x378, 0x110000}},
    };
    for (const auto& c : cases) {
        for (const char32_t point : c.yes) EXPECT_TRUE(c.is(point)) << std::uint32_t{point};
        for (const char32_t point : c.no) EXPECT_FALSE(c.is(point)) << std::uint32_t{point};
    }
}

TEST(TextWalk, LinesEndWithCrLfOrBoth) {
    // CR with LF, and CR with another CR, count as one end, while two LFs enclose an empty line.
    // An end at the close of the text opens no further line, and an empty text still has one.
    const struct {
        std::wstring text;
        std::vector<std::wstring> lines;
    } cases[] = {{L"a\r\nb\rc\n", {L"a", L"b", L"c"}},
                 {L"a\n\nb", {L"a", L"", L"b"}},
                 {L"a\r\rb", {L"a", L"b"}},
                 {L"", {L""}}};
    for (const auto& c : cases) {
        std::vector<std::wstring> lines;
        const LineIterator end(c.text.end());
        for (LineIterator line(c.text.begin(), c.text.end()); line != end; ++line) lines.push_back(*line);
        EXPECT_EQ(lines, c.lines);
    }
}

TEST(TextWalk, WildcardsStopAtExcludedCharacters) {
    // A single star and ? stop at the excluded slash, a double star crosses it, and a slash in the
    // pattern matches itself. Two surrogate halves count as one character for ?. In the last case,
    // trying each way to share out the text among the stars would take far too long.
    const struct {
        std::wstring text, pattern;
        bool matches;
    } cases[] = {
        {L"abc", L"a*c", true},
        {L"a/c", L"a*c", false},
        {L"a/c", L"a**c", true},
        {L"a/c", L"a?c", false},
        {L"a/c", L"a/c", true},
        {L"", L"", true},
        {L"a", L"", false},
        {L"", L"*", true},
        {L"ab/c", L"ab*", false},
        {L"ab/c", L"a**", true},
        {L"abcbc", L"a*bc", true},
        {L"abc", L"ab", false},
        {{'a', 0xD83D, 0xDE00}, L"a?", true},
        {L"Abc", L"abc", false},
        {std::wstring(2000, L'a'), L"*a*a*a*a*a*a*a*a*a*a*a*a*b", false},  // quickly
    };
    for (const auto& c : cases)
        EXPECT_EQ(WildcardMatch(c.text, c.pattern, {L'/'}), c.matches) << WideToUtf8(c.pattern);
}

TEST(WideString, TrimsAndPacks) {
    EXPECT_EQ(TrimWhiteSpace(L" \t a b\x2029 \xFEFF"), L"a b");
    EXPECT_EQ(TrimWhiteSpace(L" \n"), L"");
    EXPECT_EQ(TrimLineEnd(L"a\r\n b\r\n\n"), L"a\r\n b");
    EXPECT_EQ(TrimLineEnd(L"\r\n"), L"");

    wchar_t buffer[3];
    // One place is kept for the closing zero, so three places take two characters, one takes none,
    // and zero places throw.
    EXPECT_EQ(PackWString(L"abc", buffer, 3), 2u);
    EXPECT_STREQ(buffer, L"ab");
    EXPECT_EQ(PackWString(L"abc", buffer, 1), 0u);
    EXPECT_STREQ(buffer, L"");
    EXPECT_THROW(PackWString(L"abc", buffer, 0), std::logic_error);
    EXPECT_TRUE(EqualIgnoringCase(L"ABC", L"abc"));
    EXPECT_FALSE(EqualIgnoringCase(L"abc", L"abcd"));
}

TEST(WideString, NumbersTakeTheUsersSeparatorsOutsideQuotes) {
    // The comma between numbers becomes a semicolon and a space, and the decimal point becomes a
    // comma. Inside quotes nothing changes, and the other kind of quote does not end them.
    const struct {
        std::wstring own, users;
    } cases[] = {{L"1.5,2.5", L"1,5; 2,5"}, {L"1.5,'1.5,\"',\"'.\",.", L"1,5; '1.5,\"'; \"'.\"; ,"}};
    for (const auto& c : cases) {
        EXPECT_EQ(LocaliseNumberText(c.own, L"; ", L','), c.users);
        EXPECT_EQ(DelocaliseNumberText(c.users, L"; ", L','), c.own);
    }
    // Both separators are already those of the program's own form, so the text stays as it is.
    EXPECT_EQ(LocaliseNumberText(L"1.5,2.5", L",", L'.'), L"1.5,2.5");
}

}  // namespace

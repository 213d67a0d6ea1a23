/*
 * Runs the readers and writers on real files and compares the bytes, the lines and the error
 * messages. The fixture sets a UTF-8 locale and a lookup that turns messages into their number and
 * arguments, and undoes both afterwards. Tests put bytes in place and read them by lines, or write
 * through the library and fetch the bytes back.
 */
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <clocale>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <vector>

#include "zuvcore/debugstream.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/textfile.h"
#include "zuvcore/widestring.h"

using namespace Zuv;

namespace {

class Files : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(std::setlocale(LC_CTYPE, "C.UTF-8"));
        // The texts show which message an error has and what it was given.
        SetTextLookup([](std::uint32_t number, std::wstring& text) {
            // Message 248 is given one argument and the others here two; the format has to match
            // what is passed.
            text = std::to_wstring(number) + (number == 248 ? L" %ls" : L" %ls %s");
            return true;
        });
    }
    void TearDown() override {
        std::remove(file.c_str());
        SetTextLookup(nullptr);
        std::setlocale(LC_CTYPE, "C");
    }

    // The stream is a temporary that closes at the end of the statement, so the bytes are in the
    // file when this returns.
    void put(const std::string& bytes) { std::ofstream(file, std::ios::binary) << bytes; }
    std::string bytes() {
        std::ifstream stream(file, std::ios::binary);
        return {std::istreambuf_iterator<char>(stream), {}};
    }
    std::vector<std::wstring> lines() {
        TextReader reader = TextReader::open(path);
        std::vector<std::wstring> result;
        for (std::wstring line; reader.readLine(line);) result.push_back(line);
        return result;
    }

    // The message of the error that the call throws.
    template <class Call>
    std::wstring error(Call call) {
        try {
            call();
        } catch (const ZuvError& e) {
            // Catches just the library's errors; other exceptions go on and fail the test.
            return e.wideWhat();
        }
        return L"none";
    }

    // The name has a character outside ASCII, so the tests also go through the conversion of
    // names. It must be declared before the wide form, which is made from it.
    const std::string file = testing::TempDir() + "zuvcore-\xC3\xA9.txt";
    const std::wstring path = Utf8ToWide(file);
};

TEST_F(Files, RawFilesReadWriteAndSeek) {
    RawFileWriter raw = RawFileWriter::create(path);
    raw.write(std::string("0123456789"));
    EXPECT_EQ(raw.seek(0, SeekFrom::End), 10);
    EXPECT_EQ(raw.seek(0, SeekFrom::Here), 10);
    char buffer[4];
    // At the end a read gives 0 bytes and no error; two before the end it gives the 2 that are
    // left of the 4 asked for.
    EXPECT_EQ(raw.read(buffer), 0u);
    EXPECT_EQ(raw.seek(-2, SeekFrom::Here), 8);
    EXPECT_EQ(raw.read(buffer), 2u);
    EXPECT_EQ(buffer[0], '8');
    EXPECT_TRUE(raw.close());
    // A second close does nothing and says so, whereas reading after it throws.
    EXPECT_FALSE(raw.close());
    EXPECT_THROW(raw.read(buffer), RawFileError);

    RawFileWriter more = RawFileWriter::openAppend(path);
    // In append mode the writing goes to the end wherever the position was moved.
    more.seek(0, SeekFrom::Start);
    more.write(std::string("x"));
    more.close();
    EXPECT_EQ(bytes(), "0123456789x");
}

TEST_F(Files, NamesNeedNotBeUtf8) {
    // The single byte E9 isn't valid UTF-8. It must survive the way to text and back, or the file
    // would get another name and the removal would find nothing.
    const std::filesystem::path latin = testing::TempDir() + "zuvcore-\xE9.txt";
    RawFileWriter::create(TextFromPath(latin)).write(std::string("a"));
    EXPECT_TRUE(std::filesystem::remove(latin));
}

TEST_F(Files, FailuresNameTheFileAndTheReason) {
    std::remove(file.c_str());
    EXPECT_EQ(error([&] { RawFileReader::open(path); }), L"249 " + path + L" No such file or directory");
    // An ordinary open for reading would wait for a writer, so the reader has to refuse at once.
    mkfifo(file.c_str(), 0600);  // nobody ever writes into it
    EXPECT_EQ(error([&] { RawFileReader::open(path); }), L"249 " + path + L" Permission denied");
    EXPECT_EQ(error([] { RawFileWriter::create(L"/none/x"); }), L"250 /none/x No such file or directory");
    EXPECT_EQ(error([] {
                  // The device refuses what is written to it. The error may come with the line or
                  // only at close, when buffered text goes out, so both are in the call.
                  TextWriter full =
                      TextWriter::open(L"/dev/full", TextWriter::Create, TextEncoding::Multibyte);
                  full.writeLine(L"a");
                  full.close();
              }),
              L"252 /dev/full No space left on device");
}

TEST_F(Files, LinesAreReadInEveryEncoding) {
    // The lengths are given because the texts contain zero bytes. D83D and DE00 are the two halves
    // of U+1F600.
    const std::string le(
        "\xFF\xFE"
        "a\0\n\0\x3D\xD8\x00\xDE",
        10),
        be("\xFE\xFF\0a\0\n\xD8\x3D\xDE\x00", 10);
    // The literals are split where a letter such as a would be read as part of the hex escape
    // before it. A break at the end starts no further line, and a carriage return with line feed
    // is one break. With 1023 letters in front, a character or a break lies across byte 1024,
    // where reading by blocks could part it.
    const struct {
        std::string bytes;
        std::vector<std::wstring> lines;
    } cases[] = {
        {"\xEF\xBB\xBF"
         "a\nb",
         {L"a", L"b"}},
        {le, {L"a", L"\U0001F600"}},
        {be, {L"a", L"\U0001F600"}},
        {"\xFF\xFE", {}},
        {"x", {L"x"}},
        {"", {}},
        {"a\r\nb\rc\fd\xC2\x85"
         "e\xE2\x80\xA8"
         "f\xE2\x80\xA9\n",
         {L"a", L"b", L"c", L"d", L"e", L"f", L""}},
        {std::string(1023, 'a') + "\xC3\xA9\r\nb\r", {std::wstring(1023, L'a') + L"é", L"b"}},
        {std::string(1023, 'a') + "\r\nb", {std::wstring(1023, L'a'), L"b"}},
    };
    for (const auto& c : cases) {
        put(c.bytes);
        EXPECT_EQ(lines(), c.lines) << c.bytes.substr(0, 20);
    }
}

TEST_F(Files, BrokenCharactersAreReported) {
    // In turn: a character cut off at the end, a surrogate written as UTF-8, half a UTF-16 unit,
    // and, without a mark, a byte that the locale's encoding doesn't have.
    for (const std::string bytes : {"\xEF\xBB\xBF"
                                    "a\xE2\x82",
                                    "\xEF\xBB\xBF\xED\xA0\x80", "\xFE\xFF\xD8", "a\xFF"}) {
        put(bytes);
        EXPECT_EQ(error([&] { lines(); }), L"248 " + path);
    }
    EXPECT_EQ(error([&] {
                  TextWriter::open(path, TextWriter::Create, TextEncoding::Utf8)
                      .write(std::wstring(1, wchar_t(0xD800)));
              }),
              L"254 U+D800 " + path);
}

TEST_F(Files, WritersMarkTheirEncodingAndKeepThatOfTheFile) {
    const auto write = [&](TextWriter::Mode mode, TextEncoding encoding, const std::wstring& text) {
        // The writer is a temporary, so its destructor must write out what is buffered before the
        // bytes are read.
        TextWriter::open(path, mode, encoding).write(text);  // and goes without close
        return bytes();
    };
    EXPECT_EQ(write(TextWriter::Create, TextEncoding::Utf16BigEndian, L"\U0001F600"),
              "\xFE\xFF\xD8\x3D\xDE" + std::string(1, 0));
    // The mark in the file outweighs the encoding asked for, so the letter is added as 00 61. The
    // first zero of the expected text still belongs to DE00.
    EXPECT_EQ(write(TextWriter::Append, TextEncoding::Utf8, L"a"),
              "\xFE\xFF\xD8\x3D\xDE" + std::string("\0\0a", 3));
    EXPECT_EQ(write(TextWriter::Create, TextEncoding::Multibyte, L"é"), "\xC3\xA9");
    // Without a mark the text that is there counts as multibyte, and the new text follows suit.
    EXPECT_EQ(write(TextWriter::Append, TextEncoding::Utf16, L"b"),
              "\xC3\xA9"
              "b");
    put("");
    // An empty file is marked like a new one. The kinds of line break become a line feed, but the
    // form feed stays, although the reader breaks lines there.
    EXPECT_EQ(write(TextWriter::Append, TextEncoding::Utf8,
                    L"a\r\nb\rc\fd\x85"
                    L"e\x2028"
                    L"f\x2029"),
              "\xEF\xBB\xBF"
              "a\nb\nc\fd\ne\nf\n");
    const std::wstring longText(5000, L'é');
    EXPECT_EQ(write(TextWriter::Create, TextEncoding::Multibyte, longText), WideToUtf8(longText));
}

TEST_F(Files, DebugStreamWritesOnlyWhenSomebodyListens) {
    DebugStream& stream = DebugStream::instance();
    // Nobody is attached yet, so this must not turn up in the file later.
    stream << L"nobody" << 1 << std::endl;
    stream.attach(TextWriter::open(path, TextWriter::Create, TextEncoding::Multibyte));
    stream << L"two " << 2;
    DebugStream::flush();
    EXPECT_EQ(bytes(), "two 2");
}

}  // namespace

/*
 * Checks the helpers that records and their XML form rest on: scratch blocks, record images, type
 * flags, number and path writing, field tables and shader rows. Expected results stand as literal
 * values, so a change to an offset, a word or the form of a number shows up here. The XML tests
 * build a new writer for each case, while the scratch test works on a pool that outlives it and
 * hands back what it took.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <set>
#include <vector>

#include "kstnkr/records/field.h"
#include "kstnkr/records/image.h"
#include "kstnkr/records/recordkind.h"
#include "kstnkr/records/scratch.h"
#include "kstnkr/shaders/shaderkind.h"
#include "kstnkr/xml/element.h"
#include "kstnkr/xml/xmlwriter.h"
#include "zuvcore/errors.h"

using namespace Zuv;

TEST(Scratch, ServesThirtyTwoSmallBlocksAndTheRestFromTheHeap) {
    std::vector<void*> blocks;
    for (std::size_t i = 0; i < ScratchBlocks; ++i) blocks.push_back(krScratchAlloc(ScratchBlockSize));
    EXPECT_EQ(std::set(blocks.begin(), blocks.end()).size(), ScratchBlocks);
    for (void* block : blocks) EXPECT_EQ(reinterpret_cast<std::uintptr_t>(block) % 16, 0u);
    // With no block free this one comes from elsewhere, and krScratchFree has to tell the two
    // sorts apart.
    krScratchFree(krScratchAlloc(16));  // the pool is full
    krScratchFree(blocks[7]);
    krScratchFree(blocks[5]);
    krScratchFree(krScratchAlloc(ScratchBlockSize + 1));  // too large for it
    EXPECT_EQ(krScratchAlloc(1), blocks[5]);              // the lowest free one
    // blocks[5] was handed out again just above and is owed once more; blocks[7] is already free
    // and must not be freed twice.
    for (void* block : blocks)
        if (block != blocks[7]) krScratchFree(block);
}

TEST(Image, RefusesWhatLiesOutside) {
    Image image(100, LineRecord);
    EXPECT_EQ(image.get<std::uint32_t>(0), 100u);
    EXPECT_EQ(image.type(), LineRecord);
    // A double at 92 ends at 100, the size of the image, and just fits; at 93 it would end at 101.
    image.put(92, 1.5);
    EXPECT_EQ(image.get<double>(92), 1.5);
    EXPECT_THROW(image.put(93, 1.5), ZuvError);
    // Offset plus size would wrap round to 0 here, so a check by plain addition would let it
    // through.
    EXPECT_THROW(image.get<char>(std::size_t(-1)), ZuvError);
    // Room for four characters includes the closing zero, so three of the six are kept.
    StoreText(image, 8, 4, L"abcdef");
    EXPECT_EQ(LoadText(image, 8, 4), L"abc");
    StoreName(image, 8, Quark(L"wood"));
    EXPECT_EQ(LoadName(image, 8), Quark(L"wood"));
    // A number that belongs to no name must throw rather than give some other name.
    image.put(8, 0x7FFFFFFF);
    EXPECT_THROW(LoadName(image, 8), ZuvError);
}

TEST(RecordKind, TellsClassesByType) {
    EXPECT_EQ(recordTypeFlags(LineRecord) & (PrimitiveBit | LineLikeBit | PhotoBit),
              PrimitiveBit | LineLikeBit);
    EXPECT_EQ(recordTypeFlags(InstanceAssemblyRecord), 0x46F);
    EXPECT_EQ(recordTypeFlags(0), RecordBit);
    // Numbers without a record class have no flags at all, not even RecordBit.
    for (std::uint32_t type : {1u, 391u, 0xFFFFFFFFu}) EXPECT_EQ(recordTypeFlags(type), 0);
}

namespace {

// Adds text unescaped, so the expected strings show what XMLWriter passes on.
struct TextWriter : XMLWriter {
    std::wstring out;
    void write(std::wstring_view text) override { out += text; }
    void writeEscaped(std::wstring_view text, bool) override { out += text; }
};

}  // namespace

TEST(XMLWriter, WritesNumbersSoThatTheyReadBackExactly) {
    // The value is written times ten to the power: 12345 with -4 gives 1.2345. A third needs 17
    // significant digits to read back as the same double. Minus zero loses its sign but still
    // compares equal.
    const struct {
        double value;
        int power;
        const wchar_t* text;
    } cases[] = {
        {1.5, 0, L"1.5"},       {100, 0, L"1E2"},       {-0.25, 0, L"-2.5E-1"},
        {12345, -4, L"1.2345"}, {2, 3, L"2E3"},         {1.0 / 3, 0, L"3.3333333333333331E-1"},
        {-0.0, 0, L"0"},        {1e-300, 0, L"1E-300"}, {-INFINITY, 0, L"-INF"},
    };
    for (const auto& c : cases) {
        TextWriter writer;
        writer.doubleAttribute(L"X", c.value, c.power);
        EXPECT_EQ(writer.out, std::wstring(L" X=\"") + c.text + L"\"");
    }
}

TEST(XMLWriter, PutsEachElementOnALineOfItsOwn) {
    // Elements close in the reverse order of their declaration, c before a. B got no content and
    // becomes an empty tag, C holds text and closes on the same line, and A holds elements, so its
    // end tag gets a line of its own.
    TextWriter writer;
    {
        XMLWriter::Element a(writer, L"A");
        writer.quarkAttribute(L"Style", {});
        { XMLWriter::Element b(writer, L"B"); }
        XMLWriter::Element c(writer, L"C");
        writer.text(L"x");
    }
    EXPECT_EQ(writer.out, L"\r\n<A Style=\"&null;\">\r\n<B/>\r\n<C>x</C>\r\n</A>");
}

TEST(XMLWriter, NamesFilesAsSeenFromItsFolder) {
    // Declared before the handle from install, so it is destroyed after it.
    struct NoURLs final : FileLayer {
        bool isURL(const std::wstring&) const override { return false; }
    } files;
    const std::shared_ptr<void> installed = FileLayer::install(files);
    const struct {
        const wchar_t *path, *written;
    } cases[] = {{L"/models/wood/oak.jpg", L"wood/oak.jpg"},
                 {L"/oak.jpg", L"../oak.jpg"},
                 {L"oak.jpg", L"oak.jpg"},  // already so
                 {L"<builtin>", L"<builtin>"},
                 {L"", L""}};
    for (const auto& c : cases) {
        TextWriter writer;
        writer.baseFolder = L"/models";
        writer.fileAttribute(L"File", c.path, 0);
        EXPECT_EQ(writer.out, std::wstring(L" File=\"") + c.written + L"\"");
    }
}

TEST(XMLWriter, BreaksBase64IntoLines) {
    // Three bytes give four characters, so 57 bytes fill a line of 76. With 58 the odd byte is
    // padded to four characters on the next line. The last number counts what follows the first
    // line break, without the break at the end; no bytes at all still give one break.
    const struct {
        std::size_t bytes, firstLine, secondLine;
    } cases[] = {{0, 0, 0}, {1, 4, 0}, {57, 76, 0}, {58, 76, 4}, {60, 76, 4}, {117, 76, 80}};
    for (const auto& c : cases) {
        TextWriter writer;
        writer.base64(std::vector<std::byte>(c.bytes));
        const std::size_t end = writer.out.find(L"\r\n");
        EXPECT_EQ(end, c.firstLine);
        EXPECT_EQ(writer.out.size() - end - 2, c.secondLine ? c.secondLine + 2 : 0) << c.bytes;
    }
}

TEST(Field, WritesWhatIsSetAndNothingElse) {
    // Mirrored and StartMark share byte 24 through different bits, and Colour counts only while
    // the byte at 27 is set.
    constexpr Field fields[] = {
        {L"Layer", 4, Field::Int32},
        {L"State", 8, Field::UInt16, Field::Always, phaseStateNames},
        {L"Linestyle", 12, Field::Name, Field::IfSet},
        {L"Fading", 16, Field::Double, Field::IfSet, {}, 0, 1.0},
        {.name = L"Mirrored", .at = 24, .kind = Field::Flag, .bits = 8},
        {.name = L"StartMark", .at = 24, .kind = Field::Flag, .missing = 1, .bits = 1, .inverted = true},
        {.name = L"Colour", .at = 26, .kind = Field::UInt8, .setAt = 27},
    };
    Image record(32);
    FreshFields(fields, record);
    TextWriter fresh;
    WriteFields(fresh, fields, record);
    EXPECT_EQ(fresh.out, L" Layer=\"0\" State=\"Invisible\" Mirrored=\"false\" StartMark=\"true\"");

    record.put<std::int32_t>(4, -3);
    // A code without a word leaves the attribute out instead of writing a number.
    record.put<std::uint16_t>(8, 0xFFFF);  // has no word
    StoreName(record, 12, Quark(L"thin"));
    record.put(16, 0.5);
    // 9 is 8 + 1, so both bits are set: Mirrored becomes true, and StartMark, being inverted,
    // false.
    record.put<std::uint8_t>(24, 9);
    // On a little-endian machine this puts 7 into byte 26 and 1 into byte 27, which sets the
    // colour and marks it as set.
    record.put<std::uint16_t>(26, 0x0107);
    TextWriter changed;
    WriteFields(changed, fields, record);
    EXPECT_EQ(changed.out,
              L" Layer=\"-3\" Linestyle=\"thin\" Fading=\"5E-1\" Mirrored=\"true\" StartMark=\"false\" "
              L"Colour=\"7\"");
}

TEST(ShaderKind, FindsRowsEitherWay) {
    EXPECT_EQ(ShaderKinds().size(), 34u);
    for (const ShaderKind& kind : ShaderKinds()) {
        // Comparing addresses also proves that no two rows share a code or an element name, since
        // a search would then find the other row for one of them.
        EXPECT_EQ(FindShaderKind(kind.code), &kind);
        EXPECT_EQ(FindShaderKind(kind.element), &kind);
    }
    EXPECT_EQ(FindShaderKind(8), nullptr);
    // Two words lead to code 5: DegM180 is the one written, and Deg180 is understood as well.
    EXPECT_EQ(WordOf(FindShaderKind(12)->words, 5), std::wstring(L"DegM180"));
    EXPECT_EQ(CodeOf(FindShaderKind(12)->words, L"Deg180"), 5);
    EXPECT_TRUE(FindShaderKind(109)->takesValueOf(4));
    EXPECT_FALSE(FindShaderKind(110)->takesValueOf(4));
}

/*
 * Checks that DXF files are read into the right entities and texts, that saving keeps them, and
 * that damaged or foreign files are dealt with. Most tests write a short drawing to a temporary
 * file, read it with Opened or OpenedWith and look at the result through First or Counts. A
 * WrittenFile has a fixed path for each name, so two of them may live at once only under different
 * names.
 */
#include "dwg/database/database.h"

#include <gtest/gtest.h>

#include <numbers>

#include "dwg/dwghandler.h"
#include "dwg/testing/dxflines.h"

using namespace Zuv;
using namespace Zuv::Testing;

namespace {

// Takes the progress that read reports and drops it.
void nobody(double) {}

// Unless told otherwise, a broken record makes read throw a DrawingError.
std::unique_ptr<DrawingDatabase> Opened(const std::filesystem::path& file,
                                        DrawingDatabase::Damage damage = DrawingDatabase::Damage::Refused) {
    auto drawing = std::make_unique<DrawingDatabase>();
    drawing->read(file, damage, nobody);
    return drawing;
}

std::unique_ptr<DrawingDatabase> OpenedWith(const std::string& entities, const std::string& before = "") {
    // The temporary file is removed at the end of this statement, so the drawing has to be read
    // whole by then.
    return Opened(WrittenFile(DxfDrawing(entities, before)).path);
}

// The reference points into the drawing, which has to outlive it. An empty model space throws
// std::out_of_range and an entity of another kind std::bad_cast, so either fails the test.
template <class Kind>
const Kind& First(const DrawingDatabase& drawing) {
    return dynamic_cast<const Kind&>(*drawing.modelSpace().entities.at(0));
}

// Goes through all blocks, not just model space, so an entity lost inside a block shows too.
std::map<std::string, int> Counts(const DrawingDatabase& drawing) {
    std::map<std::string, int> counts;
    for (const auto& block : drawing.blocks)
        for (const auto& entity : block->entities) ++counts[entity->className];
    return counts;
}

}  // namespace

TEST(DrawingDatabase, TextsComeInManyCodes) {
    const auto header = [](const char* version, const char* page) {
        return std::string("0 SECTION|2 HEADER|9 $ACADVER|1 ") + version + "|9 $DWGCODEPAGE|3 " + page +
               "|0 ENDSEC|";
    };
    // The letter is F6 in code page 1252, 94 in 850 and C3 B6 in UTF-8. AC1021 has UTF-8 whatever
    // its code page says, and C3 B6 is read that way in AC1015 too, while a lone F6 follows the
    // code page, or 1252 without a header. The escape \U+ needs four digits, so \U+12 stays as it
    // is; \M+1 takes 82A0 as Shift-JIS.
    const struct {
        std::string header, text;
        std::wstring expected;
    } cases[] = {
        {header("AC1015", "ANSI_1252"), "B\xF6x", L"B\u00F6x"},
        {header("AC1015", "ANSI_1251"), "\xC4\xEE\xEC", L"\u0414\u043E\u043C"},
        {header("AC1009", "dos850"), "B\x94x", L"B\u00F6x"},
        {header("AC1021", "ANSI_1252"), "B\xC3\xB6x", L"B\u00F6x"},
        {header("AC1015", "ANSI_1252"), "B\xC3\xB6x", L"B\u00F6x"},
        {"", "B\xF6x", L"B\u00F6x"},
        {header("AC1015", "ANSI_1252"), "B\\U+00F6x\\U+12", L"B\u00F6x\\U+12"},
        {header("AC1015", "ANSI_1252"), "\\M+182A0", L"\u3042"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(First<DbText>(*OpenedWith("0 TEXT|8 a|1 " + c.text + "|", c.header)).text, c.expected)
            << c.text;
}

// What was drawn on a plane stands in the world, but for what the handler's callers place themselves.
TEST(DrawingDatabase, CentresAndCornersAreTheWorlds) {
    // With the normal (0 -1 0) the plane's X is the world's X and its Y the world's Z. So 1 2 3
    // means 1 along X, 2 along Z and 3 along the normal, which is (1 -3 2).
    const std::string onWall = "210 0|220 -1|230 0|";
    const auto circle = OpenedWith("0 CIRCLE|8 a|10 1|20 2|30 3|40 5|" + onWall);
    EXPECT_LT(First<DbCircle>(*circle).centre.distance({1, -3, 2}), 1e-12);
    const auto solid = OpenedWith("0 SOLID|8 a|10 1|20 2|30 3|" + onWall);
    EXPECT_LT(First<DbSolid>(*solid).corners[0].distance({1, -3, 2}), 1e-12);
    const auto reference = OpenedWith("0 INSERT|8 a|2 b|10 1|20 2|30 3|" + onWall);
    EXPECT_EQ(First<DbBlockReference>(*reference).position, (Point<3>{1, 2, 3}));
}

TEST(DrawingDatabase, AnglesOfEllipsesAreGeometricAndKeepWholeTurns) {
    // The half axes are 2 and 1, so the parameter of 45 degrees is the point (1.41 0.71), seen
    // from the centre at atan(0.5). The end is a whole turn and must not shrink to 0.
    const auto drawing = OpenedWith("0 ELLIPSE|8 a|11 2|40 0.5|41 0.78539816339744831|42 6.283185307179586|");
    const auto& ellipse = First<DbEllipse>(*drawing);
    EXPECT_NEAR(ellipse.startAngle, std::atan(0.5), 1e-12);
    EXPECT_NEAR(ellipse.endAngle, 2 * std::numbers::pi, 1e-12);
}

TEST(DrawingDatabase, SavedDrawingsHoldTheSame) {
    for (const char* name : {"r12.dxf", "r12-binary.dxf", "r2000-binary.dxf"})
        for (const bool binary : {false, true}) {
            SCOPED_TRACE(name);
            const Handle<DWGHandler> handler = DWGHandler::create(nullptr, false);
            std::wstring error;
            const std::filesystem::path original = std::filesystem::path(TEST_DATA) / name;
            ASSERT_TRUE(handler->openDrawing(original, error));
            // Starts as an empty file that the saving writes over, and removes the result at the
            // end of each round.
            const WrittenFile saved("");
            handler->saveDrawingDXF(saved.path, binary, error);
            EXPECT_EQ(error, L"");
            const auto before = Opened(original), after = Opened(saved.path);
            EXPECT_EQ(Counts(*after), Counts(*before));
            EXPECT_EQ(after->layers.size(), before->layers.size());
            // The folder is not there, so the failure has to come back through error.
            handler->saveDrawingDXF("/nowhere/a.dxf", binary, error);
            EXPECT_NE(error, L"");
        }
}

// Some programs write more after it, and old ones fill up the last block of the disk.
TEST(DrawingDatabase, EndsWhereItSays) {
    using namespace std::literals;
    // The suffix sv keeps the length of a literal; without it the second text would end at its
    // first zero byte.
    for (const std::string_view more : {"\r\n\r\n"sv, "\x1A\0\0\0\0\0\0\0"sv, "Made by DRAW 3.1\r\n"sv}) {
        // Both files exist at the same time, so the copy needs a name of its own.
        const WrittenFile file(DxfDrawing("0 LINE|8 a|11 4|") + std::string(more)), copy("", "copy.dxf");
        const auto drawing = Opened(file.path);
        EXPECT_EQ(drawing->modelSpace().entities.size(), 1u);
        for (const bool binary : {false, true}) {
            drawing->saveDxf(copy.path, binary);
            EXPECT_EQ(Counts(*Opened(copy.path)), Counts(*drawing));
        }
    }
}

TEST(DrawingDatabase, OpensWhatIsDamagedWithoutTheBrokenRecords) {
    const std::string line = "0 LINE|8 a|11 4|";
    // Good lines stand around the broken records to show that reading goes on at the next one.
    // Broken are nan, 1e999, which no double can hold, a radius of x and a group code that is a
    // word. In the last case a line and a circle are lost, hence 2.
    const struct {
        std::string entities;
        int damaged;
        std::size_t left;
    } cases[] = {
        {line + "0 LINE|8 a|11 nan|" + line, 1, 2},
        {line + "0 LINE|eight a|11 4|" + line, 1, 2},
        {line + "0 LINE|8 a|11 1e999|0 CIRCLE|40 x|" + line, 2, 2},
    };
    for (const auto& c : cases) {
        const WrittenFile file(DxfDrawing(c.entities));
        EXPECT_THROW(Opened(file.path), DrawingError);
        const auto drawing = Opened(file.path, DrawingDatabase::Damage::LeftOut);
        EXPECT_EQ(drawing->damaged, c.damaged);
        EXPECT_EQ(drawing->modelSpace().entities.size(), c.left);
    }
    // A broken variable in the header costs neither the units ahead of it nor the entities after
    // it.
    const WrittenFile file(
        DxfDrawing(line, "0 SECTION|2 HEADER|9 $INSUNITS|70 4|9 $PDMODE|seventy 1|0 ENDSEC|"));
    const auto drawing = Opened(file.path, DrawingDatabase::Damage::LeftOut);
    EXPECT_EQ(drawing->header.insertionUnits, 4);
    EXPECT_EQ(drawing->modelSpace().entities.size(), 1u);
}

TEST(DrawingDatabase, SaysWhyAFileIsNoDrawing) {
    const struct {
        std::string contents;
        const wchar_t* reason;
    } cases[] = {
        {"AC1018 and more", L"Unreadable DWG 2004 drawing (save it as DXF)"},
        {"Dear Sir,\nhow are you?", L"No DXF drawing"},
        {DxfLines("0 SECTION|2 ENTITIES|0 LINE|8 a|"), L"An early end at line 8"},
    };
    for (const auto& c : cases) {
        std::wstring error;
        EXPECT_FALSE(DWGHandler::create(nullptr, false)->openDrawing(WrittenFile(c.contents).path, error));
        EXPECT_EQ(error, c.reason);
    }
}

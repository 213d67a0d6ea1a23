/*
 * Checks that ParseFile gives the same tree for text and binary files of different versions, and
 * that damaged input ends in a FormatError. The text is written out here, while the binary files
 * come from BinaryWriter. Lists are compared through RealsOf and IntegersOf, which take the name
 * of a child element.
 */
#include "zuvtarve/fbx/element.h"

#include <gtest/gtest.h>

#include <string>

#include "zuvtarve/fbx/testing/binarywriter.h"

using namespace Zuv::Fbx;

TEST(FbxElement, TextFilesOfBothVersionsSayTheSame) {
    // Here a list is simply the values of its element, and it may go on in the next line with a
    // comma in front. Elements without a value and a lone comma stand before the list, and must
    // not swallow what follows them.
    const std::string older =
        "; FBX 6.1.0 project file\r\n"
        "Objects:  {\r\n"
        "\tModel: \"Model::Cube\", \"Mesh\" {\r\n"
        "\t\tShading: Y\r\n"
        "\t\tEmpty: \r\n"
        "\t\tContent: ,\r\n"
        "\t\tVertices: 0,1.5,-2,3,4,5,6,7,8,9,10,11,12,13,14,15,16\r\n"
        "\t\t,17,1e1\r\n"
        "\t\tPolygonVertexIndex: 0,1,-3\r\n\t}\r\n}\r\n";
    // Here an id stands before the name, and a list has its length behind a star and its numbers
    // in a child called a.
    const std::string newer =
        "Objects:  {\n Model: 12, \"Model::Cube\", \"Mesh\" {\n"
        "Vertices: *19 {\n a: 0,1.5,-2,3,4,5,6,7,8,9,10,11,12,13,14,15,16,\n17,1e1\n} \n"
        "PolygonVertexIndex: *3 { a: 0,1,-3 } None: *0 { } } }";
    for (const std::string& text : {older, newer}) {
        const Element file = ParseFile(text);
        ASSERT_EQ(file.children.size(), 1u);
        const Element* const model = file.children[0].find("Model");
        ASSERT_TRUE(model);
        EXPECT_EQ(model->values.back().text(), "Mesh");
        const std::vector<double> numbers = RealsOf(*model, "Vertices");
        ASSERT_EQ(numbers.size(), 19u);
        EXPECT_EQ(numbers[1], 1.5);
        EXPECT_EQ(numbers[17], 17);
        EXPECT_EQ(numbers[18], 10);
        EXPECT_EQ(IntegersOf(*model, "PolygonVertexIndex"), (std::vector<std::int32_t>{0, 1, -3}));
    }
    EXPECT_EQ(ParseFile(newer).children[0].children[0].value(0).integer(), 12);
    EXPECT_EQ(ParseFile(older).children[0].children[0].find("Shading")->value(0).text(), "Y");
}

TEST(FbxElement, BinaryFilesWithNarrowAndWideOffsets) {
    for (std::uint32_t version : {6100u, 7400u, 7500u}) {
        BinaryWriter file(version);
        // Twenty separate values instead of one list with a common mark; RealsOf has to gather
        // both alike. The last one is 19 / 2 = 9.5.
        std::string run;
        for (int i = 0; i < 20; ++i) run += BinaryWriter::value('D', i / 2.0);
        file.element("Objects", 0, "", [&] {
            file.element("Numbers", 20, run);
            file.element("Mixed", 3,
                         BinaryWriter::value('L', std::int64_t(1) << 40) + BinaryWriter::text("Cube") +
                             BinaryWriter::value('Y', std::int16_t(-3)));
        });
        file.end();
        // Behind the end of the outermost list nothing is read as an element. The 19 in the loop
        // below is made of these 6 bytes and the 13 of a narrow end(), so the cuts hit what comes
        // before.
        file.bytes += "footer";
        const Element parsed = ParseFile(file.bytes);
        const Element& objects = parsed.children.at(0);
        const std::vector<double> numbers = RealsOf(objects, "Numbers");
        ASSERT_EQ(numbers.size(), 20u);
        EXPECT_EQ(numbers[19], 9.5);
        const Element& mixed = objects.children.at(1);
        EXPECT_EQ(mixed.value(0).integer(), std::int64_t(1) << 40);
        EXPECT_EQ(mixed.value(1).text(), "Cube");
        EXPECT_EQ(mixed.value(2).real(), -3);
        EXPECT_EQ(mixed.value(3).text(), "");
        // Wherever it is cut, it is damaged or empty.
        for (std::size_t size = 0; size + 19 < file.bytes.size(); ++size)
            EXPECT_THROW(ParseFile(file.bytes.substr(0, size)), FormatError) << size;
    }
}

TEST(FbxElement, ListsThatClaimMoreThanTheyHoldAreRefused) {
    const auto listOf = [](std::uint32_t count, bool packed, const std::string& bytes) {
        BinaryWriter file(7400);
        file.element("Objects", 1, BinaryWriter::list('d', count, packed, bytes));
        file.end();
        return ParseFile(file.bytes).children.at(0).reals().size();
    };
    // Two doubles take just these 16 bytes; the three of the next line would need 24.
    EXPECT_EQ(listOf(2, false, std::string(16, '\0')), 2u);
    EXPECT_THROW(listOf(3, false, std::string(16, '\0')), FormatError);
    // Such a count would need some 32 GiB, and has to end as a FormatError rather than as a lack
    // of memory.
    EXPECT_THROW(listOf(0xffffffff, true, std::string(16, '\0')), FormatError);
    EXPECT_THROW(listOf(2, true, std::string(16, 'x')), FormatError);
}

/*
 * Parses one good source and looks its texts up by number, then parses six malformed ones, each of
 * which must be refused with the line of its mistake.
 */
#include "platform/texts.h"

#include <gtest/gtest.h>

using namespace Platform;

TEST(TextTable, FindsTextsByNumberAndTellsTheLineOfAMistake) {
    TextTable table;
    ASSERT_EQ(table.parse("// short\n/* long\n */ \"10000\" = \"Tessavel\";\n"
                          "\"7\"=\"\\\"%ls\\\" \\\\ a\\nb \xC3\xBC\";"),
              NoError);
    EXPECT_EQ(*table.find(10000), L"Tessavel");
    EXPECT_EQ(*table.find(7), L"\"%ls\" \\ a\nb \u00FC");
    EXPECT_EQ(table.find(8), nullptr);

    const struct {
        const char* text;
        int line;
    } wrong[] = {{"\"1\" = \"a\";\n\"1\" = \"b\";", 2},
                 {"\n\n\"1\" = \"a\"", 3},
                 {"\"x\" = \"a\";", 1},
                 {"\"1\" = \"a", 1},
                 {"/* open", 1},
                 {"\"1\" = \"\\q\";", 1}};
    for (const auto& c : wrong) {
        EXPECT_EQ(table.parse(c.text), DamagedContents) << c.text;
        EXPECT_EQ(table.errorLine(), c.line) << c.text;
    }
}

/*
 * Writes property lists as XML, reads them back and compares, then feeds the reader XML from
 * elsewhere and XML that is damaged. Values are variants whose arrays and dictionaries are shared
 * nodes, so sameContents compares what is inside them. Reading and writing return a status and
 * leave the output alone on failure. Limits on size and depth hold in both directions: the writer
 * refuses what the reader would not take.
 */
#include "platform/propertylist.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <limits>

#include "zuvcore/testing/processortime.h"

using namespace Platform;
using namespace std::chrono_literals;

namespace {

// Puts the element into a complete document, so the tests can show just the part that matters. The
// check is an EXPECT because an ASSERT can't be used in a function that returns a value.
PropertyValue read(const std::string& inside) {
    PropertyValue value = false;
    EXPECT_EQ(readPropertyList("<?xml version=\"1.0\"?><plist>" + inside + "</plist>", value), NoError)
        << inside;
    return value;
}

std::string repeated(std::string_view part, std::size_t count) {
    std::string all;
    all.reserve(part.size() * count);
    for (std::size_t i = 0; i < count; i++) all += part;
    return all;
}

}  // namespace

TEST(PropertyList, ComesBackFromXmlAsItWas) {
    auto inner = std::make_shared<PropertyDictionary>();
    inner->set(L"", L"a key may be empty");
    auto list = std::make_shared<PropertyArray>();
    // Values that are easily mixed up stand side by side: integer 1, real 1.0 and true must keep
    // their kinds, and empty text and empty data must not vanish.
    list->items = {-0.0, std::int64_t{1}, 1.0, true, L"", PropertyData{0, 255, 10}, PropertyData{}, inner};
    using Real = std::numeric_limits<double>;
    // 0.1 and 1/3 come back exactly only if enough digits are written, and 5e-324 is the smallest
    // double above zero. NaN isn't equal to itself, so sameContents has to treat it specially for
    // this test to pass.
    for (const double real : {0.1, 1.0 / 3, 1e300, 5e-324, Real::infinity(), -Real::infinity(), std::nan("")})
        list->items.push_back(real);
    using Integer = std::numeric_limits<std::int64_t>;
    for (const std::int64_t integer : {Integer::min(), Integer::max()}) list->items.push_back(integer);
    // Markup, line ends, characters that XML has no form for, and a lone byte of a file name.
    for (const wchar_t* text :
         {L" <b> & ]]> \"x\" ", L"a\r\nb\rc\n", L"\x1\x7f", L"Gr\u00FC\u00DFe \U0001F3A8"})
        list->items.push_back(text);
    // Neither value is a character that XML allows: 0xDCFF is half of a surrogate pair and 0xFFFE
    // is a noncharacter. They must still come back unchanged.
    list->items.push_back(std::wstring{0xDCFF, 0xFFFE});
    using namespace std::chrono;
    list->items.push_back(PropertyDate(sys_days(2024y / 2 / 29) + 23h + 59min + 58s));
    // A time before 1970 has a negative count, here -86399 seconds. Rounding towards zero when
    // splitting it into day and time would give the wrong day.
    list->items.push_back(PropertyDate(sys_days(1969y / 12 / 31) + 1s));
    auto root = std::make_shared<PropertyDictionary>();
    root->set(L"list & more", list);

    std::string xml;
    ASSERT_EQ(writePropertyList(root, xml), NoError);
    EXPECT_TRUE(xml.starts_with("<?xml"));
    PropertyValue back;
    ASSERT_EQ(readPropertyList(xml, back), NoError);
    EXPECT_TRUE(sameContents(root, back)) << xml;
    // -0.0 equals 0.0 in comparisons, so a lost sign would go unnoticed above.
    const auto& first = std::get<PropertyDictionaryRef>(back)->array(L"list & more")->items[0];
    EXPECT_TRUE(std::signbit(std::get<double>(first)));
}

TEST(PropertyList, WhatIsNoCharacterDoesNotSpoilTheRest) {
    std::string xml;
    // The last code point is 0x10FFFF, so the second value is one too large and the third is
    // negative. Each becomes one replacement character, and the letters around them stay.
    ASSERT_EQ(writePropertyList(std::wstring{'a', wchar_t(0x110000), wchar_t(-5), 'b'}, xml), NoError);
    PropertyValue back;
    ASSERT_EQ(readPropertyList(xml, back), NoError);
    // The literal is split because b is a hexadecimal digit and would otherwise be taken into the
    // escape before it.
    EXPECT_EQ(back, PropertyValue(L"a\xFFFD\xFFFD"
                                  L"b"));
}

TEST(PropertyList, CopiesShareNothingAndNodesKeepTheirIdentity) {
    auto style = std::make_shared<PropertyDictionary>();
    auto styles = std::make_shared<PropertyArray>();
    styles->items = {style};
    auto root = std::make_shared<PropertyDictionary>();
    root->set(L"Styles", styles);

    // The copy must reach down through the array to the dictionary in it. Setting the name later
    // therefore changes the original only, where the same dictionary is seen through root.
    const auto copy = deepCopy(*root);
    EXPECT_TRUE(sameContents(root, copy));
    style->set(L"Name", L"Wall");
    EXPECT_FALSE(sameContents(root, copy));
    EXPECT_EQ(std::get<PropertyDictionaryRef>(root->array(L"Styles")->items[0])->items.size(), 1u);
}

TEST(PropertyList, ReadsWhatOtherProgramsWrite) {
    // One text may come in pieces: plain characters around a comment, a CDATA section and numeric
    // references. The comment adds nothing, and the rest is joined in order.
    EXPECT_EQ(read("<string>a<!-- x -->b<![CDATA[<c>]]>&#x41;&#66;</string>"), PropertyValue(L"ab<c>AB"));
    // Spaces around the number are skipped, and 0x1F is read as hexadecimal: 16 + 15 = 31.
    EXPECT_EQ(read(" <integer> 0x1F </integer> "), PropertyValue(31));
    EXPECT_EQ(read("<real>+4</real>"), PropertyValue(4.0));
    EXPECT_EQ(read("<true></true>"), PropertyValue(true));
    EXPECT_EQ(read("<data>\n\tAP8K\n\t</data>"), PropertyValue(PropertyData{0, 255, 10}));
    EXPECT_TRUE(sameContents(read("<dict/>"), std::make_shared<PropertyDictionary>()));
}

TEST(PropertyList, HostileAndDamagedXmlEndsPromptlyWithAnError) {
    const std::string start = "<?xml version=\"1.0\"?>\n", open = start + "<plist>";
    constexpr std::size_t Million = 1000000;
    // Some cases are well formed and must still be refused. A thousand nested arrays with all
    // their ends fail for their depth alone, and 9223372036854775808 is one more than the largest
    // 64-bit integer. 2023 was no leap year, so its 29 February doesn't exist.
    const struct {
        const char* what;
        std::string xml;
    } cases[] = {
        {"deep nesting", open + repeated("<array>", Million)},
        {"deep and complete", open + repeated("<array>", 1000) + repeated("</array>", 1000) + "</plist>"},
        {"external entity", start + "<!DOCTYPE plist [<!ENTITY x SYSTEM \"file:///etc/passwd\">]>"
                                    "<plist><string>&x;</string></plist>"},
        {"unknown entity", open + "<string>&x;</string></plist>"},
        {"100 MB of one element", open + "<string>" + std::string(100 * Million, 'a') + "</string></plist>"},
        {"a name without end", open + "<" + std::string(50 * Million, 'a')},
        {"attributes without end", open + "<string " + repeated("a='' ", Million)},
        {"cut off", open + "<dict><key>a</key><string>b</str"},
        {"a key without value", open + "<dict><key>a</key></dict></plist>"},
        {"a value without key", open + "<dict><true/></dict></plist>"},
        {"a number that is none", open + "<integer>12a</integer></plist>"},
        {"a number too large", open + "<integer>9223372036854775808</integer></plist>"},
        {"data that are none", open + "<data>A?==</data></plist>"},
        {"a day that never was", open + "<date>2023-02-29T00:00:00Z</date></plist>"},
        {"unknown element", open + "<set/></plist>"},
        {"two roots", open + "<true/><true/></plist>"},
        {"something behind", open + "<true/></plist>x"},
        {"nothing", ""},
    };
    for (const auto& c : cases) {
        PropertyValue untouched = 7;
        // Processor time is measured and not the clock, so a busy machine doesn't make the test
        // fail.
        const auto before = ProcessorTime::now();
        EXPECT_EQ(readPropertyList(c.xml, untouched), DamagedContents) << c.what;
        EXPECT_LT(ProcessorTime::now() - before, 10s) << c.what;
        EXPECT_EQ(untouched, PropertyValue(7)) << c.what;
    }
}

TEST(PropertyList, WritesNothingThatItWouldNotRead) {
    std::string xml = "before";
    auto loop = std::make_shared<PropertyArray>();
    // An array that contains itself has no end, so the writer must give up with an error and not
    // recurse until the stack is full.
    loop->items = {loop};
    EXPECT_EQ(writePropertyList(loop, xml), BadParameter);
    // This also breaks the cycle. An array that holds a shared pointer to itself would never be
    // freed.
    loop->items.clear();
    EXPECT_EQ(writePropertyList(std::wstring(MaxPropertyListBytes + 1, L'a'), xml), BadParameter);
    EXPECT_EQ(xml, "before");

    PropertyValue deepest = true;
    // Each round wraps the value so far in one more array, so two rounds would give an array in an
    // array around true. The result is exactly as deep as allowed, and writer and reader must
    // agree on that limit.
    for (int i = 0; i < MaxPropertyListDepth; i++) {
        auto around = std::make_shared<PropertyArray>();
        around->items.push_back(deepest);
        deepest = around;
    }
    PropertyValue back;
    ASSERT_EQ(writePropertyList(deepest, xml), NoError);
    EXPECT_EQ(readPropertyList(xml, back), NoError);
}

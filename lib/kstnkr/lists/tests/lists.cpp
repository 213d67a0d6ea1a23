/*
 * Follows inclusion lists from text to answer and back. Names are brought into one spelling, a
 * text is parsed into entries, test() answers for a name or an object, and text() prints the list
 * so that it can be parsed again. Tables of input and expected output cover names, parsing and
 * printing. Small documents in memory show what a name alone can't tell and take a list through
 * store and XML. At the end random texts are held to the same rules of printing.
 */
#include <gtest/gtest.h>

#include "kstnkr/lists/inclusionlist.h"
#include "kstnkr/lists/krinclusionlist.h"
#include "kstnkr/records/krlayer.h"
#include "kstnkr/records/krobjectlike.h"
#include "kstnkr/records/ocdname.h"
#include "kstnkr/testing/memorydocument.h"
#include "kstnkr/testing/xmlfile.h"
#include "kstnkr/views/krphase.h"
#include "zuvcore/random.h"

using namespace Zuv;

// Words are trimmed, joined by colons and cut off after the sixth. A single word gets a colon at
// its end, and one of 300 characters keeps 255. A star counts only in a pattern: "wall, *" is
// "wall:*" as a pattern but "wall:" as a name, and a name with no word left is "invalid:name".
TEST(OcdName, HasUpToSixWordsWithColons) {
    const struct {
        std::wstring text, name, pattern;
    } cases[] = {
        {L"  wall ,  brick  ", L"wall:brick", L"wall:brick"},
        {L"wall", L"wall:", L"wall:"},
        {L",,,", L"invalid:name", L"invalid:name"},
        {L"a,b,c,d,e,f,g", L"a:b:c:d:e:f", L"a:b:c:d:e:f"},
        {L"wall, *", L"wall:", L"wall:*"},
        {L"**", L"invalid:name", L"**"},
        {L"wall*", L"wall:", L"wall*:"},
        {std::wstring(300, L'x'), std::wstring(255, L'x') + L":", std::wstring(255, L'x') + L":"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(ocdCanonicalName(c.text), c.name);
        EXPECT_EQ(ocdCanonicalPattern(c.text), c.pattern);
        EXPECT_EQ(ocdCanonicalName(c.name), c.name);
    }
}

TEST(InclusionList, SelectsWhatItSays) {
    enum { No = InclusionList::Excluded, Perhaps = InclusionList::Undecided, Yes = InclusionList::Included };
    // An entry that the name can't settle isn't passed over: with 'not furniture "match=assembly"'
    // ahead of "chair", a chair is Undecided, not Included. A list whose only entry is ignored
    // includes everything, like an empty one. The lower bound of "between" is left out, so 1 isn't
    // between 1 and 3. A comparison that can't be made, such as "1 matches 1", excludes even
    // inside a "not".
    const struct {
        const wchar_t *text, *name;
        int answer;
    } cases[] = {
        {L"", L"wall:", Yes},
        {L"\"ignore\" door", L"wall:", Yes},
        {L"**", L"wall:", Yes},
        {L"not **", L"wall:", No},
        {L"wall", L"wall:", Yes},
        {L"wall", L"door:", No},
        {L"wall:*", L"wall:brick", Yes},
        {L"wall:*", L"wall:brick:red", No},
        {L"wall:**", L"wall:brick:red", Yes},
        {L"NOT wall:brick\nwall:*", L"wall:brick", No},
        {L"wall:*\nNOT wall:brick", L"wall:brick", Yes},  // the first one decides
        {L"furniture \"match=assembly\"", L"chair:", Perhaps},
        {L"not furniture \"match=assembly\"\nchair", L"chair:", Perhaps},
        {L"chair \"match = both\"", L"chair:", Yes},
        {L"chair \"match=both\"", L"table:", Perhaps},
        {L"\"schema=rooms\"", L"wall:", No},
        {L"\"ocd=not used\"", L"not used:", Yes},
        {L"\"ocd=not used\"", L"used:", No},
        {L"(2 between 1 and 3)", L"a:", Yes},
        {L"(1 between 1 and 3)", L"a:", No},
        {L"a (1 = 1)", L"a:", Yes},
        {L"a (1 = 2)", L"a:", No},
        {L"(1 matches 1)", L"a:", No},  // these aren't texts
        {L"(not(1 matches 1))", L"a:", No},
        {L"(or((1 = 2),(3 > 2)))", L"a:", Yes},
        {L"(and((1 = 1),(3 < 2)))", L"a:", No},
        {L"(and((1 = 1),(undefined 3)))", L"a:", No},
        {L"(or(", L"a:", No},
    };
    for (const auto& c : cases) {
        const auto list = InclusionList::create(c.text);
        EXPECT_EQ(list->test(c.name), c.answer) << testing::PrintToString(c.text);
        // The printed list must answer as the first one did and print as itself, so that nothing
        // that counts is lost in text().
        const std::wstring text = list->text();
        const auto again = InclusionList::create(text);
        EXPECT_EQ(again->test(c.name), c.answer) << testing::PrintToString(text);
        EXPECT_EQ(again->text(), text);
    }
}

TEST(InclusionList, HasOneSpelling) {
    // What goes without saying disappears from the print: "match=object" is dropped and "ocd=wall"
    // becomes plain "wall:". An entry that has only "match=assembly" gets the pattern "**".
    // Numbers keep their digits, so 4.50 isn't shortened to 4.5.
    const struct {
        const wchar_t *text, *printed;
    } cases[] = {
        {L"  not   wall , brick  ", L"NOT wall:brick\r\n"},
        {L"\"ocd=wall\" \"match=object\"", L"wall:\r\n"},
        {L"\"ignore\" Not wall\n\n**", L"\"ignore\" NOT wall:\r\n**\r\n"},
        {L"nothing", L"nothing:\r\n"},
        {L"\"match=assembly\"", L"** \"match=assembly\"\r\n"},
        {L"a( OR( ( 1<2 ) , (3 BETWEEN 1 and 4.50) ) )", L"a: (or((1 < 2),(3 between 1 and 4.50)))\r\n"},
        {L"(not( 1 starts 2 ))", L"(not(1 starts 2))\r\n"},
    };
    for (const auto& c : cases) EXPECT_EQ(InclusionList::create(c.text)->text(), c.printed);
}

TEST(InclusionList, NamesThePlaceOfAnError) {
    const struct {
        const wchar_t* text;
        std::uint32_t number;
        // What the message must quote: the text from the place that is blamed. An empty one is
        // found in any message, so those cases check the number alone.
        const wchar_t* rest;
    } cases[] = {
        {L"a (or(1=1))", 103, L"1=1))"}, {L"a (1=1", 104, L""},
        {L"a (1 2)", 105, L"2)"},        {L"a (1=1) b", 107, L"b"},
        {L"a (or((1=1);", 261, L";"},    {L"a (or 1", 262, L"(or 1"},
        {L"a (not(1=2))", 263, L"2))"},  {L"a (or((1=1)", 264, L""},
        {L"a (or((1=1)) b", 265, L"b"},  {L"a \"match", 266, L"a \"match"},
        {L"a (1 between 2)", 267, L")"}, {L"a \"what=1\"", 268, L"\"what=1\""},
        {L"\"schema=a\" b", 268, L"b"},
    };
    for (const auto& c : cases) {
        try {
            InclusionList::create(c.text);
            ADD_FAILURE() << testing::PrintToString(c.text);
        } catch (const ParseError& error) {
            EXPECT_EQ(error.messageNumber(), c.number) << testing::PrintToString(c.text);
            EXPECT_NE(std::wstring(error.wideWhat()).find(c.rest), std::wstring::npos)
                << testing::PrintToString(c.text);
        }
    }
    EXPECT_THROW(InclusionList::create(L"(Height > 3)"), NotImplemented);
}

TEST(InclusionList, KnowsTheAssembliesAroundAnObject) {
    const auto document = MakeHandle<MemoryDocument>();
    const KRPtrBase layer = KRBody().recreateImp(document->root());
    const KRPtrBase rooms = KROcd(L"room:").recreateImp(layer), chairs = KROcd(L"chair:").recreateImp(layer);
    const KRPtrBase room = KRPlainAssembly().recreateImp(rooms), inside = KRPlainObject().recreateImp(chairs);
    const KRPtrBase outside = KRPlainObject().recreateImp(chairs);
    // Both chairs hang from the same name record, and only this link to the room sets them apart.
    // It is set in the image first and reaches the record with putData().
    Image placed = inside.read().image();
    placed.put(ObjectLikeAt::Parent, room.address());
    inside.putData(placed);
    const auto list = InclusionList::create(L"room \"match=assembly\"");
    EXPECT_EQ(list->test(document, layer, chairs, inside), InclusionList::Included);
    EXPECT_EQ(list->test(document, layer, chairs, outside), InclusionList::Excluded);
    // With neither a name nor an object, the layer alone can't settle the question, so the answer
    // stays open instead of being Excluded.
    EXPECT_EQ(list->test(document, layer, {}, {}), InclusionList::Undecided);
}

TEST(KRInclusionList, ComesBackFromStoreAndXML) {
    const auto document = MakeHandle<MemoryDocument>();
    const KRPtrBase window = document->add(document->root(), 0, Image(4928, WindowRecord));
    // Called twice, so that the list read from XML gets a phase of its own and firstChild(0) below
    // finds that list, not the one stored first.
    const auto makePhase = [&] {
        KRPhase phase;
        phase.setLayer(LayLinkNum(1));
        phase.setColour(DrawingColour::fromIndex(1));
        return phase.recreateImp(window);
    };
    const KRPtrBase phase = makePhase();
    KRInclusionList list;
    list.setText(L"wall\n\"ignore\" not door (1 < 2)\n\"ocd=not used\"");
    const KRPtrBase record = list.recreateImp(phase);
    EXPECT_EQ(KRInclusionList(record).data(), list.data());
    EXPECT_THROW(KRInclusionList().recreateImp(window), std::logic_error);

    MemoryXMLWriter writer(L"InclusionList");
    WriteRecordTree(writer, record);
    // The ignored entry isn't dropped but written as inactive, with its name in canonical form and
    // the less-than sign escaped.
    EXPECT_NE(writer.text.find(L"<Exclusion Objects=\"door: (1 &lt; 2)\" Active=\"false\"/>"),
              std::wstring::npos);
    KSTNLoader loader;
    const KRPtrBase other = makePhase();
    ReadXML(writer.utf8(), *ReadRecord(std::make_unique<KRInclusionList>(), other), loader);
    EXPECT_EQ(KRInclusionList(other.firstChild(0)).data(), list.data());

    // 400 lines of 9 characters make 3600. setText() takes them without complaint; it is valid()
    // that says no, and putmem() that throws.
    std::wstring longText;
    for (int i = 0; i < 400; ++i) longText += L"wall" + std::to_wstring(1000 + i) + L"\n";
    list.setText(longText);
    EXPECT_FALSE(list.valid());
    EXPECT_THROW(list.putmem(), ZuvError);
}

TEST(KRInclusionList, PassesOverEntriesThatNameNothing) {
    std::wstring text;
    KSTNLoader loader;
    ReadXML(R"(<InclusionList><Exclusion Objects=" "/><Inclusion Objects="wall"/></InclusionList>)",
            *ReadInclusionList([&](const std::wstring& read) { text = read; }), loader);
    EXPECT_EQ(text, L"wall:\r\n");
}

TEST(InclusionList, SurvivesAnyText) {
    // The fixed seed gives the same texts in each run, so a failure can be repeated.
    RandomGenerator random(3);
    const wchar_t* const parts[] = {L"not ", L"\"", L"(",  L")",      L"or(",   L"and(", L"1",
                                    L"-",    L"<",  L"=",  L",",      L"match", L"both", L"between ",
                                    L"wall", L"*",  L"\n", L"ignore", L"ocd=",  L":",    L" "};
    for (int i = 0; i < 30000; ++i) {
        std::wstring text;
        // Takes 0 to 11 parts, so the empty text can come up as well. ParseError and
        // NotImplemented are acceptable outcomes; an exception of another type fails the test.
        for (unsigned k = random.next() % 12; k > 0; --k) text += parts[random.next() % std::size(parts)];
        try {
            const auto list = InclusionList::create(text);
            const std::wstring printed = list->text();
            const auto again = InclusionList::create(printed);
            EXPECT_EQ(again->text(), printed) << testing::PrintToString(text);
            EXPECT_EQ(again->test(L"wall:"), list->test(L"wall:")) << testing::PrintToString(text);
        } catch (const ParseError&) {
        } catch (const NotImplemented&) {
        }
    }
}

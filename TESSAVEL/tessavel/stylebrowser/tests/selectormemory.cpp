#include "tessavel/stylebrowser/selectormemory.h"

#include <gtest/gtest.h>

#include "tessavel/stylebrowser/collectitems.h"
#include "tessavel/testing/session.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/styles/stylelib.h"

namespace {

struct Libraries final : StyleBrowser {
    Libraries() {
        // Makes this the browser that the code under test asks for open libraries.
        install();
        for (const int id : {0, 12}) {
            const auto file =
                std::filesystem::temp_directory_path() / ("memory" + std::to_string(id) + ".xml");
            std::filesystem::remove(file);
            const auto library = Zuv::MakeHandle<StyleLib>(file, StyleLib::Create | StyleLib::Quiet);
            // Only the second library gets a number, 12, so the settings can name one by its place
            // and the other by its number.
            if (id) library->setInt(L"LibID", id);
            library->addCategory(library->addCategory(nullptr, L"Walls"), L"Old");
            library->addCategory(nullptr, L"Floors");
            library->close();
            open.push_back(Zuv::MakeHandle<StyleLib>(file, +StyleLib::Quiet));
        }
    }
    std::vector<StyleLib*> openLibraries() override {
        std::vector<StyleLib*> all;
        for (const auto& library : open) all.push_back(library.get());
        return all;
    }
    std::vector<Zuv::Handle<StyleLib>> open;
};

class SelectorMemoryTest : public testing::Test, protected ::Testing::Session {
protected:
    Libraries libraries;

    // What is known after a start with these settings: the context, and what shows there.
    std::wstring known(const wchar_t* stored) {
        SetPrefStyleSelectorLibraries(stored);
        SelectorMemory memory;
        memory.load();
        std::wstring text;
        for (const auto& [context, shown] : memory.contexts) {
            // Anything but the first library is printed as 1.
            const bool isFirst = shown.library == libraries.open[0]->location();
            text += std::to_wstring(context) + (isFirst ? L" 0 " : L" 1 ") + shown.category + L"; ";
        }
        return text;
    }
};

TEST_F(SelectorMemoryTest, ReadsWhatSettingsHold) {
    const struct {
        const wchar_t *stored, *known;
    } cases[] = {
        {L"2001,0,0,1,150,2003,-12,1,0,90,", L"2001 0 Walls; 2003 1 Walls\\\\Old; "},
        {L"2001,7,2,1,150,", L"2001 0 Floors; "},                         // past the end: the first library
        {L"2001,0,9,1,150,", L"2001 0 ; "},                               // no such category
        {L"2001,-13,0,1,150,2003,0,0,0,0,", L"2003 0 Walls; "},           // not open
        {L"2001,0,0,1,150,9,0,0,7,20,2003,0,0,0,0,", L"2001 0 Walls; "},  // damaged from the second on
        {L"2001,0,0,1,150,77,0,0,1,20,2003,0,0,0,0,", L"2001 0 Walls; "},
        {L"2001,0,0,", L""},
    };
    // Five numbers make up a context: the context, the library, the category and two that aren't
    // printed here. In the first case 0 is the first library by place and -12 the one numbered 12;
    // category 1 is Walls\\Old, because subcategories are counted right after their parent and
    // Floors is 2. A damaged group ends the reading but keeps the groups before it.
    for (const auto& c : cases)
        EXPECT_EQ(known(c.stored), c.known) << std::string(c.stored, c.stored + wcslen(c.stored));
}

TEST_F(SelectorMemoryTest, FindsLibrariesWithNumbersInAnotherOrder) {
    SelectorMemory memory;
    memory.remember(2001, {libraries.open[1]->location(), L"Floors", true, 80});
    memory.remember(2003, {L"/closed.xml", L"Floors", true, 80});
    memory.save();
    // The numbered library is now first, so a saved place would lead to the wrong one. The context
    // with the closed library is dropped, which leaves one.
    std::swap(libraries.open[0], libraries.open[1]);
    SelectorMemory next;
    next.load();
    ASSERT_EQ(next.contexts.size(), 1u);
    EXPECT_EQ(next.contexts[2001].library, libraries.open[0]->location());
    EXPECT_EQ(next.contexts[2001].category, L"Floors");
}

TEST_F(SelectorMemoryTest, SharedChoiceLeavesTextureAndGrainTheirOwn) {
    SelectorMemory memory;
    memory.isShared = true;
    memory.remember(2001, {.library = L"a"});
    memory.remember(TextureFilter, {.library = L"b"});
    // 2003 was never remembered itself and gets what 2001 stored.
    EXPECT_EQ(memory.find(2003)->library, L"a");
    EXPECT_EQ(memory.find(TextureFilter)->library, L"b");
    // Grain has nothing of its own and must not fall back to the shared choice.
    EXPECT_FALSE(memory.find(GrainFilter));
}

}  // namespace

/*
 * Checks that a collection leaves its items in place while it grows and that it cleans up after a
 * failed copy, and that equal names share one quark, also between threads.
 */
#include "zuvcore/collection.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "zuvcore/quark.h"

using namespace Zuv;

namespace {

TEST(Collection, KeepsItemsWhereTheyAre) {
    Collection<std::string> items;
    const std::string& first = items.append("first");
    for (int i = 1; i < 1000; ++i) items.append(std::to_string(i));
    EXPECT_EQ(&first, &items.item(0));
    EXPECT_EQ(items[999], "999");

    Collection<std::string> copy = items;
    // Shrinks to items 0 to 128. After one more is removed, the next resize fills just 128 and 129
    // with the new value, and the copy keeps its 1000.
    items.resize(129, "");
    EXPECT_EQ(items.back(), "128");
    items.removeLast();
    items.resize(130, "new");
    EXPECT_EQ(items[127], "127");
    EXPECT_EQ(items[128] + items[129], "newnew");
    EXPECT_EQ(copy.size(), 1000u);
    items = copy;
    int i = 0;
    for (const std::string& item : items) {
        EXPECT_EQ(item, i == 0 ? "first" : std::to_string(i));
        ++i;
    }
    EXPECT_EQ(i, 1000);
}

TEST(Collection, DestroysEachItemOnceEvenWhenACopyFails) {
    struct Item {
        Item(std::shared_ptr<int> token, int& copies) : counted(std::move(token)), left(copies) {}
        Item(const Item& other) : counted(other.counted), left(other.left) {
            // The countdown is shared by the items through the reference. The token is already
            // copied here, so unwinding has to give it back.
            if (left-- == 0) throw 1;
        }
        std::shared_ptr<int> counted;
        int& left;
    };
    const auto token = std::make_shared<int>();
    // Copying the 200 items fails at the 151st. The 150 before it must be destroyed, which brings
    // the count back to 201: the token here and one in each item. If append copied items, the
    // countdown would run out in the loop already.
    int copies = 150;
    {
        Collection<Item> items;
        for (int i = 0; i < 200; ++i) items.append(token, copies);
        EXPECT_EQ(token.use_count(), 201);
        EXPECT_THROW(Collection<Item>{items}, int);
        EXPECT_EQ(token.use_count(), 201);
    }
    EXPECT_EQ(token.use_count(), 1);
}

TEST(Quark, IsOnePointerForEachName) {
    const Quark a(L"steel");
    EXPECT_EQ(a, Quark(std::wstring(L"ste") + L"el"));
    EXPECT_NE(a, Quark(L"glass"));
    EXPECT_STREQ(a.text(), L"steel");
    EXPECT_TRUE(Quark(L""));
    EXPECT_NE(Quark(L""), Quark());
    const std::wstring longer(20000, L'x');
    EXPECT_EQ(Quark(longer).text(), longer);
}

TEST(Quark, ThreadsAgreeOnNames) {
    // Has its full size before the threads start, so their references stay valid, and each thread
    // fills a vector of its own. They are joined before the comparison.
    std::vector<std::vector<Quark>> seen(4);
    std::vector<std::thread> threads;
    for (auto& mine : seen)
        threads.emplace_back([&mine] {
            for (int i = 0; i < 5000; ++i) mine.emplace_back(L"name " + std::to_wstring(i));
        });
    for (std::thread& thread : threads) thread.join();
    for (const auto& theirs : seen) EXPECT_EQ(theirs, seen[0]);
    EXPECT_STREQ(seen[3][4999].text(), L"name 4999");
}

}  // namespace

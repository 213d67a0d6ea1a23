/*
 * Checks the counted handles and the interlock word. Node adds one to a counter outside itself
 * when built and takes one off when destroyed, so the tests see deletions there and compare them
 * with the handles' own counts. The interlock test passes one word through shared, exclusive and
 * hand-made entries and expects it back at zero.
 */
#include "zuvcore/handle.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "zuvcore/errors.h"

using namespace Zuv;

namespace {

struct Node : Handlable {
    explicit Node(int& living) : alive(living) { ++alive; }
    ~Node() override {
        // Raises and drops the count while the object is already being destroyed; were that drop
        // to delete it again, alive would fall twice.
        const Handle<const Node> self(this);  // as a destructor that tells others about its object does
        --alive;
    }
    int& alive;
    Handle<Node> next;
};

TEST(Handle, DeletesTheObjectOnceWithItsLastHolder) {
    int alive = 0;
    {
        Handle<Node> a = MakeHandle<Node>(alive);
        EXPECT_EQ(a->refCount(), 1);
        Handle<const Node> b = a;
        EXPECT_EQ(a->refCount(), 2);
        a = *&a;
        b = a;
        EXPECT_EQ(a->refCount(), 2);
        a = nullptr;
        EXPECT_EQ(alive, 1);
    }
    EXPECT_EQ(alive, 0);
}

TEST(Handle, MovesAlongAListWhoseNodesNobodyElseHolds) {
    int alive = 0;
    Handle<Node> node = MakeHandle<Node>(alive);
    node->next = MakeHandle<Node>(alive);
    node->next->next = MakeHandle<Node>(alive);
    for (int left = 3; left > 0; --left) {
        EXPECT_EQ(alive, left);
        // The handle on the right lies inside the node that this assignment lets go, so next has
        // to be secured before the old node dies. The third round assigns an empty handle.
        node = node->next;
    }
    EXPECT_EQ(alive, 0);
}

TEST(Handle, CountsHoldersOnManyThreads) {
    int alive = 0;
    Handle<Node> shared = MakeHandle<Node>(alive);
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([shared] {
            // A lost update among these 40000 copies and releases would leave the final count off
            // 1.
            for (int n = 0; n < 10000; ++n) Handle<Node> copy = shared;
        });
    for (std::thread& thread : threads) thread.join();
    threads.clear();
    EXPECT_EQ(shared->refCount(), 1);
}

TEST(Interlock, TurnsAwayWhoeverDisturbsOthers) {
    InterlockWord word{0};
    {
        const SharedInterlock one(word), two(word);
        EXPECT_EQ(word, 2u);
        EXPECT_THROW(ExclusiveInterlock{word}, NotImplemented);
        EXPECT_EQ(word, 2u);
    }
    {
        const ExclusiveInterlock alone(word);
        EXPECT_THROW(SharedInterlock{word}, NotImplemented);
        EXPECT_THROW(ExclusiveInterlock{word}, NotImplemented);
    }
    EXPECT_EQ(word, 0u);
    InterlockEnter(word, InterlockReader, InterlockReaderMask);
    InterlockLeave(word, InterlockReader);
    EXPECT_EQ(word, 0u);
}

}  // namespace

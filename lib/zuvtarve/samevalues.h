#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace Zuv {

// Finds items by three numbers that must be exactly the same. The items stay with their owner. Models of a
// million triangles look up each corner, so hash tables that grow at different times share the items: one of
// that size takes too long to grow for somebody who wants to stop.
template <class Item>
class SameValues {
public:
    // The item with the value that `valueOf` reads from items, or the one that `make` makes.
    template <class Value, class ValueOf, class Make>
    Item& findOrAdd(const Value& value, ValueOf valueOf, Make make) {
        const std::uint32_t hash = hashOf(value);
        const std::size_t number = hash >> 26;
        Table& table = tables[number];
        // Between a third and two thirds full, as the number says.
        if (192 * (table.count + 1) > (64 + number) * table.slots.size()) table.grow();
        std::vector<Slot>& slots = table.slots;
        std::size_t i = hash & (slots.size() - 1);
        while (slots[i].item) {
            if (slots[i].hash == hash && valueOf(*slots[i].item) == value) return *slots[i].item;
            i = (i + 1) & (slots.size() - 1);
        }
        Item& made = make();
        slots[i] = {&made, hash};
        ++table.count;
        return made;
    }
    void clear() { tables = {}; }

private:
    struct Slot {
        Item* item = nullptr;
        std::uint32_t hash = 0;
    };

    template <class Value>
    static std::uint32_t hashOf(const Value& value) {
        std::uint64_t hash = 0;
        for (const double number : {value.x, value.y, value.z}) {
            hash = (hash ^ std::bit_cast<std::uint64_t>(number + 0.0)) * 0x9E3779B97F4A7C15;  // -0 is 0
            hash ^= hash >> 32;
        }
        return static_cast<std::uint32_t>(hash);
    }
    struct Table {
        std::vector<Slot> slots;
        std::size_t count = 0;

        void grow() {
            std::vector<Slot> larger(slots.empty() ? 16 : 2 * slots.size());
            for (const Slot& slot : slots) {
                if (!slot.item) continue;
                std::size_t i = slot.hash & (larger.size() - 1);
                while (larger[i].item) i = (i + 1) & (larger.size() - 1);
                larger[i] = slot;
            }
            slots.swap(larger);
        }
    };

    std::array<Table, 64> tables;
};

}  // namespace Zuv

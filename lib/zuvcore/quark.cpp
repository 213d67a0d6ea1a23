#include "zuvcore/quark.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <ostream>
#include <unordered_set>
#include <vector>

namespace Zuv {

namespace {

// With a link to the last block, 32764 bytes of 32-bit characters.
constexpr std::size_t BlockCharacters = 8190;

}  // namespace

// The names stand one after the other, each with a 0 after it, in blocks that never move.
struct QuarkTable::Names {
    std::mutex mutex;
    std::unordered_set<std::wstring_view> known;
    std::vector<std::unique_ptr<wchar_t[]>> blocks;
    wchar_t* free = nullptr;
    std::size_t room = 0;

    std::wstring_view keep(std::wstring_view name) {
        const std::size_t needed = name.size() + 1;
        if (needed > room) {
            room = std::max(needed, BlockCharacters);
            blocks.push_back(std::make_unique_for_overwrite<wchar_t[]>(room));
            free = blocks.back().get();
        }
        wchar_t* const copy = free;
        copy[name.copy(copy, name.size())] = 0;
        free += needed;
        room -= needed;
        return {copy, name.size()};
    }
};

// Made on first use and never destroyed: names are used before main and after it.
QuarkTable& QuarkTable::instance() {
    static QuarkTable& table = *new QuarkTable;
    return table;
}

QuarkTable::QuarkTable() : names_(*new Names) {}

Quark QuarkTable::intern(std::wstring_view name) {
    name = name.substr(0, name.find(L'\0'));
    const std::lock_guard lock(names_.mutex);
    auto known = names_.known.find(name);
    if (known == names_.known.end()) known = names_.known.insert(names_.keep(name)).first;
    Quark quark;
    quark.text_ = known->data();
    return quark;
}

Quark::Quark(std::wstring_view name) : Quark(QuarkTable::instance().intern(name)) {}

std::wostream& operator<<(std::wostream& stream, Quark quark) {
    return stream << "Q:" << static_cast<const void*>(quark.text()) << " \"" << (quark ? quark.text() : L"")
                  << '"';
}

}  // namespace Zuv

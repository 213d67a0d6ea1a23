/*
 * Moves numbers, names, colours and text between program values and the raw bytes of a record, and
 * manages the scratch buffer that holds those bytes. Ranges are checked before bytes are copied
 * out or in, so a short record ends in a ZuvError. Names go through one mutex-guarded table for
 * the whole process.
 */
#include "kstnkr/records/image.h"

#include <algorithm>
#include <mutex>
#include <unordered_map>
#include <vector>

#include "zuvcore/errors.h"

namespace Zuv {

// Subtracting after the first test keeps the sum from wrapping: with at 6, count 4 and size 8, 4
// exceeds the 2 bytes left.
void CheckRange(std::size_t at, std::size_t count, std::size_t size) {
    if (at > size || count > size - at) throw ZuvError(L"Record is too short");
}

namespace {

struct NameRegister {
    std::mutex mutex;
    std::unordered_map<Quark, std::uint32_t> numbers;
    // Slot 0 is the empty name, so the first real name gets number 1 and a number is also its
    // index.
    std::vector<Quark> names{Quark()};
};
NameRegister& names() {
    // Never deleted, so that it still works while static objects are destroyed at exit.
    static NameRegister& table = *new NameRegister;
    return table;
}

}  // namespace

std::uint32_t NameNumber(Quark name) {
    if (!name) return 0;
    NameRegister& table = names();
    const std::lock_guard lock(table.mutex);
    const auto [place, isNew] =
        table.numbers.try_emplace(name, static_cast<std::uint32_t>(table.names.size()));
    if (isNew) table.names.push_back(name);
    return place->second;
}

Quark NameOfNumber(std::uint32_t number) {
    if (number == 0) return {};
    NameRegister& table = names();
    const std::lock_guard lock(table.mutex);
    if (number >= table.names.size()) throw ZuvError(L"Record holds an unknown name");
    return table.names[number];
}

DrawingColour LoadColour(std::span<const std::byte> bytes, std::size_t at) {
    const auto index = LoadValue<std::uint16_t>(bytes, at);
    const auto rgba = LoadValue<std::uint32_t>(bytes, at + 4);
    return index == 0xFFFF ? DrawingColour::fromRGBA(rgba) : DrawingColour::fromIndex(index);
}

void StoreColour(std::span<std::byte> bytes, std::size_t at, const DrawingColour& colour) {
    StoreValue(bytes, at, std::uint32_t{colour.index()});
    StoreValue(bytes, at + 4, colour.rgba());
}

std::wstring LoadText(std::span<const std::byte> bytes, std::size_t at, std::size_t room) {
    CheckRange(at, room * sizeof(wchar_t), bytes.size());
    std::wstring text(room, L'\0');
    std::memcpy(text.data(), bytes.data() + at, room * sizeof(wchar_t));
    // Without a 0, find gives npos, which min turns into the full room.
    text.resize(std::min(text.find(L'\0'), room));
    return text;
}

void StoreText(std::span<std::byte> bytes, std::size_t at, std::size_t room, std::wstring_view text) {
    CheckRange(at, room * sizeof(wchar_t), bytes.size());
    if (room == 0) return;
    const auto place = bytes.subspan(at, room * sizeof(wchar_t));
    // With room 4, "abcdef" keeps "abc". Zeroing the rest ends the text and removes old bytes,
    // which would otherwise count when images are compared.
    const auto kept = std::as_bytes(std::span(text.substr(0, room - 1)));
    std::ranges::fill(std::ranges::copy(kept, place.begin()).out, place.end(), std::byte{});
}

Image::Image(std::size_t size, std::uint16_t type) : Image(size) {
    put(0, static_cast<std::uint32_t>(size));
    put(4, type);
}

Image::Image(std::span<const std::byte> bytes)
    : bytes_(static_cast<std::byte*>(krScratchAlloc(bytes.size()))), size_(bytes.size()) {
    std::ranges::copy(bytes, bytes_.get());
}

Image& Image::operator=(Image other) noexcept {
    std::swap(bytes_, other.bytes_);
    std::swap(size_, other.size_);
    return *this;
}

// The length kept in the first 4 bytes is not updated here; only the constructor with a type sets
// it.
void Image::resize(std::size_t size) {
    ScratchBytes bytes(static_cast<std::byte*>(krScratchAlloc(size)));
    const std::size_t kept = std::min(size, size_);
    std::copy_n(bytes_.get(), kept, bytes.get());
    std::fill_n(bytes.get() + kept, size - kept, std::byte{});
    bytes_ = std::move(bytes);
    size_ = size;
}

std::span<const std::byte> Image::bytes(std::size_t at, std::size_t count) const {
    CheckRange(at, count, size_);
    return bytes().subspan(at, count);
}

bool operator==(const Image& a, const Image& b) { return std::ranges::equal(a.bytes(), b.bytes()); }

}  // namespace Zuv

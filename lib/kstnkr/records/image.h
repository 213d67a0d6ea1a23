#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

#include "kstnkr/records/scratch.h"
#include "zuvcore/drawingcolour.h"
#include "zuvcore/quark.h"

namespace Zuv {

// Throws a ZuvError unless the bytes from `at` on lie within the size.
void CheckRange(std::size_t at, std::size_t count, std::size_t size);

// A value within stored bytes, wherever it is aligned.
template <class T>
requires std::is_trivially_copyable_v<T> T LoadValue(std::span<const std::byte> bytes, std::size_t at) {
    CheckRange(at, sizeof(T), bytes.size());
    T value;
    std::memcpy(static_cast<void*>(&value), bytes.data() + at, sizeof(T));
    return value;
}
template <class T>
requires std::is_trivially_copyable_v<T>
void StoreValue(std::span<std::byte> bytes, std::size_t at, const T& value) {
    CheckRange(at, sizeof(T), bytes.size());
    std::memcpy(bytes.data() + at, &value, sizeof(T));
}

// Records keep a name as a number of 4 bytes, which holds as long as the program runs; 0 is no name. Any
// thread may ask. A number that was never given is a ZuvError.
std::uint32_t NameNumber(Quark name);
Quark NameOfNumber(std::uint32_t number);

inline Quark LoadName(std::span<const std::byte> bytes, std::size_t at) {
    return NameOfNumber(LoadValue<std::uint32_t>(bytes, at));
}
inline void StoreName(std::span<std::byte> bytes, std::size_t at, Quark name) {
    StoreValue(bytes, at, NameNumber(name));
}

// 8 bytes, all of which have a meaning: the index first, as wide as the colour itself.
DrawingColour LoadColour(std::span<const std::byte> bytes, std::size_t at);
void StoreColour(std::span<std::byte> bytes, std::size_t at, const DrawingColour& colour);

// Text of 4 bytes a character in a place of fixed size, which it needn't fill. What doesn't fit is cut off; a
// 0 always follows.
std::wstring LoadText(std::span<const std::byte> bytes, std::size_t at, std::size_t room);
void StoreText(std::span<std::byte> bytes, std::size_t at, std::size_t room, std::wstring_view text);

// What a record stores: its bytes, of which the first 4 say how many there are and the next 2 of what type it
// is.
class Image {
public:
    Image() = default;
    explicit Image(std::size_t size) { resize(size); }  // all zero
    Image(std::size_t size, std::uint16_t type);        // with those first 6 bytes set
    explicit Image(std::span<const std::byte> bytes);
    Image(const Image& other) : Image(other.bytes()) {}
    Image(Image&& other) noexcept : bytes_(std::move(other.bytes_)), size_(std::exchange(other.size_, 0)) {}
    Image& operator=(Image other) noexcept;

    std::size_t size() const { return size_; }
    void resize(std::size_t size);  // added bytes are 0

    std::span<const std::byte> bytes() const { return {bytes_.get(), size_}; }
    std::span<std::byte> bytes() { return {bytes_.get(), size_}; }
    std::span<const std::byte> bytes(std::size_t at, std::size_t count) const;
    operator std::span<const std::byte>() const { return bytes(); }
    operator std::span<std::byte>() { return bytes(); }

    template <class T>
    T get(std::size_t at) const {
        return LoadValue<T>(bytes(), at);
    }
    template <class T>
    void put(std::size_t at, const T& value) {
        StoreValue(bytes(), at, value);
    }
    std::uint16_t type() const { return get<std::uint16_t>(4); }

    friend bool operator==(const Image& a, const Image& b);

private:
    ScratchBytes bytes_;
    std::size_t size_ = 0;
};

}  // namespace Zuv

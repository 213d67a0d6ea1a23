/*
 * Builds a binary FBX file in a string. The constructor writes the header, and each call of
 * element appends one element, whose callback may call element again for its children. The caller
 * closes the outermost list with end(). Numbers go out in the byte order of the machine.
 */
#pragma once

#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

namespace Zuv::Fbx {

// Writes binary files as programs of old and new versions do.
class BinaryWriter {
public:
    explicit BinaryWriter(std::uint32_t version) : wide_(version >= 7500) {
        bytes = std::string("Kaydara FBX Binary  \0\x1a\0", 23) + raw(version);
    }

    // Values are bytes with their marks: see value, text and list.
    template <class Children>
    void element(std::string_view name, std::size_t count, std::string_view values, Children children) {
        // Kept as an index, since the string may move while it grows. Where the element ends is
        // known only after its children, so the first offset is a zero until memcpy fills it in.
        const std::size_t head = bytes.size();
        offset(0);
        offset(count);
        offset(values.size());
        bytes += static_cast<char>(name.size());
        bytes += name;
        bytes += values;
        const std::size_t beforeChildren = bytes.size();
        children();
        if (bytes.size() > beforeChildren) end();
        const std::uint64_t here = bytes.size();
        std::memcpy(&bytes[head], &here, wide_ ? 8 : 4);
    }
    void element(std::string_view name, std::size_t count, std::string_view values) {
        element(name, count, values, [] {});
    }
    // As long as the head of an element without a name: three offsets and one byte for the name's
    // length, 3 * 8 + 1 or 3 * 4 + 1.
    void end() { bytes.append(wide_ ? 25 : 13, '\0'); }  // of a list of elements

    template <class T>
    static std::string raw(T value) {
        return {reinterpret_cast<const char*>(&value), sizeof value};
    }
    template <class T>
    static std::string value(char mark, T number) {
        return mark + raw(number);
    }
    static std::string text(std::string_view letters) {
        return value('S', static_cast<std::uint32_t>(letters.size())).append(letters);
    }
    static std::string list(char mark, std::uint32_t count, bool packed, std::string_view contents) {
        return (value(mark, count) + raw(std::uint32_t(packed)) +
                raw(static_cast<std::uint32_t>(contents.size())))
            .append(contents);
    }

    std::string bytes;

private:
    void offset(std::uint64_t value) { bytes += wide_ ? raw(value) : raw(static_cast<std::uint32_t>(value)); }

    bool wide_;
};

}  // namespace Zuv::Fbx

/*
 * Builds QuickTime atoms in memory and finds them again in the bytes of a file. Writing goes from
 * the inside out, because an atom's length comes ahead of its contents: the contents are gathered
 * as a string first and then wrapped. Reading works on views into the caller's bytes and copies
 * nothing, so what is found lives only as long as those bytes.
 */
#include "tvlmain/rastexpo/movieatoms.h"

#include <bit>
#include <utility>

#include "zuvcore/errors.h"

using Platform::Code;
using namespace Platform::Literals;

namespace {

constexpr std::size_t HeaderSize = 8;           // length and type
constexpr std::size_t PanoramaHeaderSize = 20;  // then number, reserved, count of children, reserved
constexpr std::size_t ContainerHeaderSize = 12;

}  // namespace

MovieBytes& MovieBytes::put8(unsigned v) { return bytes += static_cast<char>(v), *this; }
// Takes signed and unsigned values alike, so -1 and 0xFFFF give the same two bytes; beyond both
// ranges it throws.
MovieBytes& MovieBytes::put16(std::int64_t v) {
    if (v < INT16_MIN || v > UINT16_MAX) Zuv::ThrowIntegerOutOfRange();
    return put8(v >> 8 & 0xFF).put8(v & 0xFF);
}
MovieBytes& MovieBytes::put32(std::int64_t v) {
    if (v < INT32_MIN || v > UINT32_MAX) Zuv::ThrowIntegerOutOfRange();
    return put16(v >> 16 & 0xFFFF).put16(v & 0xFFFF);
}
MovieBytes& MovieBytes::putFloat(double v) {
    return put32(std::bit_cast<std::uint32_t>(static_cast<float>(v)));
}
MovieBytes& MovieBytes::putZeros(std::size_t count) { return bytes.append(count, '\0'), *this; }
MovieBytes& MovieBytes::put(std::string_view more) { return bytes += more, *this; }
MovieBytes& MovieBytes::putAtom(Code type, std::string_view contents) {
    return put32(static_cast<std::int64_t>(HeaderSize + contents.size())).put32(type).put(contents);
}

// Children are turned into bytes recursively before the length is known. A leaf with 4 bytes of
// data comes out as 24 bytes, and more than 65535 children throw in put16.
std::string PanoramaAtom::bytes() const {
    MovieBytes inner;
    inner.put(data);
    for (const PanoramaAtom& child : children) inner.put(child.bytes());
    MovieBytes all;
    all.put32(static_cast<std::int64_t>(PanoramaHeaderSize + inner.bytes.size())).put32(type).put32(id);
    all.put16(0).put16(static_cast<std::int64_t>(children.size())).put32(0).put(inner.bytes);
    return all.bytes;
}

std::string PanoramaAtom::container(const std::vector<PanoramaAtom>& atoms) {
    return MovieBytes()
        .putZeros(ContainerHeaderSize)
        .put(PanoramaAtom{"sean"_code, 1, {}, atoms}.bytes())
        .bytes;
}

std::uint32_t MovieWordAt(std::string_view bytes, std::size_t at) {
    // Testing the size first keeps size() - 4 from wrapping around for short input.
    if (bytes.size() < 4 || at > bytes.size() - 4) return 0;
    const auto byte = [&](std::size_t i) { return std::uint32_t(static_cast<unsigned char>(bytes[at + i])); };
    return byte(0) << 24 | byte(1) << 16 | byte(2) << 8 | byte(3);
}
float MovieFloatAt(std::string_view bytes, std::size_t at) {
    return std::bit_cast<float>(MovieWordAt(bytes, at));
}

bool AtomReader::find(Code type, std::string_view& found, int index) const {
    std::string_view rest = contents;
    while (rest.size() >= HeaderSize) {
        std::uint64_t length = MovieWordAt(rest, 0), header = HeaderSize;
        if (length == 1 && rest.size() >= 16) {
            length = std::uint64_t(MovieWordAt(rest, 8)) << 32 | MovieWordAt(rest, 12);
            header = 16;
        } else if (length == 0) {
            length = rest.size();
        }
        // A length shorter than its header might never move the loop on.
        if (length < header || length > rest.size()) return false;
        // index goes down only where the type matches, as && stops before it otherwise.
        if (MovieWordAt(rest, 4) == type && index-- == 0) {
            found = rest.substr(header, length - header);
            return true;
        }
        rest.remove_prefix(length);
    }
    return false;
}

bool AtomReader::findPath(std::initializer_list<Code> path, std::string_view& found) const {
    found = contents;
    // found is both input and output: the reader copies the view before find overwrites it. After
    // a failure it holds the last level reached.
    for (const Code type : path)
        if (!AtomReader(found).find(type, found)) return false;
    return true;
}

namespace {

bool findAmong(std::string_view atoms, Code type, std::string_view& found, int depth) {
    // An atom is tested before its children, and they before its next sibling. The depth limit
    // bounds the recursion on deeply nested input.
    while (atoms.size() >= PanoramaHeaderSize && depth < 16) {
        const std::size_t length = MovieWordAt(atoms, 0);
        if (length < PanoramaHeaderSize || length > atoms.size()) return false;
        const std::string_view inner = atoms.substr(PanoramaHeaderSize, length - PanoramaHeaderSize);
        if (MovieWordAt(atoms, 4) == type) {
            found = inner;
            return true;
        }
        // The low half of this word is the count of children; the high half is reserved.
        const bool hasChildren = MovieWordAt(atoms, 12) & 0xFFFF;
        if (hasChildren && findAmong(inner, type, found, depth + 1)) return true;
        atoms.remove_prefix(length);
    }
    return false;
}

}  // namespace

bool AtomReader::findInContainer(std::string_view container, Code type, std::string_view& found) {
    return container.size() > ContainerHeaderSize &&
           findAmong(container.substr(ContainerHeaderSize), type, found, 0);
}

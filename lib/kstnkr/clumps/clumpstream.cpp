/*
 * Encodes and decodes the faces, loops and vertices of a clump in a byte vector whose first two
 * bytes tell the width of its numbers. Each append method writes the layout that its read
 * counterpart expects, so the two must be changed together. Reads hand on a position, and Nowhere
 * passes through all later reads, which lets calls be chained and checked once at the end.
 * recoded() joins both halves to carry a stream over to another width.
 */
#include "kstnkr/clumps/clumpstream.h"

#include <algorithm>
#include <cstring>
#include <limits>

#include "zuvcore/errors.h"

namespace Zuv {
namespace {

// The width is added to this: 0xABCE stands for Variable, 0xABCF for One, 0xABD0 for Two and
// 0xABD2 for Four.
constexpr int Marker = 0xABCE;  // of variable width

std::uint64_t littleEndian(const std::uint8_t* bytes, std::size_t count) {
    std::uint64_t value = 0;
    while (count-- > 0) value = value << 8 | bytes[count];
    return value;
}

}  // namespace

// 255 still gives One, 256 gives Two and 65536 gives Four; Variable is never chosen here.
ClumpStream::Width ClumpStream::narrowest(std::uint64_t largest) {
    return largest < 0x100 ? One : largest < 0x10000 ? Two : Four;
}

void ClumpStream::begin(Width width) {
    const int word = Marker + width;
    bytes_ = {static_cast<std::uint8_t>(word), static_cast<std::uint8_t>(word >> 8)};
}

// Stored bytes can give any difference: 0xABD1 makes 3, which hasKnownWidth() turns down.
int ClumpStream::width() const {
    return bytes_.size() < 2 ? None : static_cast<int>(littleEndian(bytes_.data(), 2)) - Marker;
}

bool ClumpStream::hasKnownWidth() const {
    const int w = width();
    return w == Variable || w == One || w == Two || w == Four;
}

// ---- Reading

ClumpStream::Position ClumpStream::readVariable(Position at, std::uint64_t& number) const {
    // Seven bits a byte, lowest first, the top bit telling that more follow: AC 02 is 0x2C + (2 <<
    // 7) = 300. Six bytes hold 42 bits, more than 32, so callers check the range themselves.
    constexpr unsigned longest = 6;
    number = 0;
    for (unsigned i = 0; i < longest && at < bytes_.size(); ++i) {
        const std::uint8_t byte = bytes_[at++];
        number |= std::uint64_t{byte & 0x7Fu} << (7 * i);
        if (!(byte & 0x80)) return at;
    }
    return Nowhere;
}

ClumpStream::Position ClumpStream::readNumber(Position at, std::uint32_t& number) const {
    number = 0;
    if (at >= bytes_.size() || !hasKnownWidth()) return Nowhere;
    if (width() == Variable) {
        std::uint64_t value;
        at = readVariable(at, value);
        if (value > std::numeric_limits<std::uint32_t>::max()) return Nowhere;
        number = static_cast<std::uint32_t>(value);
        return at;
    }
    const auto size = static_cast<std::size_t>(width());
    // Compared with what is left rather than by adding to the position; at lies below the size
    // here, so the subtraction can't wrap.
    if (size > bytes_.size() - at) return Nowhere;
    number = static_cast<std::uint32_t>(littleEndian(&bytes_[at], size));
    return at + size;
}

// Two numbers that share their first byte: the second's lowest bit there tells whether it has bytes of its
// own, which follow those of the first.
ClumpStream::Position ClumpStream::readPair(Position at, std::uint32_t& first, std::uint8_t& second) const {
    first = second = 0;
    if (at >= bytes_.size()) return Nowhere;
    // Bit 7 tells that the first number goes on, bits 1 to 6 are its lowest six, and bit 0
    // announces the second. C9 01 03 gives 36 + (1 << 6) = 100 for the first and 3 for the second.
    const std::uint8_t shared = bytes_[at++];
    std::uint64_t value = shared >> 1 & 0x3Fu, more = 0;
    if (shared & 0x80) {
        at = readVariable(at, more);
        value |= more << 6;
    }
    more = 0;
    if (shared & 1) at = readVariable(at, more);
    if (value > std::numeric_limits<std::uint32_t>::max() || more > 0xFF) return Nowhere;
    first = static_cast<std::uint32_t>(value);
    second = static_cast<std::uint8_t>(more);
    return at;
}

ClumpStream::Position ClumpStream::readFace(Position at, ClumpFace& face) const {
    face = {};
    if (at >= bytes_.size() || !hasKnownWidth()) return Nowhere;
    // Both layouts begin with two bytes of material and six of extent. With a fixed width the
    // loops follow at 8, the tag at 12 and the extras at 16, and the face takes 20 bytes whatever
    // that width is.
    const std::size_t fixed = width() == Variable ? 8 : 20;
    if (fixed > bytes_.size() - at) return Nowhere;
    face.material = static_cast<std::uint16_t>(littleEndian(&bytes_[at], 2));
    std::memcpy(face.extent.data(), &bytes_[at + 2], face.extent.size());
    if (width() == Variable) {
        at = readNumber(at + 8, face.loops);
        // The variable layout stores one loop less than there are, and the largest value would
        // wrap to 0 when that one is added back.
        if (face.loops == std::numeric_limits<std::uint32_t>::max()) return Nowhere;
        ++face.loops;
        return readPair(at, face.tag, face.extras);
    }
    face.loops = static_cast<std::uint32_t>(littleEndian(&bytes_[at + 8], static_cast<std::size_t>(width())));
    face.tag = static_cast<std::uint32_t>(littleEndian(&bytes_[at + 12], 4));
    face.extras = bytes_[at + 16];
    return at + fixed;
}

ClumpStream::Position ClumpStream::readVertex(Position at, ClumpVertex& vertex) const {
    vertex = {};
    at = readNumber(readNumber(at, vertex.point), vertex.partner);
    if (at == Nowhere) return Nowhere;
    if (width() == Variable) {
        std::uint32_t flags;
        at = readPair(at, flags, vertex.extras);
        vertex.flags = static_cast<std::uint8_t>(flags);
        return flags > 0xFF ? Nowhere : at;
    }
    // Flags and extras take a byte each; with Four, two more bytes fill the vertex up to 12.
    const std::size_t rest = width() == Four ? 4 : 2;
    if (rest > bytes_.size() - at) return Nowhere;
    vertex.flags = bytes_[at];
    vertex.extras = bytes_[at + 1];
    return at + rest;
}

ClumpStream::Position ClumpStream::skipExtras(Position at, unsigned count) const {
    for (; count > 0 && at != Nowhere; --count) {
        std::uint32_t length;
        at = readNumber(at, length);
        // Nowhere is tested first, since the subtraction means something only for a position
        // within the bytes.
        at = at == Nowhere || length > bytes_.size() - at ? Nowhere : at + length;
    }
    return at;
}

// ---- Writing

void ClumpStream::appendVariable(std::uint32_t number) {
    for (; number >= 0x80; number >>= 7) bytes_.push_back(static_cast<std::uint8_t>(number | 0x80));
    bytes_.push_back(static_cast<std::uint8_t>(number));
}

void ClumpStream::appendPair(std::uint32_t first, std::uint8_t second) {
    const std::uint32_t more = first >> 6;
    // The remainder of the first number must be written before the second, as readPair() takes
    // them in this order.
    bytes_.push_back(static_cast<std::uint8_t>((first & 0x3F) << 1 | (more ? 0x80 : 0) | (second ? 1 : 0)));
    if (more) appendVariable(more);
    if (second) appendVariable(second);
}

void ClumpStream::appendFixed(std::uint32_t number) {
    const int size = width();
    // Four is left out because a shift by all 32 bits is undefined; with One, 256 >> 8 leaves 1
    // and throws.
    if (size < Four && number >> (8 * size)) ThrowIntegerOutOfRange();
    for (int i = 0; i < size; ++i) bytes_.push_back(static_cast<std::uint8_t>(number >> (8 * i)));
}

void ClumpStream::appendNumber(std::uint32_t number) {
    width() == Variable ? appendVariable(number) : appendFixed(number);
}

void ClumpStream::appendFace(const ClumpFace& face) {
    const std::size_t start = bytes_.size();
    // Without loops the count less one would wrap to the value that readFace() refuses.
    if (width() == Variable && face.loops == 0) ThrowIntegerOutOfRange();
    bytes_.push_back(static_cast<std::uint8_t>(face.material));
    bytes_.push_back(static_cast<std::uint8_t>(face.material >> 8));
    for (const std::int8_t step : face.extent) bytes_.push_back(static_cast<std::uint8_t>(step));
    if (width() == Variable) {
        appendVariable(face.loops - 1);
        appendPair(face.tag, face.extras);
        return;
    }
    appendFixed(face.loops);
    // Fills up with zeros behind the loops, so that the tag starts at 12 for each fixed width.
    bytes_.resize(start + 12);
    for (int i = 0; i < 4; ++i) bytes_.push_back(static_cast<std::uint8_t>(face.tag >> (8 * i)));
    bytes_.push_back(face.extras);
    bytes_.resize(start + 20);
}

void ClumpStream::appendVertex(const ClumpVertex& vertex) {
    appendNumber(vertex.point);
    appendNumber(vertex.partner);
    if (width() == Variable) return appendPair(vertex.flags, vertex.extras);
    bytes_.push_back(vertex.flags);
    bytes_.push_back(vertex.extras);
    if (width() == Four) bytes_.resize(bytes_.size() + 2);
}

void ClumpStream::setFaceExtent(Position face, const std::array<std::int8_t, 6>& extent) {
    // The extent takes bytes 2 to 7 of a face in both layouts. at() checks the last of them, and
    // going back 5 leads to the first. Nothing changes its length, so positions held elsewhere
    // stay right.
    std::memcpy(&bytes_.at(face + 7) - 5, extent.data(), extent.size());
}

ClumpStream::Position ClumpStream::copyExtras(Position at, unsigned count, ClumpStream& to) const {
    for (; count > 0 && at != Nowhere; --count) {
        std::uint32_t length;
        const Position bytes = readNumber(at, length);
        // Goes over the same item again to check that its content is there whole; only then may
        // the range from bytes to at be copied. The length is written anew in the target's width,
        // the content byte for byte.
        at = skipExtras(at, 1);
        if (at == Nowhere) break;
        to.appendNumber(length);
        to.bytes_.insert(to.bytes_.end(), bytes_.begin() + bytes, bytes_.begin() + at);
    }
    return at;
}

// The number of faces must come from the caller, as the stream doesn't hold it; bytes behind the
// last of them are not carried over. With an unchanged width the stream is copied as it is,
// without a check. A number too large for the new width throws from the append methods.
ClumpStream ClumpStream::recoded(Width width, std::uint32_t faces) const {
    if (this->width() == None || this->width() == width) return *this;
    ClumpStream result;
    result.begin(width);
    Position at = FirstFace;
    for (std::uint32_t f = 0; f < faces && at != Nowhere; ++f) {
        ClumpFace face;
        at = readFace(at, face);
        // A failed read may leave the face partly filled, so it is tested before anything is
        // appended; loops and vertices below do the same.
        if (at == Nowhere) break;
        result.appendFace(face);
        at = copyExtras(at, face.extras, result);
        for (std::uint32_t l = 0; l < face.loops && at != Nowhere; ++l) {
            std::uint32_t count;
            at = readNumber(at, count);
            if (at == Nowhere) break;
            result.appendNumber(count);
            for (std::uint32_t v = 0; v < count && at != Nowhere; ++v) {
                ClumpVertex vertex;
                at = readVertex(at, vertex);
                if (at == Nowhere) break;
                result.appendVertex(vertex);
                at = copyExtras(at, vertex.extras, result);
            }
        }
    }
    // Every break above ends here, so a partly recoded stream is never returned.
    if (at == Nowhere) throw ZuvError(L"Faces of a solid are incomplete");
    return result;
}

}  // namespace Zuv

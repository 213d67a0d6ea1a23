#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace Zuv {

struct ClumpFace {
    std::uint16_t material = 0;
    std::array<std::int8_t, 6> extent{};  // minima and maxima: where it lies in that of the whole
    std::uint32_t loops = 0;
    std::uint32_t tag = 0;
    std::uint8_t extras = 0;
};

// The edge that leads on from a point of a loop.
struct ClumpVertex {
    enum Flag : std::uint8_t { Paired = 1, Later = 2, Smooth = 4 };  // Later: than its partner

    std::uint32_t point = 0;
    std::uint32_t partner = 0;  // the edge that runs back, counted from 1 over the whole clump
    std::uint8_t flags = 0;
    std::uint8_t extras = 0;
};

// The faces of a clump as bytes: each with its loops, each of these with its vertices. Numbers are as wide as
// the largest of the clump needs, or of variable length. A face and a vertex may carry further items, which
// are kept.
//
// Reading answers where the next thing begins: Nowhere for what doesn't lie there whole, and from there on.
class ClumpStream {
public:
    enum Width : int { None = -1, Variable = 0, One = 1, Two = 2, Four = 4 };
    using Position = std::size_t;
    static constexpr Position Nowhere = ~Position{0}, FirstFace = 2;

    ClumpStream() = default;
    explicit ClumpStream(std::vector<std::uint8_t> bytes) : bytes_(std::move(bytes)) {}
    static Width narrowest(std::uint64_t largest);

    void begin(Width width);  // without a face
    int width() const;  // None when there are no bytes; others than those above are possible in stored ones
    bool hasKnownWidth() const;
    std::size_t size() const { return bytes_.size(); }
    const std::vector<std::uint8_t>& bytes() const { return bytes_; }
    friend bool operator==(const ClumpStream&, const ClumpStream&) = default;

    Position readNumber(Position at, std::uint32_t& number) const;
    Position readFace(Position at, ClumpFace& face) const;
    Position readVertex(Position at, ClumpVertex& vertex) const;
    Position skipExtras(Position at, unsigned count) const;

    // What doesn't fit the width is an error ("integer value right out of range").
    void appendNumber(std::uint32_t number);
    void appendFace(const ClumpFace& face);
    void appendVertex(const ClumpVertex& vertex);
    void setFaceExtent(Position face, const std::array<std::int8_t, 6>& extent);

    ClumpStream recoded(Width width, std::uint32_t faces) const;

private:
    Position readVariable(Position at, std::uint64_t& number) const;
    Position readPair(Position at, std::uint32_t& first, std::uint8_t& second) const;
    void appendVariable(std::uint32_t number);
    void appendPair(std::uint32_t first, std::uint8_t second);
    void appendFixed(std::uint32_t number);
    Position copyExtras(Position at, unsigned count, ClumpStream& to) const;

    std::vector<std::uint8_t> bytes_;
};

}  // namespace Zuv

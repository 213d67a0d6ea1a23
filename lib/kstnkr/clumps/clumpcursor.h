#pragma once

#include "kstnkr/clumps/krclump.h"

// Walks the faces of a clump, their loops, and the vertices of these:
//
//     for (auto face = KRClumpFaceCursor::first(clump); face.valid();) {
//         KRClumpCursor loop = KRClumpCursor::firstLoop(face);
//         while (loop.remaining() > 0) {
//             KRClumpCursor vertex = KRClumpCursor::firstPoint(loop);
//             while (vertex.remaining() > 0) use(vertex.readPoint());
//             loop.passLoop(vertex);
//         }
//         face.next(loop);
//     }
//
// None of them throws: one that runs off the stream is invalid.
namespace Zuv {

class KRClumpCursor;

class KRClumpFaceCursor {
public:
    using Position = ClumpStream::Position;

    KRClumpFaceCursor(const KRClump& clump, Position position)
        : clump_(&clump),
          position_(clump.faceCount() > 0 && position < clump.stream().size() ? position : Nowhere) {}
    static KRClumpFaceCursor first(const KRClump& clump) { return {clump, ClumpStream::FirstFace}; }

    bool valid() const { return position_ != Nowhere; }
    const KRClump& clump() const { return *clump_; }
    Position position() const { return position_; }
    ClumpFace face() const;
    void next(const KRClumpCursor& loop);  // to the face behind the one that has these loops

private:
    static constexpr Position Nowhere = ClumpStream::Nowhere;

    const KRClump* clump_;
    Position position_;
};

class KRClumpCursor {
public:
    using Position = ClumpStream::Position;

    static KRClumpCursor firstLoop(const KRClumpFaceCursor& face);
    static KRClumpCursor firstPoint(const KRClumpCursor& loop);

    bool valid() const { return position_ != ClumpStream::Nowhere; }
    Position position() const { return position_; }
    std::uint32_t remaining() const { return remaining_; }  // loops or points, this one included

    // On a loop
    std::uint32_t count() const;                    // of its points
    Position passLoop(const KRClumpCursor& point);  // behind the loop that has this point

    // On a point
    ClumpVertex value() const;
    ClumpVertex readPoint();  // and goes on
    Position advance() {
        readPoint();
        return position_;
    }

private:
    KRClumpCursor(const KRClump& clump, Position position, std::uint32_t remaining);

    const KRClump* clump_;
    Position position_;
    std::uint32_t remaining_;
};

}  // namespace Zuv

/*
 * Steps through the bytes of a clump by position: down from a face to its loops and from a loop to
 * its points, and up again by passing whatever is left below. The cursors only point to the clump,
 * which must outlive them. A failed read gives Nowhere, which the constructor pairs with a
 * remaining count of 0, so that loops over remaining() end.
 */
#include "kstnkr/clumps/clumpcursor.h"

namespace Zuv {

ClumpFace KRClumpFaceCursor::face() const {
    ClumpFace face;
    clump_->stream().readFace(position_, face);
    return face;
}

void KRClumpFaceCursor::next(const KRClumpCursor& loop) {
    // A copy is moved on, so the caller's cursor stays put; with no loops left its position
    // already is the next face.
    KRClumpCursor last = loop;
    while (last.remaining() > 0) last.passLoop(KRClumpCursor::firstPoint(last));
    *this = {*clump_, last.position()};
}

// The end of the stream is where the next face would begin; only what is still expected there is missing.
KRClumpCursor::KRClumpCursor(const KRClump& clump, Position position, std::uint32_t remaining)
    : clump_(&clump), position_(position), remaining_(remaining) {
    const std::size_t size = clump.stream().size();
    if (position_ > size || (position_ == size && remaining_ > 0)) {
        position_ = ClumpStream::Nowhere;
        remaining_ = 0;
    }
}

KRClumpCursor KRClumpCursor::firstLoop(const KRClumpFaceCursor& face) {
    const ClumpStream& stream = face.clump().stream();
    ClumpFace header;
    const Position at =
        face.position() == 0 ? ClumpStream::Nowhere : stream.readFace(face.position(), header);
    return {face.clump(), stream.skipExtras(at, header.extras), header.loops};
}

KRClumpCursor KRClumpCursor::firstPoint(const KRClumpCursor& loop) {
    std::uint32_t count = 0;
    const Position at =
        loop.remaining_ > 0 ? loop.clump_->stream().readNumber(loop.position_, count) : ClumpStream::Nowhere;
    return {*loop.clump_, at, count};
}

std::uint32_t KRClumpCursor::count() const {
    std::uint32_t count = 0;
    clump_->stream().readNumber(position_, count);
    return count;
}

ClumpVertex KRClumpCursor::value() const {
    ClumpVertex vertex;
    clump_->stream().readVertex(position_, vertex);
    return vertex;
}

ClumpVertex KRClumpCursor::readPoint() {
    const ClumpStream& stream = clump_->stream();
    ClumpVertex vertex;
    // The vertex's extras lie between it and whatever follows, so they are skipped before the new
    // position is kept.
    const Position at = stream.readVertex(position_, vertex);
    *this = {*clump_, stream.skipExtras(at, vertex.extras), remaining_ > 0 ? remaining_ - 1 : 0};
    return vertex;
}

KRClumpCursor::Position KRClumpCursor::passLoop(const KRClumpCursor& point) {
    // Points not read yet are read here, as only reading them tells where the loop ends.
    KRClumpCursor end = point;
    while (end.remaining_ > 0) end.readPoint();
    *this = {*clump_, end.position_, remaining_ > 0 ? remaining_ - 1 : 0};
    return position_;
}

}  // namespace Zuv

#include <algorithm>
#include <array>

#include "solids/tripoly.h"

// Cuts a ring without holes into triangles, one ear after the other.
namespace Zuv::TriFist {

using SolidModeller::Edge;

// ---- Which ears may be cut off

void TriPoly::withdraw(Ear& ear) {
    if (!indexing_) return;
    if (ear.turn < Ear::Straight) {
        candidates_.erase(&ear);
    } else if (ear.leaf) {
        obstacles_.remove(ear.leaf.get());
    }
}

// To be called for an ear whose neighbours have changed.
void TriPoly::classify(Ear& ear) {
    withdraw(ear);
    ear.box = Extent<2>(ear.previous->at(), ear.next->at()) | ear.at();
    ear.turn = ear.findTurn();
    if (!indexing_) return;
    if (ear.turn < Ear::Straight) {
        ear.quality = ear.findQuality();
        candidates_.insert(&ear);
    } else {
        if (!ear.leaf) ear.leaf = new EarLeaf(ear);
        obstacles_.insert(ear.leaf);
    }
}

void TriPoly::classifyAll(bool index) {
    indexing_ = false;
    candidates_.clear();
    obstacles_.clear();
    const auto all = [&] {
        const auto ring = [&](const EarLoop& loop) {
            Ear* ear = loop.head;
            for (std::size_t i = 0; i < loop.count; ++i, ear = ear->next) classify(*ear);
        };
        ring(ring_);
        for (const EarLoop& hole : holes_) ring(hole);
    };
    all();  // the quality of an ear depends on how its neighbours turn
    if (!index) return;
    indexing_ = true;
    all();
}

// Whether a corner is in the way of cutting off an ear.
bool TriPoly::blocks(const Ear& other, const Ear& ear) const {
    const Ear &before = *ear.previous, &after = *ear.next;
    if (&other == &ear || other.isAt(before) || other.isAt(after)) return false;
    const auto parts = [](const Ear& a, const Ear& b, const Ear& c, const Ear& d) {
        return ChainArea(a, b) > 0 && ChainArea(c, d) > 0;
    };
    if (other.isAt(ear)) return parts(other, ear, ear, other);

    const Side side = ConeTest(other, before, ear, ear.turn, after);
    const Ear::Turn behind = Orientation(other, after, before);
    if (side == Side::Inside && behind == Ear::Left) return true;
    if (behind == Ear::Straight) return side != Side::Outside;
    if (behind != Ear::Left || side != Side::Undecided) return false;
    // On one of the two sides: in the way when the ring touches it from within.
    return (Orientation(before, ear, other) == Ear::Straight && IsBetween(other, before, ear) &&
            parts(other, before, ear, other)) ||
           (Orientation(ear, after, other) == Ear::Straight && IsBetween(other, ear, after) &&
            parts(other, ear, after, other));
}

bool TriPoly::isBlocked(const Ear& ear) const {
    if (ear.isFlat()) return false;
    const Ear &before = *ear.previous, &after = *ear.next;
    if (ear.turn != Ear::Left) return true;
    if (ConeTest(before, ear, after, after.turn, *after.next) == Side::Outside) return true;
    if (ConeTest(after, *before.previous, before, before.turn, ear) == Side::Outside) return true;
    for (auto other = obstacles_.search(ear.box); !other.atEnd(); ++other)
        if (blocks(*other->ear, ear)) return true;
    return false;
}

// The best one that nothing is in the way of. Those that were refused come last from now on.
Ear* TriPoly::nextEar() {
    std::vector<Ear*> refused;
    Ear* found = nullptr;
    while (!found && !candidates_.empty()) {
        Ear* const ear = *candidates_.begin();
        candidates_.erase(candidates_.begin());
        if (isBlocked(*ear)) {
            refused.push_back(ear);
        } else {
            found = ear;
        }
    }
    for (Ear* ear : refused) {
        ear->quality -= 4;
        candidates_.insert(ear);
    }
    return found;
}

// ---- Cutting

namespace {

void Kill(Ear& ear) {
    ear.edge = nullptr;
    ear.turn = Ear::FoldsOut;
}

// A new edge between the corners where two edges arrive; the corners from the first up to the second are cut
// off.
Edge* SplitFace(Edge& first, Edge& second) {
    return first.face()->clump().splitFace(*first.face(), first, second, true);
}

void RemoveSpike(Edge& edge) { edge.face()->clump().removeSpike(edge); }

}  // namespace

void TriPoly::clipEar(Ear& ear) {
    Ear &before = *ear.previous, &after = *ear.next;
    Edge* const made = SplitFace(*before.previous->edge, *ear.edge);
    ring_.remove(ear);
    Kill(ear);
    if (made) {
        before.edge = made;
        classify(before);
    } else {  // both neighbours are the same corner: only the way there and back was cut off
        RemoveSpike(*before.edge);
        withdraw(before);
        ring_.remove(before);
        Kill(before);
    }
    classify(after);
}

void TriPoly::clipEars() {
    std::vector<std::unique_ptr<TriPoly>> pieces;
    classifyAll(true);
    while (ring_.count > 3) {
        ring_.head->edge->face()->clump().countStep();
        Ear* ear = nextEar();
        if (!ear) {
            classifyAll(true);
            ear = nextEar();
        }
        if (!ear) {
            if (const auto diagonal = findDiagonal()) {
                pieces.push_back(splitAlong(*diagonal->first, *diagonal->second, nullptr));
                classifyAll(true);
                continue;
            }
            // The ring crosses itself. Any way to cut it is as good as another, but it has to come to an end.
            if (Ear* twist = findTwist()) ear = twist->next;
            if (!ear) ear = randomEar(true);
            if (!ear) ear = randomEar(false);
            withdraw(*ear);
        }
        clipEar(*ear);
    }
    if (ring_.count == 2) {
        RemoveSpike(*ring_.head->edge);
        ring_ = {};
    }
    while (!pieces.empty()) {
        const auto piece = std::move(pieces.back());
        pieces.pop_back();
        piece->clipEars();
    }
}

// An ear whose two neighbouring edges cross.
Ear* TriPoly::findTwist() const {
    Ear* ear = ring_.head;
    do {
        if (EarEdge(*ear->previous, *ear).meets(EarEdge(*ear->next, *ear->next->next))) return ear;
        ear = ear->next;
    } while (ear != ring_.head);
    return nullptr;
}

Ear* TriPoly::randomEar(bool convexOnly) {
    Ear* ear = ring_.head;
    for (auto steps = static_cast<std::size_t>(shop_.random.unit() * static_cast<double>(ring_.count));
         steps > 0; --steps)
        ear = ear->next;
    if (!convexOnly) return ear;
    for (std::size_t i = 0; i < ring_.count; ++i, ear = ear->next)
        if (ear->turn < Ear::Straight) return ear;
    return nullptr;
}

// ---- Where no ear can be cut off: two corners that see each other

std::optional<TriPoly::Diagonal> TriPoly::findDiagonal() const {
    constexpr std::size_t tries = 100;
    EdgeTree edges(shop_.bounds);
    ring_.insertEdges(edges);
    const std::size_t step = std::max<std::size_t>(1, ring_.count / tries);
    Ear* ear = ring_.head;
    for (std::size_t at = 0; at < ring_.count; at += step) {
        const double reach =
            std::max((ear->at() - ear->previous->at()).length(), (ear->next->at() - ear->at()).length());
        for (auto edge = edges.search(Extent<2>(ear->at(), ear->at()).expanded(reach + 1)); !edge.atEnd();
             ++edge) {
            ring_.head->edge->face()->clump().countStep();
            const Ear& other = *edge->start;
            if (other.isAt(*ear) || other.isAt(*ear->previous) || other.isAt(*ear->next)) continue;
            if (ConeTest(other, *ear->previous, *ear, ear->turn, *ear->next) != Side::Inside) continue;
            if (ConeTest(*ear, *other.previous, other, other.turn, *other.next) != Side::Inside) continue;
            if (CrossesAny(EarEdge(*ear, other), edges)) continue;
            if (ring_.winding(ear->at() + (other.at() - ear->at()) * 0.5) != 1) continue;
            return Diagonal(ear, const_cast<Ear*>(&other));
        }
        for (std::size_t i = 0; i < step; ++i) ear = ear->next;
    }
    return std::nullopt;
}

// This piece keeps both corners and what follows b; the other gets what lies between them, and a copy of
// each.
std::unique_ptr<TriPoly> TriPoly::splitAlong(Ear& a, Ear& b, EdgeTree* edges) {
    auto piece = std::make_unique<TriPoly>(shop_);
    piece->obstacles_.setBounds(shop_.bounds);
    Edge* const made = SplitFace(*a.previous->edge, *b.previous->edge);
    if (!made) {
        piece->ring_ = ring_.cut(a, b);
    } else {
        Ear &otherA = shop_.copy(a), &otherB = shop_.copy(b);
        piece->ring_ = ring_.cut(*a.next, b);
        piece->ring_.append(otherB);
        piece->ring_.append(otherA);
        a.edge = made;
        otherB.edge = made->partner;
        if (edges) {
            edges->insert(MakeHandle<EarEdge>(a, b));
            edges->insert(MakeHandle<EarEdge>(otherB, otherA));
        }
    }
    return piece;
}

}  // namespace Zuv::TriFist

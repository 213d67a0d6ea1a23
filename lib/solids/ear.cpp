/*
 * Does the geometry for cutting a face into triangles: how a ring turns at an ear, where a point
 * lies as seen from a corner, whether edges meet, and how rings are linked, cut and joined. The
 * tests on ears and edges build on Orientation and compare places by rank, so ranks must be set
 * first. Changing a ring with append, remove, cut or splice leaves its min, max and box as they
 * were until update is called.
 */
#include "solids/ear.h"

#include <algorithm>
#include <cmath>

namespace Zuv::TriFist {

using SolidModeller::Tolerance;

// ---- Two and three ears

Ear::Turn Orientation(const Ear& a, const Ear& b, const Ear& c) {
    if (a.isAt(b) || b.isAt(c) || c.isAt(a)) return Ear::Straight;
    // Always worked out in the same order, so that rounding can't give two answers for one triangle.
    const Ear *low = &a, *middle = &b, *high = &c;
    // Each swap mirrors the triangle and so flips the sign. Ranks 3, 1, 2 take two swaps, which
    // brings it back to 1.
    double sign = 1;
    const auto sort = [&](const Ear*& first, const Ear*& second) {
        if (first->rank < second->rank) return;
        std::swap(first, second);
        sign = -sign;
    };
    sort(low, middle);
    sort(middle, high);
    sort(low, middle);
    const double area = sign * (middle->at() - low->at()).cross(high->at() - low->at());
    return area > Tolerance ? Ear::Left : area < -Tolerance ? Ear::Right : Ear::Straight;
}

// Measures only along the line, not how far off it p is, so meets first asks whether the three are
// in line. From (0,0) to (4,0) the limits are 0 and 16: (3,0) gives 12 and lies between, (5,0)
// gives 20 and doesn't.
bool IsBetween(const Ear& p, const Ear& a, const Ear& b) {
    const Vector<2> line = b.at() - a.at();
    const double along = dot(p.at() - a.at(), line);
    return along >= -Tolerance && along <= dot(line, line) + Tolerance;
}

Side ConeTest(const Ear& p, const Ear& a, const Ear& b, Ear::Turn turn, const Ear& c) {
    if (p.isAt(a) || p.isAt(b) || p.isAt(c)) return Side::Undecided;
    const Ear::Turn in = Orientation(p, a, b), out = Orientation(p, b, c);
    const bool bothSure = in != Ear::Straight && out != Ear::Straight;
    const bool anyLeft = in == Ear::Left || out == Ear::Left,
               anyRight = in == Ear::Right || out == Ear::Right;
    // At a left turn the inside is left of both edges, at a right turn left of either. With a, b,
    // c at (0,0), (4,0), (4,4), the point (2,1) is inside and (5,1) outside.
    switch (turn) {
        case Ear::Straight:
            return !bothSure || (anyLeft && anyRight) ? Side::Undecided
                   : anyLeft                          ? Side::Inside
                                                      : Side::Outside;
        case Ear::Right:
            return anyLeft ? Side::Inside : bothSure ? Side::Outside : Side::Undecided;
        case Ear::Left:
            return anyRight ? Side::Outside : bothSure ? Side::Inside : Side::Undecided;
        default:
            break;
    }
    if (!anyLeft && !anyRight) {  // on the line along which the corner folds
        // Beyond the tip p is clear of the fold and the kind of fold decides; short of it p may
        // lie on the fold itself. The longer edge gives the steadier direction.
        const Vector<2> toA = b.at() - a.at(), toC = b.at() - c.at();
        if (!(dot(p.at() - b.at(), toA.length() > toC.length() ? toA : toC) > 0)) return Side::Undecided;
    }
    return turn == Ear::FoldsOut ? Side::Outside : Side::Inside;
}

double ChainArea(const Ear& from, const Ear& to) {
    double area = 0;
    for (const Ear* ear = &from; ear != &to; ear = ear->next)
        area += (ear->at() - from.at()).cross(ear->next->at() - from.at());
    return area;
}

// ---- One ear

// Where the ring folds back on itself, what lies behind the fold decides on which side it is open: the search
// goes along both sides of the fold to where they part.
Ear::Turn Ear::findTurn() const {
    if (!edge) return Left;
    const Ear *before = previous, *tip = this, *after = next;
    Turn result;
    for (;;) {
        result = Left;
        if (tip->isAt(*before) || tip->isAt(*after)) break;
        result = Orientation(*before, *tip, *after);
        if (result != Straight || dot(tip->at() - after->at(), before->at() - tip->at()) > 0) break;
        result = FoldsOut;
        if (after == before || after->next == before) break;
        const double ahead = dot(after->at() - tip->at(), after->at() - tip->at()),
                     behind = dot(before->at() - tip->at(), before->at() - tip->at());
        // The nearer neighbour becomes the tip, since the longer side still runs past it. With
        // before 5 away and after 3, the squares are 25 and 9, and the search moves on to after.
        if (ahead - behind > Tolerance) {
            tip = before;
            before = before->previous;
        } else if (ahead - behind < -Tolerance) {
            tip = after;
            after = after->next;
        } else {
            tip = ahead < behind ? after : before;
            before = before->previous;
            after = after->next;
        }
    }
    if (tip == this || result == FoldsOut) return result;

    const bool backwards = tip == after->previous;
    for (const Ear* probe = tip;;) {
        probe = backwards ? probe->previous : probe->next;
        if (probe == this) return FoldsOut;
        const Side side = ConeTest(*probe, *before, *tip, result, *after);
        if (side != Side::Undecided) return side == Side::Inside ? FoldsIn : FoldsOut;
    }
}

bool Ear::isFlat() const {
    return turn <= Straight && (isAt(*previous) || isAt(*next) || previous->isAt(*next));
}

// The shape of the triangle: 0.433 when its sides are equal, 0 when it is flat.
double Ear::findQuality() const {
    // A real triangle reaches 0.433 at most, so flat ears come before all others. Sides of 3, 4
    // and 5 give 6 / 25 = 0.24.
    if (isFlat()) return 10;
    const Vector<2> a = at() - previous->at(), b = next->at() - at(), c = previous->at() - next->at();
    return std::abs(a.cross(b)) / 2 / std::max({dot(a, a), dot(b, b), dot(c, c)});
}

// ---- Edges

bool EarEdge::meets(const EarEdge& other) const {
    const Ear &a = *start, &b = *end, &c = *other.start, &d = *other.end;
    if (a.isAt(c) || a.isAt(d) || b.isAt(c) || b.isAt(d)) return false;
    const Ear::Turn aSide = Orientation(a, c, d), bSide = Orientation(b, c, d);
    const Ear::Turn cSide = Orientation(c, a, b), dSide = Orientation(d, a, b);
    if ((aSide == Ear::Straight && IsBetween(a, c, d)) || (bSide == Ear::Straight && IsBetween(b, c, d)) ||
        (cSide == Ear::Straight && IsBetween(c, a, b)) || (dSide == Ear::Straight && IsBetween(d, a, b)))
        return true;
    return aSide * bSide < 0 && cSide * dSide < 0;
}

bool CrossesAny(const EarEdge& edge, const EdgeTree& tree) {
    for (auto other = tree.search(edge.box); !other.atEnd(); ++other)
        if (edge.meets(*other)) return true;
    return false;
}

// ---- Rings

void EarLoop::update() {
    min = max = head;
    box = {};
    if (!head) return;
    const Ear* ear = head;
    do {
        // Among ears at the same place, min takes the first one met and max the last.
        if (ear->rank < min->rank) min = const_cast<Ear*>(ear);
        if (ear->rank >= max->rank) max = const_cast<Ear*>(ear);
        box |= ear->at();
        ear = ear->next;
    } while (ear != head);
}

void EarLoop::append(Ear& ear) {
    if (!head) head = ear.next = ear.previous = &ear;
    ear.next = head;
    ear.previous = head->previous;
    ear.previous->next = head->previous = &ear;
    ++count;
}

void EarLoop::remove(Ear& ear) {
    ear.previous->next = ear.next;
    ear.next->previous = ear.previous;
    if (head == &ear)
        head = --count > 0 ? ear.next : nullptr;
    else
        --count;
}

// From a ring of 0 to 5, cut(1, 4) takes 1, 2 and 3 and leaves 4, 5 and 0. If start and stop are
// the same, nothing is taken, not the whole ring.
EarLoop EarLoop::cut(Ear& start, Ear& stop) {
    EarLoop result;
    if (&start == &stop) return result;
    Ear &last = *stop.previous, &before = *start.previous;
    before.next = &stop;
    stop.previous = &before;
    last.next = &start;
    start.previous = &last;
    result.head = &start;
    for (const Ear* ear = &start; ear != &last; ear = ear->next) ++result.count;
    ++result.count;
    // The old head may be among the ears taken out, but stop surely stays.
    head = &stop;
    count -= result.count;
    return result;
}

// Neither ring may be empty, as both heads are followed. The other is cleared at the end, so that
// no ear belongs to two rings.
void EarLoop::splice(EarLoop& other) {
    Ear &last = *head->previous, &otherLast = *other.head->previous;
    last.next = other.head;
    other.head->previous = &last;
    otherLast.next = head;
    head->previous = &otherLast;
    count += other.count;
    other = {};
}

// Counts the edges that pass to the right of the point, upwards as one and downwards as minus one.
int EarLoop::winding(const Point<2>& p) const {
    int turns = 0;
    const Ear* ear = head;
    do {
        const Point<2> from = ear->at(), to = ear->next->at();
        // Only one of the two comparisons includes equal heights, so a corner level with p isn't
        // counted twice and level edges drop out. In a counterclockwise square around p the right
        // side gives 1 and the left nothing.
        if (from.y <= p.y && to.y > p.y) {
            if ((to - from).cross(p - from) > 0) ++turns;
        } else if (from.y > p.y && to.y <= p.y) {
            if ((to - from).cross(p - from) < 0) --turns;
        }
        ear = ear->next;
    } while (ear != head);
    return turns;
}

void EarLoop::insertEdges(EdgeTree& tree) const {
    const Ear* ear = head;
    do {
        // Neighbours at the same place would make an edge without length. The ring must have a
        // head.
        if (!ear->isAt(*ear->next)) tree.insert(MakeHandle<EarEdge>(*ear, *ear->next));
        ear = ear->next;
    } while (ear != head);
}

}  // namespace Zuv::TriFist

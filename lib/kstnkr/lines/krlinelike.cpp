/*
 * Holds the points of a line in memory, changes and measures them, and moves them to and from the
 * store. A point carries the bulge and tilt of the segment that leaves it, so those of the last
 * point mean nothing, and changes to the points have to keep each shape with the right start. In
 * the store the points follow the fixed part of the record as plain numbers, and those that don't
 * fit go to overflow blocks. The extent also covers the strokes of the linestyle, so it depends on
 * the object the line is in.
 */
#include "kstnkr/lines/krlinelike.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "kstnkr/records/ownership.h"
#include "kstnkr/records/packedarray.h"
#include "kstnkr/xml/values.h"
#include "zuvcore/lineoffset.h"

namespace Zuv {

bool KRLineLike::valid() const { return isValidColour() && pointCount() > 1; }

// ---- Building

void KRLineLike::addPoint(const Point<3>& p) {
    std::vector<LinePoint>& points = edit();
    // The old last point now begins a segment, which is to be straight whatever it held before.
    if (!points.empty()) points.back().bulge = points.back().tilt = 0;
    points.push_back({p, 0, 0});
}

void KRLineLike::addSegment(const BulgeSegment& segment) {
    std::vector<LinePoint>& points = edit();
    if (points.empty()) points.emplace_back();
    LinePoint next;
    // This also rewrites the last point from the segment's start, so a segment has to begin where
    // the line ends.
    segment.toLinePoints(points.back(), next);
    points.push_back(next);
}

void KRLineLike::appendPoints(std::span<const LinePoint> added) {
    if (added.empty()) return;
    std::vector<LinePoint>& points = edit();
    // The first added point takes the place of the last one, as it carries the shape of the next
    // segment: three points and four more make six.
    if (!points.empty()) points.pop_back();
    points.insert(points.end(), added.begin(), added.end());
}

namespace {

bool isFinite(const Point<3>& p) { return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z); }

// The arc from start to end through a point between them; straight when that lies on the chord.
BulgeSegment arcThrough(const Point<3>& start, const Point<3>& between, const Point<3>& end) {
    const Vector<3> along = (end - start).unit(), across = (between - start).cross(along);
    const double height = across.length(), half = start.distance(end) / 2;
    if (height == 0) return {start, end};
    const double fromMiddle = half - dot(between - start, along);
    // The distance of the centre from the chord, on the side away from the point between. With
    // half a chord of 4 and a height of 2 over its middle, y is (16 - 4) / 4 = 3, the radius 5 and
    // the bulge (5 - 3) / 4 = 0.5.
    const double y = (half * half - height * height - fromMiddle * fromMiddle) / (2 * height);
    const double bulge = (std::hypot(y, half) - y) / half;
    // A NaN fails this comparison as well and gives a straight segment.
    return bulge > 0 ? BulgeSegment(start, bulge, across / height, end) : BulgeSegment(start, end);
}

double deviation(const BulgeSegment& segment, const Point<3>& p) {
    // For an arc, this compares the distance from the centre with the radius; for a straight
    // segment, it is the distance from the endless line through the chord.
    if (segment.isArc()) return std::abs(p.distance(segment.arcCentre()) - segment.radius());
    return (p - segment.start).cross(segment.chord().unit()).length();
}

// Adds the image of an arc as one arc where that fits, or else halves the arc and tries again with
// each half. The first half goes before the second, so the pieces join up in the order of the
// line. When the depth is used up, the chord takes the arc's place.
void addImage(KRLineLike& line, const BulgeSegment& segment, const Transform<3>& transform, int depth) {
    const Point<3> start = transform.preMultiply(segment.start), end = transform.preMultiply(segment.end);
    const Point<3> middle = transform.preMultiply(segment.arcMidPoint());
    const bool straight = !segment.isArc() || depth == 0 || start.coincides(end) || !isFinite(start) ||
                          !isFinite(end) || !isFinite(middle);
    if (straight) return line.addSegment({start, 0, {0, 0, 1}, end});

    const BulgeSegment fitted = arcThrough(start, middle, end);
    BulgeSegment first, second;
    segment.split(first, second);
    // The fitted arc goes through the images of both ends and the middle by construction, so it is
    // tested at the middles of the two halves, to within one unit.
    const auto fits = [&](const BulgeSegment& half) {
        return deviation(fitted, transform.preMultiply(half.arcMidPoint())) <= 1;
    };
    // An arc of more than half a turn, which has a bulge above 1, is divided even if it fits.
    if (std::abs(fitted.bulge) <= 1 && fits(first) && fits(second)) return line.addSegment(fitted);
    addImage(line, first, transform, depth - 1);
    addImage(line, second, transform, depth - 1);
}

}  // namespace

void KRLineLike::addTransformedArc(const BulgeSegment& segment, const Transform<3>& transform) {
    // One arc becomes at most 2 to the 12th, or 4096, segments.
    constexpr int greatestDepth = 12;  // each halving divides the error by about eight
    addImage(*this, segment, transform, greatestDepth);
}

// ---- Changing

void KRLineLike::replacePoints(std::size_t first, std::size_t last, std::span<const LinePoint> run) {
    std::vector<LinePoint>& points = edit();
    first = std::min(first, points.size());
    // The range includes its last point. If last is below first, nothing is removed and the run
    // goes in before first. The point before the range keeps its bulge, which then shapes the
    // segment to the run's first point.
    last = std::min(last + 1, points.size());
    const std::vector<LinePoint> copy(run.begin(), run.end());  // it may be of this line
    const auto place = points.erase(points.begin() + first, points.begin() + std::max(first, last));
    points.insert(place, copy.begin(), copy.end());
}

// Works in two passes: first it shortens the end of a closed line, then it moves the points that
// stay to the front of the list. A repeated point goes, but the shape of the segment leaving the
// group is kept. The result says whether anything changed, even if that is only the position of
// the ends.
bool KRLineLike::removeRepeatedPoints() {
    std::vector<LinePoint>& points = edit();
    if (points.size() < 2) return false;
    const std::size_t before = points.size();

    // Those that lie with the last one of a closed line go, and the segment to them then leads to it.
    const bool closed = points.size() > 2 && points.front().position.coincides(points.back().position);
    if (closed) {
        const LinePoint last = points.back();
        // Becomes the first of the points that lie together at the end. In A, B, C, A, A it is 3,
        // and the segment from C is led to the position of the last A.
        std::size_t i = points.size() - 1;
        while (i > 0 && points[i - 1].position.coincides(last.position)) --i;
        if (i == 0) {  // they all lie together
            points.resize(1);
            return true;
        }
        if (i < points.size() - 1) {
            BulgeSegment segment = BulgeSegment::fromLinePoints(points[i - 1], points[i]);
            segment.end = last.position;
            points.resize(i + 1);
            segment.toLinePoints(points[i - 1], points[i]);
        }
    }

    std::size_t kept = 0;  // the last point of those that stay
    for (std::size_t i = 1; i < points.size(); ++i) {
        // Skips what lies with the point kept last.
        std::size_t next = i;
        while (next < points.size() && points[next].position.coincides(points[kept].position)) ++next;
        if (next == points.size()) {
            // Nothing but repetitions follows, so the kept point ends the line.
            points.resize(kept + 1);
            return true;
        }
        if (next > i) {
            // The last of the repeated points holds the shape of the segment that leads away. For
            // A, A, B with a bulge of 0.5 at the second A, the first A takes that 0.5 over.
            BulgeSegment segment = BulgeSegment::fromLinePoints(points[next - 1], points[next]);
            segment.start = points[kept].position;
            // Not used further: the next point is copied whole below, with the shape of its own
            // segment.
            LinePoint end;
            segment.toLinePoints(points[kept], end);
        }
        points[++kept] = points[next];
        i = next;
    }
    points.resize(kept + 1);

    bool changed = points.size() != before;
    if (closed && points.front().position != points.back().position) {
        // The ends coincided only within the tolerance; now they are exactly equal, and neither is
        // preferred.
        const Point<3> middle = Point<3>::midPoint(points.front().position, points.back().position);
        points.front().position = points.back().position = middle;
        changed = true;
    }
    return changed;
}

bool KRLineLike::flattenArcs(const Vector<3>* direction, unsigned chordsPerTurn) {
    const auto isCurved = [](const LinePoint& p) { return p.bulge != 0; };
    // The bulge of the last point is left out of the search, as no segment leaves it.
    if (points_.size() < 2 || std::none_of(points_.begin(), points_.end() - 1, isCurved)) return false;

    bool changed = false;
    std::vector<LinePoint> flat;
    flat.reserve(points_.size() + chordsPerTurn);
    flat.push_back(points_[0]);
    for (std::size_t i = 0; i + 1 < points_.size(); ++i) {
        const LinePoint& next = points_[i + 1];
        const BulgeSegment arc = segment(i);
        // Given a direction, arcs that face it stay arcs; without one, all are flattened.
        if (isCurved(points_[i]) && !(direction && arc.facesDirection(*direction))) {
            changed = true;
            flat.back().bulge = flat.back().tilt = 0;
            if (const unsigned between = arc.chordPoints(chordsPerTurn)) {
                const Point<3> centre = arc.arcCentre();
                // Three points between divide a quarter turn into four steps of 22.5 degrees.
                const double step = arc.includedAngle() / (between + 1);
                const double cosine = std::cos(step), sine = std::sin(step);
                Vector<3> spoke = arc.start - centre;
                for (unsigned k = 0; k < between; ++k) {
                    // Turns the spoke about the normal by one step. The spoke is at right angles
                    // to the normal, so the general formula's third term is zero.
                    spoke = cosine * spoke + sine * arc.normal.cross(spoke);
                    flat.push_back({centre + spoke, 0, 0});
                }
            }
        }
        // The end is the stored point and not a computed one, so rounding in the turns doesn't
        // open the line.
        flat.push_back(next);
    }
    // The old points are read up to here, so they are replaced only when the new list is complete.
    if (changed) edit() = std::move(flat);
    return changed;
}

void KRLineLike::transform(const AffineTransform<3>& transform) {
    TransformLinePoints(edit(), transform);
    if (transform.isReflection()) setFlag(Mirrored, !isMirrored());
}

void KRLineLike::transformPoints(const AffineTransform<3>& transform, unsigned chordsPerTurn) {
    // A uniform transform leaves arcs as arcs, so they needn't be flattened.
    if (dynamic_cast<const UniformTransform<3>*>(&transform)) return this->transform(transform);
    // With 0 chords nothing is flattened, and the line must have no arcs, or the loop below
    // throws.
    if (chordsPerTurn) flattenArcs(nullptr, chordsPerTurn);
    std::vector<LinePoint>& points = edit();
    for (std::size_t i = 0; i < points.size(); ++i) {
        points[i].position = transform.preMultiply(points[i].position);
        if (i + 1 < points.size() && points[i].bulge != 0)
            throw std::logic_error("Unexpected arc in KRLineLike");
    }
    if (transform.isReflection()) setFlag(Mirrored, !isMirrored());
}

// ---- Measuring

int KRLineLike::sideOfPlane(const Plane& plane) const {
    // Gives 1 in front, -1 behind, 0 across the plane and -2 for an empty extent. A point on the
    // plane counts as in front. The corners of the extent settle the clear cases; when they lie on
    // both sides, the points and then the arcs are tested.
    const Extent<3> extent = this->extent();
    if (extent.isEmpty()) return -2;
    int inFront = 0;
    for (int i = 0; i < Extent<3>::Corners; ++i) inFront += plane.distance(extent.corner(i)) >= 0;
    if (inFront == Extent<3>::Corners) return 1;
    if (inFront == 0) return -1;

    const bool side = plane.distance(point(0)) >= 0;
    for (const LinePoint& p : points_)
        if ((plane.distance(p.position) >= 0) != side) return 0;
    // All points lie on one side, but an arc may reach across.
    const Plane facing = side ? plane : plane.reversed();
    for (std::size_t i = 0; i + 1 < points_.size(); ++i) {
        const BulgeSegment arc = segment(i);
        BulgeSegment left = arc, second;
        if (!arc.isArc()) continue;
        // An arc wholly on the points' side comes back from the clipping as one piece with its
        // ends unchanged.
        if (left.clipToPlane(facing, second) != 1 || left.start != arc.start || left.end != arc.end) return 0;
    }
    return side ? 1 : -1;
}

// A line that isn't stored has no parent and so no document to look its linestyle up in; its
// extent is that of the bare points.
ExtentState KRLineLike::extentFromPoints() const { return extentIn(ptr_ ? ptr_.parent() : KRPtrBase()); }

ExtentState KRLineLike::extentIn(const KRPtrBase& object) const {
    Extent<3> result = LinePointsExtent(points_);
    const Quark style = linestyle();
    const auto* strokes = style && object.document() ? object.document()->linestyle(style) : nullptr;
    if (!strokes || points_.size() < 2) return result;

    const std::size_t segments = points_.size() - 1;
    const bool closed = segments >= 2 && point(0).coincides(lastPoint());
    for (const LinestyleStroke& stroke : *strokes) {
        if (stroke.kind == LinestyleStroke::NotDrawn || (stroke.onlyClosed && !closed)) continue;
        double offset = stroke.offset;
        // Such an offset grows with the scale of the object, so the same line can have different
        // extents in different objects.
        if (stroke.kind == LinestyleStroke::Scaled && object.exists())
            offset *= ownerTransform(object).scale();
        // Offsets of less than one unit are left out, and NaN with them.
        if (!(std::abs(offset) >= 1)) continue;
        Vector<3> lastAxis;
        for (std::size_t i = 0; i < segments; ++i) {
            const bool joinedBefore = closed || i > 0, joinedAfter = closed || i + 1 < segments;
            // The indices wrap round: with four segments, the first has the fourth before it and
            // the fourth has the first after it. At the ends of an open line the neighbour isn't
            // passed on.
            const BulgeSegment before = segment((i + segments - 1) % segments),
                               after = segment((i + 1) % segments);
            const auto moved =
                OffsetLineSegment(joinedBefore ? &before : nullptr, segment(i),
                                  joinedAfter ? &after : nullptr, offset, {0, 0, 1}, &lastAxis);
            if (moved) result |= LinePointsExtent(moved->points);
        }
    }
    return result;
}

void KRLineLike::setLinestyle(Quark linestyle) {
    StoreName(data_, LinestyleAt, linestyle);
    // The new style may have strokes at other offsets, which reach further or less far.
    markExtentUnknown();
}

std::unique_ptr<KRXMLRec> KRLineLike::childElement(KSTNLoader& loader, const XMLR::Element& element) {
    if (element.tagName() != L"Polyline") return KRPrim::childElement(loader, element);
    return XMLR::ReadPolyline([this](std::span<const LinePoint> points) { setPoints(points); });
}

// ---- Storing

namespace {

// A line's points as numbers, without the last one's segment, of which there is none.
constexpr std::size_t NumbersPerPoint = 5;
// Three points make 3 * 5 - 2 = 13 numbers. The assertion keeps this view of the points as an
// unbroken row of doubles valid.
std::span<const double> numbersOf(std::span<const LinePoint> points) {
    static_assert(sizeof(LinePoint) == NumbersPerPoint * sizeof(double));
    if (points.empty()) return {};
    return {&points[0].position.x, points.size() * NumbersPerPoint - 2};
}

using Overflow = DMSArrayVector<double, 2, 61>;

}  // namespace

std::size_t KRLineLike::pointsPerRecord() const {
    // The 2 is added because the last point in the record goes without its bulge and tilt. Room
    // for 18 numbers holds four points, room for 17 only three.
    return ((GreatestRecord - data_.size()) / sizeof(double) + 2) / NumbersPerPoint;
}

// Reads the fixed part, then the points from the record and its overflow. An alias has no points
// of its own: they come from its source and are moved by the transform of the object it stands in.
KRLineLike::KRLineLike(const KRPtrBase& record, std::size_t fixedSize) : KRPrim(Image(), record) {
    DMS2::RecordAccess access = record.read();
    // A copy, because the access may be turned to the source below while the alias's own extent is
    // still needed at the end.
    const Image own(access.image().bytes(0, fixedSize));
    const bool alias = isAlias(own);
    KRPtrBase source = record;
    if (alias) {
        source = aliasSource(own);
        access = source.read();
    }
    const Image& stored = access.image();
    data_ = Image(stored.bytes(0, fixedSize));

    // The room for points is worked out from the size of the fixed part, so that has to be in
    // place first.
    const std::size_t count = data_.get<std::uint32_t>(CountAt), inside = std::min(count, pointsPerRecord());
    if (count > 0) {
        Overflow rest;
        if (count > inside) rest.getmem(source);
        // Tested before the points are allocated, so a count that the blocks can't fill ends here.
        if (count - inside > rest.size() / NumbersPerPoint)
            throw std::runtime_error("KRLineLike: Out of data - Zero runLength");
        const auto bytes = stored.bytes(fixedSize, (inside * NumbersPerPoint - 2) * sizeof(double));
        points_.resize(count);
        auto* const numbers = reinterpret_cast<std::byte*>(points_.data());
        std::ranges::copy(bytes, numbers);
        // The overflow begins with the bulge and tilt of the last point inside, so each point
        // beyond it takes up five numbers.
        std::ranges::copy(std::as_bytes(std::span(rest).first((count - inside) * NumbersPerPoint)),
                          numbers + bytes.size());
    }
    if (alias) {
        const KRPtrBase object = record.parent();
        if (object.exists()) transform(ownerTransform(object));
        // The points belong to the source, so putmem refuses to write them back through the alias.
        data_.put(ReadonlyAt, std::uint8_t{1});
        // The source's extent applies to its own place; the alias has one for where it stands.
        ExtentState::load(own, ExtentAt).store(data_, ExtentAt);
    }
}

// The record, with as many points as fit.
Image KRLineLike::storedImage() {
    updateExtent();
    // The count is that of the whole line, not of the part in this record; on reading, the
    // difference shows that there is overflow.
    data_.put(CountAt, pointCount());
    const auto numbers = numbersOf(std::span(points_).first(std::min(points_.size(), pointsPerRecord())));
    Image image = data_;
    image.resize(data_.size() + numbers.size_bytes());
    // The size goes into both the fixed part in memory and the image, which was copied before it
    // was known.
    data_.put(0, static_cast<std::uint32_t>(image.size()));
    image.put(0, static_cast<std::uint32_t>(image.size()));
    std::ranges::copy(std::as_bytes(numbers), image.bytes().begin() + data_.size());
    return image;
}

void KRLineLike::storeOverflow(const KRPtrBase& record) const {
    const std::size_t inside = pointsPerRecord();
    if (points_.size() > inside) {
        // Goes on exactly where the record stops. With 4 points inside it starts at number 18, the
        // bulge of the fourth.
        const auto numbers = numbersOf(points_).subspan(inside * NumbersPerPoint - 2);
        Overflow(numbers.begin(), numbers.end()).doPutCreate(record);
    } else {
        // A line that has become shorter may still have blocks from before.
        for (const KRPtrBase& block : record.children(2)) block.eraseFromStore();
    }
}

void KRLineLike::putmem() {
    if (isReadonly()) throw ReadonlyRecord();
    // Must be read before the record is overwritten; the change of extent is reported against it
    // at the end.
    const ExtentState before = ExtentState::load(ptr_.read().image(), ExtentAt);
    ptr_.putData(storedImage());
    storeOverflow(ptr_);
    extentChanged(before);
}

KRPtrBase KRLineLike::recreateImp(const KRPtrBase& object) {
    CheckRecord(object, {PlainObjectRecord, 0});
    // A copy of an alias gets points of its own, and can be changed.
    data_.put(ReadonlyAt, std::uint8_t{0});
    // Worked out for the new object, as its document and scale decide how far the strokes reach.
    extentIn(object).store(data_, ExtentAt);
    const RecordKind& kind = *FindRecordKind(type());
    ptr_ = object.createChild(kind.list, kind.placement, storedImage());
    // A new record has no old blocks to clear away, so a line that fits needs nothing here.
    if (points_.size() > pointsPerRecord()) storeOverflow(ptr_);
    extentChanged(ExtentState());
    return ptr_;
}

}  // namespace Zuv

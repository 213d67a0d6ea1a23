#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "kstnkr/records/krprim.h"
#include "zuvcore/bulgesegment.h"

namespace Zuv {

// A polyline whose segments may be arcs. Points lie in one run; each holds the segment that starts there.
class KRLineLike : public KRPrim {
public:
    static constexpr RecordTest Test{0, LineLikeBit};

    bool valid() const override;  // a sound colour, and more than one point

    // ---- Reading. Neither tests the index.
    std::uint32_t pointCount() const { return static_cast<std::uint32_t>(points_.size()); }
    const Point<3>& point(std::size_t i) const { return points_[i].position; }
    const Point<3>& lastPoint() const { return points_.back().position; }
    std::span<const LinePoint> points() const { return points_; }
    BulgeSegment segment(std::size_t i) const {
        return BulgeSegment::fromLinePoints(points_[i], points_[i + 1]);
    }

    // ---- Building
    void beginPoints() { edit().clear(); }
    void setFirstPoint(const Point<3>& p) { edit().assign(1, {p, 0, 0}); }  // the only one
    void addPoint(const Point<3>& p);                                       // a straight segment leads there
    // These two begin where the segments begin: the line's last point moves there.
    void addSegment(const BulgeSegment& segment);
    void appendPoints(std::span<const LinePoint> points);
    // The segment's image. Where that isn't an arc, as many arcs as it takes to stay within one unit.
    void addTransformedArc(const BulgeSegment& segment, const Transform<3>& transform);

    // ---- Changing
    std::span<LinePoint> editPoints() { return edit(); }
    void setPoints(std::span<const LinePoint> points) { edit().assign(points.begin(), points.end()); }
    void replacePoints(std::size_t first, std::size_t last, std::span<const LinePoint> run);
    // Takes out points that lie less than a unit from the one before, and closes a line whose ends lie so.
    // Answers whether anything changed.
    bool removeRepeatedPoints();
    // Puts chords in place of arcs, so many for a full turn; not of those that face the direction, if there
    // is one. Answers whether anything changed.
    bool flattenArcs(const Vector<3>* direction, unsigned chordsPerTurn);
    void transform(const AffineTransform<3>& transform) override;
    // For any affine transform: only an even scale keeps arcs. The others must go first, which so many chords
    // for a full turn do; with 0 an arc is a std::logic_error.
    void transformPoints(const AffineTransform<3>& transform, unsigned chordsPerTurn);

    // ---- Measuring
    int sideOfPlane(const Plane& plane) const override;
    ExtentState extentFromPoints() const override;  // with all strokes that the linestyle draws

    // ---- Looks
    Quark linestyle() const override { return LoadName(data_, LinestyleAt); }
    void setLinestyle(Quark linestyle) override;
    bool hasStartMark() const { return !flag(NoStartMark); }
    bool hasEndMark() const { return !flag(NoEndMark); }
    bool isMirrored() const override { return flag(Mirrored); }
    void setStartMark(bool on) { setFlag(NoStartMark, !on); }
    void setEndMark(bool on) { setFlag(NoEndMark, !on); }

    std::unique_ptr<KRXMLRec> childElement(KSTNLoader& loader, const XMLR::Element& element) override;

    // ---- Storing. What doesn't fit into one record goes on in others.
    void putmem() override;
    KRPtrBase recreateImp(const KRPtrBase& object) override;

protected:
    enum : std::size_t { CountAt = 76, LinestyleAt = 80, FlagsAt = 84 };
    enum Flag : std::uint16_t { NoStartMark = 1, NoEndMark = 2, OwnFlag = 4, Mirrored = 8 };

    // The data are what is stored ahead of the points.
    explicit KRLineLike(const Image& fixed) : KRPrim(fixed) {}
    KRLineLike(const KRPtrBase& record, std::size_t fixedSize);

    bool flag(Flag which) const { return data_.get<std::uint16_t>(FlagsAt) & which; }
    void setFlag(Flag which, bool on) {
        const auto flags = data_.get<std::uint16_t>(FlagsAt);
        data_.put(FlagsAt, static_cast<std::uint16_t>(on ? flags | which : flags & ~which));
    }

private:
    std::vector<LinePoint>& edit() {
        markExtentUnknown();
        return points_;
    }
    ExtentState extentIn(const KRPtrBase& object) const;
    std::size_t pointsPerRecord() const;
    Image storedImage();
    void storeOverflow(const KRPtrBase& record) const;

    std::vector<LinePoint> points_;
};

}  // namespace Zuv

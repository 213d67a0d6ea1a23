#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "kstnkr/clumps/clumpstream.h"
#include "kstnkr/records/krprim.h"
#include "solids/clump.h"
#include "solids/shortextent.h"

namespace Zuv {

// A model of flat faces as a drawing stores it. writesolid.h makes one of a surface, and a surface of one.
class KRClump final : public KRPrim {
public:
    static constexpr RecordTest Test{ClumpRecord, 0};

    KRClump();
    explicit KRClump(const KRPtrBase& record);  // a stored one

    bool valid() const override;
    void clear() override;

    // ---- Building: points in any order, faces one after another, each with all its loops
    void beginBuild(std::size_t points, std::size_t edges, std::size_t faces);  // at most so many
    std::uint32_t addPoint(const Point<3>& p);                                  // answers its number
    void setPoint(std::size_t i, const Point<3>& p);
    std::uint16_t materialIndex(Quark material);  // adds it when it is new
    void setCachedExtent(const Extent<3>& extent) { ExtentState(extent).store(data_, ExtentAt); }
    void beginFace(std::uint32_t loops, std::uint16_t material, std::uint32_t tag,
                   const ShortExtentT<std::int8_t>& extent);
    void addLoop(std::span<const ClumpVertex> loop);

    // ---- Reading. Cursors walk the stream (clumpcursor.h).
    const std::vector<Point<3>>& points() const { return points_; }
    std::size_t pointCount() const { return points_.size(); }
    const std::vector<Quark>& materials() const { return materials_; }
    const ClumpStream& stream() const { return stream_; }
    std::uint32_t faceCount() const { return data_.get<std::uint32_t>(FacesAt); }
    std::uint32_t vertexCount() const { return data_.get<std::uint32_t>(VerticesAt); }

    struct Face {
        ClumpStream::Position at;
        ClumpFace header;
        std::vector<std::vector<ClumpVertex>> loops;
    };
    std::vector<Face> faces() const;  // as far as they are sound

    // ---- Properties
    bool isClosed() const { return flags() & Closed; }
    void setClosed(bool on) { setFlags(Closed, on ? Closed : 0); }
    Clump::Smoothing smoothing() const { return Clump::Smoothing((flags() & SmoothingBits) >> 1); }
    double smoothingAngle() const { return data_.get<double>(AngleAt); }
    void setSmoothing(Clump::Smoothing mode, double angle);  // the angle is for that mode alone
    bool isMirrored() const override { return flags() & Mirrored; }
    void setMirrored(bool on) { setFlags(Mirrored, on ? Mirrored : 0); }
    Quark linestyle() const override { return LoadName(data_, LinestyleAt); }
    void setLinestyle(Quark style) override { StoreName(data_, LinestyleAt, style); }
    Quark matstyle() const override { return LoadName(data_, MatstyleAt); }
    void setMatstyle(Quark style) override { StoreName(data_, MatstyleAt, style); }

    // ---- Geometry
    void transform(const AffineTransform<3>& transform) override;
    int sideOfPlane(const Plane& plane) const override;
    ExtentState extentFromPoints() const override;

    // ---- Storing
    void putmem() override;
    KRPtrBase recreateImp(const KRPtrBase& object) override;
    void putRaw(KSTNFile::Writer& writer) const override;
    // What isn't sound is message 108 when strict, and otherwise leaves an empty clump.
    void getRaw(KSTNFile::Reader& reader, bool strict);

    void xmlData(XMLWriter& writer) const override;
    void getXML(const XMLR::Element&) override {}

private:
    enum : std::size_t {
        FlagsAt = 76,
        LinestyleAt = 80,
        MatstyleAt = 84,
        AngleAt = 88,
        FacesAt = 96,
        VerticesAt = 100
    };
    enum : std::uint16_t { Closed = 1, SmoothingBits = 6, Mirrored = 8, BeingWritten = 16 };

    std::uint16_t flags() const { return data_.get<std::uint16_t>(FlagsAt); }
    void setFlags(std::uint16_t which, std::uint16_t value) {
        data_.put(FlagsAt, static_cast<std::uint16_t>((flags() & ~which) | value));
    }
    bool isConsistent() const;  // every number names something that exists
    void load(const KRPtrBase& source);
    void reverseLoops();
    void refreshExtents();
    void storeArrays();

    std::vector<Point<3>> points_;
    std::vector<Quark> materials_;
    ClumpStream stream_;
    std::uint32_t loopsExpected_ = 0;
    bool faceExtentsHold_ = true;
};

}  // namespace Zuv

/*
 * Holds a solid of flat faces and moves it between memory, the record store, a raw form and XML. A
 * fixed image carries flags, styles and counts; beside it stand the points, the material names and
 * a packed stream whose faces, loops and vertices refer to points, materials and edges by number.
 * A build runs from beginBuild through the points to beginFace, followed by addLoop for each of
 * the face's loops. Reading goes through faces(), and isConsistent() decides whether the numbers
 * can be followed. Face extents may go stale until refreshExtents, which putmem, recreateImp and
 * putRaw call before they write.
 */
#include "kstnkr/clumps/krclump.h"

#include <algorithm>
#include <stdexcept>

#include "kstnkr/clumps/clumpcursor.h"
#include "kstnkr/records/field.h"
#include "kstnkr/records/ownership.h"
#include "kstnkr/records/packedarray.h"
#include "kstnkr/records/recordname.h"
#include "kstnkr/records/stylenames.h"
#include "kstnkr/xml/values.h"

namespace Zuv {
namespace {

// The last field, VerticesAt, takes four bytes at 100, hence 104.
constexpr std::size_t FixedSize = 104;

using PointArray = DMSArrayVector<Point<3>, 2, 141>;
using StreamArray = DMSArrayVector<std::uint8_t, 3, 142>;
using MaterialArray = DMSArrayVector<std::uint32_t, 4, 143>;

}  // namespace

KRClump::KRClump() : KRPrim(Image(FixedSize, ClumpRecord)) { clear(); }

void KRClump::clear() {
    data_ = Image(FixedSize, ClumpRecord);
    setLinestyle(Styles().defaultLinestyle);
    setMatstyle(Styles().defaultMatstyle);
    markExtentUnknown();
    points_.clear();
    materials_.clear();
    stream_ = {};
    loopsExpected_ = 0;
    faceExtentsHold_ = true;
}

// ---- Building

void KRClump::beginBuild(std::size_t points, std::size_t edges, std::size_t faces) {
    points_.clear();
    materials_.clear();
    loopsExpected_ = 0;
    // The width of the stream is settled here, so the three counts are upper bounds for the
    // numbers that follow: up to 255 a number takes one byte, from 256 on two. A number too large
    // for the width throws when it is appended.
    stream_.begin(ClumpStream::narrowest(std::max({points, edges, faces})));
    data_.put(FacesAt, std::uint32_t{0});
    data_.put(VerticesAt, std::uint32_t{0});
    markExtentUnknown();
}

std::uint32_t KRClump::addPoint(const Point<3>& p) {
    markExtentUnknown();
    points_.push_back(p);
    return static_cast<std::uint32_t>(points_.size() - 1);
}

void KRClump::setPoint(std::size_t i, const Point<3>& p) {
    // at() throws for a number out of range before anything has changed.
    points_.at(i) = p;
    markExtentUnknown();
}

std::uint16_t KRClump::materialIndex(Quark material) {
    const auto place = std::ranges::find(materials_, material);
    // Taken before push_back, which may move the vector and leave place dangling. A new name gets
    // the old size: with two materials held, the third becomes 2.
    const auto index = Narrowed<std::uint16_t>(place - materials_.begin());
    if (place == materials_.end()) materials_.push_back(material);
    return index;
}

void KRClump::beginFace(std::uint32_t loops, std::uint16_t material, std::uint32_t tag,
                        const ShortExtentT<std::int8_t>& extent) {
    const auto& [min, max] = extent;
    // The header holds the number of loops, so the caller must know it before the first loop is
    // appended. The steps go in as three minima, then three maxima.
    stream_.appendFace({material, {min[0], min[1], min[2], max[0], max[1], max[2]}, loops, tag});
    data_.put(FacesAt, faceCount() + 1);
    loopsExpected_ = loops;
}

void KRClump::addLoop(std::span<const ClumpVertex> loop) {
    stream_.appendNumber(Narrowed<std::uint32_t>(loop.size()));
    for (const ClumpVertex& vertex : loop) stream_.appendVertex(vertex);
    data_.put(VerticesAt, static_cast<std::uint32_t>(vertexCount() + loop.size()));
    // putmem refuses to store while this is above zero. It stops at zero because an unsigned count
    // would wrap round.
    if (loopsExpected_ > 0) --loopsExpected_;
}

void KRClump::setSmoothing(Clump::Smoothing mode, double angle) {
    // The mode sits in bits 1 and 2, under the mask 6: mode 2 is stored as 4, and smoothing()
    // shifts it back.
    setFlags(SmoothingBits, static_cast<std::uint16_t>(static_cast<int>(mode) << 1));
    data_.put(AngleAt, mode == Clump::Smoothing::ByAngle ? angle : 0.0);
}

// ---- Reading

std::vector<KRClump::Face> KRClump::faces() const {
    std::vector<Face> result;
    // Ends at whichever comes first, a face that can't be read or the count in the fixed image, so
    // neither a short stream nor a false count leads it astray.
    for (auto face = KRClumpFaceCursor::first(*this); face.valid() && result.size() < faceCount();) {
        Face read{face.position(), face.face(), {}};
        KRClumpCursor loop = KRClumpCursor::firstLoop(face);
        while (loop.remaining() > 0) {
            std::vector<ClumpVertex>& vertices = read.loops.emplace_back();
            KRClumpCursor vertex = KRClumpCursor::firstPoint(loop);
            while (vertex.remaining() > 0) vertices.push_back(vertex.readPoint());
            // The loop cursor learns from the exhausted vertex cursor where the next loop starts,
            // so the vertices must all be read first.
            loop.passLoop(vertex);
        }
        // A face that breaks off is dropped with all that follows. The result is then shorter than
        // faceCount(), which is how isConsistent() notices.
        if (!loop.valid()) break;
        result.push_back(std::move(read));
        face.next(loop);
    }
    return result;
}

bool KRClump::isConsistent() const {
    std::size_t vertices = 0;
    const std::vector<Face> all = faces();
    for (const Face& face : all) {
        // Materials and points count from zero, so a number equal to the size is already false.
        // Partners count from one with zero for none, so there vertexCount() itself is still good.
        if (face.header.material >= materials_.size()) return false;
        for (const auto& loop : face.loops) {
            vertices += loop.size();
            for (const ClumpVertex& vertex : loop)
                if (vertex.point >= points_.size() || vertex.partner > vertexCount()) return false;
        }
    }
    return all.size() == faceCount() && vertices == vertexCount();
}

bool KRClump::valid() const {
    const auto isStyle = [](Quark name) { return name && krValidName(name.text()); };
    if (!isValidColour() || !isStyle(linestyle()) || !isStyle(matstyle())) return false;
    // isConsistent() has to pass before the pairs are looked at: it proves that edges will hold
    // vertexCount() entries and that no partner exceeds that, which keeps edges[edge.partner - 1]
    // in range.
    if (!stream_.hasKnownWidth() || faceCount() == 0 || !isConsistent()) return false;

    // The two edges of a pair name each other, and run between the same points.
    struct Edge {
        std::uint32_t from, to, partner;
    };
    std::vector<Edge> edges;
    // Edges are numbered through all faces and loops in stream order. Each runs to the next
    // vertex, and the last returns to the first: in a loop of three, i = 2 gives (2 + 1) % 3 = 0.
    for (const Face& face : faces())
        for (const auto& loop : face.loops)
            for (std::size_t i = 0; i < loop.size(); ++i)
                edges.push_back({loop[i].point, loop[(i + 1) % loop.size()].point, loop[i].partner});
    for (std::size_t i = 0; i < edges.size(); ++i) {
        const Edge& edge = edges[i];
        if (edge.partner == 0) continue;
        const Edge& partner = edges[edge.partner - 1];
        if (&partner == &edge || partner.partner != i + 1 || partner.from != edge.to ||
            partner.to != edge.from)
            return false;
    }
    return true;
}

// ---- Geometry

void KRClump::transform(const AffineTransform<3>& transform) {
    for (Point<3>& p : points_) p = transform.preMultiply(p);
    // A reflection alone would leave every loop running the wrong way round and the faces looking
    // inwards, so the loops are turned as well.
    if (transform.isReflection()) {
        setMirrored(!isMirrored());
        reverseLoops();
    }
    markExtentUnknown();
    // The steps of the faces in the stream still describe the old position. They are worked out
    // again only when refreshExtents is called.
    faceExtentsHold_ = false;
    updateExtent();
}

// Each keeps its first point. What was the edge from point i is then the one that arrives there.
void KRClump::reverseLoops() {
    // A copy of everything is taken first, since the stream is then begun afresh and refilled from
    // it.
    const std::vector<Face> all = faces();
    // Maps old edge numbers to new ones. Entry 0 stays 0, so an edge without a partner remains so.
    // For a loop of four that starts at number 1, the edges 1, 2, 3, 4 become 4, 3, 2, 1.
    std::vector<std::uint32_t> renumbered{0};
    for (const Face& face : all)
        for (const auto& loop : face.loops) {
            const auto start = static_cast<std::uint32_t>(renumbered.size());
            for (std::size_t i = 0; i < loop.size(); ++i)
                renumbered.push_back(static_cast<std::uint32_t>(start + loop.size() - 1 - i));
        }
    const int width = stream_.width();
    if (width == ClumpStream::None) return;
    // The old width will do, as the numbers only change places and none grows.
    stream_.begin(ClumpStream::Width(width));
    std::uint32_t number = 0;
    for (const Face& face : all) {
        ClumpFace header = face.header;
        header.extras = 0;
        stream_.appendFace(header);
        for (const auto& loop : face.loops) {
            stream_.appendNumber(static_cast<std::uint32_t>(loop.size()));
            for (std::size_t i = 0; i < loop.size(); ++i) {
                ClumpVertex vertex = loop[loop.size() - 1 - i];  // the edge, which now runs the other way
                // For i = 0 this is loop[0], for i = 1 the last point: the points 0, 1, 2, 3 come
                // out as 0, 3, 2, 1. The new first edge is the old last one, from 3 to 0, now run
                // from 0 to 3.
                vertex.point = loop[(loop.size() - i) % loop.size()].point;
                vertex.partner = vertex.partner < renumbered.size() ? renumbered[vertex.partner] : 0;
                vertex.flags &= static_cast<std::uint8_t>(~ClumpVertex::Later);
                ++number;
                // Later marks the edge of a pair with the higher number, and turning a loop can
                // swap the two: partners 1 and 3 in a loop of four become 4 and 2, so the mark has
                // to be set anew.
                if (vertex.partner != 0 && vertex.partner < number) vertex.flags |= ClumpVertex::Later;
                vertex.extras = 0;
                stream_.appendVertex(vertex);
            }
        }
    }
}

ExtentState KRClump::extentFromPoints() const {
    Extent<3> extent;
    for (const Point<3>& p : points_) extent |= p;
    return extent;
}

// Answers 1 when all lies in front, -1 when all lies behind, 0 when the plane cuts through and -2
// when there is no extent. A point on the plane counts as in front.
int KRClump::sideOfPlane(const Plane& plane) const {
    const Extent<3> extent = this->extent();
    if (extent.isEmpty()) return -2;
    const auto sideOf = [&](auto count, auto point) {
        decltype(count) inFront = 0;
        for (decltype(count) i = 0; i < count; ++i) inFront += plane.distance(point(i)) >= 0;
        return inFront == count ? 1 : inFront == 0 ? -1 : 0;
    };
    const int side = sideOf(Extent<3>::Corners, [&](int i) { return extent.corner(i); });
    // If all corners of the box are on one side, so are the points in it. Only a box that is cut
    // needs the slower look at each point, as its corners may reach where no point is.
    return side != 0 ? side : sideOf(points_.size(), [&](std::size_t i) { return points_[i]; });
}

// ---- Storing

void KRClump::refreshExtents() {
    if (cachedExtent().validity() == ExtentState::Unknown) {
        updateExtent();
        // The steps of a face are measured within the whole extent, so a new whole makes them all
        // out of date.
        faceExtentsHold_ = false;
    }
    if (faceExtentsHold_) return;
    const Extent<3> whole = extent();
    for (const Face& face : faces()) {
        Extent<3> own;
        for (const auto& loop : face.loops)
            for (const ClumpVertex& vertex : loop)
                if (vertex.point < points_.size()) own |= points_[vertex.point];
        const ShortExtentT<std::int8_t> steps(own, whole);
        // The positions were gathered before this loop, so the steps must be overwritten in place
        // without changing the length of the stream.
        stream_.setFaceExtent(
            face.at, {steps.min[0], steps.min[1], steps.min[2], steps.max[0], steps.max[1], steps.max[2]});
    }
    faceExtentsHold_ = true;
}

KRClump::KRClump(const KRPtrBase& record) : KRPrim(Image(), record) {
    const Image own = ReadImage(record, FixedSize);
    // An alias has no model of its own to read: fixed data and arrays come from the record it
    // names, and its own image serves only for the extent below.
    load(isAlias(own) ? aliasSource(own) : record);
    if (!isAlias(own)) return;
    const KRPtrBase object = record.parent();
    if (object.exists()) transform(ownerTransform(object));
    data_.put(ReadonlyAt, std::uint8_t{1});
    // Must come last, because load and transform have both written to data_. The extent kept is
    // the one the alias itself records.
    ExtentState::load(own, ExtentAt).store(data_, ExtentAt);
}

void KRClump::load(const KRPtrBase& source) {
    const auto readFixed = [&] {
        data_ = ReadImage(source, FixedSize);
        // Checked before and after the arrays are read, so a writer at work at either moment is
        // noticed, and the counts kept are those of the second reading.
        if (flags() & BeingWritten) throw DMSChanged();
    };
    readFixed();
    PointArray points;
    points.getmem(source);
    points_ = std::move(points);
    StreamArray stream;
    stream.getmem(source);
    stream_ = ClumpStream(std::move(stream));
    MaterialArray materials;
    materials.getmem(source);
    materials_.clear();
    for (const std::uint32_t number : materials) materials_.push_back(NameOfNumber(number));
    readFixed();
}

// The record says that it is being written while its arrays don't fit it.
void KRClump::storeArrays() {
    PointArray(points_.begin(), points_.end()).doPutCreate(ptr_);
    StreamArray(stream_.bytes().begin(), stream_.bytes().end()).doPutCreate(ptr_);
    MaterialArray materials;
    for (const Quark material : materials_) materials.push_back(NameNumber(material));
    materials.doPutCreate(ptr_);
    // Cleared only once all three arrays are in place. If one of them throws, the stored record
    // keeps the mark and load() answers with DMSChanged.
    setFlags(BeingWritten, 0);
    ptr_.putData(data_);
}

void KRClump::putmem() {
    if (isReadonly()) throw ReadonlyRecord();
    if (loopsExpected_ > 0) throw std::runtime_error("KRClump::putmem - still writing face");
    refreshExtents();
    // Read before putData replaces it, as extentChanged needs the extent that the store held until
    // now.
    const ExtentState before = ExtentState::load(ptr_.read().image(), ExtentAt);
    setFlags(BeingWritten, BeingWritten);
    ptr_.putData(data_);
    storeArrays();
    extentChanged(before);
}

KRPtrBase KRClump::recreateImp(const KRPtrBase& object) {
    CheckRecord(object, {PlainObjectRecord, 0});
    refreshExtents();
    // The model of an alias was already moved to its place on loading, so what is stored here is a
    // record of its own that may be written again.
    data_.put(ReadonlyAt, std::uint8_t{0});
    setFlags(BeingWritten, BeingWritten);
    KRPrim::recreateImp(object);
    storeArrays();
    extentChanged(ExtentState());
    return ptr_;
}

// ---- Raw form: the stream with numbers of variable length

void KRClump::putRaw(KSTNFile::Writer& writer) const {
    KRClump fresh = *this;  // with the extents of its faces
    fresh.refreshExtents();
    writer.beginRecord(ClumpRecord);
    writeRawHeader(writer);
    writer.put(flags());
    writer.put(smoothingAngle());
    writer.writeData(linestyle());
    writer.writeData(matstyle());
    writer.put(faceCount());
    writer.put(vertexCount());
    writer.put(static_cast<std::uint32_t>(points_.size()));
    writer.write(points_.data(), points_.size() * sizeof(Point<3>));
    writer.put(static_cast<std::uint32_t>(materials_.size()));
    for (const Quark material : materials_) writer.writeData(material);
    // The raw form doesn't depend on the size of the model; getRaw chooses a fixed width again
    // from the counts.
    const ClumpStream stream = fresh.stream_.recoded(ClumpStream::Variable, faceCount());
    writer.put(static_cast<std::uint32_t>(stream.size()));
    writer.write(stream.bytes().data(), stream.size());
    writer.endRecord();
}

void KRClump::getRaw(KSTNFile::Reader& reader, bool strict) {
    constexpr std::uint32_t mostPoints = 16777216, mostMaterials = 65535, mostBytes = 83886080;
    // The fields below are read in the very order in which putRaw writes them, so the two must
    // change together.
    clear();
    readRawHeader(reader);
    data_.put(FlagsAt, reader.get<std::uint16_t>());
    data_.put(AngleAt, reader.get<double>());
    setLinestyle(reader.requiredName());
    setMatstyle(reader.requiredName());
    data_.put(FacesAt, reader.get<std::uint32_t>());
    data_.put(VerticesAt, reader.get<std::uint32_t>());

    // Piece by piece, so that a false count ends with the file and not with the memory.
    const auto read = [&](auto& items, std::uint32_t most) {
        const auto count = reader.get<std::uint32_t>();
        if (count > most) throw ZuvError(L"Solid with a false count");
        while (items.size() < count) {
            const std::size_t done = items.size();
            // At most 65536 items are added at a time: a count of 200000 grows through 65536,
            // 131072 and 196608, and each piece must be read before the next is allocated.
            items.resize(std::min<std::size_t>(count, done + 65536));
            reader.read(&items[done], (items.size() - done) * sizeof(items[0]));
        }
    };
    bool sound = true;
    try {
        read(points_, mostPoints);
        const auto materials = reader.get<std::uint32_t>();
        if (materials > mostMaterials) throw ZuvError(L"Solid with a false count");
        for (std::uint32_t i = 0; i < materials; ++i) materials_.push_back(reader.requiredName());
        std::vector<std::uint8_t> bytes;
        read(bytes, mostBytes);
        const std::uint64_t largest = std::max({std::uint32_t(points_.size()), faceCount(), vertexCount()});
        stream_ = ClumpStream(std::move(bytes)).recoded(ClumpStream::narrowest(largest), faceCount());
        sound = isConsistent();
    } catch (const ZuvError&) {
        // False counts and unsuitable numbers end up here too, so strict alone decides between
        // message 108 and an empty clump. Errors in the header and styles above are outside the
        // try and reach the caller in either case.
        sound = false;
    }
    if (sound) return;
    if (strict) throw KSTNFile::AppError(L"KRClump", 108);
    clear();
}

// ---- XML

void KRClump::xmlData(XMLWriter& writer) const {
    writer.signedAttribute(L"LinkNumber", linkNumber().pod());
    writer.boolAttribute(L"Mirrored", isMirrored());
    if (linestyle() != Styles().defaultLinestyle) writer.quarkAttribute(L"Linestyle", linestyle());
    if (matstyle() != Styles().defaultMatstyle) writer.quarkAttribute(L"Matstyle", matstyle());
    if (smoothing() == Clump::Smoothing::ByAngle) writer.doubleAttribute(L"Angle", smoothingAngle());
    writer.enumAttribute(L"SmoothType", static_cast<int>(smoothing()), smoothTypeNames);
    if (isClosed()) writer.boolAttribute(L"Solid", true);
    xmlExtentAndColour(writer);
    for (const Point<3>& p : points_) WritePoint(writer, p);
    for (const Face& face : faces()) {
        const XMLWriter::Element element(writer, L"Face");
        // A material number out of range gives an empty name, and the attribute is then left out.
        const Quark material =
            face.header.material < materials_.size() ? materials_[face.header.material] : Quark();
        if (material) writer.quarkAttribute(L"FaceMatStyle", material);
        if (face.header.tag != 0) writer.unsignedAttribute(L"SurfaceTag", face.header.tag);
        for (const auto& loop : face.loops) {
            const XMLWriter::Element ring(writer, L"Loop");
            for (const ClumpVertex& vertex : loop) {
                const XMLWriter::Element edge(writer, L"Edge");
                writer.unsignedAttribute(L"StartPoint", vertex.point);
                // Counts from one through all Edge elements of the clump, whereas StartPoint
                // counts from zero.
                if (vertex.partner != 0) writer.unsignedAttribute(L"AdjEdge", vertex.partner);
                constexpr auto smooth = ClumpVertex::Paired | ClumpVertex::Smooth;
                // Both bits are needed: an edge marked smooth but not paired is written without
                // the attribute.
                if ((vertex.flags & smooth) == smooth) writer.boolAttribute(L"Smooth", true);
            }
        }
    }
}

}  // namespace Zuv

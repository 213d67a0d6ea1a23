/*
 * Turns small values such as points, colours, boxes and polylines into elements and back. Tables
 * of fields tie attribute names to byte offsets in plain structs; most writers pass them to
 * WriteFields, and the matching Value reads through the same or a related table, then calls its
 * callback when its element ends. Elements with others inside are read by a Container, which
 * returns a reader for a child, gathers what that hands on and passes the whole to its own
 * callback in endElement. Those child readers point back to their container, which must outlive
 * them.
 */
#include "kstnkr/xml/values.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "zuvcore/errors.h"
#include "zuvcore/rounding.h"

namespace Zuv {
namespace {

// Rows for what lies in a row of doubles. A zero is left out, and a missing one is zero.
constexpr Field real(const wchar_t* name, std::uint32_t place, int power = 0,
                     Field::Presence presence = Field::IfSet) {
    // The place counts doubles, so place 5 is byte 40. The struct described must hold its doubles
    // without gaps, in the order of its table.
    return {name, place * 8, Field::Double, presence, {}, power};
}

// These two tables differ only in the power: X="10" is 100000 by the first and 10 by the second.
constexpr Field pointFields[] = {real(L"X", 0, -4), real(L"Y", 1, -4), real(L"Z", 2, -4)};
constexpr Field vectorFields[] = {real(L"X", 0), real(L"Y", 1), real(L"Z", 2)};

// The turn about y is written the other way round.
constexpr Field axesFields[] = {real(L"X", 0, -4),
                                real(L"Y", 1, -4),
                                real(L"Z", 2, -4),
                                real(L"RX", 3),
                                real(L"RY", 4),
                                real(L"RZ", 5),
                                {L"S", 48, Field::Double, Field::IfSet, {}, 0, 1}};
// Serves both directions, since changing the sign twice gives the angle back. Leaving it out on
// one side would mirror the turn at each round trip.
ObjectAxes otherWay(ObjectAxes axes) {
    axes.angles[1] = 0 - axes.angles[1];  // which makes no negative zero
    return axes;
}

// The order matches the places in the table. Alpha starts at 1, so a colour given by three parts
// is opaque.
struct Rgba {
    double r = 0, g = 0, b = 0, a = 1;
};
// Always, so a part that is zero is written too, unlike a coordinate.
constexpr Field colourFields[] = {real(L"R", 0, 0, Field::Always), real(L"G", 1, 0, Field::Always),
                                  real(L"B", 2, 0, Field::Always), real(L"A", 3, 0, Field::Always)};
constexpr auto colourRgbFields = std::span(colourFields).first(3);

// The value is a single number and not a struct, so its offset is 0.
constexpr Field indexFields[] = {{L"I", 0, Field::UInt32}};

// An empty one says so, and nothing else.
template <int N>
struct Box {
    // Starts with both corners at the origin and not as an empty extent, because a bound left out
    // means zero.
    Extent<N> extent{{}, {}};
    bool degenerate = false;
};
// The flag follows the 2 * N doubles of the extent: byte 48 in three dimensions, byte 32 in two.
constexpr Field degenerateField(std::uint32_t at) { return {L"Degenerate", at, Field::Flag, Field::IfSet}; }
constexpr Field extentFields[] = {real(L"LX", 0, -4), real(L"LY", 1, -4), real(L"LZ", 2, -4),
                                  real(L"HX", 3, -4), real(L"HY", 4, -4), real(L"HZ", 5, -4),
                                  degenerateField(48)};
constexpr Field plainExtentFields[] = {real(L"LX", 0), real(L"LY", 1), real(L"LZ", 2),     real(L"HX", 3),
                                       real(L"HY", 4), real(L"HZ", 5), degenerateField(48)};
constexpr Field extent2Fields[] = {real(L"LX", 0, -4), real(L"LY", 1, -4), real(L"HX", 2, -4),
                                   real(L"HY", 3, -4), degenerateField(32)};

// The table below relies on this layout: the axis at bytes 8 to 31, the tilt at 32 and hasTilt at
// 40. When reading, hasTilt tells a missing A from a tilt of zero, and Polyline chooses its way by
// it.
struct BulgeAxis {
    double bulge = 0;
    Vector<3> axis;
    double tilt = 0;
    bool hasTilt = false;
};
constexpr Field bulgeFields[] = {
    real(L"B", 0, 0, Field::Always),
    real(L"X", 1),
    real(L"Y", 2),
    real(L"Z", 3),
    {.name = L"A", .at = 32, .kind = Field::Double, .setAt = 40},
};

constexpr Field linkNumberFields[] = {{L"LinkNumber", 0, Field::Int32}};

template <class T>
void write(XMLWriter& writer, const wchar_t* name, std::span<const Field> fields, const T& value) {
    // The element stays open for as long as this object lives, so the attributes have to be
    // written before the function ends.
    const XMLWriter::Element element(writer, name);
    WriteFields(writer, fields, BytesOf(value));
}

// All of these numbers are written, also zeros.
void writeNumbers(XMLWriter& writer, std::span<const Field> fields, std::span<const double> numbers,
                  int power) {
    // Takes only the names from the table; the power is the caller's. The count comes from the
    // numbers, so the Degenerate row at the end of the table is never reached.
    for (std::size_t i = 0; i < numbers.size(); ++i)
        writer.doubleAttribute(fields[i].name, numbers[i], power);
}

template <int N>
void writeExtent(XMLWriter& writer, const wchar_t* name, std::span<const Field> fields,
                 const Extent<N>& extent, int power) {
    const XMLWriter::Element element(writer, name);
    // The corners of an empty extent are no real bounds, so only the flag goes out.
    if (extent.isEmpty()) return writer.boolAttribute(L"Degenerate", true);
    // Reads both corners as one run of doubles, which needs max to follow min without a gap.
    writeNumbers(writer, fields, {&extent.min.x, 2 * N}, power);
}

}  // namespace

// The power only chooses between two tables: anything other than LengthPower is written unscaled,
// so another power has no effect here. ReadPoint must be given the same one.
void WritePoint(XMLWriter& writer, const Point<3>& p, int power) {
    write(writer, L"Point", power == LengthPower ? std::span(pointFields) : std::span(vectorFields), p);
}
void WriteVector(XMLWriter& writer, const Vector<3>& v) { write(writer, L"Vector", vectorFields, v); }
void WriteAxes(XMLWriter& writer, const ObjectAxes& axes) {
    write(writer, L"Axes", axesFields, otherWay(axes));
}

void WriteColourRGB(XMLWriter& writer, const Colour& colour) {
    write(writer, L"ColourRGB", colourRgbFields, Rgba{colour.red(), colour.green(), colour.blue()});
}

void WriteDrawingColour(XMLWriter& writer, const DrawingColour& colour) {
    // The row reads four bytes, so the index is widened before its address is taken.
    if (!colour.isRGB()) return write(writer, L"ColourIndex", indexFields, std::uint32_t{colour.index()});
    // The colour is packed as alpha, red, green, blue from the top: 0x80FF4321 gives R 255/255, G
    // 67/255, B 33/255 and A 128/255.
    const auto part = [&](int shift) { return (colour.rgba() >> shift & 0xFF) / 255.0; };
    write(writer, L"Colour", colourFields, Rgba{part(16), part(8), part(0), part(24)});
}

void WriteExtent(XMLWriter& writer, const Extent<3>& extent, int power) {
    writeExtent<3>(writer, L"Extent", extentFields, extent, power);
}
void WriteExtent2(XMLWriter& writer, const Extent<2>& extent) {
    writeExtent<2>(writer, L"Extent2", extent2Fields, extent, LengthPower);
}

void WritePolyline(XMLWriter& writer, std::span<const LinePoint> points) {
    // Stays open through the loop, so the points come to lie within it.
    const XMLWriter::Element polyline(writer, L"Polyline");
    for (std::size_t i = 0; i < points.size(); ++i) {
        WritePoint(writer, points[i].position);
        // A bulge belongs to the segment that starts at its point, so the last point has none to
        // describe, and a straight segment needs no BulgeAxis.
        if (i + 1 == points.size() || points[i].bulge == 0) continue;
        const Vector<3> axis = BulgeSegment::fromLinePoints(points[i], points[i + 1]).normal;
        // With A written, reading takes bulge and tilt as they stand and passes over the axis, so
        // no rounding comes in from working them out again.
        write(writer, L"BulgeAxis", bulgeFields, BulgeAxis{points[i].bulge, axis, points[i].tilt, true});
    }
}

void WriteLinkPath(XMLWriter& writer, const wchar_t* name, std::span<const std::int32_t> numbers) {
    const XMLWriter::Element path(writer, name);
    for (const std::int32_t number : numbers) write(writer, L"LinkNumber", linkNumberFields, number);
}

// ---- Reading

namespace XMLR {
namespace {

// An element that has others within, and hands on what they say when it ends.
class Container : public KRXMLRec {
public:
    // Keeps the pointer and not the text, so the name must outlive the reader, as a literal does.
    explicit Container(const wchar_t* name) : name_(name) {}

    bool valid() const override { return true; }
    const wchar_t* xmlName() const override { return name_; }
    void xmlData(XMLWriter&) const override {}
    void getXML(const Element&) override {}

private:
    const wchar_t* name_;
};

// Gathers points in their order. A BulgeAxis comes between two points and can't be used until the
// second is known, so it is held back and then applied to the first of them.
class Polyline final : public Container {
public:
    explicit Polyline(std::function<void(std::span<const LinePoint>)> done)
        : Container(L"Polyline"), done_(std::move(done)) {}

    Reader childElement(KSTNLoader&, const Element& element) override {
        const std::wstring tag = element.tagName();
        if (tag == L"Point") return ReadPoint([this](const Point<3>& p) { add(p); });
        if (tag != L"BulgeAxis") return nullptr;
        return std::make_unique<Value<BulgeAxis>>(L"BulgeAxis", bulgeFields,
                                                  [this](const BulgeAxis& bulge) { bulge_ = bulge; });
    }
    void endElement(KSTNLoader&) override { done_(points_); }

private:
    void add(const Point<3>& p) {
        LinePoint next{p, 0, 0};
        // A bulge ahead of the first point has no segment and is dropped.
        if (bulge_ && !points_.empty()) {
            LinePoint& last = points_.back();
            if (bulge_->hasTilt) {
                last.bulge = bulge_->bulge;
                last.tilt = bulge_->tilt;
            } else {
                // Without A the tilt has to be worked out from the axis and both ends. B='1' Z='1'
                // between x = 0 and x = 10000 becomes a half circle bending towards negative y.
                BulgeSegment(last.position, bulge_->bulge, bulge_->axis, p).toLinePoints(last, next);
            }
        }
        // Cleared even if it wasn't used, so that it can't bend a later segment.
        bulge_.reset();
        // Comes last, because adding a point may move the others and leave the reference to the
        // last one dangling.
        points_.push_back(next);
    }

    std::function<void(std::span<const LinePoint>)> done_;
    std::vector<LinePoint> points_;
    std::optional<BulgeAxis> bulge_;  // of the segment to the next point
};

// Several values of one kind.
template <class T>
class List final : public Container {
public:
    using Make = std::function<Reader(std::function<void(const T&)>)>;

    // The limit is an upper one only: done gets what was there, which may be fewer values or none,
    // so whoever needs an exact count must check it.
    List(const wchar_t* name, const wchar_t* child, std::size_t most, Make make,
         std::function<void(std::span<const T>)> done)
        : Container(name), child_(child), most_(most), make_(std::move(make)), done_(std::move(done)) {}

    Reader childElement(KSTNLoader&, const Element& element) override {
        // A value is added when its element ends, before the next one begins, so the size is up to
        // date here. Once the list is full, further children count as unknown.
        if (element.tagName() != child_ || values_.size() == most_) return nullptr;
        return make_([this](const T& value) { values_.push_back(value); });
    }
    void endElement(KSTNLoader&) override { done_(values_); }

private:
    const wchar_t* child_;
    std::size_t most_;
    Make make_;
    std::function<void(std::span<const T>)> done_;
    std::vector<T> values_;
};

// The flag outweighs any bounds that stand beside it.
template <int N>
Reader readBox(const wchar_t* name, std::span<const Field> fields,
               std::function<void(const Extent<N>&)> done) {
    return std::make_unique<Value<Box<N>>>(name, fields, [done = std::move(done)](const Box<N>& box) {
        done(box.degenerate ? Extent<N>() : Extent<N>(box.extent.min, box.extent.max));
    });
}

}  // namespace

// The default expects a length. A point written with another power has to be read with one too, or
// it comes back 10000 times too large.
Reader ReadPoint(std::function<void(const Point<3>&)> done, int power) {
    return std::make_unique<Value<Point<3>>>(
        L"Point", power == LengthPower ? std::span(pointFields) : std::span(vectorFields), std::move(done));
}
Reader ReadVector(std::function<void(const Vector<3>&)> done) {
    return std::make_unique<Value<Vector<3>>>(L"Vector", vectorFields, std::move(done));
}

Reader ReadColourRGB(std::function<void(const Colour&)> done) {
    return std::make_unique<Value<Rgba>>(
        L"ColourRGB", colourRgbFields,
        [done = std::move(done)](const Rgba& c) { done(Colour::fromRGB(c.r, c.g, c.b)); });
}

Reader ReadDrawingColour(const std::wstring& tag, std::function<void(const DrawingColour&)> done) {
    if (tag == L"ColourIndex")
        return std::make_unique<Value<std::uint32_t>>(
            L"ColourIndex", indexFields,
            [done = std::move(done)](std::uint32_t index) {
                // The check below lets 256 through, which fits 16 bits but not 8.
                done(DrawingColour::fromIndex(Narrowed<std::uint16_t>(index)));
            },
            [](const std::uint32_t& index) { return index <= 256; });
    if (tag != L"Colour") return nullptr;
    return std::make_unique<Value<Rgba>>(
        L"Colour", colourFields,
        [done = std::move(done)](const Rgba& c) {
            // Rounded and not cut off, because a part such as 128/255 times 255 may fall just
            // short of the whole number.
            const auto part = [](double value) { return std::uint32_t{RoundToByte(value * 255)}; };
            done(DrawingColour::fromRGBA(part(c.a) << 24 | part(c.r) << 16 | part(c.g) << 8 | part(c.b)));
        },
        [](const Rgba& c) {
            // A value that is not a number fails both comparisons and is refused as well.
            return std::ranges::all_of(std::array{c.r, c.g, c.b, c.a},
                                       [](double v) { return v >= 0 && v <= 1; });
        });
}

Reader ReadAxes(std::function<void(const ObjectAxes&)> done) {
    return std::make_unique<Value<ObjectAxes>>(
        L"Axes", axesFields, [done = std::move(done)](const ObjectAxes& axes) { done(otherWay(axes)); });
}

// Needs a table for either power, where writing manages with one, since here the power is taken
// from the rows.
Reader ReadExtent(std::function<void(const Extent<3>&)> done, int power) {
    return readBox<3>(L"Extent",
                      power == LengthPower ? std::span(extentFields) : std::span(plainExtentFields),
                      std::move(done));
}
Reader ReadExtent2(std::function<void(const Extent<2>&)> done) {
    return readBox<2>(L"Extent2", extent2Fields, std::move(done));
}

Reader ReadPolyline(std::function<void(std::span<const LinePoint>)> done) {
    return std::make_unique<Polyline>(std::move(done));
}

Reader ReadLinkPath(const wchar_t* name, std::function<void(std::span<const std::int32_t>)> done) {
    // Bounds what a file can make the list hold. Numbers past it are passed over like unknown
    // elements, not reported.
    constexpr std::size_t deepest = 10000;
    return std::make_unique<List<std::int32_t>>(
        name, L"LinkNumber", deepest,
        [](std::function<void(const std::int32_t&)> one) {
            return std::make_unique<Value<std::int32_t>>(L"LinkNumber", linkNumberFields, std::move(one));
        },
        std::move(done));
}

// Points past the count are passed over, and fewer are handed on as they are.
Reader ReadPoints(const wchar_t* name, std::size_t count,
                  std::function<void(std::span<const Point<3>>)> done) {
    return std::make_unique<List<Point<3>>>(
        name, L"Point", count,
        [](std::function<void(const Point<3>&)> one) { return ReadPoint(std::move(one)); }, std::move(done));
}

}  // namespace XMLR
}  // namespace Zuv

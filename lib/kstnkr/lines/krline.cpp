/*
 * Keeps a line of a drawing as a fixed part of 88 bytes plus its points, and gives it its
 * defaults, its XML form and its raw form. The points, the extent and the storing are left to
 * KRLineLike; here are the linestyle, which a line can't do without, and the fields at their byte
 * offsets.
 */
#include "kstnkr/lines/krline.h"

#include <algorithm>
#include <stdexcept>

#include "kstnkr/records/field.h"
#include "kstnkr/records/recordname.h"
#include "kstnkr/records/stylenames.h"
#include "kstnkr/xml/values.h"

namespace Zuv {
namespace {

constexpr std::size_t FixedSize = 88;

const Image& freshLine() {
    // Made at the first call and never destroyed, so it can be used until the process ends. A
    // default linestyle changed later doesn't reach it.
    static const Image& fresh = *[] {
        auto* image = new Image(FixedSize, LineRecord);
        ExtentState().store(*image, 8);
        StoreName(*image, 80, Styles().defaultLinestyle);
        return image;
    }();
    return fresh;
}

constexpr Field lineFields[] = {
    {L"LinkNumber", 64, Field::Int32, Field::Optional},
    {.name = L"Mirrored", .at = 84, .kind = Field::Flag, .bits = 8},
    {L"Linestyle", 80, Field::Name},
    {.name = L"StartMark", .at = 84, .kind = Field::Flag, .missing = 1, .bits = 1, .inverted = true},
    {.name = L"EndMark", .at = 84, .kind = Field::Flag, .missing = 1, .bits = 2, .inverted = true},
};

}  // namespace

KRLine::KRLine() : KRLineLike(freshLine()) {}
KRLine::KRLine(const KRPtrBase& record) : KRLineLike(record, FixedSize) {}

void KRLine::clear() {
    beginPoints();
    // The whole fixed part is replaced, so link number, linestyle, mirroring and marks go back to
    // their defaults too.
    data_ = freshLine();
}

bool KRLine::valid() const {
    const Quark style = linestyle();
    return KRLineLike::valid() && style && krValidName(style.text());
}

void KRLine::setLinestyle(Quark linestyle) {
    if (!linestyle) throw std::logic_error("KRLine needs a linestyle");
    KRLineLike::setLinestyle(linestyle);
}

void KRLine::xmlData(XMLWriter& writer) const {
    WriteFields(writer, lineFields, data_);
    xmlExtentAndColour(writer);
    if (pointCount() > 0) WritePolyline(writer, points());
}

void KRLine::getXML(const XMLR::Element& element) {
    ReadFields(element, lineFields, data_);
    // The fields may bring another linestyle, whose strokes count in the extent.
    markExtentUnknown();
}

void KRLine::putRaw(KSTNFile::Writer& writer) const {
    constexpr std::size_t most = 3900;  // of one record; the next one begins with its last point
    for (std::span<const LinePoint> rest = points(); !rest.empty();) {
        const auto part = rest.first(std::min(most, rest.size()));
        // Of 8000 points, the records get 3900, 3900 and 202, as each later one repeats a point.
        // What is left over always has two points or more, enough for a segment.
        rest = rest.size() > most ? rest.subspan(most - 1) : std::span<const LinePoint>();
        writer.beginRecord(LineRecord);
        writeRawHeader(writer);
        writer.put(static_cast<std::uint32_t>(part.size()));
        writer.writeData(linestyle());
        writer.put(data_.get<std::uint16_t>(FlagsAt));
        // How many points are still to come, the repeated one included; the last record has no
        // such number.
        if (!rest.empty()) writer.put(static_cast<std::uint32_t>(rest.size()));
        writer.optionalMark();
        // Without bulge and tilt of the part's last point: they belong to the segment after it,
        // which the next record holds.
        writer.write(part.data(), part.size_bytes() - 2 * sizeof(double));
        writer.endRecord();
    }
}

}  // namespace Zuv

/*
 * Reads the loops, pattern lines and gradient of a hatch. One HatchSource walks the groups from
 * front to back; readLoops and then readPattern share it, and the second goes on where the first
 * leaves off, so their order can't change. Counts in the file are upper limits: reading also stops
 * at a group that begins something else. The gradient is looked up in the record itself, apart
 * from this walk.
 */
#include <numbers>

#include "dwg/database/readentities.h"

namespace Zuv {
namespace {

// The values of a hatch mean something by their order alone. Those that are left out are the defaults.
class HatchSource {
public:
    // Keeps a reference to the groups, so the record has to outlive it. Begins after the shared
    // values.
    explicit HatchSource(const DxfValues& values) : groups(values.groups), at(values.first) {}

    bool skipTo(std::initializer_list<int> codes) {  // the first of them; false at the end
        while (at < groups.size() && std::ranges::find(codes, groups[at].code) == codes.end()) ++at;
        return at < groups.size();
    }
    // The -1 at the end matches no code asked for, so the methods below give their defaults there.
    int code() const { return at < groups.size() ? groups[at].code : -1; }
    const DxfGroup& take() { return groups[at++]; }
    // Takes the group only if it is the next one; otherwise the place stays the same for the
    // reader of another code.
    double number(int code, double otherwise = 0) {
        return this->code() == code ? take().number() : otherwise;
    }
    int integer(int code, int otherwise = 0) { return this->code() == code ? take().integer() : otherwise; }
    double angle(int code) { return number(code) * std::numbers::pi / 180; }
    Point<2> point(int code) {
        const double x = number(code);
        return {x, number(code + 10)};
    }

private:
    const std::vector<DxfGroup>& groups;
    std::size_t at;
};

void readPolyline(HatchSource& source, DbHatch::Loop& loop) {
    const bool hasBulges = source.integer(72);
    source.integer(73);
    const int count = source.integer(93);
    for (int i = 0; i < count && source.code() == 10; ++i) {
        loop.vertices.push_back(source.point(10));
        // Taken even if the flag says there are none, as it would otherwise stand ahead of the
        // next 10 and end the loop. With the flag, a missing one adds 0, which keeps bulges as
        // long as vertices.
        const double bulge = source.number(42);
        if (hasBulges) loop.bulges.push_back(bulge);
    }
}

DbHatch::SplineEdge readSpline(HatchSource& source) {
    DbHatch::SplineEdge spline;
    spline.degree = source.integer(94, 3);
    source.integer(73);
    source.integer(74);
    const int knots = source.integer(95), points = source.integer(96);
    for (int i = 0; i < knots && source.code() == 40; ++i) spline.knots.push_back(source.number(40));
    for (int i = 0; i < points && source.code() == 10; ++i) {
        spline.controlPoints.push_back(source.point(10));
        if (source.code() == 42) spline.weights.push_back(source.number(42));
    }
    // If it stayed, readLoops would stop at this 97 and lose the edges after the spline. The
    // points themselves are passed over by its skipTo.
    source.integer(97);  // points to fit, which follow since 2010; a loop ends with the same number
    return spline;
}

void readEdge(HatchSource& source, DbHatch::Loop& loop) {
    switch (source.integer(72)) {
        case 1: {
            const Point<2> start = source.point(10);
            loop.edges.push_back(DbHatch::LineEdge{start, source.point(11)});
            break;
        }
        case 2: {
            DbHatch::ArcEdge arc;
            arc.centre = source.point(10);
            arc.radius = source.number(40);
            arc.startAngle = source.angle(50);
            arc.endAngle = source.angle(51);
            // Only a written 0 means clockwise; the angles aren't changed for it.
            arc.clockwise = source.integer(73, 1) == 0;
            loop.edges.push_back(arc);
            break;
        }
        case 3: {
            DbHatch::EllipseEdge ellipse;
            ellipse.centre = source.point(10);
            ellipse.majorAxis = ToVector(source.point(11));
            ellipse.ratio = source.number(40, 1);
            ellipse.startAngle = source.angle(50);
            ellipse.endAngle = source.angle(51);
            ellipse.clockwise = source.integer(73, 1) == 0;
            loop.edges.push_back(ellipse);
            break;
        }
        case 4:
            loop.edges.push_back(readSpline(source));
            break;
        default:
            throw BadRecord();
    }
}

void readLoops(HatchSource& source, DbHatch& hatch) {
    if (!source.skipTo({91})) return;
    // The 75 comes after the last loop. Stopping there keeps a count that is too high from running
    // into the pattern.
    for (int left = source.take().integer(); left > 0 && source.skipTo({92, 75}) && source.code() == 92;
         --left) {
        DbHatch::Loop& loop = hatch.loops.emplace_back();
        loop.type = source.take().integer();
        // Bit 2 tells a loop of vertices from one of edges: 7 has it, 5 hasn't.
        if (loop.type & 2) {
            readPolyline(source, loop);
            continue;
        }
        // A 92, 97 or 75 ends the edges early; without these stops a short loop would take edges
        // from the next one.
        for (int edges = source.integer(93);
             edges > 0 && source.skipTo({72, 92, 97, 75}) && source.code() == 72; --edges)
            readEdge(source, loop);
    }
}

void readPattern(HatchSource& source, DbHatch& hatch) {
    if (source.skipTo({76, 78, 450})) hatch.patternType = source.integer(76, 1);
    if (!source.skipTo({78, 450}) || source.code() != 78) return;
    for (int left = source.take().integer(); left > 0 && source.skipTo({53, 450}) && source.code() == 53;
         --left) {
        // The dashes of a line aren't kept; the next skipTo passes over them to the next 53.
        DbHatch::PatternLine line;
        line.angle = source.angle(53);
        line.base.x = source.number(43);
        line.base.y = source.number(44);
        line.offset.x = source.number(45);
        line.offset.y = source.number(46);
        hatch.lines.push_back(line);
    }
}

void readGradient(const DxfValues& record, DbHatch& hatch, const DrawingNames& names) {
    hatch.isGradient = record.integer(450) == 1;
    hatch.gradientAngle = record.number(460);
    hatch.gradient = names.text(record.text(470));
    for (std::size_t i = record.first; i < record.groups.size(); ++i) {
        const DxfGroup& group = record.groups[i];
        // A 463 opens a colour, and the 63 and 421 after it belong to that one; any ahead of the
        // first 463 are passed over.
        if (group.code == 463) hatch.gradientColours.emplace_back();
        if (hatch.gradientColours.empty()) continue;
        if (group.code == 63) hatch.gradientColours.back().index = group.integer();
        if (group.code == 421) hatch.gradientColours.back().rgb = std::uint32_t(group.integer()) & 0xFFFFFF;
    }
}

}  // namespace

void Read(DbHatch& hatch, const DxfRecord& record, DrawingNames& names) {
    hatch.elevation = record.number(30);
    hatch.normal = record.normal();
    hatch.pattern = names.text(record.text(2));
    hatch.solid = record.flag(70, false);
    HatchSource source(record);
    readLoops(source, hatch);
    readPattern(source, hatch);
    readGradient(record, hatch, names);
}

}  // namespace Zuv

/*
 * Provides three ways to tell an edge, by depth, material or colour, as tools on top of EdgeCache.
 * When a stroke begins, a tool attaches the plane it compares; EdgeCache then calls its detectRow
 * for runs of untested pixels and does the drawing or smoothing with the strengths it gets. The
 * two functions at the end choose the tool by the settings' type and set the line style, which
 * also changes how materials and colours are compared.
 */
#include "tvlmain/edges/edges.h"

#include <cmath>

#include "tvlmain/document/document.h"
#include "tvlmain/edges/edgecache.h"
#include "zuvvumo/worldplane.h"

namespace {

// Joins the interface of a tool with the cache. Who derives from it supplies the plane through
// attach and detach and the test through detectRow; the cache's own begin and end are called here,
// around them.
class EdgeEffect : public EffectTool, protected EdgeCache {
public:
    void beginStroke(int, int, VumoDocument& document) override {
        begin(document);
        attach(document);
    }
    void endStroke() override {
        detach();
        end();
    }
    // The qualified name is needed: without it the call would come back to this override and not
    // end.
    void processRow(StageRow& row, int first, int end) override { EdgeCache::processRow(row, first, end); }
    bool replacesPaint() const override { return smooths(); }
    int undoMessage() const override { return 1201; }

protected:
    explicit EdgeEffect(const Lines& lines) : EdgeCache(lines) {}
    virtual void attach(VumoDocument& document) = 0;
    virtual void detach() = 0;
};

// Calls visit(i, pixel, {above, below, left, right}) for each pixel of a row.
template <class T, class Visit>
void visitNeighbours(Surroundings<T>& plane, std::vector<T>& rows, int x, int y, int count, Visit visit) {
    // One pixel more on either side and a row above and below. For count 4 the width is 6, so the
    // first pixel is at 7, with 1 above it, 13 below, 6 to the left and 8 to the right.
    const int width = count + 2;
    rows.resize(std::size_t(width) * 3);
    plane.read({{x - 1, y - 1}, {x + count, y + 1}}, rows);
    for (int i = 0; i < count; ++i) {
        const T* const at = &rows[width + 1 + i];
        visit(i, *at, std::array<T, 4>{at[-width], at[width], at[-1], at[1]});
    }
}

// Where materials meet: on the side of the higher one or, for smoothing, on both.
class MatEdge final : public EdgeEffect {
public:
    explicit MatEdge(const Lines& lines) : EdgeEffect(lines), bothSides(lines.smoothing) {}

protected:
    void attach(VumoDocument& document) override {
        materials.attach(document.paintingState.materialBitmap(), document);
    }
    void detach() override { materials.detach(); }
    void detectRow(int x, int y, std::span<float> strengths) override {
        visitNeighbours(materials, rows, x, y, int(strengths.size()),
                        [&](int i, std::uint16_t own, const std::array<std::uint16_t, 4>& beside) {
                            // The result is 0 or 1. Where material 3 lies beside 2, the pixel with
                            // 3 is marked and the one with 2 is not, which keeps the line on one
                            // side; with bothSides both are.
                            strengths[i] = std::ranges::any_of(beside, [&](std::uint16_t other) {
                                return other < own || (bothSides && other != own);
                            });
                        });
    }

private:
    const bool bothSides;
    Surroundings<std::uint16_t> materials;
    std::vector<std::uint16_t> rows;
};

// Where colours differ by more than a step. They are strong from four steps on. What is clear has no lines,
// but paint that ends there is smoothed: it ends on white.
class ColourEdge final : public EdgeEffect {
public:
    ColourEdge(const Lines& lines, int step, bool itsFromBase, bool asContours)
        : EdgeEffect(lines),
          stepSquared(std::clamp(step, 1, 1000) * std::clamp(step, 1, 1000)),
          fromBase(itsFromBase),
          contours(asContours) {}

protected:
    void attach(VumoDocument& document) override {
        colours.attach(fromBase ? document.baseColour : document.paintingState.colourBitmap(), document);
    }
    void detach() override { colours.detach(); }
    void detectRow(int x, int y, std::span<float> strengths) override {
        visitNeighbours(colours, rows, x, y, int(strengths.size()),
                        [&](int i, RgbaPixel own, const std::array<RgbaPixel, 4>& beside) {
                            // When smoothing, a clear pixel is compared as white and so can have
                            // an edge.
                            const bool isClear = own.alpha == 0 && !smooths();
                            strengths[i] = isClear ? 0 : strengthOf(own, beside);
                        });
    }

private:
    RgbPixel compared(RgbaPixel p) const {
        // Colours under partial alpha are compared as they look on white when smoothing; for drawn
        // lines the alpha is ignored.
        return smooths() && p.alpha != 255 ? OverWhite(p) : RgbPixel{p.red, p.green, p.blue};
    }
    float strengthOf(RgbaPixel pixel, const std::array<RgbaPixel, 4>& beside) const {
        const RgbPixel own = compared(pixel);
        int sum = 0;
        for (const RgbaPixel neighbour : beside) {
            if (neighbour.alpha == 0 && !smooths()) continue;
            const RgbPixel other = compared(neighbour);
            const int red = other.red - own.red, green = other.green - own.green,
                      blue = other.blue - own.blue;
            const int distance = red * red + green * green + blue * blue;
            // Contours are all or nothing and come where the neighbour is at least as bright in
            // sum, so on the darker side. Where the sums are equal but the colours differ enough,
            // both sides are marked.
            if (contours && distance > stepSquared && red + green + blue >= 0) return 1;
            sum += distance;
        }
        // With step 10, one neighbour that differs by 40 in red alone gives 1600 / 1600 = 1, and
        // one that differs by 20 gives 400 / 1600 = 0.25. The four neighbours add up before the
        // limit of 1.
        return contours ? 0 : std::min(1.0f, float(sum) / (16.0f * float(stepSquared)));
    }

    const int stepSquared;
    const bool fromBase, contours;
    Surroundings<RgbaPixel> colours;
    std::vector<RgbaPixel> rows;
};

// Where surfaces end or bend. Depths are compared by values that grow evenly along a plane: 1 / distance or,
// where rays are parallel, the depth itself.
class Edge final : public EdgeEffect {
public:
    Edge(const Lines& lines, const EdgeSettings& itsSettings) : EdgeEffect(lines), settings(itsSettings) {}

protected:
    void attach(VumoDocument& document) override;
    void detach() override { depths.detach(); }
    void detectRow(int x, int y, std::span<float> strengths) override;

private:
    double valueOf(double code) const;
    double tolerance(double code, double distance) const;
    // Turns measured bends and slopes into a strength. It isn't the cache's function of the same
    // name, which reads back lines already drawn.
    double strengthAt(double code, double bend, double slope, double leastSlope, double mostSlope) const;

    const EdgeSettings settings;
    Surroundings<std::uint32_t> depths;
    bool parallel = false;
    double offset = 0;  // from the eye to code 0
    ToleranceShare share;
    double steepest = 0;    // depth between pixels of a surface whose bends count fully
    double normaliser = 0;  // makes the bend between a wall and the floor about 1

    std::vector<std::uint32_t> codes;
    std::vector<double> values, slopes, least, most;
};

// Sets what the tests need from the projection. parallel and offset must be set before the first
// valueOf, which depends on both.
void Edge::attach(VumoDocument& document) {
    depths.attach(document.paintingState.depthBitmap(), document);
    const auto projection = document.projection();
    parallel = projection->kind() == ViewProj::Kind::Parallel;
    offset = parallel ? 0 : projection->depthOffset();
    share = ToleranceShare(*projection);
    // From pixel to pixel, small pictures go down as deep as large ones do in many.
    constexpr double leastSteep = 2147483, pixelsDeep = 0.271;
    steepest = std::max(leastSteep, pixelsDeep * projection->pixelWidthAt(NoDepth));

    // The bend at the edge of a plane that runs slantwise away from the eye, a tenth of the way to the
    // farthest depth.
    constexpr std::uint32_t Code = 429496729;
    // The middle of the picture or, on a cube map, of the first of its six faces, which lie side
    // by side.
    const int x = document.width() / (depths.faceSize() != 0 ? 12 : 2), y = document.height() / 2;
    const ProjectionParams& camera = document.camera;
    const WorldPlane plane(
        Zuv::Plane(camera.viewXAxis.unit() + camera.viewDirection.unit(), document.pixelToWorld(x, y, Code)),
        document, 0);
    // This is the sum that detectRow forms as nine times the middle less all nine, for a fold
    // where six of the nine have the middle's value and the left three lie on the slanting plane.
    // Those six cancel, which leaves three times the middle less the left column.
    double bend = 3 * valueOf(Code);
    for (int row = y - 1; row <= y + 1; ++row) {
        std::uint32_t code = 0;
        plane.depthAt(code, x - 1, row);
        bend -= valueOf(code);
    }
    bend = std::abs(bend) / 3;
    const double distance = offset + Code;
    // The reciprocal of what strengthAt makes of this same bend, so that the reference fold comes
    // out as 1 there, before the division by counts.
    normaliser = parallel ? 1 / bend : (bend * distance + 1) / (distance * distance * bend);
}

// Without depth, a pixel gets a value beyond all that codes can give: 10 * 2^32 for parallel rays,
// or -1 where the others are positive. At distance 0 a fixed 2 takes the place of a division by
// zero.
double Edge::valueOf(double code) const {
    if (parallel) return code == NoDepth ? 10 * 0x1p32 : code;
    if (code == NoDepth) return -1;
    return code + offset == 0 ? 2 : 1 / (code + offset);
}

// By how much values may differ that lie so far apart in depth.
double Edge::tolerance(double code, double distance) const {
    if (parallel) return distance;
    // The clamp keeps both ends of the interval among the possible depths. With offset 0, code
    // 1000 and distance 100, the result is (1/900 - 1/1100) / 2, about 0.0001, so the same
    // difference in depth allows less and less farther away.
    const double middle = std::clamp(code, distance, 0x1p32 - distance);
    return std::abs(1 / std::max(middle - distance + offset, 1.0) - 1 / (middle + distance + offset)) / 2;
}

double Edge::strengthAt(double code, double bend, double slope, double leastSlope, double mostSlope) const {
    constexpr double leastShare = 3e-4;  // with less, rounded depths would look bent
    const double counts = std::max(share.at(code), leastShare), distance = code + offset;
    // So far do surfaces look bent because depths are rounded: by half a step at each of the eight around,
    // and eight times at the one between.
    const double rounding = 8.0 / 3 / (parallel ? 1 : distance * distance);
    bend = std::max(bend - rounding, 0.0);
    const double bent =
        (parallel ? bend : distance * distance * bend / (bend * distance + 1)) * normaliser / counts;
    // Where the pixel's slope stands between the least and the greatest around it, from 0 to 1.
    // The tolerance in the divisor keeps tiny differences on an even surface from counting as a
    // full end.
    const double end = (slope - leastSlope) /
                       std::max(tolerance(code, counts * 21474836) * settings.kg, mostSlope - leastSlope);
    // Bends count less where the surface is seen from the side.
    const double limit = tolerance(code, counts * steepest) * settings.kl;
    // Falls with the square: a slope of twice the limit leaves a quarter of the bend.
    const double damp = mostSlope > limit ? limit / mostSlope * (limit / mostSlope) : 1;
    // The order mixes the two: at 0 just the end counts, at 1 just the damped bend.
    const double strength = ((damp * bent - end) * settings.order + end) * settings.k;
    // Negative results become 0, and so does a NaN, as it fails the comparison.
    return strength > 0 ? std::min(strength, 1.0) : 0;
}

void Edge::detectRow(int x, int y, std::span<float> strengths) {
    const Zuv::IntExtent face = depths.faceAt(x);
    // Slopes and bends need all eight neighbours, so they are worked out within the border. A face
    // less than 3 pixels wide or high has no such pixels and gets no edges.
    const Zuv::IntExtent inner({face.min.x + 1, face.min.y + 1}, {face.max.x - 1, face.max.y - 1});
    if (inner.isEmpty()) {
        std::ranges::fill(strengths, 0);
        return;
    }
    // Pixels on the border are judged by their neighbours within.
    const auto within = [&](int column) { return std::clamp(column, inner.min.x, inner.max.x); };
    const int count = int(strengths.size()), row = std::clamp(y, inner.min.y, inner.max.y);
    // The pixels whose slopes are needed: the run and one more around it, as far as they lie
    // within the border. The area read is one larger again, and so still lies on the face.
    const Zuv::IntExtent sloping =
        Zuv::IntExtent({within(x) - 1, y - 1}, {within(x + count - 1) + 1, y + 1}) & inner;
    const Zuv::IntExtent area({sloping.min.x - 1, sloping.min.y - 1}, {sloping.max.x + 1, sloping.max.y + 1});
    const int width = area.max.x - area.min.x + 1, columns = width - 2;

    codes.resize(std::size_t(width) * (area.max.y - area.min.y + 1));
    values.resize(codes.size());
    depths.read(area, codes);
    std::ranges::transform(codes, values.begin(), [&](std::uint32_t code) { return valueOf(code); });

    slopes.resize(columns);
    least.assign(columns, INFINITY);
    most.assign(columns, 0);
    for (int slopeRow = sloping.min.y; slopeRow <= sloping.max.y; ++slopeRow)
        for (int i = 0; i < columns; ++i) {
            // The area begins one column before the slopes do, hence i + 1.
            const double* const v = &values[std::size_t(slopeRow - area.min.y) * width + i + 1];
            const double *const above = v - width, *const below = v + width;
            const double across = above[1] + 2 * v[1] + below[1] - above[-1] - 2 * v[-1] - below[-1];
            const double down = below[-1] + 2 * below[0] + below[1] - above[-1] - 2 * above[0] - above[1];
            // Values that rise by 3 per pixel to the right give across (1 + 2 + 1) * 6 = 24 and
            // down 0, so the slope is 3 again.
            const double slope = (std::abs(across) + std::abs(down)) / 8;
            // The extremes over the rows are kept by column here. Taking those of three columns
            // further down gives the extremes of a 3 by 3 square.
            least[i] = std::min(least[i], slope);
            most[i] = std::max(most[i], slope);
            if (slopeRow == row) slopes[i] = slope;
        }

    for (int i = 0; i < count; ++i) {
        const int column = within(x + i) - sloping.min.x;
        const int left = std::max(column - 1, 0), right = std::min(column + 1, columns - 1);
        const std::size_t at = std::size_t(row - area.min.y) * width + column + 1;
        double around = 0;
        for (int dy = -width; dy <= width; dy += width)
            for (int dx = -1; dx <= 1; ++dx) around += values[at + dy + dx];
        // On a plane the nine values balance and the bend is 0. Where a rise of 1 per pixel turns
        // level at this pixel, the left column lacks 3 in all, and the bend is 1.
        const double bend = std::abs(9 * values[at] - around) / 3;
        strengths[i] = float(strengthAt(codes[at], bend, slopes[column],
                                        std::min({least[left], least[column], least[right]}),
                                        std::max({most[left], most[column], most[right]})));
    }
}

Zuv::Handle<EffectTool> makeEdgeEffect(const EdgeSettings& s, const EdgeCache::Lines& lines) {
    switch (s.type) {
        case EdgeSettings::Depth:
            return Zuv::MakeHandle<Edge>(lines, s);
        case EdgeSettings::Material:
            return Zuv::MakeHandle<MatEdge>(lines);
        case EdgeSettings::Colour:
            // Which picture the colours are compared in comes from the settings, apart from the
            // fromBase of the lines, which says what they are painted in.
            return Zuv::MakeHandle<ColourEdge>(lines, s.colourStep, s.useRestore, s.contours);
        default:
            // Callers have to expect null for a type that has no edges.
            return nullptr;
    }
}

}  // namespace

Zuv::Handle<EffectTool> MakeEdgeEffect(const EdgeSettings& settings) {
    // Drawn lines keep the default fromBase, so they are painted from the picture as loaded,
    // whatever useRestore says.
    return makeEdgeEffect(settings, {.width = std::clamp(settings.lineWidth, 1, 25)});
}

Zuv::Handle<EffectTool> MakeEdgeSmoothing(const EdgeSettings& settings, float direction) {
    // Width 0 makes no discs: just the pixels found are smoothed.
    return makeEdgeEffect(settings, {.width = 0,
                                     .smoothing = true,
                                     .balance = std::clamp(direction, 0.0f, 1.0f),
                                     .fromBase = settings.useRestore});
}

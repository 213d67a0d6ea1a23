/*
 * Builds and samples a panorama on six cube faces, kept as a strip at full size and in ever
 * smaller copies. The constructor lays the image out as the first level, then halves the last
 * level repeatedly until a face is a single texel. Sampling turns a direction into a face and a
 * place on it, and blends the two levels whose texels are nearest in size to the footprint.
 * Because faces share their border texels at the smaller sizes, a lookup can stay within one face.
 * CubeTexture wraps this for rendering and export.
 */
#include "tvlmain/texture/cubetexture.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "toolkit/progress.h"
#include "tvlmain/program.h"
#include "zuvcore/parallel.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

namespace {

constexpr std::uint32_t BuildingMessage = 10232;
constexpr int Faces = 6;

// A plane that the level lacks counts as opaque or as black. Colours come multiplied by alpha, so
// that sums weigh them by how much they cover.
WeightedTexel texelAt(const Raster& level, std::size_t at) {
    const float alpha = level.alpha.empty() ? 1 : float(level.alpha[at]) / 255;
    if (level.colour.empty()) return {alpha, 0, 0, 0};
    const RgbPixel& c = level.colour[at];
    return {alpha, alpha * c.red, alpha * c.green, alpha * c.blue};
}

// Undoes the multiplication by alpha, and writes only the planes that the level has.
void put(const WeightedTexel& texel, Raster& level, std::size_t at) {
    if (!level.colour.empty()) level.colour[at] = texel.colour();
    if (!level.alpha.empty()) level.alpha[at] = Zuv::RoundToByte(double(texel.alpha) * 255);
}

// The faces' border texels lie on the cube's edges, at every size, and are the same on both faces: so nothing
// shows where faces meet.
void halve(const Raster& source, Raster& target) {
    const int size = source.height, half = target.height;
    // All six faces get the same average: from size 2, each of the 24 texels counts 1/24. This
    // branch also keeps the step below from dividing by half - 1 = 0.
    if (half == 1) {  // from so far away there are no faces
        WeightedTexel sum;
        const std::size_t count = std::size_t(source.width) * size;
        for (std::size_t i = 0; i < count; ++i) sum = sum + texelAt(source, i) * (1 / float(count));
        for (std::size_t face = 0; face < Faces; ++face) put(sum, target, face);
        return;
    }
    // Texels count the less the farther they are, down to nothing where the next one lies.
    const double step = double(size - 1) / (half - 1);
    struct Taps {
        int first = 0;
        std::vector<float> weights;
    };
    std::vector<Taps> taps;
    for (int i = 0; i < half; ++i) {
        const double centre = i * step;
        // The small margin leaves out texels a whole step away, which would weigh nothing. For
        // centre 2 and step 2 the taps are 1, 2 and 3, weighted 0.25, 0.5 and 0.25 once divided by
        // their sum. At centre 0 the first tap is -1, which lies on another face.
        Taps t{int(std::ceil(centre - step + 1e-9)), {}};
        float sum = 0;
        for (int at = t.first; at < centre + step - 1e-9; ++at)
            sum += t.weights.emplace_back(float(1 - std::abs(at - centre) / step));
        for (float& weight : t.weights) weight /= sum;
        taps.push_back(std::move(t));
    }
    // For a tap beyond the face, p starts on the nearest border texel, and StepCubePixel takes it
    // the rest of the way onto the neighbouring face.
    const auto sourceAt = [&](int face, int x, int y) {
        PixelPoint p{face * size + std::clamp(x, 0, size - 1), std::clamp(y, 0, size - 1)};
        if (x < 0 || y < 0 || x >= size || y >= size)
            StepCubePixel(size, p.x, p.y, x - (p.x - face * size), y - p.y);
        return std::size_t(p.y) * source.width + p.x;
    };
    // A job is one row of one face. It writes only that row and reads the source and the taps,
    // which no longer change.
    SharePixelsAmongCores(std::int64_t(target.width) * half, Faces * half, [&](int row) {
        const int face = row / half, y = row % half;
        for (int x = 0; x < half; ++x) {
            WeightedTexel sum;
            const Taps &across = taps[std::size_t(x)], &down = taps[std::size_t(y)];
            for (int j = 0; j < int(down.weights.size()); ++j)
                for (int i = 0; i < int(across.weights.size()); ++i)
                    sum = sum + texelAt(source, sourceAt(face, across.first + i, down.first + j)) *
                                    (across.weights[std::size_t(i)] * down.weights[std::size_t(j)]);
            put(sum, target, std::size_t(y) * target.width + face * half + x);
        }
    });
    // Each border texel is now overwritten with the one that stands for its place on the cube, so
    // copies on different faces can't differ by rounding. This has to wait until all rows are
    // made, as it reads from other faces.
    for (int face = 0; face < Faces; ++face)
        for (int i = 0; i < half; ++i)
            for (const PixelPoint p : {PixelPoint{face * half + i, 0}, PixelPoint{face * half + i, half - 1},
                                       PixelPoint{face * half, i}, PixelPoint{face * half + half - 1, i}}) {
                const PixelPoint same = CanonicalCubePixel(half, p);
                const std::size_t to = std::size_t(p.y) * target.width + p.x;
                const std::size_t from = std::size_t(same.y) * target.width + same.x;
                if (!target.colour.empty()) target.colour[to] = target.colour[from];
                if (!target.alpha.empty()) target.alpha[to] = target.alpha[from];
            }
}

}  // namespace

// With alphaFromColour and no alpha of its own, the image's colour is used up as alpha, and no
// colour is kept. An image without width or height leaves no levels, and sample then answers
// clear.
CubeMipMap::CubeMipMap(std::vector<RgbPixel> colour, std::vector<std::uint8_t> alpha, bool alphaFromColour,
                       int width, int height)
    : hasColour_(!colour.empty() && !(alphaFromColour && alpha.empty())),
      hasAlpha_(!alpha.empty() || (alphaFromColour && !colour.empty())),
      isStrip_(HasSixFaces(width, height)),
      covers_(hasAlpha_ || !isStrip_) {
    const WaitCursorShown waiting;
    ShowStatusMessage(BuildingMessage);
    if (width > 0 && height > 0) {
        // Stacked faces are as wide as the image. Otherwise a face must hold a sixth of the width,
        // rounded up, and the full height: 1000 by 100 gives faces of 167, of which the image
        // fills the top 100 rows.
        faceSize_ = Faces * width == height ? width : std::max((width + Faces - 1) / Faces, height);
        fillFirstLevel(colour, alpha, alphaFromColour, width, height);
        // Each level has about a quarter of the texels of the one before, so all smaller ones
        // together have a third of 6 * size². Rounding sizes up can exceed this, hence the limit
        // of 1 below.
        const double total = 2.0 * faceSize_ * faceSize_;
        double done = 0;
        for (int size = faceSize_; size > 1;) {
            // Rounded up, so 5 goes to 3, 2 and 1, and the loop ends at 1.
            size = (size + 1) / 2;
            Raster next{Faces * size, size, {}, {}};
            if (hasColour_) next.colour.resize(std::size_t(next.width) * size);
            if (covers_) next.alpha.resize(std::size_t(next.width) * size);
            halve(levels_.back(), next);
            levels_.push_back(std::move(next));
            SetProgress(std::min((done += Faces * double(size) * size) / total, 1.0));
        }
    }
    HideProgressWindow();
}

void CubeMipMap::fillFirstLevel(const std::vector<RgbPixel>& colour, const std::vector<std::uint8_t>& alpha,
                                bool alphaFromColour, int width, int height) {
    const int size = faceSize_;
    Raster strip{Faces * size, size, {}, {}};
    const std::size_t count = std::size_t(strip.width) * strip.height;
    if (hasColour_) strip.colour.resize(count);
    if (covers_) strip.alpha.resize(count);

    const bool stacked = Faces * width == height;
    const int columns = std::min(width, strip.width);
    for (int y = 0; y < height; ++y) {
        const std::size_t from = std::size_t(y) * width;
        // In a stack of faces of 100, row 250 is row 50 of face 2, which begins at column 200 of
        // the strip.
        const std::size_t to = stacked ? std::size_t(y % size) * strip.width + std::size_t(y / size) * size
                                       : std::size_t(y) * strip.width;
        for (int x = 0; x < columns; ++x) {
            if (hasColour_) strip.colour[to + x] = colour[from + x];
            // An own alpha comes first, then the inverted red, then opaque. Texels that the image
            // doesn't reach keep the 0 from resize and stay clear.
            if (covers_)
                strip.alpha[to + x] = !alpha.empty()    ? alpha[from + x]
                                      : alphaFromColour ? std::uint8_t(255 - colour[from + x].red)
                                                        : std::uint8_t(255);
        }
    }
    levels_.push_back(std::move(strip));
}

WeightedTexel CubeMipMap::sampleLevel(int number, double x, double y, double z) const {
    const Raster& level = levels_[std::size_t(number)];
    const int size = level.height;
    // The documents' cube maps have y upwards.
    const Zuv::Point<3> at = DirectionToCubePixel(size, {x, z, y});
    // Texel centres lie at whole numbers, so a face begins half a texel before its first one. With
    // size 4, 3.6 belongs to face 1, and its column is clamped from -0.4 to 0.
    const int face = std::clamp(int((at.x + 0.5) / size), 0, Faces - 1);
    const double column = std::clamp(at.x - face * size, 0.0, size - 1.0),
                 row = std::clamp(at.y, 0.0, size - 1.0);
    // Stops one short of the last texel, so that the second tap stays on the face: at the last
    // column the right tap gets the whole weight. With a single texel the second tap weighs 0 and
    // isn't read.
    const int left = std::min(int(column), std::max(size - 2, 0)),
              top = std::min(int(row), std::max(size - 2, 0));
    const float right = float(column - left), below = float(row - top);

    WeightedTexel sum;
    for (const int j : {0, 1})
        for (const int i : {0, 1}) {
            const float weight = (i ? right : 1 - right) * (j ? below : 1 - below);
            if (weight > 0)
                sum = sum +
                      texelAt(level, std::size_t(top + j) * level.width + face * size + left + i) * weight;
        }
    return sum;
}

void CubeMipMap::sample(RgbPixel& colour, float& alpha, double x, double y, double z,
                        double footprint) const {
    const double length = std::max({std::abs(x), std::abs(y), std::abs(z)});
    // A direction of no length, or one that isn't finite, points nowhere and is answered as clear.
    if (levels_.empty() || !(length > 0) || !std::isfinite(length) || std::isnan(footprint)) {
        if (hasColour_) colour = {};
        alpha = 0;
        return;
    }
    const int last = int(levels_.size()) - 1;
    // At a distance of 1 a face is 2 wide, so the footprint spans footprint / length * faceSize /
    // 2 texels. With faces of 512, a footprint of 1/64 at length 1 covers 4 texels, which picks
    // level 2.
    const double size =
        std::clamp(std::log2(std::max(footprint / length * faceSize_ / 2, 1.0)), 0.0, double(last));
    const int level = int(size);
    WeightedTexel texel = sampleLevel(level, x, y, z);
    if (const float next = float(size - level); next > 0)
        texel = texel * (1 - next) + sampleLevel(level + 1, x, y, z) * next;
    if (covers_) alpha = std::min(texel.alpha, 1.0f);
    if (hasColour_) colour = texel.colour();
}

// ---- CubeTexture

CubeTexture::CubeTexture(std::vector<RgbPixel> colour, std::vector<std::uint8_t> alpha, bool alphaFromColour,
                         int width, int height, float itsResolution)
    : image(Zuv::MakeHandle<CubeMipMap>(std::move(colour), std::move(alpha), alphaFromColour, width, height)),
      resolution(itsResolution) {}

unsigned CubeTexture::channels() const {
    // An image that isn't a strip leaves part of the cube clear, so it reports coverage even
    // without an alpha of its own.
    const bool covers = image->hasAlpha() || !image->isStrip();
    return (image->hasColour() ? HasColour : 0u) | (covers ? HasCoverage : 0u) |
           (image->hasAlpha() ? HasAlpha : 0u);
}

const RgbPixel* CubeTexture::colourPixels() const {
    return image->hasColour() ? image->levels().front().colour.data() : nullptr;
}
const std::uint8_t* CubeTexture::alphaPixels() const {
    // Alpha that was only made to mark the part an image doesn't reach isn't handed out.
    return image->hasAlpha() ? image->levels().front().alpha.data() : nullptr;
}

#include "tvlmain/cutout/modelbuffers.h"

#include <algorithm>
#include <cmath>

#include "tvlmain/cutout/blurstep.h"
#include "tvlmain/cutout/cutoutplacement.h"
#include "zuvcore/rounding.h"

using Zuv::Vector;

namespace {

class PlainModelBuffer final : public Zuv::Buffer {
public:
    PlainModelBuffer(const Zuv::IntExtent& area, const Zuv::Camera& itsCamera, PaintModelRow itsPaint)
        : Buffer(area.max.x - area.min.x + 1),
          x(area.min.x),
          camera(itsCamera),
          paint(std::move(itsPaint)),
          codes(width),
          coverage(width) {}

    bool takesPackedColour() const override { return true; }
    void putLine(int row, const Line& line) override {
        int first = width, end = 0;
        for (int i = 0; i < width; ++i) {
            coverage[i] = line.materials[i] ? 1 : 0;
            if (!line.materials[i]) continue;
            codes[i] = camera.depthCode(line.depths[i]);
            first = std::min(first, i);
            end = i + 1;
        }
        if (first < end)
            paint(row, {x, codes.data(), line.materials.data(), line.colours.data(), line.hits.data()}, first,
                  end, coverage.data());
    }

private:
    const int x;
    const Zuv::Camera& camera;
    const PaintModelRow paint;
    std::vector<std::uint32_t> codes;
    std::vector<float> coverage;
};

struct Hit {
    const Zuv::Material* material = nullptr;  // null where there is nothing of the model
    std::uint32_t code = 0;
    float alpha = 0;
    RgbPixel colour;
    const Zuv::Triangle* triangle = nullptr;
};

// Paints a row once all are there that its pixels look at. Only those are kept.
class StyledModelBuffer : public Zuv::Buffer {
public:
    bool takesPackedColour() const override { return true; }
    void putLine(int row, const Line& line) final {
        Hit* const hits = rowAt(row);
        for (int i = 0; i < width; ++i) {
            hits[i] = {};
            if (!line.materials[i]) continue;
            const std::uint8_t* const pixel = &line.colours[std::size_t(4) * i];
            hits[i] = {line.materials[i],
                       camera.depthCode(line.depths[i]),
                       float(pixel[3]) / 255,
                       {pixel[0], pixel[1], pixel[2]},
                       line.hits[i]};
        }
        take(row, line);
        if (row >= reach) finish(row - reach);
        if (row + 1 < height) return;
        for (int rest = std::max(0, height - reach); rest < height; ++rest) finish(rest);
    }

protected:
    StyledModelBuffer(const Zuv::IntExtent& itsArea, const Zuv::Camera& itsCamera, PaintModelRow itsPaint,
                      int itsReach)
        : Buffer(itsArea.max.x - itsArea.min.x + 1),
          area(itsArea),
          height(itsArea.max.y - itsArea.min.y + 1),
          reach(itsReach),
          camera(itsCamera),
          paint(std::move(itsPaint)),
          rows(std::size_t(width) * (2 * reach + 1)),
          codes(width),
          materials(width),
          triangles(width),
          colours(std::size_t(4) * width),
          coverage(width) {}

    virtual void take(int /*row*/, const Line&) {}  // has just been drawn
    virtual Hit styled(int x, int row) const = 0;

    // Only of the rows within the reach, and no further than the area goes.
    Hit* rowAt(int row) { return &rows[std::size_t(row % (2 * reach + 1)) * width]; }
    const Hit* rowAt(int row) const { return const_cast<StyledModelBuffer*>(this)->rowAt(row); }

    const Zuv::IntExtent area;
    const int height, reach;
    const Zuv::Camera& camera;

private:
    void finish(int row) {
        int first = width, end = 0;
        for (int i = 0; i < width; ++i) {
            const Hit hit = styled(i, row);
            coverage[i] = hit.material ? hit.alpha : 0;
            materials[i] = hit.material;
            triangles[i] = hit.triangle;
            if (!hit.material) continue;
            codes[i] = hit.code;
            const std::uint8_t bytes[] = {hit.colour.red, hit.colour.green, hit.colour.blue, 255};
            std::copy_n(bytes, 4, &colours[std::size_t(4) * i]);
            first = std::min(first, i);
            end = i + 1;
        }
        if (first < end)
            paint(row, {area.min.x, codes.data(), materials.data(), colours.data(), triangles.data()}, first,
                  end, coverage.data());
    }

    const PaintModelRow paint;
    std::vector<Hit> rows;
    std::vector<std::uint32_t> codes;
    std::vector<const Zuv::Material*> materials;
    std::vector<const Zuv::Triangle*> triangles;
    std::vector<std::uint8_t> colours;
    std::vector<float> coverage;
};

// The line is as far inside as it is wide.
class SilhouetteBuffer final : public StyledModelBuffer {
public:
    SilhouetteBuffer(const CutoutSettings& settings, const Zuv::IntExtent& itsArea,
                     const Zuv::Camera& itsCamera, PaintModelRow itsPaint)
        : StyledModelBuffer(itsArea, itsCamera, std::move(itsPaint), ReachOfStyle(settings)),
          radius(settings.outlineWidth - 1),
          line(settings.outlineColour),
          inside(settings.solidColour),
          onLine(std::size_t(width) * height) {}

private:
    void take(int row, const Line&) override {
        Hit* const hits = rowAt(row);
        for (int i = 0; i < width; ++i)
            if (hits[i].alpha > Covered) hits[i].alpha = 1;
        if (row > 0) findEdges(row - 1);
        if (row + 1 == height) findEdges(row);
    }

    void findEdges(int row) {
        const auto isOpen = [&](int x, int y) {
            return x >= 0 && y >= 0 && x < width && y < height && rowAt(y)[x].alpha < 1;
        };
        for (int x = 0; x < width; ++x)
            if (rowAt(row)[x].alpha == 1 &&
                (isOpen(x - 1, row) || isOpen(x + 1, row) || isOpen(x, row - 1) || isOpen(x, row + 1)))
                markAround(x, row);
    }

    void markAround(int x, int row) {
        const double outer = radius + 0.5;
        for (int dy = -radius; dy <= radius; ++dy) {
            const int y = row + dy;
            if (y < 0 || y >= height) continue;
            const int half = int(std::sqrt(outer * outer - dy * dy));
            const auto marks = onLine.begin() + std::ptrdiff_t(y) * width;
            std::fill(marks + std::max(0, x - half), marks + std::min(width, x + half + 1), true);
        }
    }

    Hit styled(int x, int row) const override {
        Hit hit = rowAt(row)[x];
        hit.colour = hit.alpha < 1 || onLine[std::size_t(row) * width + x] ? line : inside;
        return hit;
    }

    static constexpr float Covered = 0.5f;
    const int radius;
    const RgbPixel line, inside;
    std::vector<bool> onLine;
};

// Each pixel is the average of those along a line through it.
class BlurredBuffer final : public StyledModelBuffer {
public:
    BlurredBuffer(const CutoutSettings& settings, const Vector<3>& step, const Zuv::IntExtent& itsArea,
                  const Zuv::Camera& itsCamera, PaintModelRow itsPaint, ModelShadow itsShadow)
        : StyledModelBuffer(itsArea, itsCamera, std::move(itsPaint),
                            (step.z == 0 ? 1 : LongestCubeStep) * ReachOfStyle(settings)),
          shadow(std::move(itsShadow)),
          steps(BlurSteps(step, settings.blurDistance, {double(area.min.x), double(area.min.y)})) {
        const auto factor = [&](std::uint8_t channel) { return (channel / 255.0 - 1) * shadow.strength + 1; };
        shade[0] = factor(shadow.colour.red);
        shade[1] = factor(shadow.colour.green);
        shade[2] = factor(shadow.colour.blue);
    }

private:
    void take(int row, const Line& drawn) override {
        if (!shadow.fallsOn) return;
        Hit* const hits = rowAt(row);
        for (int i = 0; i < width; ++i) {
            Hit& hit = hits[i];
            if (!hit.material || !shadow.fallsOn(camera.toWorld({double(i), double(row), drawn.depths[i]})))
                continue;
            hit.colour = {Zuv::RoundToByte(hit.colour.red * shade[0]),
                          Zuv::RoundToByte(hit.colour.green * shade[1]),
                          Zuv::RoundToByte(hit.colour.blue * shade[2])};
        }
    }

    Hit styled(int x, int row) const override {
        Hit result;
        double weight = 0, code = 0, red = 0, green = 0, blue = 0;
        int count = 0;
        for (const BlurStep& step : steps) {
            const auto [sx, sy] = step.from(x, row);
            if (sx < 0 || sy < 0 || sx >= width || sy >= height || std::abs(sy - row) > reach) continue;
            ++count;
            const Hit& hit = rowAt(sy)[sx];
            if (!hit.material) continue;
            if (!result.material) result.material = hit.material;
            weight += hit.alpha;
            code += double(hit.code) * hit.alpha;
            red += hit.colour.red * hit.alpha;
            green += hit.colour.green * hit.alpha;
            blue += hit.colour.blue * hit.alpha;
        }
        if (!(weight > 0)) return {};
        result.alpha = float(weight / count);
        result.code = std::uint32_t(std::llround(code / weight));
        result.colour = {Zuv::RoundToByte(red / weight), Zuv::RoundToByte(green / weight),
                         Zuv::RoundToByte(blue / weight)};
        return result;
    }

    const ModelShadow shadow;
    const std::vector<BlurStep> steps;
    double shade[3];  // red, green and blue
};

}  // namespace

int ReachOfStyle(const CutoutSettings& settings) {
    if (settings.cutoutStyle == CutoutSettings::Outline) return settings.outlineWidth;
    return settings.cutoutStyle == CutoutSettings::Blur ? settings.blurDistance : 0;
}

Zuv::Handle<Zuv::Buffer> MakeModelBuffer(const CutoutSettings& settings, const Vector<3>& blurStep,
                                         const Zuv::IntExtent& area, const Zuv::Camera& camera,
                                         PaintModelRow paint, ModelShadow shadow) {
    switch (settings.cutoutStyle) {
        case CutoutSettings::Outline:
            return Zuv::MakeHandle<SilhouetteBuffer>(settings, area, camera, std::move(paint));
        case CutoutSettings::Blur:
            return Zuv::MakeHandle<BlurredBuffer>(settings, blurStep, area, camera, std::move(paint),
                                                  std::move(shadow));
        default:
            return Zuv::MakeHandle<PlainModelBuffer>(area, camera, std::move(paint));
    }
}

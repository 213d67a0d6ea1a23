#include <algorithm>
#include <limits>

#include "zuvcore/parallel.h"
#include "zuvtarve/buffer.h"
#include "zuvtarve/drawing/band.h"
#include "zuvtarve/drawing/sections.h"
#include "zuvtarve/drawing/shading.h"
#include "zuvtarve/smoothmodelimp.h"

namespace Zuv {

namespace {

constexpr int BandHeight = 8;

// Some finished rows, as buffers take them.
struct FinishedRows {
    Band band;
    std::vector<const Material*> materials;
    std::vector<std::uint8_t> colours;  // red, green, blue, alpha
};

void ColourRows(FinishedRows& rows, int firstRow, int count, int width, Shading& shading) {
    rows.materials.resize(static_cast<std::size_t>(count) * width);
    rows.colours.resize(rows.materials.size() * 4);
    for (int row = 0; row < count; ++row) {
        const Triangle* const* hits = rows.band.hits(firstRow + row);
        const std::size_t start = static_cast<std::size_t>(row) * width;
        for (int x = 0, next; x < width; x = next) {
            const Triangle* hit = hits[x];
            for (next = x + 1; next < width && hits[next] == hit;) ++next;
            if (!hit) continue;
            std::fill_n(&rows.materials[start + x], next - x, hit->face->material);
            shading.colourRun(*hit, x, firstRow + row, next - x, rows.band.depths(firstRow + row) + x,
                              &rows.colours[4 * (start + x)]);
        }
    }
}

// Lays a row over black. What is wholly clear there isn't hit at all.
void LayOverBlack(int width, const std::uint8_t* colours, double* depths, const Material** materials,
                  const Triangle** hits, std::vector<std::uint8_t>& result) {
    result.resize(static_cast<std::size_t>(width) * 3);
    for (int x = 0; x < width; ++x) {
        const std::uint8_t* from = colours + 4 * x;
        std::uint8_t* to = &result[3 * x];
        const std::uint8_t alpha = from[3];
        if (alpha == 255)
            std::copy_n(from, 3, to);
        else
            for (int k = 0; k < 3; ++k) to[k] = static_cast<std::uint8_t>(from[k] * (alpha / 255.0f) + 0.5f);
        if (alpha == 0) {
            depths[x] = std::numeric_limits<double>::max();
            materials[x] = nullptr;
            hits[x] = nullptr;
        }
    }
}

}  // namespace

void SmoothModelImp::render(const Camera& camera, const Lighting& lighting, Buffer& buffer,
                            Reporter& reporter, const RenderOptions& options) {
    const PictureSize size{buffer.width, camera.height(), BandHeight};
    if (size.width <= 0 || size.height <= 0) return;
    const auto quarter = [&](int number) {
        return [&, number](double fraction) { reporter.report(2, 0, (number + fraction) / 4); };
    };

    const std::vector<Plane> sections = SectionPlanes(extent_, options.section);
    std::vector<Plane> viewSections;
    for (const Plane& plane : sections) viewSections.push_back(camera.planeToView(plane));

    ProjectVertices(vertices_, camera, size, sections, quarter(0));
    const auto isDrawn = [&](const Material& material) {
        const auto& wanted = options.materials;
        return wanted.empty() ? !material.hidden
                              : std::find(wanted.begin(), wanted.end(), &material) != wanted.end();
    };
    const std::vector<BandPieces> pieces = SortIntoBands(triangles_, camera, size, isDrawn, quarter(1));
    const double brightness = GreatestBrightness(normals_, triangles_, lighting, quarter(2));
    if (options.shadows) prepareShadows(lighting, sections, quarter(3));

    const Shading::Scene scene{camera,     lighting,       options.shadows ? shadows.get() : nullptr,
                               brightness, options.smooth, options.white};
    const bool packed = buffer.takesPackedColour();
    std::vector<std::uint8_t> overBlack;
    reporter.report(2, 1, 0);
    RunInOrder(
        size.bands(),
        [&](int number) {
            return [&, number] {
                const int first = number * BandHeight, count = std::min(BandHeight, size.height - first);
                FinishedRows rows{Band(first, count, size.width), {}, {}};
                for (const BandPieces& part : pieces)
                    for (const Piece& piece : part[number]) rows.band.draw(piece, viewSections);
                Shading shading(scene);
                ColourRows(rows, first, count, size.width, shading);
                return rows;
            };
        },
        [&](int number, FinishedRows rows) {
            const int first = number * BandHeight, count = std::min(BandHeight, size.height - first);
            const std::size_t width = size.width;
            for (int i = 0; i < count; ++i) {
                const int row = first + i;
                if (row > 0) reporter.report(2, 1, static_cast<double>(row) / size.height);
                double* depths = rows.band.depths(row);
                const Triangle** hits = rows.band.hits(row);
                const Material** materials = &rows.materials[i * width];
                std::span<const std::uint8_t> colours(&rows.colours[4 * i * width], 4 * width);
                if (!packed) {
                    LayOverBlack(size.width, colours.data(), depths, materials, hits, overBlack);
                    colours = overBlack;
                }
                buffer.putLine(row, {{depths, width}, {materials, width}, {hits, width}, colours});
            }
        });
}

}  // namespace Zuv

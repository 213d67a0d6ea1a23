/*
 * Draws the model into a buffer. The steps build on each other: vertices are projected, triangles
 * sorted by bands, the greatest brightness found and shadows prepared if wanted; only then is each
 * band drawn, coloured and written out row by row. Finished bands go back to a list of idle ones,
 * so their arrays serve again.
 */
#include <algorithm>
#include <memory>

#include "zuvcore/parallel.h"
#include "zuvtarve/buffer.h"
#include "zuvtarve/drawing/band.h"
#include "zuvtarve/drawing/sections.h"
#include "zuvtarve/drawing/shading.h"
#include "zuvtarve/smoothmodelimp.h"

namespace Zuv {

void SmoothModelImp::render(const Camera& camera, const Lighting& lighting, Buffer& buffer,
                            Reporter& reporter, const RenderOptions& options) {
    const PictureSize size{buffer.width, camera.height(), 16};
    if (size.width <= 0 || size.height <= 0) return;
    const auto quarter = [&](int number) {
        // Fits a step's own progress into its quarter of the stage: step 2 when half done reports
        // (2 + 0.5) / 4 = 0.625.
        return [&, number](double fraction) { reporter.report(2, 0, (number + fraction) / 4); };
    };

    const std::vector<Plane> sections = SectionPlanes(extent_, options.section);
    std::vector<Plane> viewSections;
    // The order must stay the same, since bit i of a section mask, found with the world planes,
    // picks plane i among these.
    for (const Plane& plane : sections) viewSections.push_back(camera.planeToView(plane));

    ProjectVertices(vertices_, camera, size, sections, quarter(0));
    const auto isDrawn = [&](const Material& material) {
        const auto& wanted = options.materials;
        // A material that is asked for by address is drawn even if it is hidden.
        return wanted.empty() ? !material.hidden
                              : std::find(wanted.begin(), wanted.end(), &material) != wanted.end();
    };
    const SortedPieces pieces(triangles_, camera, size, isDrawn, quarter(1));
    const double brightness = GreatestBrightness(normals_, triangles_, lighting, quarter(2));
    if (options.shadows) prepareShadows(lighting, sections, options.white, quarter(3));

    const Shading::Scene scene{camera,     lighting,       options.shadows ? shadows.get() : nullptr,
                               brightness, options.smooth, options.white};
    const bool withAlpha = buffer.takesPackedColour();
    std::vector<std::unique_ptr<Band>> idle;
    reporter.report(2, 1, 0);
    RunInOrder(
        size.bands(),
        [&](int number) {
            // The work never touches the idle list: it owns its band until it hands it back.
            if (idle.empty()) idle.push_back(std::make_unique<Band>(size, camera, !options.white));
            std::unique_ptr<Band> band = std::move(idle.back());
            idle.pop_back();
            return [&, number, band = std::move(band)]() mutable {
                band->begin(number);
                pieces.forEach(number, [&](const Piece& piece) { band->draw(piece, viewSections); });
                // Each band needs its own, since it remembers the last normal and the light for
                // it.
                Shading shading(scene);
                band->colour(shading, withAlpha);
                // A captured variable isn't moved on return by itself, and a unique_ptr can't be
                // copied.
                return std::move(band);
            };
        },
        [&](int, std::unique_ptr<Band> band) {
            for (int row = band->first(); row < band->end(); ++row) {
                // Row 0 is left out because the start of this stage has been reported above.
                if (row > 0) reporter.report(2, 1, static_cast<double>(row) / size.height);
                buffer.putLine(row, band->line(row));
            }
            idle.push_back(std::move(band));
        });
}

}  // namespace Zuv

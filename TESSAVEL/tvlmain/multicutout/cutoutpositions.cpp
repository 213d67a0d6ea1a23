/*
 * Turns a drag into the places where cutouts stand: one, a line or a turned grid. GridStepsOf
 * splits the drag into two perpendicular steps, and CutoutPositions counts them off from the
 * drag's end, so that without shaking the last cutout of a grid with two or more each way lands on
 * the anchor.
 */
#include "tvlmain/multicutout/cutoutpositions.h"

#include <algorithm>
#include <cmath>

#include "zuvvumo/surfaceframe.h"

using Zuv::Point;
using Zuv::Vector;

std::optional<GridSteps> GridStepsOf(const MultiCutoutSettings& settings, const Point<3>& anchor,
                                     const Point<3>& end, const Vector<3>& normal) {
    const Vector<3> diagonal = anchor - end;
    // Put as a negation so that a length that is not a number is refused too.
    if (!(diagonal.length() > 0) || !std::isfinite(diagonal.length())) return {};
    const Vector<3> r = diagonal.unit(), up{0, 0, 1}, across{1, 0, 0};
    Vector<3> square;  // to the diagonal, and as near to the normal as can be
    for (const Vector<3>& towards : {normal, up, across}) {
        // The double product leaves the part of towards that is perpendicular to the drag,
        // reversed. It shrinks to nothing when both run the same way, so a drag along the normal
        // falls back to up, then across.
        square = r.cross(r.cross(towards));
        if (square.length() >= LevelSlope) break;
    }
    square = square.unit();
    const Vector<3> level = AcrossSurface(normal, up, across),
                    u = (level - square * dot(level, square)).unit(), t = square.cross(u);
    const double cosine = settings.angle.cos(), sine = settings.angle.sin();
    const Vector<3> a = u * cosine - t * sine, b = u * sine + t * cosine;
    // A share of 12 along a with 4 columns gives steps of 4; the maximum avoids dividing by zero
    // for a single one.
    return GridSteps{a * (dot(a, diagonal) / std::max(1, settings.repeatX - 1)),
                     b * (dot(b, diagonal) / std::max(1, settings.repeatY - 1))};
}

std::vector<Point<3>> CutoutPositions(const MultiCutoutSettings& settings, const Point<3>& anchor,
                                      const Point<3>& end, const Vector<3>& normal,
                                      Zuv::QuickRandom* chance) {
    if (settings.mode == MultiCutoutSettings::Single) return {end};
    const bool shakes = settings.random && chance;
    const auto draw = [&] { return shakes ? chance->unit() - 0.5 : 0; };
    std::vector<Point<3>> positions;
    if (settings.mode == MultiCutoutSettings::Line) {
        const Vector<3> step = (anchor - end) / std::max(1, settings.repeatX - 1);
        for (int i = 0; i < settings.repeatX; ++i) positions.push_back(end + step * (i + draw()));
    } else if (const auto steps = GridStepsOf(settings, anchor, end, normal)) {
        for (int i = 0; i < settings.repeatX; ++i)
            for (int j = 0; j < settings.repeatY; ++j) {
                // Drawn in statements of their own, because the order of draws within one
                // expression would not be fixed.
                const double alongRow = draw(), alongColumn = draw();
                positions.push_back(end + steps->column * (i + alongColumn) + steps->row * (j + alongRow));
            }
    }
    return positions;
}

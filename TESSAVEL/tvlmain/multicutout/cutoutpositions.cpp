#include "tvlmain/multicutout/cutoutpositions.h"

#include <algorithm>
#include <cmath>

using Zuv::Point;
using Zuv::Vector;

namespace {

// The first of the directions that has one.
template <class... Others>
Vector<3> firstDirection(const Vector<3>& v, const Others&... others) {
    constexpr double none = 1e-12;
    if (v.length() > none) return v.unit();
    if constexpr (sizeof...(others) > 0) return firstDirection(others...);
    return {};
}

}  // namespace

std::optional<GridSteps> GridStepsOf(const MultiCutoutSettings& settings, const Point<3>& anchor,
                                     const Point<3>& end, const Vector<3>& normal) {
    const Vector<3> diagonal = anchor - end;
    if (!(diagonal.length() > 0) || !std::isfinite(diagonal.length())) return {};
    const Vector<3> r = diagonal.unit(), up{0, 0, 1}, across{1, 0, 0};
    const Vector<3> square =
        firstDirection(r.cross(r.cross(normal)), r.cross(r.cross(up)), r.cross(r.cross(across)));
    const Vector<3> u = firstDirection(square.cross(up), square.cross(across)), t = square.cross(u).unit();
    const double cosine = settings.angle.cos(), sine = settings.angle.sin();
    const Vector<3> a = u * cosine - t * sine, b = u * sine + t * cosine;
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
                const double alongRow = draw(), alongColumn = draw();
                positions.push_back(end + steps->column * (i + alongColumn) + steps->row * (j + alongRow));
            }
    }
    return positions;
}

#pragma once

#include <functional>
#include <span>

#include "solids/surface.h"
#include "zuvcore/glyphoutline.h"

namespace Zuv {

// One unit of the letters' solids, in the caller's.
inline constexpr double GlyphSolidUnit = 0.0001;

// Solids of letters that stand upright: x runs along the lines, z upwards, and the letters are read by who
// looks along y. `scale` is the caller's length of one unit of the text, `depth` how thick they are.
// The checkpoint is called now and then. It may throw to end the work.
Handle<KSTNSurface> GlyphOutlinesToPolygons(Quark frontMaterial, Quark sideMaterial, double scale,
                                            double depth, std::span<const GlyphOutline> glyphs,
                                            const std::function<void()>& checkpoint = {});

}  // namespace Zuv

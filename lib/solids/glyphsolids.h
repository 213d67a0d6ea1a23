#pragma once

#include <span>

#include "solids/surface.h"
#include "zuvcore/glyphoutline.h"

namespace Zuv {

// One unit of the letters' solids, in the caller's.
inline constexpr double GlyphSolidUnit = 0.0001;

// Solids of letters that stand upright: x runs along the lines, z upwards, and the letters are read by who
// looks along y. `scale` is the caller's length of one unit of the text, `depth` how thick they are.
Handle<KSTNSurface> GlyphOutlinesToPolygons(Quark frontMaterial, Quark sideMaterial, double scale,
                                            double depth, std::span<const GlyphOutline> glyphs);

}  // namespace Zuv

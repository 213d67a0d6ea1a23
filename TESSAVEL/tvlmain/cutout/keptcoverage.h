#pragma once

#include <cstddef>

#include "platform/propertylist.h"
#include "zuvvumo/pixelkinds.h"

struct CutoutSource;

// How much of a placed cutout, or of its shadow, shows. Locks, grain and fog may go by what lies there when
// it is placed. That may be painted over later, and they would judge otherwise when the cutout is drawn
// again. So its document's file keeps what they have left of it.
enum class KeptPart { Cutout, Shadow };

// In the steps that the file has, so that nothing changes on the way.
float CoverageAsKept(float coverage);

// Into the cutout's style, where there is room for so many bytes yet. What doesn't fit in is left out.
void KeepCoverage(const AlphaBitmap& coverage, KeptPart part, Platform::PropertyDictionary& style,
                  std::size_t& room);

// Tells the shape of a picture, model or text from others. Its file may be another one when the cutout is
// drawn again, or a text's font missing: what was left of the one before doesn't suit it then.
std::int32_t ShapeMark(const CutoutSource& source);

// Null when the style holds none, or one of a larger picture.
Zuv::Handle<AlphaBitmap> KeptCoverage(const Platform::PropertyDictionary& style, KeptPart part,
                                      const DocumentFrame& document);

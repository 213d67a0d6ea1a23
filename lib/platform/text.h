#pragma once

#include <string>
#include <string_view>

#include "platform/context.h"

namespace Platform {

// The fonts of windows and palettes, DejaVu Sans everywhere.
enum class SystemFont { System, SmallSystem, EmphasizedSystem };

// The width of the longest line and the height of all lines.
Size measureText(std::wstring_view text, SystemFont font);

// The text, or as much of its beginning and end as fits into the width, with … between them.
std::wstring cutInMiddle(std::wstring_view text, SystemFont font, double width);

enum class Alignment { Left, Centre, Right };

// Draws in the context's fill colour from the rectangle's top, cut off at its edges. Lines break at its
// width.
void drawText(Context& context, std::wstring_view text, SystemFont font, const Rect& in,
              Alignment alignment = Alignment::Left);

}  // namespace Platform

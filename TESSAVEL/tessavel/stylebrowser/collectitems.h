#pragma once

#include "tessavel/stylebrowser/stylelistowner.h"

// What a library or category holds, as lists show it: categories before styles, each by name. Of a library
// these are its top categories.
enum class Listed { Categories, Styles, Both };

// With a filter only the styles for a tool (ToolChoice::styleFilter), or for one of these. 0 is no filter.
inline constexpr int TextureFilter = 9, GrainFilter = 10;
StyleItems CollectItems(const StyleItem& container, Listed what, int filter = 0);

#pragma once

#include "tessavel/stylebrowser/stylelistowner.h"

// What a library or category holds, as lists show it: categories before styles, each by name. Of a library
// these are its top categories.
enum class Listed { Categories, Styles, Both };

// With a filter only the styles for a tool, as the selector numbers them: a tool mode, an effect type from 2
// to 6, or one of these. 0 is no filter.
inline constexpr int TextureFilter = 9, GrainFilter = 10;
StyleItems CollectItems(const StyleItem& container, Listed what, int filter = 0);

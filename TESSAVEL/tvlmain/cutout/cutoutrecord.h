#pragma once

#include <string>

// Where a cutout's style in files holds what no tool has a setting for: its place, light, materials and name.
inline const std::wstring CutoutRecord = L"CM";

// The key of a file's categories. It is missing when the file holds no cutouts but only their light.
inline constexpr wchar_t CutoutCategories[] = L"Categories";

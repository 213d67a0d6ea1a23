#pragma once

#include <filesystem>
#include <span>
#include <string>

class VumoView;

// What scripts paint with styles. These name them by library, categories from the top, and style; "*" stands
// for all styles there. What can't be found changes nothing, and is a LineFailed. The user's tools stay as
// they are.

// Fills the picture with each of them that fills.
void ApplyStylesToPicture(VumoView& view, std::span<const std::wstring> names);
// Does their recorded strokes again.
void ReplayStyles(VumoView& view, std::span<const std::wstring> names);
void ReplayLibrary(const std::filesystem::path& file);
// Paints with one style, only where the materials are that the first word names.
void ApplyStyleToMaterials(VumoView& view, std::span<const std::wstring> names);

#pragma once

#include <filesystem>
#include <string>

class VumoDocument;

// What others see of a picture, to compare: red, green and blue of each pixel, in rows. A file that doesn't
// hold such a picture gives none.
std::string ColoursShown(VumoDocument& document);
std::string ColoursInImage(const std::filesystem::path& file);
std::string ColoursInPdf(const std::filesystem::path& file);  // of the first image there

// How many parts of colours differ by more levels than that; all, when there aren't as many.
int CountOthers(const std::string& colours, const std::string& from, int levels);

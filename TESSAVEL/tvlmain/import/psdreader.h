#pragma once

#include <filesystem>

class RasterArray;
class VumoDocument;

// Layered files in the PSD format, with 8 bits for red, green and blue, or for grey. The results are statuses
// of Zuv::ErrorText: 0, or why the file can't be used.

// Adds the file's layers to the document; one without layers gives a single one. Groups are dissolved into
// their layers. A document that has no size yet takes the file's.
int ReadPsdFile(const std::filesystem::path& file, VumoDocument& document);

// The file's picture with all layers together.
int ReadPsdPicture(const std::filesystem::path& file, RasterArray& picture);

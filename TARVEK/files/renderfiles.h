#pragma once

#include <filesystem>

class CTarvekDoc;

// The document's view as a depth image, and what is around its eye as a panorama: rendered on the main thread
// and written into the file. Partial asks for the materials first. True when the file is there; failures are
// reported here. The worker must be idle.
bool RenderDepthImageFile(CTarvekDoc& document, const std::filesystem::path& file, bool partial);
bool RenderPanoramaFile(CTarvekDoc& document, const std::filesystem::path& file, bool partial);

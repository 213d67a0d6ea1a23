#pragma once

#include <filesystem>

class VumoDocument;

// The pictures that styles of cutouts and stamps take: things out of the sample room, and a leaf.
void MakeStylePictures(VumoDocument& room, const std::filesystem::path& folder);

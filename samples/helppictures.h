#pragma once

#include <filesystem>

class VumoView;

// What tools and effects do, painted in the sample room, for the pages of the help assistant.
void MakeHelpPictures(VumoView& room, const std::filesystem::path& samples);

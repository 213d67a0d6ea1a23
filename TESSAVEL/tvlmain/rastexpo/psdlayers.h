#pragma once

#include <optional>
#include <vector>

#include "tvlmain/rastexpo/psdfile.h"
#include "tvlmain/rastexpo/rasterexport.h"

// The layers of a document's PSD file, bottom first. They read its planes, which must stay as they are
// meanwhile. Nothing when cancelled.
std::optional<std::vector<PsdLayer>> MakePsdLayers(VumoDocument& document, const ExportRequest& request,
                                                   const Zuv::IntExtent& area);

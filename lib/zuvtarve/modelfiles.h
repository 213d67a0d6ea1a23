#pragma once

#include <filesystem>
#include <string>

#include "zuvcore/angle.h"
#include "zuvcore/reporter.h"
#include "zuvtarve/leftout.h"
#include "zuvtarve/smoothmodel.h"

// Models by the extension of their file, whatever its case.

namespace Zuv {

struct ModelFileOptions {
    Angle thfSmoothing = Angle::fromDegrees(30);  // light runs on between faces that meet at less than this
    Angle dxfSmoothing = Angle::fromDegrees(30);
    Angle skpSmoothing = Angle::fromDegrees(30);
    bool ignoreMaterialGroups = false;  // of 3DS files
    bool facetLoops = true;             // closed lines of DXF drawings become faces
    LeftOut* leftOut = nullptr;         // gets what is missing
    std::wstring modelName;             // for materials that SketchUp made itself
};

// What reads drawings stands above this library: each program hands it in when it starts. Until then they are
// no models.
using DrawingReader = Handle<SmoothModel> (*)(const std::filesystem::path&, Reporter&, Angle smoothing,
                                              bool facetLoops, bool useDrawingUnits, LeftOut* leftOut);
void InstallDrawingReader(DrawingReader reader);

bool IsModelFile(const std::filesystem::path& file);  // of a kind that can be read
// Of some others, too: of these ReadModelFile says why they can't be read.
bool IsNamedAsModel(const std::filesystem::path& file);

// Throws what the readers throw; a BadFile for a file of another kind, and std::bad_alloc when the system
// runs out of memory.
Handle<SmoothModel> ReadModelFile(const std::filesystem::path& file, const ModelFileOptions& options,
                                  Reporter& reporter);

}  // namespace Zuv

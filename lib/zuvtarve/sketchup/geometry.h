#pragma once

#include <filesystem>

#include "solids/surface.h"
#include "zuvcore/reporter.h"
#include "zuvtarve/sketchup/materials.h"
#include "zuvtarve/sketchup/readskp.h"

namespace Zuv {

class SkpTextureHelper;

// Goes through the entities of a document and puts what is visible into the model: a surface for each list of
// entities, and one for each image.
class SkpGeometry {
public:
    SkpGeometry(const std::filesystem::path& file, const SkpOptions& options, SmoothModel& model,
                SkpMaterials& materials, Reporter& reporter)
        : file_(file), options_(options), model_(model), materials_(materials), reporter_(reporter) {}

    void read(const ISkpEntities& entities);

private:
    using Placing = NonUniformTransform<3>;

    int count(const ISkpEntities& entities) const;  // of the visible faces and images
    void walk(const ISkpEntities& entities, Quark inherited, const Placing& toModel);
    void walkInstance(const ISkpComponentInstance& instance, Quark inherited, const Placing& toModel);
    void walkGroup(const ISkpGroup& group, Quark inherited, const Placing& toModel);
    void addFaces(const ISkpEntities& entities, Quark inherited, const Placing& toModel);
    void addMesh(const ISkpPolygonMesh& mesh, const SkpMaterials::OfFace& material, const Placing& toSurface,
                 KSTNSurface& surface, PointLocator& locator, SkpTextureHelper& helper);
    void addImage(const ISkpImage& image, const Placing& toModel);
    void addSurface(KSTNSurface& surface, const SkpTextureHelper& helper);
    void step();

    const std::filesystem::path& file_;
    const SkpOptions& options_;
    SmoothModel& model_;
    SkpMaterials& materials_;
    Reporter& reporter_;
    int total = 1, done = 0;
};

}  // namespace Zuv

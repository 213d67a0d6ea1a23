#pragma once

#include <filesystem>
#include <map>
#include <string>

#include "zuvcore/reporter.h"
#include "zuvtarve/fbx/deform.h"
#include "zuvtarve/fbx/mesh.h"
#include "zuvtarve/fbx/placement.h"
#include "zuvtarve/imagetexture.h"
#include "zuvtarve/leftout.h"
#include "zuvtarve/smoothmodel.h"

namespace Zuv::Fbx {

// Fills a model from a scene, node by node.
class FbxReader {
public:
    FbxReader(const Scene& scene, const std::filesystem::path& file, Reporter& reporter);

    Handle<SmoothModel> read();
    const LeftOut& leftOut() const { return leftOut_; }

private:
    // A material of the model, with its texture.
    struct Surface {
        std::wstring name;
        Handle<ImageTexture> texture;
        Placement onTexture;  // from the coordinates of faces to those of the texture
    };

    void readUnits();
    void addNode(const Object& node);
    bool isHidden(const Object& node) const;  // itself: what hangs on it may show
    void progressed(double part) const;       // of the node at hand

    // addmesh.cpp
    class Paint;
    void addMesh(const Object& node, const Object& shape, Mesh mesh);

    // materials.cpp
    const Surface& surfaceFor(const Object* material, const Object* texture, const std::wstring& otherName);
    const std::wstring& nameForMissing(const Object& node, int index);
    std::wstring baseName(const Object& node) const;
    std::wstring unusedName(const std::wstring& name);
    Handle<ImageTexture> loadTexture(const Object& texture);
    Placement mappingOf(const Object& texture) const;
    Rgb forScreen(const Rgb& colour) const;

    // camerasandlights.cpp
    void addCamera(const Object& node, const Object& camera);
    void addLight(const Object& node, const Object& light);

    const Scene& scene_;
    std::filesystem::path folder_;
    std::filesystem::path media_;  // where other programs unpack the file's pictures
    Reporter& reporter_;
    Checkpoint checkpoint_;
    Evaluator evaluator_;
    Handle<SmoothModel> model_;
    LeftOut leftOut_;
    double tolerance_ = 1;  // lengths below it don't matter
    std::size_t visited_ = 0, total_ = 1;

    std::map<std::pair<const Object*, const Object*>, Surface> surfaces_;  // by material and texture
    std::map<std::pair<std::wstring, int>, std::wstring> missing_;         // by base name of the node
    std::map<std::wstring, int> lastNumbers_;                              // by name of material
    std::map<const Object*, Handle<ImageTexture>> textures_;               // null: can't be read
};

}  // namespace Zuv::Fbx

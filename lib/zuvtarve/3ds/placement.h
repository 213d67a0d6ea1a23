#pragma once

#include <cstddef>
#include <optional>
#include <unordered_map>
#include <vector>

#include "zuvcore/transform.h"
#include "zuvtarve/3ds/records.h"

namespace Zuv::Studio {

// Where the nodes put their meshes in the first frame.
class Placement {
public:
    explicit Placement(const std::vector<Node>& nodes);

    // From the mesh's vertices, as the file has them, to the model.
    NonUniformTransform<3> of(const Node& node, const Mesh& mesh);

private:
    const NonUniformTransform<3>& motion(std::size_t node);  // its own keys, then those of its parents

    const std::vector<Node>& nodes_;
    // Files by assimp have nodes that place nothing. Their vertices lie in the mesh's own axes, and the frame
    // says where those are, with rows for columns.
    const bool framesPlace;
    std::unordered_map<std::uint16_t, std::size_t> byNumber;
    std::vector<bool> visited;
    std::vector<std::optional<NonUniformTransform<3>>> motions;  // of those visited
};

}  // namespace Zuv::Studio

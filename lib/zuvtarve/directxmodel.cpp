/*
 * Turns the model's triangles into plain lists of corners for a graphics card, one list for each
 * pair of colour and texture. DxModel builds the look of a triangle and asks the map for its list,
 * and Matless decides which looks count as the same.
 */
#include "zuvtarve/directxmodel.h"

#include <functional>

#include "zuvtarve/smoothmodelimp.h"

namespace Zuv {

bool DirectXModel::Matless::operator()(const Material& a, const Material& b) const {
    if (a.colour.red != b.colour.red) return a.colour.red < b.colour.red;
    if (a.colour.green != b.colour.green) return a.colour.green < b.colour.green;
    if (a.colour.blue != b.colour.blue) return a.colour.blue < b.colour.blue;
    // A plain < between pointers to unrelated objects has no defined result; std::less gives the
    // total order that the map needs.
    return std::less<const RasterData*>()(a.texture.get(), b.texture.get());
}

std::unique_ptr<DirectXModel> SmoothModelImp::DxModel() const {
    auto result = std::make_unique<DirectXModel>();
    for (const Triangle& triangle : triangles_) {
        if (triangle.face->material->hidden) continue;
        const TextureReference* texture = triangle.texture.get();
        DirectXModel::Material look{triangle.face->material->colour, {}};
        if (texture) {
            look.texture = texture->raster();
            look.filterColour = texture->filterColour();
        }
        std::vector<DirectXModel::Vertex>& list = result->triangles[look];
        // Corners are written out anew for each triangle, so a vertex that triangles share appears
        // once for each of them.
        for (int i = 0; i < 3; ++i) {
            const Point<3>& p = triangle.corners[i]->position;
            const Vector<3>& n = triangle.cornerNormal(i);
            const Point<2> uv = texture ? texture->uvAt(p, -n) : Point<2>();
            const auto f = [](double value) { return static_cast<float>(value); };
            list.push_back({f(p.x), f(p.y), f(p.z), f(n.x), f(n.y), f(n.z), f(uv.x), f(uv.y)});
        }
    }
    return result;
}

}  // namespace Zuv

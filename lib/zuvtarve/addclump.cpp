#include <algorithm>
#include <unordered_set>

#include "zuvtarve/smoothmodelimp.h"

// From the faces of a clump to triangles with normals.
namespace Zuv {

namespace {

using namespace SolidModeller;

std::wstring NameOf(Quark material) { return material ? material.text() : std::wstring(); }

// Takes apart what doesn't belong to one smooth surface, so that each point has one normal. What is left of
// the pairs of edges is smooth.
class Creases {
public:
    explicit Creases(Clump& clump) {
        for (Face& face : clump.faces()) {
            clump.countStep();
            for (const Loop& loop : face.loops())
                for (Edge& edge : loop.edges()) {
                    if (!edge.partner) continue;
                    const bool inside = edge.partnerFace()->group == face.group;
                    if (inside && edge.isSmooth()) continue;
                    if (inside) insideSurfaces.insert({&edge, edge.partner});
                    edge.unpair();
                }
        }
        clump.splitCreasePoints();
    }

    EdgeKind kind(const Edge& edge) const {
        if (edge.partner) return EdgeKind::Smooth;
        return insideSurfaces.contains(&edge) ? EdgeKind::Sharp : EdgeKind::Boundary;
    }

private:
    std::unordered_set<const Edge*> insideSurfaces;
};

// Which groups light runs on across: all of their faces have normals at their corners.
std::vector<bool> SmoothGroups(const Clump& clump, std::size_t count) {
    std::vector<bool> smooth(count);
    for (const Face& face : clump.faces())
        for (const Loop& loop : face.loops())
            for (const Edge& edge : loop.edges())
                if (edge.partner) smooth[face.group] = true;
    return smooth;
}

}  // namespace

void SmoothModelImp::addClump(Clump& clump, bool useTextureMatch, const Vector<3>& offset, double scale,
                              const TextureHelper& helper) {
    noteScale(scale);
    clump.removeEmptyFaces();
    const std::size_t groupCount =
        clump
            .groupFaces([&](const Edge& edge) {
                return useTextureMatch ? helper.match(edge.face()->tag(), edge.partnerFace()->tag())
                                       : Clump::FaceSmoothAndMatstyleEqual(edge);
            })
            .size();
    const Creases creases(clump);
    const std::vector<bool> smooth = SmoothGroups(clump, groupCount);

    // By the index of the clump's point. Cutting faces must not change the normals.
    struct Corner {
        TriVertex* vertex;
        const Vector<3>* normal;
    };
    std::vector<Corner> corners;
    const auto addPoints = [&](TriVertex::Origin origin) {
        corners.reserve(clump.points().size());
        for (std::size_t i = corners.size(); i < clump.points().size(); ++i) {
            clump.countStep();
            const PointNode& point = clump.points()[i];
            Corner& corner = corners.emplace_back();
            if (!point.edges) continue;
            corner.vertex = addVertex(ToPoint((ToVector(point.position) + offset) * scale), origin);
            if (smooth[point.edges->face()->group]) corner.normal = addNormal(point.normal());
        }
    };
    addPoints(TriVertex::FromFile);
    clump.triangulate();
    addPoints(TriVertex::FromTriangulation);

    // Each group has one record for each of its materials; mostly there is only one.
    std::vector<std::vector<std::pair<Quark, TriFace*>>> records(groupCount);
    for (const Face& face : clump.faces()) {
        clump.countStep();
        const Quark material = face.matstyle ? face.matstyle : clump.matstyle;
        auto& known = records[face.group];
        auto record =
            std::find_if(known.begin(), known.end(), [&](const auto& one) { return one.first == material; });
        if (record == known.end())
            record = known.insert(record, {material, &addFace(findOrAddMaterial(NameOf(material)))});
        TriFace& triFace = *record->second;

        Handle<TextureReference> texture;
        if (triFace.material->texture) texture = triFace.material->texture->makeReference(helper, face.tag());
        for (const Loop& loop : face.loops()) {
            if (!loop.edge || loop.count() != 3) continue;
            std::array<TriVertex*, 3> vertices;
            std::array<const Vector<3>*, 3> normals;
            std::array<EdgeKind, 3> kinds;
            int i = 0;
            for (const Edge& edge : loop.edges()) {
                vertices[i] = corners[edge.point->index].vertex;
                normals[i] = corners[edge.point->index].normal;
                kinds[i++] = creases.kind(edge);
            }
            addTriangleRecord(triFace, vertices, normals, kinds, texture);
        }
    }
}

}  // namespace Zuv

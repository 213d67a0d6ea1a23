/*
 * Builds one mesh as a surface in units of 1 / WorkingScale and hands it over to the model.
 * Vertices have to come first, because faces look their corners up in positions. A face's place in
 * the faces vector then ties it to its smoothing bits, and setMaterial takes the same index. addTo
 * comes last: it consolidates the surface, pairs its edges and gives the clump to the model
 * together with the tags.
 */
#include "zuvtarve/3ds/meshsurface.h"

#include <algorithm>
#include <cmath>

#include "zuvtarve/imagetexture.h"

namespace Zuv {

namespace {

// Surfaces take whatever lies nearer than one unit for the same place.
constexpr double WorkingScale = 10000;

}  // namespace

MeshSurface::MeshSurface(const Studio::Mesh& mesh, const NonUniformTransform<3>& placement, bool withTextures)
    : mesh_(mesh),
      textured(withTextures && mesh.textureVertices.size() == mesh.vertices.size()),
      mirrored(placement.isReflection()),
      toSurface(placement),
      points(mesh.vertices.size()) {
    // Comes after the placement, so addVertex does both in one step. Points 0.0001 apart in the
    // model are one unit apart here; addTo scales back.
    toSurface.postMultiply(UniformTransform<3>::makeScaling(WorkingScale));
    positions.reserve(mesh.vertices.size());
    faces.reserve(mesh.triangles.faces.size());
    tags.reserve(mesh.triangles.faces.size());
}

void MeshSurface::addVertex(const Studio::Triple& vertex) {
    positions.push_back(toSurface.preMultiply(Point<3>{vertex.x, vertex.y, vertex.z}));
}

bool MeshSurface::addFace(const Studio::Face& face, Quark material) {
    std::array<Point<3>, 3> corners;
    std::array<Vector<3>, 3> coordinates;
    for (int i = 0; i < 3; ++i) {
        const std::size_t vertex = face.corners[i];
        // Leaves before tags and faces have grown, so a refused face changes nothing.
        if (vertex >= positions.size()) return false;
        corners[i] = positions[vertex];
        if (textured) coordinates[i] = {mesh_.textureVertices[vertex].u, mesh_.textureVertices[vertex].v, 0};
    }
    const std::vector<std::uint32_t>& bits = mesh_.triangles.smoothing;
    // faces.size() is the index of the face about to be added. Where the list of bits is too
    // short, 0 makes the face flat.
    const std::uint32_t smoothing = faces.size() < bits.size() ? bits[faces.size()] : 0;
    const std::uint32_t tag =
        tags.add(smoothing,
                 textured ? TextureTransform(WorkingScale, corners, coordinates) : NonUniformTransform<3>());
    faces.push_back(surface->addFace(material, tag));
    // The entry in faces stays though the face gets no loop, so the indices of later faces still
    // fit the file's groups.
    if (!std::ranges::all_of(corners, IsPlace)) return true;

    std::array<Clump::PointRef, 3> loop;
    for (int i = 0; i < 3; ++i) {
        Clump::PointRef& point = points[face.corners[i]];
        if (!point) point = surface->findOrAddPoint(locator, corners[i]);
        loop[i] = point;
    }
    if (mirrored) std::swap(loop[1], loop[2]);  // what was outside stays so
    surface->addLoopByRefs(faces.back(), loop);
    return true;
}

bool MeshSurface::setMaterial(std::size_t face, Quark material) {
    if (face >= faces.size()) return false;
    faces[face]->matstyle = material;
    return true;
}

// The tags alone say where light runs on.
void MeshSurface::addTo(SmoothModel& model, std::function<void()> checkpoint) {
    surface->clump().checkpoint = std::move(checkpoint);
    surface->consolidate();
    surface->pairEdges();
    for (auto& face : surface->faces())
        for (auto& loop : face.loops())
            for (auto& edge : loop.edges()) edge.setSmooth(true);
    model.addClump(surface->clump(), true, {}, 1 / WorkingScale, tags);
}

}  // namespace Zuv

/*
 * Hands meshes, faces and solids to the target. The first two kinds of mesh are streamed: an
 * opening call with the counts, then vertices, then faces if there are any, then sequenceEnd. If
 * the opening call fails, nothing follows.
 */
#include "dwg/dumpers/dumpers.h"
#include "dwg/dwgtarget.h"

namespace Zuv {

bool Dump(const DbPolygonMesh& mesh, DWGTarget& target) {
    BeginEntity(mesh, target);
    const bool isSmooth = mesh.smoothType != 0;
    bool good = target.polygonMesh(isSmooth ? mesh.densityM : mesh.m, isSmooth ? mesh.densityN : mesh.n,
                                   mesh.closedM, mesh.closedN);
    if (!good) return false;
    for (const DbVertex& vertex : mesh.vertices)
        if (good && !vertex.isControlPoint) good = target.meshVertex(vertex.position);
    // sequenceEnd stands first so that it is called even after a vertex failed; the other way
    // round, && would skip it.
    return target.sequenceEnd() && good;
}

bool Dump(const DbPolyFaceMesh& mesh, DWGTarget& target) {
    BeginEntity(mesh, target);
    bool good = target.polyfaceMesh(int(mesh.vertices.size()), int(mesh.faces.size()));
    if (!good) return false;
    for (const Point<3>& vertex : mesh.vertices) good = good && target.meshVertex(vertex);
    for (const DbPolyFaceMesh::Face& face : mesh.faces) {
        // A zero ends the list of corners: {4, -7, 2, 0} has three. Faces with fewer are left out
        // without making the mesh fail.
        const std::size_t corners = std::size_t(std::ranges::find(face, 0) - face.begin());
        if (good && corners >= 3) good = target.polyfaceFace(std::span(face).first(corners));
    }
    return target.sequenceEnd() && good;
}

bool Dump(const DbSubDMesh& mesh, DWGTarget& target) {
    BeginEntity(mesh, target);
    return target.subDMesh(mesh.vertices, mesh.faces);
}

bool Dump(const DbFace& face, DWGTarget& target) {
    BeginEntity(face, target);
    return target.face(face.corners, face.edgeVisible);
}

// Traces as well.
bool Dump(const DbSolid& solid, DWGTarget& target) {
    BeginEntity(solid, target);
    const auto& corners = solid.corners;
    // The drawing stores the corners in a zigzag; swapping the last two makes them run around the
    // outline.
    return target.solid({corners[0], corners[1], corners[3], corners[2]});
}

}  // namespace Zuv

/*
 * Translates between a solid as linked faces and edges and its stored record, where the links are
 * numbers. WriteKRClump takes the numbers from two indexes and fills the record in the order that
 * a build needs: points, whole extent, faces with their loops, then styles. SurfaceOfKRClump goes
 * the other way through SurfaceBuilder, whose addLoop joins each edge to a partner made earlier.
 */
#include "kstnkr/clumps/writesolid.h"

#include "solids/clumpindex.h"

namespace Zuv {

void WriteKRClump(const Clump& model, KRClump& record) {
    const PointIndex points(model);
    const EdgeIndex edges(model);
    record.beginBuild(points.size(), edges.size(), model.faces().size());
    // PointIndex has to pass over the same points without edges, as its numbers are used below for
    // what is added here.
    for (const auto& point : model.points())
        if (point.edges) record.addPoint(point.position);
    const Extent<3> whole = model.extent();
    // Comes after the points, because addPoint marks the extent as unknown.
    record.setCachedExtent(whole);

    std::vector<ClumpVertex> vertices;
    for (const auto& face : model.faces()) {
        if (face.isEmpty()) continue;
        std::uint32_t loops = 0;
        for ([[maybe_unused]] const auto& loop : face.loops()) ++loops;
        record.beginFace(loops, record.materialIndex(face.matstyle), face.tag(), {face.extent(), whole});
        for (const auto& loop : face.loops()) {
            vertices.clear();
            for (const auto& edge : loop.edges()) {
                ClumpVertex vertex;
                vertex.point = static_cast<std::uint32_t>(points.find(edge.point));
                if (edge.partner) {
                    // One is added since zero means no partner: the edge at index 0 is named 1.
                    vertex.partner = static_cast<std::uint32_t>(edges.find(edge.partner) + 1);
                    vertex.flags = ClumpVertex::Paired;
                    if (edges.find(edge.partner) < edges.find(&edge)) vertex.flags |= ClumpVertex::Later;
                    if (edge.isSmooth()) vertex.flags |= ClumpVertex::Smooth;
                }
                vertices.push_back(vertex);
            }
            record.addLoop(vertices);
        }
    }
    record.setMatstyle(model.matstyle);
    record.setClosed(model.closed);
    record.setSmoothing(model.smoothing, model.smoothingAngle);
}

bool SurfaceBuilder::addLoop(std::span<const ClumpVertex> loop) {
    std::vector<Clump::PointRef> corners;
    std::vector<Clump::EdgeRef> partners;
    std::vector<std::int32_t> flags;
    for (const ClumpVertex& vertex : loop) {
        if (vertex.point < points_.size()) corners.push_back(points_[vertex.point]);
        // An edge whose partner is still to come gets none now; the pair is joined when the later
        // loop arrives and finds the earlier edge here.
        partners.push_back(vertex.partner < edges_.size() ? edges_[vertex.partner] : nullptr);
        flags.push_back(vertex.flags & ClumpVertex::Smooth);
    }
    const std::size_t expected = edges_.size() + loop.size();
    const Clump::LoopRef ring =
        corners.size() == loop.size() ? surface_->addLoopByRefs(face_, corners, {flags, partners}) : nullptr;
    if (ring)
        for (auto& edge : ring->edges()) edges_.push_back(&edge);
    // A refused loop still uses up its numbers. With 5 entries and a loop of 4 there are 9
    // afterwards, the last four empty, so later partners still find their edges.
    edges_.resize(expected);
    return ring != nullptr;
}

Handle<KSTNSurface> SurfaceOfKRClump(const KRClump& record) {
    SurfaceBuilder builder;
    for (const Point<3>& p : record.points()) builder.addPoint(p);
    for (const KRClump::Face& face : record.faces()) {
        const auto& materials = record.materials();
        builder.addFace(face.header.material < materials.size() ? materials[face.header.material] : Quark(),
                        face.header.tag);
        for (const std::vector<ClumpVertex>& loop : face.loops) builder.addLoop(loop);
    }
    Clump& clump = builder.surface()->clump();
    clump.matstyle = record.matstyle();
    clump.smoothing = record.smoothing();
    clump.smoothingAngle = record.smoothingAngle();
    // Whether the solid is closed is worked out from the edges that were joined, not taken from
    // the record's flag.
    clump.checkClosed();
    return builder.surface();
}

}  // namespace Zuv

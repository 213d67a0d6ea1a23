/*
 * Builds the loops of a surface's faces from points or positions, and hands the model out as
 * separate bodies. Positions first become shared points through a PointLocator and then go the
 * same way as points do. split tidies the clump, groups connected faces and turns each group into
 * a solid or a surface, depending on whether it is closed.
 */
#include "solids/surface.h"

#include <algorithm>

namespace Zuv {

Clump::PointRef KSTNSurface::point(std::size_t i) {
    return i < pointCount() ? &clump_->points()[i] : nullptr;
}

Clump::LoopRef KSTNSurface::addLoopByRefs(Clump::FaceRef face, std::span<const Clump::PointRef> points,
                                          EdgeHints hints) {
    constexpr std::int32_t unknown = -1, smooth = 4;
    if (points.size() < 2) return nullptr;
    Clump::Loop& loop = clump_->addLoop(*face);
    clump_->beginLoop(loop, *points[0]);
    // Edge i ends at the next point and the last one returns to the first: after point 0, three
    // points are added as 1, 2, 0.
    for (std::size_t i = 0; i < points.size(); ++i) {
        Clump::EdgeRef partner = i < hints.partners.size() ? hints.partners[i] : nullptr;
        Clump::Edge& edge =
            clump_->addLoopPoint(loop, *points[(i + 1) % points.size()], partner, hints.partners.empty());
        const std::int32_t flags = i < hints.flags.size() ? hints.flags[i] : unknown;
        // -1 has the bit of 4 set as well, so unknown must be ruled out first.
        if (flags != unknown && flags & smooth) edge.setSmooth(true);
    }
    clump_->endLoop(loop);
    return &loop;
}

Clump::LoopRef KSTNSurface::addLoopByPoints(Clump::FaceRef face, std::span<const Point<3>> positions,
                                            PointLocator& locator, EdgeHints hints) {
    // Tested before points are made, so that a refused loop leaves none in the clump.
    if (positions.size() < 2) return nullptr;
    std::vector<Clump::PointRef> points;
    for (const Point<3>& position : positions) points.push_back(findOrAddPoint(locator, position));
    return addLoopByRefs(face, points, hints);
}

bool KSTNSurface::hasSmoothEdge() const {
    for (const SolidModeller::Face& face : clump_->faces())
        for (const SolidModeller::Loop& loop : face.loops())
            for (const SolidModeller::Edge& edge : loop.edges())
                if (edge.isSmooth()) return true;
    return false;
}

void KSTNSurface::clearPlanes() {
    for (SolidModeller::Face& face : faces()) face.clearPlane();
}

std::vector<Handle<KSTNClump>> KSTNSurface::split(bool mergePoints) {
    clump_->tidy(mergePoints);
    std::vector<std::unique_ptr<Clump>> bodies;
    const std::vector<FaceGroup> groups = groupFaces(Clump::FaceConnectedEqual);
    // Several groups are copied and the surface keeps its faces. A single one is moved out, and a
    // new clump takes its place, since other methods use clump_ without a test for null.
    if (groups.size() > 1) {
        for (const FaceGroup& group : groups) bodies.push_back(clump_->copyOf(group));
    } else {
        clump_->removeEmptyFaces();
        clump_->checkClosed();
        bodies.push_back(std::exchange(clump_, std::make_unique<Clump>()));
    }
    std::vector<Handle<KSTNClump>> result;
    for (auto& body : bodies) {
        // An empty surface also comes here as one body, and stays a surface.
        if (body->closed && !body->faces().empty()) {
            result.push_back(MakeHandle<KSTNSolid>(std::move(body)));
        } else {
            result.push_back(MakeHandle<KSTNSurface>(std::move(body)));
        }
    }
    return result;
}

}  // namespace Zuv

#include "solids/clump.h"
#include "zuvcore/spatialindex.h"

// Makes the loops of a face share what they have in common, before it is freed of its holes.
namespace Zuv {

using namespace SolidModeller;

// Where a corner lies on a side, as that of a door does which stands on the edge of its wall, the side gets a
// corner there, too: otherwise rounding could put the one beyond the other, and the face would cross itself.
// Two sides that then run there and back between the same corners have nothing between them and go.
void Clump::joinTouchingLoops(Face& face) {
    struct Side : SILeaf<3> {
        explicit Side(Edge& e) : edge(&e) { box = {e.point->position, e.end()->position}; }
        Edge* edge;
    };
    SITree<Side, 3> sides(face.extent(), Tolerance);
    std::vector<Edge*> edges;
    const auto add = [&](Edge& edge) {
        sides.insert(MakeHandle<Side>(edge));
        edges.push_back(&edge);
    };
    for (Loop& loop : face.loops())
        for (Edge& edge : loop.edges()) add(edge);
    for (std::size_t i = 0, count = edges.size(); i < count; ++i) {
        PointNode* const corner = edges[i]->point;
        const Point<3>& p = corner->position;
        std::vector<Edge*> touched;
        for (auto side = sides.search({p, p}); !side.atEnd(); ++side) {
            countStep();
            const Edge& edge = *side->edge;
            if (edge.point == corner || edge.end() == corner) continue;
            const Vector<3> line = edge.end()->position - edge.point->position,
                            offset = p - edge.point->position;
            const double along = dot(offset, line) / dot(line, line);
            if (along > 0 && along < 1 && (offset - line * along).length() < Tolerance)
                touched.push_back(side->edge);
        }
        for (Edge* edge : touched)
            if (edge->end() != corner) add(splitEdge(*edge, *corner));  // unless it went with its partner
    }
    for (Edge* edge : edges) {
        if (!edge->loop || edge->end() == edge->point) continue;
        for (Edge* back = edge->end()->edges; back; back = back->nextAtPoint) {
            if (back == edge || back->end() != edge->point || back->face() != edge->face()) continue;
            if (edge->partner != back) {
                Edge *const outside = edge->partner, *const inside = back->partner;
                edge->pair(*back);
                if (outside && inside) {
                    const bool smooth = outside->isSmooth() && inside->isSmooth();
                    outside->pair(*inside);
                    outside->setSmooth(smooth);
                }
            }
            if (edge->loop == back->loop) {
                killEdgeMakeLoop(*edge);
            } else {
                killEdgeMergeLoops(*edge);
            }
            break;
        }
    }
}

// Puts a point between the ends of an edge and of its partner. Answers the edge that now starts there.
Clump::Edge& Clump::splitEdge(Edge& edge, PointNode& point) {
    Edge* const partner = edge.partner;
    Edge& rest = newEdge(point, *edge.loop, &edge);
    rest.smooth = edge.smooth;
    rest.diagonal = edge.diagonal;
    if (partner) {
        Edge& partnerRest = newEdge(point, *partner->loop, partner);
        partnerRest.smooth = edge.smooth;
        partnerRest.diagonal = edge.diagonal;
        edge.pair(partnerRest);
        rest.pair(*partner);
    }
    return rest;
}

}  // namespace Zuv

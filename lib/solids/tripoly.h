#pragma once

#include <memory>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "solids/ear.h"
#include "zuvcore/random.h"

namespace Zuv::TriFist {

struct EarQualityMore {
    bool operator()(const Ear* a, const Ear* b) const {
        return a->quality != b->quality ? a->quality > b->quality : a->id > b->id;
    }
};

// What a face and all the pieces it is cut into have in common.
struct Workshop {
    Collection<Ear> ears;
    Extent<2> bounds;
    bool touching = false;       // two corners lie in one place
    bool intoTriangles = false;  // not only into pieces without holes
    QuickRandom random{1234};    // the same face is always cut in the same way

    Ear& copy(const Ear& ear);
};

// A face or a piece of it. Its rings and the loops of the face change together.
class TriPoly {
public:
    explicit TriPoly(Workshop& workshop) : shop_(workshop) {}

    void makeLoops(SolidModeller::Face& face);  // those that can't be holes of the face become faces
    bool hasHoles() const { return !holes_.empty(); }
    void mergeHoles();  // leaves this piece and others, all without holes
    void clipEars();    // cuts this piece into triangles

private:
    using Diagonal = std::pair<Ear*, Ear*>;

    // earclipping.cpp
    void rankPoints();
    void classify(Ear& ear);
    void classifyAll(bool index);
    void withdraw(Ear& ear);
    bool isBlocked(const Ear& ear) const;
    bool blocks(const Ear& other, const Ear& ear) const;
    Ear* nextEar();
    Ear* findTwist() const;
    Ear* randomEar(bool convexOnly);
    std::optional<Diagonal> findDiagonal() const;
    void clipEar(Ear& ear);
    std::unique_ptr<TriPoly> splitAlong(Ear& a, Ear& b, EdgeTree* edges);

    // holes.cpp
    enum class Direction { Left, Right };
    struct Joint {
        Ear *outer, *inner;
    };
    std::vector<Ear*> bridgeHoles(EdgeTree& edges);
    std::optional<Joint> findBridge(EarLoop& hole, const EdgeTree& edges, const EdgeTree& otherHoles) const;
    Ear* nearestVisible(Direction direction, const Ear& ear, Ear& first, const Ear* stop,
                        const EdgeTree& edges, const EdgeTree* otherHoles) const;
    bool isInside(const Ear& a, const Ear& b) const;
    void bridge(const Joint& joint, EarLoop& hole, EdgeTree& edges);
    void cutHoles(std::vector<Ear*> joined, EdgeTree& edges);
    static std::pair<Ear*, Ear*> runEnds(Ear& ear);
    std::optional<Joint> findCut(Ear& ear, const EdgeTree& edges) const;

    Workshop& shop_;
    EarLoop ring_;
    std::vector<EarLoop> holes_;

    // Kept up to date while ears are being cut off: those that may be, the best first, and those that may be
    // in the way.
    bool indexing_ = false;
    std::set<Ear*, EarQualityMore> candidates_;
    SITree<EarLeaf, 2> obstacles_;
};

}  // namespace Zuv::TriFist

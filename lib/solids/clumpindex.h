#pragma once

#include <unordered_map>

#include "solids/clump.h"

namespace Zuv {

// Numbers parts of a clump from 0 on, for writing it out.
template <class Part>
class ClumpIndex {
public:
    int find(const Part* part) const {  // -1 for null and for what has no number
        const auto found = numbers_.find(part);
        return found == numbers_.end() ? -1 : found->second;
    }
    std::size_t size() const { return numbers_.size(); }

protected:
    void add(const Part& part) { numbers_.emplace(&part, static_cast<int>(numbers_.size())); }

private:
    std::unordered_map<const Part*, int> numbers_;
};

class PointIndex : public ClumpIndex<SolidModeller::PointNode> {
public:
    explicit PointIndex(const Clump& clump, bool withoutEdgesToo = false) {
        for (const auto& point : clump.points())
            if (withoutEdgesToo || point.edges) add(point);
    }
};

// Face by face, loop by loop.
class EdgeIndex : public ClumpIndex<SolidModeller::Edge> {
public:
    explicit EdgeIndex(const Clump& clump) {
        for (const auto& face : clump.faces())
            for (const auto& loop : face.loops())
                for (const auto& edge : loop.edges()) add(edge);
    }
};

}  // namespace Zuv

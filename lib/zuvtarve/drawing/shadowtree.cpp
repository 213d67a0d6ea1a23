/*
 * Builds a tree of boxes over a model's triangles as one light sees them, and searches it for a
 * triangle that shades a point. First each triangle gets a flat box, then the boxes are sorted
 * into the tree, and last the casters are stored in the sorted order, so that each leaf names one
 * unbroken run of them. Large ranges are divided on the calling thread, and the parts below them
 * are built apart and joined. A search goes down through the boxes that hold the point and stops
 * at the first caster that covers it.
 */
#include "zuvtarve/drawing/shadowtree.h"

#include <algorithm>
#include <cmath>

#include "zuvcore/parallel.h"

namespace Zuv {

namespace {

constexpr std::size_t LeafSize = 8;
constexpr std::size_t SizeWorthCosts = 24;  // smaller boxes are simply halved
constexpr std::size_t Samples = 512;        // of a box's entries: they tell as much as all
constexpr std::size_t PartSize = 1 << 14;   // triangles that one thread takes at a time
constexpr int DeepestByCost = 48;           // below that, boxes are halved by number: so trees end
// A search keeps at most one more node waiting than the tree is deep. Halving begins at depth 49
// at the latest, and brings even 2^32 entries down to 8 in 29 steps, so the deepest leaf is at 78
// and the stack needs 79 places.
constexpr int Deepest = DeepestByCost + 33;

}  // namespace

void ShadowTree::Box::add(const Box& other) {
    minX = std::min(minX, other.minX);
    minY = std::min(minY, other.minY);
    maxX = std::max(maxX, other.maxX);
    maxY = std::max(maxY, other.maxY);
    minZ = std::min(minZ, other.minZ);
}

ShadowTree::ShadowTree(const Collection<Triangle>& triangles, const Camera& light, double theTolerance,
                       const std::function<void(double)>& progress)
    : tolerance(theTolerance) {
    const std::size_t count = triangles.size();
    if (count == 0) return;
    const int parts = static_cast<int>((count + PartSize - 1) / PartSize);
    const auto inParts = [&](auto work, double from, double to) {
        RunInOrder(
            parts,
            [&](int part) {
                // The part's number is copied, since the work may run after the call that made it
                // has returned. Each part writes only its own range: with 20000 triangles the
                // first takes 0 to 16383, the second the rest.
                return [&, part] {
                    const std::size_t end = std::min(count, (part + 1) * PartSize);
                    for (std::size_t i = part * PartSize; i < end; ++i) work(i);
                    return true;
                };
            },
            [&](int part, bool) { progress(from + (to - from) * (part + 1) / parts); });
    };

    const auto entries = std::make_unique_for_overwrite<Entry[]>(count);
    inParts(
        [&](std::size_t i) {
            Extent<3> extent;
            for (const TriVertex* corner : triangles[i].corners) extent |= light.toView(corner->position);
            entries[i] = {{static_cast<float>(extent.min.x), static_cast<float>(extent.min.y),
                           static_cast<float>(extent.max.x), static_cast<float>(extent.max.y),
                           static_cast<float>(extent.min.z)},
                          static_cast<std::uint32_t>(i)};
        },
        0, 0.2);

    // This reorders the entries, so from here on entries[i].triangle, not i, is the triangle's
    // number.
    build({entries.get(), count}, [&](double fraction) { progress(0.2 + 0.6 * fraction); });

    casters = std::make_unique_for_overwrite<Caster[]>(count);
    inParts(
        [&](std::size_t i) {
            const Triangle& triangle = triangles[entries[i].triangle];
            Caster& caster = casters[i];
            for (int k = 0; k < 3; ++k) {
                const Point<3> corner = light.toView(triangle.corners[k]->position);
                caster.x[k] = corner.x;
                caster.y[k] = corner.y;
            }
            // The normal is turned to point away from the light, whichever way the triangle faces.
            // A plane at z = 5 with normal (0, 0, -1) and offset -5 becomes (0, 0, 1) with 5, and
            // with a tolerance of 0.01 its shadow begins at 5.01.
            const Plane plane = light.planeToView(triangle.plane);
            const double side = plane.normal().z < 0 ? -1 : 1;
            for (int k = 0; k < 3; ++k) caster.normal[k] = side * plane.normal()[k];
            caster.offset = side * plane.offset() + tolerance;
            // Face and texture are only pointed at, so they must outlive the tree. The material is
            // read through the face at each search, and so may change without a new tree.
            caster.face = triangle.face;
            caster.texture = triangle.hasClearParts ? triangle.texture.get() : nullptr;
        },
        0.8, 1);
}

// The upper nodes are made here, what is below each of them on another thread.
void ShadowTree::build(std::span<Entry> entries, const std::function<void(double)>& progress) {
    struct Range {
        std::size_t node, first, count;
        int depth;
    };
    std::vector<Range> open{{0, 0, entries.size(), 0}}, parts;
    nodes.resize(1);
    for (std::size_t i = 0; i < open.size(); ++i) {
        // A copy, because push_back below may move the list.
        const Range range = open[i];
        // Of 4 million entries, ranges of up to 62500 become parts; up to about a million entries
        // the limit is PartSize.
        if (range.count <= std::max(PartSize, entries.size() / 64)) {
            parts.push_back(range);
            continue;
        }
        const std::size_t middle = divide(entries.subspan(range.first, range.count), range.depth);
        const std::size_t child = nodes.size();
        nodes.resize(child + 2);
        nodes[range.node].first = static_cast<std::uint32_t>(child);
        open.push_back({child, range.first, middle, range.depth + 1});
        open.push_back({child + 1, range.first + middle, range.count - middle, range.depth + 1});
        // No fraction is known yet, but the call lets progress end the building by throwing.
        progress(0);
    }

    const std::size_t upper = nodes.size();
    std::vector<bool> isParent(upper, true);
    for (const Range& part : parts) isParent[part.node] = false;
    RunInOrder(
        static_cast<int>(parts.size()),
        [&](int i) {
            return [&, part = parts[i]] {
                // Each part has its own nodes and its own stretch of the entries, so the threads
                // need no lock.
                std::vector<Node> below(1);
                buildBelow(below, 0, entries.subspan(part.first, part.count),
                           static_cast<std::uint32_t>(part.first), part.depth);
                return below;
            };
        },
        [&](int i, std::vector<Node> below) {
            // The first of them takes the place that waits for it, the others come last.
            const std::size_t moved = nodes.size() - 1;
            // Only links to children move. When 7 nodes exist, moved is 6, and the part's node 1
            // lands at 7. Leaves keep their numbers, which already count from the start of all the
            // entries.
            for (Node& node : below)
                if (node.count == 0) node.first += static_cast<std::uint32_t>(moved);
            nodes[parts[i].node] = below[0];
            nodes.insert(nodes.end(), below.begin() + 1, below.end());
            progress((i + 1.0) / parts.size());
        });
    // Children come after their parents, so going backwards finds their boxes ready.
    for (std::size_t i = upper; i-- > 0;)
        if (isParent[i]) {
            nodes[i].box = nodes[nodes[i].first].box;
            nodes[i].box.add(nodes[nodes[i].first + 1].box);
        }
}

void ShadowTree::buildBelow(std::vector<Node>& nodes, std::size_t node, std::span<Entry> entries,
                            std::uint32_t first, int depth) {
    if (entries.size() <= LeafSize) {
        Box box = entries[0].box;
        for (const Entry& entry : entries.subspan(1)) box.add(entry.box);
        nodes[node] = {box, first, static_cast<std::uint32_t>(entries.size())};
        return;
    }
    const std::size_t middle = divide(entries, depth);
    const std::size_t child = nodes.size();
    // Growing the list may move it, so nodes are named by index and this one is written only once
    // its children are done.
    nodes.resize(child + 2);
    buildBelow(nodes, child, entries.first(middle), first, depth + 1);
    buildBelow(nodes, child + 1, entries.subspan(middle), first + static_cast<std::uint32_t>(middle),
               depth + 1);
    Box box = nodes[child].box;
    box.add(nodes[child + 1].box);
    nodes[node] = {box, static_cast<std::uint32_t>(child), 0};
}

// Sorts the entries into two parts, neither of them empty, and returns the size of the first.
std::size_t ShadowTree::divide(std::span<Entry> entries, int depth) {
    // Rounded up, so that at most 512 entries are looked at: 1300 entries give a step of 3 and 434
    // samples.
    const std::size_t step = (entries.size() + Samples - 1) / Samples;
    Places places;
    for (std::size_t i = 0; i < entries.size(); i += step)
        for (int k = 0; k < 3; ++k) {
            const float place = entries[i].box.place()[k];
            places.low[k] = std::min(places.low[k], place);
            places.high[k] = std::max(places.high[k], place);
        }
    std::size_t first = 0;
    if (entries.size() > SizeWorthCosts && depth <= DeepestByCost) first = divideByCost(entries, places);
    return first > 0 ? first : halve(entries, places);
}

std::size_t ShadowTree::halve(std::span<Entry> entries, const Places& places) {
    // The axis with the widest spread of places is taken. The cut goes by number, so it makes two
    // parts even when all places are equal.
    int widest = 0;
    for (int k = 1; k < 3; ++k)
        if (places.high[k] - places.low[k] > places.high[widest] - places.low[widest]) widest = k;
    const std::size_t half = entries.size() / 2;
    std::nth_element(
        entries.begin(), entries.begin() + half, entries.end(),
        [&](const Entry& a, const Entry& b) { return a.box.place()[widest] < b.box.place()[widest]; });
    return half;
}

// Searches shall take few steps, and a box is looked into the more often, the wider it is and the nearer to
// the light. So the entries are counted into bins along each axis, and the border between two bins is taken
// that costs least. 0 when all lie at one place.
std::size_t ShadowTree::divideByCost(std::span<Entry> entries, const Places& places) {
    constexpr int Bins = 12;
    struct Bin {
        Box box{Largest, Largest, -Largest, -Largest, Largest};
        int count = 0;

        void add(const Bin& other) {
            box.add(other.box);
            count += other.count;
        }
    };
    std::array<std::array<Bin, Bins>, 3> bins;
    std::array<float, 3> scale;
    for (int k = 0; k < 3; ++k) {
        const float size = places.high[k] - places.low[k];
        // The factor just below 1 keeps the highest place in the last bin: for places from 0 to
        // 24, place 24 gives 11.9988, so bin 11. An axis without spread puts everything into bin 0
        // and so offers no border.
        scale[k] = size > 0 ? Bins * 0.9999f / size : 0;
    }
    const auto binOf = [&](const Box& box, int k) {
        // Entries that were not sampled may lie beyond low or high; the clamp puts them into the
        // outer bins.
        return static_cast<int>(std::clamp((box.place()[k] - places.low[k]) * scale[k], 0.0f, Bins - 1.0f));
    };
    const std::size_t step = (entries.size() + Samples - 1) / Samples;
    for (std::size_t i = 0; i < entries.size(); i += step)
        for (int k = 0; k < 3; ++k) bins[k][binOf(entries[i].box, k)].add({entries[i].box, 1});

    const auto cost = [&](const Bin& bin) {
        // Boxes have no far end, so depth is measured to where the farthest sampled box begins;
        // places hold twice that number. A box 2 wide and 3 high that begins 4 before it, with 10
        // triangles, costs about 2 * 3 * 4 * 10 = 240.
        constexpr float Thin = 1e-3f;  // also what has no width is looked into
        return (bin.box.maxX - bin.box.minX + Thin) * (bin.box.maxY - bin.box.minY + Thin) *
               (places.high[2] / 2 - bin.box.minZ + Thin) * static_cast<float>(bin.count);
    };
    float least = Largest;
    int axis = 0, border = 0;
    for (int k = 0; k < 3; ++k) {
        // costFrom[b] is the cost of bins b to 11. The second pass adds up the bins below b, so
        // each border is priced without counting again.
        std::array<float, Bins> costFrom;
        Bin sum;
        for (int b = Bins - 1; b > 0; --b) {
            sum.add(bins[k][b]);
            costFrom[b] = sum.count ? cost(sum) : Largest;
        }
        sum = {};
        for (int b = 1; b < Bins; ++b) {
            sum.add(bins[k][b - 1]);
            // An empty side makes the sum Largest, which is never less than least. A chosen border
            // thus has a sampled entry on both sides, and neither part can come out empty.
            const float both = sum.count ? cost(sum) + costFrom[b] : Largest;
            if (both < least) {
                least = both;
                axis = k;
                border = b;
            }
        }
    }
    if (least == Largest) return 0;
    const auto second = std::partition(entries.begin(), entries.end(),
                                       [&](const Entry& entry) { return binOf(entry.box, axis) < border; });
    return static_cast<std::size_t>(second - entries.begin());
}

bool ShadowTree::covers(const Caster& caster, const Point<3>& point, const View& view) const {
    const double behind =
        point.x * caster.normal[0] + point.y * caster.normal[1] + point.z * caster.normal[2] - caster.offset;
    if (!(behind >= 0)) return false;

    // On one side of all three edges. Of two triangles that share an edge, one has each point of it.
    bool left = true, right = true;
    for (int k = 0; k < 3; ++k) {
        const int next = k == 2 ? 0 : k + 1;
        // Twice the signed area of the point with this edge. For corners (0, 0), (4, 0), (0, 4)
        // the point (1, 1) gives 4, 8 and 4, so it is inside; (5, 1) gives 4 and then -8, so it is
        // outside.
        const double side = (caster.x[k] - point.x) * (caster.y[next] - point.y) -
                            (caster.y[k] - point.y) * (caster.x[next] - point.x);
        left &= side >= 0;
        right &= side <= 0;
    }
    if (!left && !right) return false;

    const Material& material = *caster.face->material;
    if (!material.castsShadows || material.hidden) return false;
    const bool asksTexture = caster.texture && view.hasTextures;
    if (view.sections.empty() && !asksTexture) return true;
    // Where the way to the light meets the triangle itself, so the tolerance is added back. With a
    // normal of (0, 0.6, 0.8) and 4 along it, the step towards the light is 4 / 0.8 = 5.
    const Point<3> between{point.x, point.y, point.z - (behind + tolerance) / caster.normal[2]};
    if (asksTexture && CoverOf(caster.texture->texelAt(view.light.toWorld(between))) < HalfCover)
        return false;
    return std::none_of(view.sections.begin(), view.sections.end(),
                        [&](const Plane& section) { return section.distance(between) < 0; });
}

bool ShadowTree::covers(const Point<3>& point, const View& view, Hint& hint) const {
    if (nodes.empty()) return false;
    // The hint indexes the casters unchecked, so it must be 0 or come from a search of this same
    // tree. A search that finds nothing leaves it as it was.
    if (covers(casters[hint], point, view)) return true;

    // Rounded like the boxes, so a box that holds the exact point also holds the rounded one. The
    // casters are still tested with the exact point.
    const float x = static_cast<float>(point.x), y = static_cast<float>(point.y),
                z = static_cast<float>(point.z);
    std::uint32_t open[Deepest];
    int count = 0;
    open[count++] = 0;
    while (count > 0) {
        const Node& node = nodes[open[--count]];
        if (!node.box.holds(x, y, z)) continue;
        if (node.count == 0) {
            open[count++] = node.first + 1;
            open[count++] = node.first;
            continue;
        }
        for (std::uint32_t i = node.first; i < node.first + node.count; ++i)
            if (covers(casters[i], point, view)) {
                hint = i;
                return true;
            }
    }
    return false;
}

}  // namespace Zuv

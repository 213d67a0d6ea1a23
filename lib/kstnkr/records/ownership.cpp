/*
 * Finds out where objects and assemblies belong by following the Parent address in their bytes,
 * not their place in the store, and derives from that chain their link paths, containment and the
 * extents to refresh. OwnersOf walks the chain; the paths, isWithin and widenAssemblyExtents build
 * on it. A changed extent goes from the object to its assemblies, innermost first, and then to the
 * layer.
 */
#include "kstnkr/records/ownership.h"

#include <algorithm>

#include "kstnkr/records/krdmsrec.h"

namespace Zuv {

std::vector<KRPtrBase> OwnersOf(const KRPtrBase& objectLike) {
    std::vector<KRPtrBase> owners;
    for (KRPtrBase record = objectLike;;) {
        record = record.at(record.read().image().get<DMS2::Address>(ObjectLikeAt::Parent));
        // A parent that is none or deleted ends the walk early, so the last owner need not be a
        // layer and the list may be empty.
        if (!record || record.isDeleted()) return owners;
        // Each new one is compared with that at half its place: a circle is noticed within a few turns.
        if (!owners.empty() && owners[owners.size() / 2] == record)
            throw ZuvError(L"Assemblies hold one another");
        owners.push_back(record);
        if (!record.isA(AssemblyBit)) return owners;
    }
}

KRPtrBase layerOf(const KRPtrBase& record) {
    if (record.isA(LayerRecord)) return record;
    // An assembly stands below an OCD and that below the layer, so two steps up the store suffice
    // however deeply it is nested.
    return record.isA(AssemblyBit) ? record.parent().parent() : KRPtrBase();
}

LayLinkPath layLinkPathOf(const KRPtrBase& layerLike) {
    const auto ofLayer = [](const KRPtrBase& layer) {
        return LayLinkPath(LayLinkNum(layer.read().image().get<std::int32_t>(LayerAt::LinkNumber)));
    };
    if (layerLike.isA(LayerRecord)) return ofLayer(layerLike);
    if (!layerLike.isA(AssemblyBit)) return {};
    const std::vector<KRPtrBase> owners = OwnersOf(layerLike);
    LayLinkPath path;
    // From the outermost owner inwards: the layer begins the path and each assembly adds its
    // number, as in 3\12\4 for assembly 4 in assembly 12 on layer 3.
    for (std::size_t i = owners.size(); i-- > 0;)
        path = owners[i].isA(LayerRecord) ? ofLayer(owners[i]) : path.child(linkNumberOf(owners[i]));
    return path.child(linkNumberOf(layerLike));
}

ObjLinkNum linkNumberOf(const KRPtrBase& objectLike) {
    return ObjLinkNum(objectLike.read().image().get<std::int32_t>(ObjectLikeAt::LinkNumber));
}

ObjLinkPath objLinkPathOf(const KRPtrBase& objectLike) {
    const auto owner = objectLike.read().image().get<DMS2::Address>(ObjectLikeAt::Parent);
    return {layLinkPathOf(objectLike.at(owner)), linkNumberOf(objectLike)};
}

bool isWithin(const KRPtrBase& objectLike, const KRPtrBase& layerLike) {
    if (objectLike == layerLike) return true;
    const std::vector<KRPtrBase> owners = OwnersOf(objectLike);
    return std::ranges::find(owners, layerLike) != owners.end();
}

PriLinkNum nextPrimitiveLinkNumber(const KRPtrBase& object) {
    constexpr std::size_t highest = 132, size = 144;
    if (!object.isA(PlainObjectRecord)) throw ReadonlyRecord();
    Image image = ReadImage(object, size);
    // Must come before the counting: a read-only copy has SourceDocument at 132, where the counter
    // stands in a plain object.
    if (image.get<std::uint8_t>(ObjectLikeAt::Readonly)) throw ReadonlyRecord();
    const auto number = image.get<std::uint32_t>(highest) + 1;
    image.put(highest, number);
    // Stored at once, so that the next call gives another number; a counter at 0 gives 1.
    object.putData(image);
    return PriLinkNum(static_cast<std::int32_t>(number));
}

UniformTransform<3> TransformOf(const ObjectAxes& axes) {
    Point<3> origin;
    Vector<3> x, y, z;
    axes.axes(origin, x, y, z);
    AffineComponents<3> parts;
    parts.translation = ToVector(origin);
    for (int i = 0; i < 3; ++i) {
        parts.matrix[0][i] = x[i];
        parts.matrix[1][i] = y[i];
        parts.matrix[2][i] = z[i];
    }
    return UniformTransform<3>::fromComponents(parts);
}

UniformTransform<3> ownerTransform(const KRPtrBase& object) {
    return TransformOf(object.read().image().get<ObjectAxes>(ObjectLikeAt::Axes));
}

namespace {

// Answers whether the stored extent changed, and puts it into `stored`.
bool widen(const KRPtrBase& record, std::size_t at, const ExtentState& before, const ExtentState& after,
           ExtentState& stored) {
    Image front = ReadImage(record, at + ExtentState::StoredSize);
    stored = ExtentState::load(front, at);
    if (!stored.childChanged(before, after)) return false;
    stored.store(front, at);
    record.putData(front);
    return true;
}

}  // namespace

void widenObjectExtent(const KRPtrBase& object, const ExtentState& before, const ExtentState& after) {
    ExtentState stored;
    if (!widen(object, ObjectLikeAt::Extent, before, after, stored)) return;
    widenAssemblyExtents(object.at(object.read().image().get<DMS2::Address>(ObjectLikeAt::Parent)), before,
                         after);
}

void widenAssemblyExtents(KRPtrBase layerLike, const ExtentState& before, const ExtentState& after) {
    if (!layerLike.exists()) return;
    ExtentState stored;
    if (layerLike.isA(AssemblyBit)) {
        std::vector<KRPtrBase> owners = OwnersOf(layerLike);
        // The assembly itself comes first, so the list can't be empty; its last entry is then
        // taken off as the layer.
        owners.insert(owners.begin(), layerLike);
        layerLike = owners.back();
        owners.pop_back();
        // A known extent that stays the same ends the way up; an unknown one doesn't, since owners
        // further out may know theirs.
        for (const KRPtrBase& assembly : owners)
            if (!widen(assembly, ObjectLikeAt::Extent, before, after, stored) &&
                stored.validity() != ExtentState::Unknown)
                return;
    }
    // A chain that broke off leaves an assembly here instead of a layer.
    CheckRecord(layerLike, {LayerRecord, 0});
    widen(layerLike, LayerAt::Extent, before, after, stored);
}

}  // namespace Zuv

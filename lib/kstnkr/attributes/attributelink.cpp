/*
 * Follows the single address in a stored link to the record or path that it means. The questions
 * build on each other: a link to an object finds its layer by way of its parent. As each kind has
 * all bits of the kinds that it refines, the narrowest one is asked for first.
 */
#include "kstnkr/attributes/attributelink.h"

#include "kstnkr/records/krprim.h"
#include "kstnkr/records/ownership.h"

namespace Zuv {
namespace {

KRPtrBase parentAssemblyOf(const KRPtrBase& objectLike) {
    return objectLike.at(objectLike.read().image().get<DMS2::Address>(ObjectLikeAt::Parent));
}

}  // namespace

KRPtrBase AttributeLink::targetObject() const {
    const KRPtrBase stored(document, target);
    if (!is(PrimitiveLink)) return is(ObjectLink) ? stored : KRPtrBase();
    if (!stored.exists()) return {};
    // With levels 0 the primitive's own parent is meant; with 2 the climb goes on through two
    // assemblies. A parent that isn't one ends it without a result.
    KRPtrBase object = stored.parent();
    for (std::uint32_t level = 0; level < levels; ++level) {
        object = parentAssemblyOf(object);
        if (!object.exists() || !object.isA(AssemblyBit)) return {};
    }
    return object;
}

KRPtrBase AttributeLink::targetLayerLike() const {
    if (is(ObjectLink)) {
        const KRPtrBase object = targetObject();
        return object.exists() ? parentAssemblyOf(object) : KRPtrBase();
    }
    return is(LayerLikeLink) ? KRPtrBase(document, target) : KRPtrBase();
}

KRPtrBase AttributeLink::targetLayer() const {
    if (is(LayerLikeLink)) {
        const KRPtrBase layerLike = targetLayerLike();
        return layerLike.exists() ? layerOf(layerLike) : KRPtrBase();
    }
    return is(LayerLink) ? KRPtrBase(document, target) : KRPtrBase();
}

PriLinkPath AttributeLink::targetPath() const {
    const KRPtrBase stored(document, target);
    if (!is(LayerLink) || !stored.exists()) return {};
    // A primitive link would pass the object test too, and its primitive number would be lost.
    if (is(PrimitiveLink)) return {objLinkPathOf(stored.parent()), KRPrim::aliasLinkNum(stored)};
    if (is(ObjectLink)) return {objLinkPathOf(stored), PriLinkNum(0)};
    return {layLinkPathOf(stored), ObjLinkNum(0), PriLinkNum(0)};
}

KRPtrBase AttributeLink::dependsOn() const {
    const KRPtrBase record = is(ObjectLink) ? targetObject() : targetLayer();
    return record.exists() ? record : KRPtrBase();
}

std::int32_t LinkAnnotation::Key() {
    static const std::int32_t key = NewSerialNumber();
    return key;
}

}  // namespace Zuv

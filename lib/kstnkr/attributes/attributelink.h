#pragma once

#include <cstdint>
#include <vector>

#include "kstnkr/records/krptr.h"
#include "zuvcore/geometry.h"
#include "zuvcore/linkpath.h"

namespace Zuv {

// What a link points to, and where on it: the words of linkGeometryNames. Each has all bits of what it
// refines.
enum LinkGeometry : std::uint32_t {
    HasPoint = 0x1,
    LayerLink = 0x4,  // without it the link has no target
    LayerLikeLink = 0x40000004,
    ObjectLink = 0x4000000C,
    PrimitiveLink = 0x4000001C,
    JustificationLink = 0x4000405D,
    AnyIndex = 0xDB39800,      // one of these bits: there is a number of a vertex, segment, edge or face
    AnyDistance = 0x12442000,  // one of these bits: there is a distance along a segment or an edge
};

// A link as it is stored. While a drawing is being read, its target has no address yet, but a path.
struct LinkEntry {
    Point<3> point;
    std::uint32_t geometry = 0;
    DMS2::Address target = 0;
    std::uint32_t levels = 0;  // from a primitive up to the object that is meant
    std::uint32_t index = 0;   // of the vertex and so on; or the justification of a text
    double distance = 0;

    bool is(LinkGeometry kind) const { return (geometry & kind) == kind; }
    bool hasIndex() const { return geometry & AnyIndex; }
    bool hasDistance() const { return geometry & AnyDistance; }
};
static_assert(sizeof(LinkEntry) == 48);

struct AttributeLink : LinkEntry {
    Handle<const ConstKSTNDocument> document;

    // None where the link doesn't reach so far, or what it needs is gone.
    KRPtrBase targetObject() const;
    KRPtrBase targetLayerLike() const;
    KRPtrBase targetLayer() const;
    PriLinkPath targetPath() const;
    KRPtrBase dependsOn() const;  // the object, or else the layer
};

// The paths of the links that have no address yet: one for each link of an attribute.
class LinkAnnotation final : public DMS2::Annotation {
public:
    std::int32_t key() const override { return Key(); }
    static std::int32_t Key();

    std::vector<PriLinkPath> paths;
};

}  // namespace Zuv

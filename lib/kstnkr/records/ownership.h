#pragma once

#include <cstddef>
#include <vector>

#include "kstnkr/records/extentstate.h"
#include "kstnkr/records/krptr.h"
#include "zuvcore/drawinggeometry.h"
#include "zuvcore/linkpath.h"
#include "zuvcore/transform.h"

// Where records belong. Layers hold OCDs, and these hold objects and assemblies. An assembly's members stand
// beside it in the store: each names the assembly, or the layer, that it belongs to.
namespace Zuv {

// The bytes that all objects and assemblies begin with. Copies of records of another document are read-only,
// and name the original where a plain object has its numbers.
struct ObjectLikeAt {
    enum : std::size_t {
        Extent = 8,
        Readonly = 60,
        FlagByte = 61,
        Axes = 64,
        LinkNumber = 120,
        Parent = 124,
        Objectstyle = 128,
        SourceDocument = 132,
        Source = 136,
        Size = 132,
    };
};
struct LayerAt {
    enum : std::size_t {
        Extent = 12,
        Flags = 64,
        LinkNumber = 68,
        HighestObject = 72,
        Name = 84,
        Size = 1772
    };
};

// What an object or assembly belongs to: the innermost assembly first, the layer last. An assembly that
// belongs to itself is a ZuvError.
std::vector<KRPtrBase> OwnersOf(const KRPtrBase& objectLike);

KRPtrBase layerOf(const KRPtrBase& record);  // of a layer or an assembly; none for others
LayLinkPath layLinkPathOf(const KRPtrBase& layerLike);
ObjLinkNum linkNumberOf(const KRPtrBase& objectLike);
ObjLinkPath objLinkPathOf(const KRPtrBase& objectLike);
bool isWithin(const KRPtrBase& objectLike, const KRPtrBase& layerLike);

// ---- For primitives, of the object that they belong to

// Counts it up. ReadonlyRecord unless it is a plain object of this document.
PriLinkNum nextPrimitiveLinkNumber(const KRPtrBase& object);
UniformTransform<3> ownerTransform(const KRPtrBase& object);
UniformTransform<3> TransformOf(const ObjectAxes& axes);
// Passes on to the object, and to what it belongs to, that something in it has another extent.
void widenObjectExtent(const KRPtrBase& object, const ExtentState& before, const ExtentState& after);
void widenAssemblyExtents(KRPtrBase layerLike, const ExtentState& before, const ExtentState& after);

}  // namespace Zuv

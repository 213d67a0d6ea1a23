/*
 * Turns the tree of entities into surfaces of the model in two passes. The first counts visible
 * faces and images, so that the second can report its progress as a fraction. The second carries a
 * material and a transform down through instances and groups, and makes one surface of the faces
 * in a list and one of an image. Points go from the object's coordinates to the model's and then
 * to a much finer surface scale, and the factor back goes along when the surface joins the model.
 */
#include "zuvtarve/sketchup/geometry.h"

#include <algorithm>
#include <cmath>

#include "zuvtarve/imagetexture.h"
#include "zuvtarve/sketchup/calls.h"

namespace Zuv {

// Where textures lie, by the number of the face.
class SkpTextureHelper final : public TextureHelper {
public:
    // The tag is the transform's index, so the list may only grow while faces carry tags into it.
    std::uint32_t add(const NonUniformTransform<3>& transform) {
        transforms.push_back(transform);
        return static_cast<std::uint32_t>(transforms.size() - 1);
    }
    NonUniformTransform<3> transform(std::uint32_t tag) const override {
        return tag < transforms.size() ? transforms[tag] : NonUniformTransform<3>();
    }

private:
    std::vector<NonUniformTransform<3>> transforms;
};

namespace {

// Surfaces take whatever lies nearer than one unit for the same place; models are in inches.
constexpr double ModelUnitsPerSurfaceUnit = 3.937007874015748e-06;
// An inch is 254000 surface units, so points merge when they are nearer than a ten-thousandth of a
// millimetre.
constexpr double SurfaceScale = 1 / ModelUnitsPerSurfaceUnit;

constexpr std::int32_t SmoothEdge = 4;

// A visibility call that fails counts as visible, but an element whose layer is missing or can't
// be had is hidden.
bool IsVisible(const ISkpDrawingElement& element) {
    if (!Tried([&] { return element.get_IsVisible(); }).value_or(true)) return false;
    const auto layer = Tried([&] { return element.get_Layer(); }).value_or(nullptr);
    return layer && Tried([&] { return layer->get_IsVisible(); }).value_or(true);
}

NonUniformTransform<3> Transformed(const std::optional<SkpTransform>& given) {
    if (!given) return {};
    const SkpTransform& m = *given;
    auto result =
        NonUniformTransform<3>::makeFromRows({m[0], m[1], m[2]}, {m[4], m[5], m[6]}, {m[8], m[9], m[10]});
    // Points stand on the left, so what is multiplied on last acts last: first the rows, then the
    // shift. Elements 3, 7, 11 and 15 are not used.
    result.postMultiply(UniformTransform<3>::makeTranslation({m[12], m[13], m[14]}));
    return result;
}

// The object's own transform, and what places its surroundings.
template <class Object>
NonUniformTransform<3> Placed(const Object& object, const NonUniformTransform<3>& surroundings) {
    NonUniformTransform<3> result =
        Transformed(Tried([&] { return object.get_Transform(); }).value_or(std::nullopt));
    // Own transform first, then the surroundings. A shift by 10 inside a component scaled by 2
    // takes p to 2p + 20; the other order would give 2p + 10.
    result.postMultiply(surroundings);
    return result;
}

// Works on a copy, so the caller's transform stays in inches for the entities further down. The
// scaling comes last and so covers the shifts too.
NonUniformTransform<3> ToSurface(NonUniformTransform<3> toModel) {
    toModel.postMultiply(UniformTransform<3>::makeScaling(SurfaceScale));
    return toModel;
}

// Calls `visit` for each visible entity that can be had.
template <class Visit>
void ForEachVisible(const ISkpEntities& entities, Visit visit) {
    // Without a count the list passes for empty, and an item that can't be had is skipped. Indices
    // begin at 0 here, unlike those of meshes.
    const int count = Tried([&] { return entities.get_Count(); }).value_or(0);
    for (int i = 0; i < count; ++i) {
        const auto item = Tried([&] { return entities.get_Item(i); }).value_or(nullptr);
        if (item && IsVisible(*item)) visit(*item);
    }
}

}  // namespace

void SkpGeometry::read(const ISkpEntities& entities) {
    // Must come before the walk, because step() divides by the total; at least 1 keeps that from
    // being a division by zero.
    total = std::max(1, count(entities));
    walk(entities, {}, {});
}

// Follows the same visibility rules as walk(), and counts a definition again for every instance:
// 10 faces used by 3 instances make 30. Failures are passed over here, since they cost no more
// than an inexact total.
int SkpGeometry::count(const ISkpEntities& entities) const {
    int result = 0;
    const auto countInside = [&](const ISkpEntityProvider& provider) {
        if (const auto inner = Tried([&] { return provider.get_Entities(); }).value_or(nullptr))
            result += count(*inner);
    };
    ForEachVisible(entities, [&](const ISkpDrawingElement& entity) {
        if (dynamic_cast<const ISkpFace*>(&entity) || dynamic_cast<const ISkpImage*>(&entity)) {
            ++result;
        } else if (const auto* instance = dynamic_cast<const ISkpComponentInstance*>(&entity)) {
            const auto definition =
                Tried([&] { return instance->get_ComponentDefinition(); }).value_or(nullptr);
            if (definition && IsVisible(*definition)) countInside(*definition);
        } else if (const auto* group = dynamic_cast<const ISkpGroup*>(&entity)) {
            countInside(*group);
        }
    });
    return result;
}

void SkpGeometry::walk(const ISkpEntities& entities, Quark inherited, const Placing& toModel) {
    // Faces of this list share one surface. Those further down get their own from the nested
    // calls, with their own transform and material.
    addFaces(entities, inherited, toModel);
    ForEachVisible(entities, [&](const ISkpDrawingElement& entity) {
        if (const auto* instance = dynamic_cast<const ISkpComponentInstance*>(&entity))
            walkInstance(*instance, inherited, toModel);
        else if (const auto* group = dynamic_cast<const ISkpGroup*>(&entity))
            walkGroup(*group, inherited, toModel);
        else if (const auto* image = dynamic_cast<const ISkpImage*>(&entity))
            addImage(*image, toModel);
    });
}

void SkpGeometry::walkInstance(const ISkpComponentInstance& instance, Quark inherited,
                               const Placing& toModel) {
    const auto definition =
        Checked(file_, L"get_ComponentDefinition", [&] { return instance.get_ComponentDefinition(); });
    if (!definition) throw BadFile(47, L"COM interface failed Component Definition)", file_);
    if (!IsVisible(*definition)) return;
    // The nearest material wins: the instance's, then the definition's, then the one from outside.
    // An empty name means there is none.
    Quark material = materials_.ofInstance(instance);
    if (!material) material = materials_.ofDefinition(*definition);
    if (!material) material = inherited;
    const auto entities = Needed(Checked(file_, L"get_Entities", [&] { return definition->get_Entities(); }));
    walk(*entities, material, Placed(instance, toModel));
}

void SkpGeometry::walkGroup(const ISkpGroup& group, Quark inherited, const Placing& toModel) {
    const Quark material = materials_.ofGroup(group);
    const auto entities = Checked(file_, L"get_Entities", [&] { return group.get_Entities(); });
    if (!entities) throw BadFile(46, L"COM interface failed (get Group Entities)", file_);
    walk(*entities, material ? material : inherited, Placed(group, toModel));
}

void SkpGeometry::addFaces(const ISkpEntities& entities, Quark inherited, const Placing& toModel) {
    auto surface = KSTNSurface::create();
    // Shared by the faces of this list, so that neighbours get the same points where they touch.
    // Faces in different lists are not joined.
    PointLocator locator;
    SkpTextureHelper helper;
    if (inherited) surface->setMatstyle(inherited);
    const Placing toSurface = ToSurface(toModel);
    ForEachVisible(entities, [&](const ISkpDrawingElement& entity) {
        const auto* face = dynamic_cast<const ISkpFace*>(&entity);
        if (!face) return;
        const SkpMaterials::OfFace material = materials_.ofFace(*face);
        // The mesh must carry the coordinates of the side that gave the material, because
        // addMesh() reads that same side.
        const auto flags = material.fromBack ? ISkpFace::BackCoordinates : ISkpFace::FrontCoordinates;
        const auto mesh = Checked(file_, L"CreateMesh", [&] { return face->CreateMesh(flags); });
        // A face without a mesh is left out and takes no step, so progress may end below 1.
        if (mesh) addMesh(*mesh, material, toSurface, *surface, locator, helper);
    });
    surface->consolidate();
    surface->pairEdges();
    if (const double angle = options_.smoothing.radians(); angle > 0) surface->setSmoothingAngle(angle);
    addSurface(*surface, helper);
}

void SkpGeometry::addMesh(const ISkpPolygonMesh& mesh, const SkpMaterials::OfFace& material,
                          const Placing& toSurface, KSTNSurface& surface, PointLocator& locator,
                          SkpTextureHelper& helper) {
    step();
    const int pointCount = Checked(file_, L"get_NumPoints", [&] { return mesh.get_NumPoints(); });
    const int polygonCount = Checked(file_, L"get_NumPolygons", [&] { return mesh.get_NumPolygons(); });
    std::vector<Clump::PointRef> points;
    for (int i = 1; i <= pointCount; ++i) {
        const Point<3> position = Checked(file_, L"_GetPoint", [&] { return mesh.GetPoint(i); });
        // Mesh point i lands in points[i - 1]. Two mesh points may get the same reference if they
        // lie close enough together.
        points.push_back(surface.findOrAddPoint(locator, toSurface.preMultiply(position)));
    }
    for (int j = 1; j <= polygonCount; ++j) {
        // The arrays below have room for exactly three corners.
        if (Checked(file_, L"CountPolygonPoints", [&] { return mesh.CountPolygonPoints(j); }) != 3)
            throw BadFile(52, L"COM interface failed (bad triangulation)", file_);
        std::array<Clump::PointRef, 3> loop;
        std::array<std::int32_t, 3> edges;
        std::array<Point<3>, 3> corners;
        std::array<Vector<3>, 3> coordinates;
        for (int k = 0; k < 3; ++k) {
            const int index =
                Checked(file_, L"GetPolygonPointIndex", [&] { return mesh.GetPolygonPointIndex(j, k + 1); });
            // With 8 points, -5 is point 5 with a smooth edge, while 0, 9 and -9 are refused. The
            // check comes before the index is used, so points[point - 1] stays inside the list.
            if (index == 0 || index > pointCount || index < -pointCount)
                throw BadFile(51, L"COM interface failed (bad point in face mesh)", file_);
            const int point = std::abs(index);
            edges[k] = index < 0 ? SmoothEdge : 0;
            loop[k] = points[point - 1];
            // Taken from the surface, not from the mesh, so that the texture is fitted to the
            // point as it was merged.
            corners[k] = loop[k]->position;
            const Vector<3> uvq =
                material.fromBack
                    ? Checked(file_, L"_GetBackUVPoint", [&] { return mesh.GetBackUVPoint(point); })
                    : Checked(file_, L"_GetFrontUVPoint", [&] { return mesh.GetFrontUVPoint(point); });
            // A uvq of (2, 1, 2) gives u = 1 and v = 0.5. A divisor of 0 gives an infinity or a
            // NaN, and then the undivided values are kept.
            const double u = uvq.x / uvq.z, v = uvq.y / uvq.z;
            coordinates[k] = std::isfinite(u) && std::isfinite(v) ? Vector<3>{u, v, 1} : uvq;
        }
        // The transform is worked out from these three corners, so every triangle has a tag of its
        // own, even within one face.
        const std::uint32_t tag = helper.add(TextureTransform(SurfaceScale, corners, coordinates));
        surface.addLoopByRefs(surface.addFace(material.name, tag), loop, {.flags = edges});
    }
}

// A rectangle with the picture on both sides.
void SkpGeometry::addImage(const ISkpImage& image, const Placing& toModel) {
    step();
    const double width = Checked(file_, L"get_PixelWidth", [&] { return image.get_PixelWidth(); });
    const double height = Checked(file_, L"get_PixelHeight", [&] { return image.get_PixelHeight(); });
    if (width <= 0 || height <= 0) throw BadFile(49, L"COM interface failed (bad image data)", file_);
    const Quark material = materials_.ofImage(image);

    // The corners below are in pixels; the image's transform has to bring them to their real size.
    const Placing toSurface = ToSurface(Placed(image, toModel));
    auto surface = KSTNSurface::create();
    std::vector<Clump::PointRef> corners;
    for (const Point<3>& corner : {Point<3>{0, 0, 0}, {width, 0, 0}, {width, height, 0}, {0, height, 0}})
        corners.push_back(surface->addPoint(toSurface.preMultiply(corner)));
    SkpTextureHelper helper;
    // Three corners settle the rest: for 640 by 480 pixels, (640, 0) gets (1, 0) and (640, 480)
    // gets (1, 1), so (0, 480) falls on (0, 1).
    const std::uint32_t tag = helper.add(
        TextureTransform(SurfaceScale, {corners[0]->position, corners[1]->position, corners[2]->position},
                         {Vector<3>{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}));
    for (int side = 0; side < 2; ++side) {
        surface->addLoopByRefs(surface->addFace(material, tag), corners);
        // The same corners in reverse order make the second face look the other way, with the same
        // tag.
        std::reverse(corners.begin(), corners.end());
    }
    addSurface(*surface, helper);
}

void SkpGeometry::addSurface(KSTNSurface& surface, const SkpTextureHelper& helper) {
    // The factor turns surface units back into inches, and the helper answers for the tags that
    // the faces carry.
    model_.addClump(surface.clump(), false, {}, ModelUnitsPerSurfaceUnit, helper);
}

void SkpGeometry::step() {
    // Reports at every 32nd step; with a total of 100 the first report is 31 / 100. The limit of 1
    // matters when the walk meets more than count() could reach.
    if (done++ % 32 == 31) reporter_.report(0, 0, std::min(1.0, (done - 1) / double(total)));
}

}  // namespace Zuv

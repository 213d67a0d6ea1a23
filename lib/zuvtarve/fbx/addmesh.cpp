/*
 * Turns one mesh of a node into triangles of the model. The points are first deformed and then
 * placed in the world, after which the corner list is read polygon by polygon. For each polygon
 * Paint settles material and texture, the cutter makes triangles, and each triangle gathers its
 * normals and texture places from the mesh's layers. These layers are looked up by point, corner
 * and polygon number, so all three are counted even across polygons that are left out.
 */
#include <array>
#include <cmath>
#include <optional>

#include "zuvtarve/fbx/reader.h"

namespace Zuv::Fbx {

namespace {

std::vector<const Object*> PartsOfKind(const Object& node, std::string_view kind) {
    // The order of the links is kept, since the layers name materials and textures by their place
    // in it.
    std::vector<const Object*> result;
    for (const Link& part : node.parts)
        if (part.object->kind == kind) result.push_back(part.object);
    return result;
}

// The numbers of one entry of a list. False when there is no such entry.
template <std::size_t N>
bool TakeEntry(const std::vector<double>& list, std::int64_t entry, std::array<double, N>& numbers) {
    // Numbers left over at the end make no entry: a list of 10 with N = 3 has the entries 0 to 2.
    if (entry < 0 || entry >= std::ssize(list) / std::ssize(numbers)) return false;
    std::copy_n(list.begin() + entry * N, N, numbers.begin());
    return true;
}

}  // namespace

// What the polygons of a mesh are made of. Each keeps what it doesn't change from the one before.
class FbxReader::Paint {
public:
    Paint(FbxReader& reader, const Object& node, const Mesh& mesh)
        : reader_(reader),
          node_(node),
          materialIndex_(mesh.materialIndex),
          textureIndex_(mesh.textureIndex),
          materials_(PartsOfKind(node, "Material")),
          textures_(PartsOfKind(node, "Texture")) {
        // Where the mesh says nothing, it is all made of the node's only material, or of its first one.
        if (materialIndex_.mapping == LayerIndex::None && !materials_.empty())
            materialIndex_.mapping = LayerIndex::AllSame;
    }

    // For the polygon that begins with this corner.
    void turnTo(std::int64_t point, std::int64_t corner, std::int64_t polygon) {
        const Object *material = material_, *texture = texture_;
        // A number outside the list keeps the texture of the polygon before.
        if (const auto at = textureIndex_.entry(point, corner, polygon);
            at >= 0 && at < std::ssize(textures_))
            texture = textures_[at];
        const std::int64_t at = materialIndex_.entry(point, corner, polygon);
        if (at >= 0 && at < std::ssize(materials_)) {
            material = materials_[at];
        } else if (materialIndex_.mapping == LayerIndex::ByPolygon && !surface_ && missing_ != at) {
            // Remembered so that a run of polygons with the same missing number asks for a name
            // just once. After a surface has been found, a missing number keeps that surface
            // instead.
            missing_ = static_cast<int>(at);
            name_ = reader_.nameForMissing(node_, *missing_);
        }
        // Surfaces are looked up only on a change. While both are null there is no surface, and
        // the name is the default or the one for a missing material.
        if (material == material_ && texture == texture_) return;
        material_ = material;
        texture_ = texture;
        // Only the address is kept, so the surface must stay in place as long as it is in use
        // here.
        surface_ = &reader_.surfaceFor(material, texture, name_);
        name_ = surface_->name;
    }

    const std::wstring& name() const { return name_; }
    const ImageTexture* texture() const { return surface_ ? surface_->texture.get() : nullptr; }
    const Placement& onTexture() const { return surface_->onTexture; }  // where there is one

private:
    FbxReader& reader_;
    const Object& node_;
    LayerIndex materialIndex_;
    const LayerIndex& textureIndex_;
    const std::vector<const Object*> materials_, textures_;

    const Object *material_ = nullptr, *texture_ = nullptr;
    const Surface* surface_ = nullptr;
    std::optional<int> missing_;  // the number of a material that the node doesn't have
    std::wstring name_ = L"DEFAULT";
};

void FbxReader::addMesh(const Object& node, const Object& shape, Mesh mesh) {
    if (mesh.points.empty()) return;
    checkpoint_();
    const Placement offset = Evaluator::geometricOffset(node);
    const Placement placement = offset * evaluator_.placement(node);
    // Normals stay upright on surfaces that are stretched, and turn with the points that bones move.
    const auto forNormals = [](const Matrix<3>& axes) {
        // The inverse, transposed. A stretch by 2 along x turns the slope (1, -1, 0) into (2, -1,
        // 0); its normal (1, 1, 0) becomes (0.5, 1, 0), which is still at right angles to it.
        return Placement{axes, {}}.inverse().axes.transposed();
    };
    // This needs the points before they are placed, so it comes ahead of the loop that moves them.
    // When the result isn't empty, it is indexed by point.
    std::vector<Matrix<3>> turns =
        Deform(mesh.points, {node, shape, offset, placement}, evaluator_, folder_, checkpoint_);
    for (Matrix<3>& turn : turns) turn = forNormals(turn);
    const Matrix<3> normalAxes = forNormals(placement.axes);
    for (Point<3>& point : mesh.points) point = placement(point);
    checkpoint_();
    // In a mirror image corners run the other way round.
    const bool mirrored = placement.axes.determinant() < 0;

    Paint paint(*this, node, mesh);
    PolygonCutter cutter(checkpoint_);
    std::vector<std::int64_t> polygon;  // its points
    std::vector<Point<3>> places;
    std::int64_t number = 0;  // of the polygon

    const auto addTriangle = [&](std::int64_t start, const std::array<int, 3>& corners) {
        std::array<Point<3>, 3> at;
        std::array<Vector<3>, 3> normals, uvs;
        std::array<const Vector<3>*, 3> normalsThere{};
        bool textured = paint.texture() != nullptr;
        for (int i = 0; i < 3; ++i) {
            // Corners count through the whole mesh, points may be shared. In a polygon that starts
            // at corner 4, its corner 2 is corner 6 of the mesh and has the point polygon[2].
            const std::int64_t point = polygon[corners[i]], corner = start + corners[i];
            at[i] = places[corners[i]];
            std::array<double, 3> n;
            if (TakeEntry(mesh.normals, mesh.normalIndex.entry(point, corner, number), n)) {
                const Vector<3> own = {n[0], n[1], n[2]};
                normals[i] = (turns.empty() ? own : own * turns[point]) * normalAxes;
                // A normal without length gives no direction, so its pointer stays null, as for a
                // corner that has no normal.
                if (dot(normals[i], normals[i]) > 0) normalsThere[i] = &normals[i];
            }
            std::array<double, 2> uv{};
            // One corner without a texture place leaves the whole triangle without texture, as the
            // transform needs all three.
            textured = textured && TakeEntry(mesh.uvs, mesh.uvIndex.entry(point, corner, number), uv);
            if (textured) uvs[i] = ToVector(paint.onTexture()({uv[0], uv[1], 0}));
        }
        Handle<TextureReference> texture;
        if (textured) texture = paint.texture()->makeReference(TextureTransform(1, at, uvs));
        model_->addTriangle(at, normalsThere, paint.name(), std::move(texture));
    };

    const std::int64_t count = std::ssize(mesh.corners);
    std::int64_t start = 0, reported = 0;
    for (std::int64_t corner = 0; corner < count; ++corner) {
        const std::int64_t mark = mesh.corners[corner];
        // The last corner is stored as -1 - point, so that point 0 can be marked too: 0, 1, 2, -4
        // is a polygon of the points 0 to 3.
        polygon.push_back(mark < 0 ? -1 - mark : mark);
        if (mark >= 0) continue;  // the last corner's is negative

        places.clear();
        // A point beyond the list is left out here, so the sizes differ below and the whole
        // polygon is skipped.
        for (std::int64_t point : polygon)
            if (point < std::ssize(mesh.points)) places.push_back(mesh.points[point]);
        if (places.size() == polygon.size() && places.size() >= 3) {
            paint.turnTo(polygon[0], start, number);
            for (const auto& [a, b, c] : cutter.cut(places))
                addTriangle(start, mirrored ? std::array{a, c, b} : std::array{a, b, c});
        }
        polygon.clear();
        // Done for skipped polygons as well; otherwise the layers would give later polygons the
        // wrong entries. Corners after the last negative mark form no polygon.
        start = corner + 1;
        ++number;
        // Checked only where a polygon ends, so reports are more than 30000 corners apart.
        if (corner - reported > 30000) {
            progressed(static_cast<double>(corner) / static_cast<double>(count));
            reported = corner;
        }
    }
    model_->noteScale(tolerance_);
}

}  // namespace Zuv::Fbx

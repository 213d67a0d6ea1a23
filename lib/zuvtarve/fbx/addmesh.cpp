#include <array>
#include <cmath>

#include "zuvcore/widestring.h"
#include "zuvtarve/fbx/reader.h"

namespace Zuv::Fbx {

namespace {

template <int N>
bool TakeEntry(const std::vector<double>& list, std::int64_t entry, double (&values)[N]) {
    if (entry < 0 || entry >= std::ssize(list) / N) return false;
    for (int i = 0; i < N; ++i) values[i] = list[entry * N + i];
    return true;
}

std::vector<const Object*> PartsOfKind(const Object& node, std::string_view kind) {
    std::vector<const Object*> result;
    for (const Link& part : node.parts)
        if (part.object->kind == kind) result.push_back(part.object);
    return result;
}

}  // namespace

void FbxReader::addMesh(const Object& node, const Object& shape, Mesh mesh) {
    if (mesh.points.empty()) return;
    const Placement offset = Evaluator::geometricOffset(node);
    const Placement placement = offset * evaluator_.placement(node);
    // How normals turn with the points, where bones move them.
    std::vector<Matrix<3>> turns =
        Deform(mesh.points, {node, shape, offset, placement}, evaluator_, folder_, checkpoint_);
    for (Matrix<3>& turn : turns) turn = Placement{turn, {}}.inverse().axes.transposed();
    for (Point<3>& point : mesh.points) point = placement(point);

    // Normals stay upright on surfaces that are stretched. In a mirror image corners run the other way round.
    const Matrix<3> normalAxes = placement.inverse().axes.transposed();
    const bool mirrored = placement.axes.determinant() < 0;

    const std::vector<const Object*> materials = PartsOfKind(node, "Material");
    const std::vector<const Object*> textures = PartsOfKind(node, "Texture");
    if (mesh.materialIndex.mapping == LayerIndex::None && !materials.empty())
        mesh.materialIndex.mapping = LayerIndex::AllSame;
    const Object *material = nullptr, *texture = nullptr;
    std::optional<int> missingMaterial;
    std::wstring name = L"DEFAULT";
    const Surface* surface = nullptr;
    bool surfaceIsCurrent = false;

    const auto settle = [&](std::int64_t point, std::int64_t corner, std::int64_t polygon) {
        if (const std::int64_t at = mesh.textureIndex.entry(point, corner, polygon);
            at >= 0 && at < std::ssize(textures) && texture != textures[at]) {
            texture = textures[at];
            surfaceIsCurrent = false;
        }
        if (mesh.materialIndex.mapping == LayerIndex::None) return;
        const std::int64_t at = mesh.materialIndex.entry(point, corner, polygon);
        if (at >= 0 && at < std::ssize(materials)) {
            if (material == materials[at]) return;
            material = materials[at];
            surfaceIsCurrent = false;
        } else if (mesh.materialIndex.mapping == LayerIndex::ByPolygon && missingMaterial != at) {
            missingMaterial = static_cast<int>(at);
            if (!surface) name = nameForMissing(node, *missingMaterial);
        }
    };

    PolygonCutter cutter(checkpoint_);
    std::vector<Point<3>> polygon;
    std::vector<std::int64_t> points;
    std::int64_t polygonNumber = 0, start = 0, reported = 0;
    const std::int64_t count = std::ssize(mesh.corners);
    for (std::int64_t end = 0; end < count; ++end) {
        const std::int32_t mark = mesh.corners[end];
        points.push_back(mark < 0 ? -1 - std::int64_t(mark) : mark);
        if (mark >= 0) continue;

        const std::int64_t first = start, number = polygonNumber++;
        start = end + 1;
        if (end - reported > 30000) {
            progressed(static_cast<double>(end) / static_cast<double>(count));
            reported = end;
        }
        polygon.clear();
        bool sound = true;
        for (std::int64_t point : points) {
            sound = sound && point < std::ssize(mesh.points);
            if (sound) polygon.push_back(mesh.points[point]);
        }
        if (sound && points.size() >= 3) {
            settle(points[0], first, number);
            if (!surfaceIsCurrent && (material || texture)) {
                surface = &surfaceFor(material, texture, name);
                name = surface->name;
                surfaceIsCurrent = true;
            }

            for (const PolygonCutter::Corners& triangle : cutter.cut(polygon)) {
                const int corners[3] = {triangle.a, mirrored ? triangle.c : triangle.b,
                                        mirrored ? triangle.b : triangle.c};
                std::array<Point<3>, 3> places;
                std::array<Vector<3>, 3> normals;
                std::array<const Vector<3>*, 3> normalsThere{};
                std::array<Vector<3>, 3> uvs;
                bool textured = surface && surface->texture;
                for (int i = 0; i < 3; ++i) {
                    const std::int64_t point = points[corners[i]], corner = first + corners[i];
                    places[i] = polygon[corners[i]];
                    double normal[3], uv[2] = {};
                    if (!mesh.normals.empty() &&
                        TakeEntry(mesh.normals, mesh.normalIndex.entry(point, corner, number), normal)) {
                        const Vector<3> own = {normal[0], normal[1], normal[2]};
                        normals[i] = (turns.empty() ? own : own * turns[point]) * normalAxes;
                        if (dot(normals[i], normals[i]) > 0) normalsThere[i] = &normals[i];
                    }
                    if (textured) {
                        textured = TakeEntry(mesh.uvs, mesh.uvIndex.entry(point, corner, number), uv);
                        uvs[i] = {uv[0], uv[1], 0};
                    }
                }
                model_->addTriangle(
                    places, normalsThere, name,
                    textured ? surface->texture->makeReference(TextureTransform(1, places, uvs)) : nullptr);
            }
        }
        points.clear();
    }
    model_->noteScale(tolerance_);
}

}  // namespace Zuv::Fbx

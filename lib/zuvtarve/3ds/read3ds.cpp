#include "zuvtarve/3ds/read3ds.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "platform/files.h"
#include "solids/surface.h"
#include "zuvtarve/3ds/chunks.h"
#include "zuvtarve/3ds/placement.h"
#include "zuvtarve/3ds/texturetags.h"
#include "zuvtarve/errors.h"
#include "zuvtarve/filereason.h"
#include "zuvtarve/imagetexture.h"

namespace Zuv {

namespace {

using Studio::NameText;

// Surfaces take whatever lies nearer than one unit for the same place.
constexpr double WorkingScale = 10000;

Point<3> ToPoint(const Studio::Triple& t) { return {t.x, t.y, t.z}; }
Rgb ToRgb(const Studio::Colour& colour) {
    const auto [red, green, blue] = colour.value();
    return {red, green, blue};
}

Studio::File ReadFile(const std::filesystem::path& path) {
    std::string contents;
    if (const Platform::Status error = Platform::readFile(path, contents))
        throw BadFile(18, L"Could not open file\n%ls", FileReason(error), path);
    try {
        return Studio::Read(contents);
    } catch (const Studio::ChunkError& error) {
        using Studio::ChunkId;
        static constexpr struct {
            ChunkId in;
            int code;
            const wchar_t* text;
        } failures[] = {
            {ChunkId::Mesh, 24, L"Could not read mesh\n%ls"},
            {ChunkId::Camera, 27, L"Could not read camera\n%ls"},
            {ChunkId::Node, 24, L"Could not read object\n%ls"},
            {ChunkId::Scene, 21, L"Could not get mesh set\n%ls"},
        };
        for (const auto& failure : failures)
            if (error.inside(failure.in)) throw BadFile(failure.code, failure.text, error.wideWhat(), path);
        throw BadFile(20, L"Could not create database\n%ls", error.wideWhat(), path);
    }
}

class Reader3ds {
public:
    Reader3ds(const std::filesystem::path& path, Reporter& reporter, bool ignoreMaterialGroups)
        : path_(path), reporter_(reporter), ignoreGroups(ignoreMaterialGroups), file(ReadFile(path)) {}

    Handle<SmoothModel> read() {
        if (file.scene.masterScale) model->setUnits({*file.scene.masterScale, Inch});
        readAmbientLight();
        readMaterials();
        readObjects();
        for (const Studio::Object& object : file.scene.objects)
            if (object.camera) readCamera(object);
        model->finishModel();
        return model;
    }

private:
    void readAmbientLight() {
        if (!file.scene.ambient) return;
        const Rgb colour = ToRgb(*file.scene.ambient);
        if (!(colour.red * colour.red + colour.green * colour.green + colour.blue * colour.blue > 0)) return;
        ModelLight light;
        light.kind = 0;
        light.colour = colour;
        light.castsShadows = false;
        light.position = {colour.red, colour.green, colour.blue};
        model->lights.push_back(light);
    }

    void readMaterials() {
        const std::filesystem::path folder = path_.parent_path();
        std::unordered_map<std::string, Handle<TextureData>> textures;  // by the file's name
        for (const Studio::Material& material : file.scene.materials) {
            MaterialOfFile& known = materials[NameText(material.name)];
            known.colour = ToRgb(material.diffuse);
            if (!material.texture) continue;
            const auto [texture, isNew] = textures.try_emplace(material.texture->file);
            if (isNew)
                texture->second =
                    ImageTexture::load(FindTextureFile(folder, NameText(material.texture->file)));
            if (texture->second) known.texture = texture->second;
        }
    }

    void readObjects() {
        std::unordered_map<std::string_view, const Studio::Object*> meshes;
        std::vector<std::pair<const Studio::Object*, NonUniformTransform<3>>> placed;
        for (const Studio::Object& object : file.scene.objects)
            if (object.mesh) meshes.try_emplace(object.name, &object);

        if (file.keyFrames && !file.keyFrames->nodes.empty()) {
            Studio::Placement placement(file.keyFrames->nodes);
            for (const Studio::Node& node : file.keyFrames->nodes)
                if (const auto found = meshes.find(node.header.object); found != meshes.end())
                    placed.emplace_back(found->second, placement.of(node, *found->second->mesh));
        } else {
            for (const Studio::Object& object : file.scene.objects)
                if (object.mesh) placed.emplace_back(&object, NonUniformTransform<3>());
        }
        std::erase_if(placed, [](const auto& item) { return item.first->hidden || item.first->matte; });

        steps = placed.size();
        for (const auto& [object, placement] : placed) {
            readMesh(*object, placement);
            ++step;
        }
    }

    // Of the mesh that is being read.
    void report(double fraction) { reporter_.report(0, 0, (step + fraction) / steps); }

    void readMesh(const Studio::Object& object, const NonUniformTransform<3>& placement) {
        const Studio::Mesh& mesh = *object.mesh;
        const Studio::FaceList& triangles = mesh.triangles;
        const std::wstring name = NameText(object.name);
        const Quark ownMaterial(name.empty() ? L"DEFAULT" : name);
        registerMaterial(ownMaterial);

        NonUniformTransform<3> toSurface = placement;
        toSurface.postMultiply(UniformTransform<3>::makeScaling(WorkingScale));
        std::vector<Point<3>> positions;
        positions.reserve(mesh.vertices.size());
        for (const Studio::Triple& vertex : mesh.vertices) {
            if (positions.size() % 256 == 0) report(0.5 * positions.size() / mesh.vertices.size());
            positions.push_back(toSurface.preMultiply(ToPoint(vertex)));
        }

        auto surface = KSTNSurface::create();
        PointLocator locator;
        std::vector<Clump::PointRef> points(positions.size());
        TextureTagMap tags;
        std::vector<Clump::FaceRef> faces;
        faces.reserve(triangles.faces.size());
        const bool mirrored = placement.isReflection();  // what was outside stays so
        const bool textured = mesh.textureVertices.size() == mesh.vertices.size();
        for (const Studio::Face& face : triangles.faces) {
            const std::size_t k = faces.size();
            if (k % 64 == 0) report(0.5 + 0.5 * k / triangles.faces.size());
            std::array<Point<3>, 3> corners;
            std::array<Vector<3>, 3> coordinates;
            for (int i = 0; i < 3; ++i) {
                const std::size_t corner = face.corners[i];
                if (corner >= positions.size())
                    throw BadFile(33, L"Vertex index out of range in mesh %ls", name, path_);
                corners[i] = positions[corner];
                if (textured)
                    coordinates[i] = {mesh.textureVertices[corner].u, mesh.textureVertices[corner].v, 0};
            }
            const std::uint32_t smoothing = k < triangles.smoothing.size() ? triangles.smoothing[k] : 0;
            const std::uint32_t tag = tags.add(
                smoothing ? static_cast<std::int32_t>(smoothing) : -1,
                textured ? TextureTransform(WorkingScale, corners, coordinates) : NonUniformTransform<3>());
            faces.push_back(surface->addFace(ownMaterial, tag));
            if (!std::ranges::all_of(corners, isPlace)) continue;

            std::array<Clump::PointRef, 3> loop;
            for (int i = 0; i < 3; ++i) {
                Clump::PointRef& point = points[face.corners[i]];
                if (!point) point = surface->findOrAddPoint(locator, corners[i]);
                loop[i] = point;
            }
            if (mirrored) std::swap(loop[1], loop[2]);
            surface->addLoopByRefs(faces.back(), loop);
        }
        if (!ignoreGroups) assignMaterials(triangles.groups, faces, name);

        surface->consolidate();
        surface->pairEdges();
        for (auto& face : surface->faces())
            for (auto& loop : face.loops())
                for (auto& edge : loop.edges()) edge.setSmooth(true);
        model->addClump(surface->clump(), true, {}, 1 / WorkingScale, tags);
    }

    void assignMaterials(const std::vector<Studio::MaterialGroup>& groups,
                         const std::vector<Clump::FaceRef>& faces, const std::wstring& mesh) {
        for (const Studio::MaterialGroup& group : groups) {
            if (group.material.empty() || group.faces.empty()) continue;
            const Quark material(NameText(group.material));
            registerMaterial(material);
            for (const std::uint16_t face : group.faces) {
                if (face >= faces.size())
                    throw BadFile(34, L"Face index out of range in mesh %ls", mesh, path_);
                faces[face]->matstyle = material;
            }
        }
    }

    // Gives the model what the file says of a material. What it doesn't know, the model invents.
    void registerMaterial(Quark material) {
        const std::wstring name = material.text();
        const auto known = materials.find(name);
        if (known != materials.end() && !model->materials().contains(name))
            model->addMaterial(name, known->second.colour, false, true, known->second.texture);
    }

    void readCamera(const Studio::Object& object) {
        const Studio::Camera& camera = *object.camera;
        constexpr double halfDegree = 0.5 * 0.017453292519943295;
        NamedView view;
        view.name = NameText(object.name);
        view.eye = ToPoint(camera.position);
        view.direction = ToVector(ToPoint(camera.target));
        view.halfSize = std::tan(camera.fieldOfView() * halfDegree);
        model->views.push_back(view);
    }

    // Whether it can be counted with. Others belong to damaged files.
    static bool isPlace(const Point<3>& p) {
        constexpr double farthest = 1e30;
        return std::abs(p.x) < farthest && std::abs(p.y) < farthest && std::abs(p.z) < farthest;
    }

    struct MaterialOfFile {
        Rgb colour;
        Handle<TextureData> texture;
    };

    const std::filesystem::path& path_;
    Reporter& reporter_;
    const bool ignoreGroups;
    const Studio::File file;
    Handle<SmoothModel> model = NewSmoothModel();
    std::unordered_map<std::wstring, MaterialOfFile> materials;
    std::size_t steps = 0, step = 0;
};

}  // namespace

Handle<SmoothModel> ReadModel3ds(const std::filesystem::path& file, Reporter& reporter,
                                 bool ignoreMaterialGroups) {
    return Reader3ds(file, reporter, ignoreMaterialGroups).read();
}

}  // namespace Zuv

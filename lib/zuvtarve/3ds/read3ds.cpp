/*
 * Reads a 3D Studio file into a SmoothModel in two stages. ReadFile parses the whole file into
 * records and turns errors into BadFile; Reader3ds then builds the model from them. Materials are
 * read before objects, because meshes ask whether there are textures and look their materials up
 * by name. Meshes take their places from the key frames and go through a MeshSurface one by one;
 * finishModel has to wait until everything is in.
 */
#include "zuvtarve/3ds/read3ds.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <unordered_map>

#include "platform/files.h"
#include "zuvtarve/3ds/chunks.h"
#include "zuvtarve/3ds/meshsurface.h"
#include "zuvtarve/3ds/placement.h"
#include "zuvtarve/errors.h"
#include "zuvtarve/filereason.h"
#include "zuvtarve/imagetexture.h"
#include "zuvtarve/upright.h"

namespace Zuv {

namespace {

using Studio::NameText;

Point<3> ToPoint(const Studio::Triple& t) { return {t.x, t.y, t.z}; }
Rgb ToRgb(const Studio::Colour& colour) {
    const auto [red, green, blue] = colour.value();
    return {red, green, blue};
}

// Files have the length of their unit only roughly: far from the origin it matters that a metre is a metre.
double ExactInches(double inches) {
    constexpr double rough = 1e-6;
    // Turns 39.3701 into 1000 / 25.4 = 39.37007874, a metre. The two differ by about 5 parts in
    // ten million, which at five million metres from the origin is more than two metres. What fits
    // no unit stays as it is.
    for (const double factor : {1, 10, 100})  // a decimetre is ten centimetres
        for (std::int32_t unit = Micrometre; unit < LengthUnitCount; ++unit) {
            const double exact = factor * MillimetresPerUnit(unit) / MillimetresPerUnit(Inch);
            if (std::abs(inches / exact - 1) < rough) return exact;
        }
    return inches;
}

Studio::File ReadFile(const std::filesystem::path& path) {
    std::string contents;
    if (const Platform::Status error = Platform::readFile(path, contents))
        throw BadFile(18, L"Could not open file\n%ls", FileReason(error), path);
    try {
        return Studio::Read(contents);
    } catch (const Studio::ChunkError& error) {
        using Studio::ChunkId;
        // The first entry that fits is taken, so Scene has to stay last: meshes and cameras lie
        // inside it, and their errors would be reported as the scene's.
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
    // Reads the file at once, so a bad one throws before a model is made. The path and the
    // reporter are kept by reference and must outlive the reader.
    Reader3ds(const std::filesystem::path& path, Reporter& reporter, bool ignoreMaterialGroups)
        : path_(path), reporter_(reporter), ignoreGroups(ignoreMaterialGroups), file(ReadFile(path)) {}

    Handle<SmoothModel> read() {
        // A scale that is missing, zero, negative or not finite leaves the model's units alone.
        if (const double scale = file.scene.masterScale.value_or(0); scale > 0 && std::isfinite(scale))
            model->setUnits({ExactInches(scale), Inch});
        readAmbientLight();
        readMaterials();
        readObjects();
        for (const Studio::Object& object : file.scene.objects)
            if (object.camera) readCamera(object);
        model->finishModel();
        return model;
    }
    const LeftOut& leftOut() const { return leftOut_; }

private:
    void readAmbientLight() {
        if (!file.scene.ambient) return;
        const Rgb colour = ToRgb(*file.scene.ambient);
        // Put as a negation so that NAN leaves here just as black does.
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
            // Materials of one name share an entry: the last colour counts, and an earlier picture
            // stays if the later material names none.
            MaterialOfFile& known = materials[NameText(material.name)];
            known.colour = ToRgb(material.diffuse);
            if (!material.texture) continue;
            const auto [texture, isNew] = textures.try_emplace(material.texture->file);
            // A picture that could not be loaded keeps its empty handle in the map, so it is
            // looked for once and not again for the next material.
            if (isNew)
                texture->second =
                    ImageTexture::load(FindTextureFile(folder, NameText(material.texture->file)));
            known.texture = texture->second;
            known.picture = NameText(material.texture->file);
            hasTextures |= bool(known.texture);
        }
    }

    void readObjects() {
        // Names are short: cut off, several become one. Then each node takes the next mesh, and the last
        // stands wherever nodes are left.
        std::unordered_map<std::string_view, std::vector<const Studio::Object*>>
            meshes;  // the next at the end
        std::vector<std::pair<const Studio::Object*, NonUniformTransform<3>>> placed;
        // Goes backwards so that back() is the first mesh of its name in the file. Two meshes A
        // and B of one name with three nodes are placed as A, B, B. The keys are views of names in
        // file, which is const.
        for (const Studio::Object& object : file.scene.objects | std::views::reverse)
            if (object.mesh) meshes[object.name].push_back(&object);

        // When there are nodes, a mesh that none of them names is left out.
        if (file.keyFrames && !file.keyFrames->nodes.empty()) {
            Studio::Placement placement(file.keyFrames->nodes);
            for (const Studio::Node& node : file.keyFrames->nodes)
                if (const auto found = meshes.find(node.header.object); found != meshes.end()) {
                    std::vector<const Studio::Object*>& left = found->second;
                    placed.emplace_back(left.back(), placement.of(node, *left.back()->mesh));
                    if (left.size() > 1) left.pop_back();
                }
        } else {
            for (const Studio::Object& object : file.scene.objects)
                if (object.mesh) placed.emplace_back(&object, NonUniformTransform<3>());
        }
        // Has to wait until the nodes have taken their meshes: a hidden mesh uses up its node, or
        // the next of that name would take its place.
        std::erase_if(placed, [](const auto& item) { return item.first->hidden || item.first->matte; });

        // With four meshes the second one starts at 0.25 and its faces at 0.375. Without any,
        // nothing calls report, which divides by steps.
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
        const std::wstring name = NameText(object.name);
        const Quark ownMaterial(name.empty() ? L"DEFAULT" : name);
        registerMaterial(ownMaterial);

        MeshSurface surface(mesh, placement, hasTextures);
        for (std::size_t i = 0; i < mesh.vertices.size(); ++i) {
            if (i % 256 == 0) report(0.5 * i / mesh.vertices.size());
            surface.addVertex(mesh.vertices[i]);
        }
        const std::vector<Studio::Face>& faces = mesh.triangles.faces;
        for (std::size_t i = 0; i < faces.size(); ++i) {
            if (i % 64 == 0) report(0.5 + 0.5 * i / faces.size());
            if (!surface.addFace(faces[i], ownMaterial))
                throw BadFile(33, L"Vertex index out of range in mesh %ls", name, path_);
        }
        // Comes after all faces, which begin with the mesh's own material. A face in several
        // groups keeps the last one's. The indices of groups that are passed over are not checked.
        for (const Studio::MaterialGroup& group : mesh.triangles.groups) {
            if (ignoreGroups || group.material.empty() || group.faces.empty()) continue;
            const Quark material(NameText(group.material));
            registerMaterial(material);
            for (const std::uint16_t face : group.faces)
                if (!surface.setMaterial(face, material))
                    throw BadFile(34, L"Face index out of range in mesh %ls", name, path_);
        }
        // Progress stands at the mesh's end meanwhile, but each call gives the reporter a chance
        // to throw.
        surface.addTo(*model, [this] { report(1); });
    }

    // Gives the model what the file says of a material. What it doesn't know, the model invents.
    void registerMaterial(Quark itsName) {
        const std::wstring name = itsName.text();
        const auto known = materials.find(name);
        if (known == materials.end() || model->materials().contains(name)) return;
        const MaterialOfFile& material = known->second;
        model->addMaterial(name, material.colour, false, true, material.texture);
        // Noted here and not in readMaterials, so a picture counts as missing only when a mesh
        // asks for its material.
        if (!material.texture) leftOut_.addPicture(material.picture);
    }

    void readCamera(const Studio::Object& object) {
        const Studio::Camera& camera = *object.camera;
        // Half the angle, in radians: the 48 degrees of a 50 millimetre lens make a halfSize of
        // tan(24°) = 0.445.
        constexpr double halfDegree = 0.5 * 0.017453292519943295;
        NamedView view;
        view.name = NameText(object.name);
        view.eye = ToPoint(camera.position);
        // The point looked at, not a difference. For a camera at (9, 9, 30) with its target at
        // (9.00001, 9, 0) it becomes (9, 9, 0), so that a rounding error doesn't choose the
        // bearing.
        view.direction = ToVector(ToPoint(camera.target));
        // Who looks straight down sees north at the top.
        if (IsUpright(view.direction - ToVector(view.eye)))
            view.direction = {view.eye.x, view.eye.y, view.direction.z};
        view.halfSize = std::tan(camera.fieldOfView() * halfDegree);
        if (IsPlace(view.eye) && IsPlace(Zuv::ToPoint(view.direction))) model->views.push_back(view);
    }

    struct MaterialOfFile {
        Rgb colour;
        Handle<TextureData> texture;  // none when the picture is missing
        std::wstring picture;
    };

    const std::filesystem::path& path_;
    Reporter& reporter_;
    const bool ignoreGroups;
    const Studio::File file;
    Handle<SmoothModel> model = NewSmoothModel();
    LeftOut leftOut_;
    std::unordered_map<std::wstring, MaterialOfFile> materials;
    bool hasTextures = false;
    std::size_t steps = 0, step = 0;
};

}  // namespace

// leftOut is written only after a successful read; when something throws, it stays as it was.
Handle<SmoothModel> ReadModel3ds(const std::filesystem::path& file, Reporter& reporter,
                                 bool ignoreMaterialGroups, LeftOut* leftOut) {
    Reader3ds reader(file, reporter, ignoreMaterialGroups);
    Handle<SmoothModel> model = reader.read();
    if (leftOut) *leftOut = reader.leftOut();
    return model;
}

}  // namespace Zuv

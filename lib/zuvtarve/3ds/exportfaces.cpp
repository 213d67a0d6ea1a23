/*
 * Writes the triangles that have one of the wanted materials to a 3D Studio file. exportFaces
 * passes every triangle to FaceExport::add, which numbers vertices and materials in order of first
 * use and gathers faces that share normals into groups. FaceExport::file comes after the last add,
 * and only once, because it replaces the groups' numbers in the faces; it fills meshes group by
 * group and adds key frames if the model was moved. Studio::Write then makes the whole contents in
 * memory, and only after that is the file at the path opened.
 */
#include <algorithm>
#include <bit>
#include <numeric>
#include <unordered_map>
#include <unordered_set>

#include "platform/safefile.h"
#include "zuvcore/units.h"
#include "zuvcore/widestring.h"
#include "zuvtarve/3ds/chunks.h"
#include "zuvtarve/errors.h"
#include "zuvtarve/filereason.h"
#include "zuvtarve/smoothmodelimp.h"

// Meshes of the format hold little: a large model becomes several. And its numbers are rough: what lies far
// from the origin is written as if it lay there, with a key frame that moves it to its place.
namespace Zuv {

namespace {

// The format counts a mesh's items in 16 bits. With at most 65535 of them, their indices run from
// 0 to 65534 and fit as well.
constexpr std::size_t MostItems = 65535;  // vertices, or faces, of a mesh
constexpr std::size_t MostGroups = 31;    // that are smooth in themselves, each with a bit of its own
constexpr std::size_t MaterialNameLength = 16, MeshNameLength = 10;

// At most so many bytes, and no part of a character.
std::string Shortened(const std::string& utf8, std::size_t length) {
    // Past this line the text is longer than length, so utf8[length], the first byte to be cut
    // off, exists. While it is a continuation byte, the cut moves back: "abcé" cut to 4 bytes
    // would split the é, and becomes "abc".
    if (utf8.size() <= length) return utf8;
    while (length > 0 && (utf8[length] & 0xC0) == 0x80) --length;
    return utf8.substr(0, length);
}

struct ExportMaterial {
    const Material* material;
    std::string name;
};

struct ExportFace {
    std::array<std::uint32_t, 3> vertices;
    std::array<EdgeKind, 3> edges;
    std::uint32_t group;  // of faces among which light runs on; 0 is none
    std::uint32_t material;
};

// Numbers that are found to stand for the same thing. The smallest speaks for all.
class Groups {
public:
    std::uint32_t add() {
        parents.push_back(static_cast<std::uint32_t>(parents.size()));
        return parents.back();
    }
    // Halves the path on the way: each number visited is hung on its grandparent, so later
    // searches are shorter.
    std::uint32_t root(std::uint32_t group) {
        while (parents[group] != group) group = parents[group] = parents[parents[group]];
        return group;
    }
    // The larger root is hung on the smaller, so no parent is larger than its child and no ring
    // can form. Joining 5 and 2 makes 2 the root of both; joining a group with itself changes
    // nothing.
    std::uint32_t join(std::uint32_t a, std::uint32_t b) {
        a = root(a);
        b = root(b);
        return parents[std::max(a, b)] = std::min(a, b);
    }
    std::size_t size() const { return parents.size(); }

private:
    // The 0 is there from the start to stand for no group, so the first add gives 1.
    std::vector<std::uint32_t> parents{0};
};

// The chosen part of a model, as the format sees it.
class FaceExport {
public:
    // Vertices are written as seen from the origin.
    FaceExport(std::span<const Material* const> wanted, const Studio::Triple& itsOrigin)
        : chosen(wanted.begin(), wanted.end()), origin(itsOrigin) {}

    void add(const Triangle& triangle) {
        const Material* material = triangle.face->material;
        if (!chosen.contains(material)) return;
        ExportFace face{.edges = triangle.edges, .group = 0, .material = materialIndex(*material)};
        for (int i = 0; i < 3; ++i) {
            // Corners are told apart by address, not by position. The size before push_back is the
            // index that the new vertex will have.
            const auto [vertex, isNew] = vertexIndex.try_emplace(triangle.corners[i], vertices.size());
            if (isNew) vertices.push_back(triangle.corners[i]);
            face.vertices[i] = vertex->second;
            // A corner without a normal joins nothing, so a face with none at all stays in group
            // 0.
            if (const Vector<3>* normal = triangle.normals[i]) joinGroup(face, vertex->second, normal);
        }
        faces.push_back(face);
    }
    bool isEmpty() const { return faces.empty(); }

    Studio::File file(const ModelUnits& units) {
        constexpr double millimetresPerInch = 25.4;
        Studio::File file;
        // If a unit is 25.4 millimetres and the factor is 1, the scale is 1; for a unit of 1
        // millimetre it is about 0.039.
        file.scene.masterScale =
            static_cast<float>(MillimetresPerUnit(units.unit) / millimetresPerInch * units.factor);
        for (const ExportMaterial& material : materials) {
            const Rgb& colour = material.material->colour;
            file.scene.materials.push_back(
                {material.name,
                 {.real = Studio::Colour::Real{float(colour.red), float(colour.green), float(colour.blue)}}});
        }
        // Points into the local file, so it mustn't be used once this method has returned.
        scene = &file.scene;
        splitIntoMeshes();
        // This must follow splitIntoMeshes, since each mesh in the scene gets a node by its name.
        if (origin.x != 0 || origin.y != 0 || origin.z != 0) file.keyFrames = movedToOrigin();
        return file;
    }

private:
    std::uint32_t materialIndex(const Material& material) {
        const auto [index, isNew] = materialIndices.try_emplace(&material, materials.size());
        if (isNew) {
            const std::string name = WideToUtf8(material.name);
            // Ten bytes, a space and up to five digits stay within the 16. If two materials are
            // called "Painted steel door", the first becomes "Painted steel do" and the second
            // "Painted st 1".
            constexpr std::size_t withNumber = 10;
            std::string candidate = Shortened(name, MaterialNameLength);
            for (int n = 1; !materialNames.insert(candidate).second; ++n)
                candidate = Shortened(name, withNumber) + " " + std::to_string(n);
            materials.push_back({&material, candidate});
        }
        return index->second;
    }

    // Faces that share a normal at a vertex belong to one group.
    void joinGroup(ExportFace& face, std::uint32_t vertex, const Vector<3>* normal) {
        const auto [group, isNew] = groupThere.try_emplace({vertex, normal}, 0);
        if (isNew)
            group->second = face.group ? face.group : groups.add();
        else if (face.group)
            group->second = groups.join(group->second, face.group);
        face.group = group->second;
    }

    // The faces of each group; first those that belong to none, or are alone in theirs.
    std::vector<std::vector<std::uint32_t>> sortedFaces() {
        // Only groups of two or more faces get a new number, in the order of their roots. If roots
        // 1, 4 and 6 have 2, 1 and 2 faces, they become 1, 0 and 2: a face alone has no other to
        // run light to and needs no bit.
        std::vector<std::uint32_t> counts(groups.size()), numbers(groups.size());
        for (ExportFace& face : faces) ++counts[face.group = groups.root(face.group)];
        std::uint32_t last = 0;
        for (std::size_t group = 1; group < counts.size(); ++group)
            if (counts[group] > 1) numbers[group] = ++last;
        std::vector<std::vector<std::uint32_t>> sorted(last + 1);
        for (std::size_t i = 0; i < faces.size(); ++i) {
            faces[i].group = numbers[faces[i].group];
            sorted[faces[i].group].push_back(static_cast<std::uint32_t>(i));
        }
        return sorted;
    }

    void splitIntoMeshes() {
        const auto sorted = sortedFaces();
        lastMesh.assign(vertices.size(), 0);
        // Starts with a number that no group has, since 0 is a group here. lastMesh can start with
        // 0, because meshes count from 1.
        std::vector<std::uint32_t> lastGroup(vertices.size(), ~0u);
        for (std::uint32_t group = 0; group < sorted.size(); ++group) {
            const auto& members = sorted[group];
            if (members.empty()) continue;
            // Counts each vertex of the group once, when exchange first finds another group's
            // number there. Vertices that the mesh already holds are counted again, so the sum
            // below may start a new mesh too early but never too late.
            std::size_t corners = 0;
            for (const std::uint32_t face : members)
                for (const std::uint32_t vertex : faces[face].vertices)
                    corners += std::exchange(lastGroup[vertex], group) != group;

            // Group 0 needs no bit and isn't counted. It can only be the first in a mesh, as
            // groups come in rising order.
            const std::size_t smoothGroups = meshGroups.size() - (!meshGroups.empty() && meshGroups[0] == 0);
            if (smoothGroups >= MostGroups || members.size() + meshFaces.size() > MostItems ||
                corners + meshVertices.size() > MostItems) {
                writeMesh();
                meshGroups.clear();
            }
            meshGroups.push_back(group);
            // Such a group doesn't fit even an empty mesh and is split between faces. Before each
            // face there must be room for three new vertices, the most it can bring.
            const bool tooLarge = members.size() > MostItems || corners > MostItems;
            for (const std::uint32_t face : members) {
                if (tooLarge && (meshFaces.size() + 1 > MostItems || meshVertices.size() + 3 > MostItems))
                    writeMesh();
                meshFaces.push_back(face);
                for (const std::uint32_t vertex : faces[face].vertices)
                    if (std::exchange(lastMesh[vertex], meshNumber) != meshNumber)
                        meshVertices.push_back(vertex);
            }
        }
        writeMesh();
    }

    Studio::KeyFrames movedToOrigin() const {
        Studio::KeyFrames frames;
        for (const Studio::Object& mesh : scene->objects) {
            Studio::Node& node = frames.nodes.emplace_back();
            node.number = static_cast<std::uint16_t>(frames.nodes.size() - 1);
            node.header.object = mesh.name;
            // The same origin that writeMesh takes from every vertex, so the two cancel out.
            node.position.first = origin;
        }
        return frames;
    }

    void writeMesh() {
        if (meshFaces.empty()) return;
        // Faces were gathered by group; sorting puts them back in the order in which they were
        // added, and vertices in the order of first use.
        std::ranges::sort(meshFaces);
        std::ranges::sort(meshVertices);
        Studio::Mesh mesh;
        std::vector<std::uint16_t>& number = vertexNumbers;
        // Shared by all meshes. Numbers from earlier ones stay in it, but only entries set just
        // below are read for this mesh.
        number.resize(vertices.size());
        for (const std::uint32_t vertex : meshVertices) {
            number[vertex] = static_cast<std::uint16_t>(mesh.vertices.size());
            const Point<3>& at = vertices[vertex]->position;
            // Subtracting before the cast keeps the detail: a float near 1000000 moves in steps of
            // 0.0625, so 1000000.03 would lose its fraction, while 0.03 keeps it.
            mesh.vertices.push_back({float(at.x - origin.x), float(at.y - origin.y), float(at.z - origin.z)});
        }

        const bool smooth = meshGroups.size() > 1 || meshGroups[0] != 0;
        std::unordered_map<std::uint32_t, std::uint32_t> bits;
        // The size before the insertion gives the bit: the groups get 1, 2, 4 and so on, and the
        // 31st gets 1 << 30.
        for (const std::uint32_t group : meshGroups)
            if (group != 0) bits.emplace(group, 1u << bits.size());

        std::vector<std::vector<std::uint16_t>> byMaterial(materials.size());
        for (const std::uint32_t index : meshFaces) {
            const ExportFace& face = faces[index];
            // Taken before emplace_back, the size is the number of the face about to be added.
            byMaterial[face.material].push_back(static_cast<std::uint16_t>(mesh.triangles.faces.size()));
            Studio::Face& written = mesh.triangles.faces.emplace_back();
            for (int i = 0; i < 3; ++i) {
                written.corners[i] = number[face.vertices[i]];
                // The edges 0, 1 and 2 have the bits 4, 2 and 1, so a face bounded on all sides
                // gets 7.
                if (face.edges[i] == EdgeKind::Boundary) written.visibleEdges |= 4 >> i;
            }
            // One entry for each face, in the same order, or no list at all if the mesh holds
            // group 0 alone.
            if (smooth) mesh.triangles.smoothing.push_back(face.group ? bits.at(face.group) : 0);
        }
        for (std::size_t i = 0; i < materials.size(); ++i)
            if (!byMaterial[i].empty())
                mesh.triangles.groups.push_back({materials[i].name, std::move(byMaterial[i])});

        // Counting up also puts lastMesh out of date, so vertices shared with this mesh are listed
        // again in the next.
        const std::string name = "mesh " + std::to_string(meshNumber++);
        scene->objects.push_back({.name = Shortened(name, MeshNameLength), .mesh = std::move(mesh)});
        // meshGroups is kept, because a group that was split goes on in the next mesh;
        // splitIntoMeshes clears it when another group starts one.
        meshFaces.clear();
        meshVertices.clear();
    }

    struct AtVertex {
        std::uint32_t vertex;
        const Vector<3>* normal;
        friend bool operator==(const AtVertex&, const AtVertex&) = default;
    };
    struct AtVertexHash {
        std::size_t operator()(const AtVertex& at) const {
            return std::hash<const void*>()(at.normal) * 31 + at.vertex * 0x9E3779B97F4A7C15u;
        }
    };

    const std::unordered_set<const Material*> chosen;
    const Studio::Triple origin;
    std::unordered_map<const Material*, std::uint32_t> materialIndices;
    std::unordered_set<std::string> materialNames;
    std::vector<ExportMaterial> materials;
    std::unordered_map<const TriVertex*, std::uint32_t> vertexIndex;
    std::vector<const TriVertex*> vertices;  // in order of first use
    std::unordered_map<AtVertex, std::uint32_t, AtVertexHash> groupThere;
    Groups groups;
    std::vector<ExportFace> faces;

    // The mesh that is being filled, and where it goes.
    Studio::Scene* scene = nullptr;
    std::uint32_t meshNumber = 1;
    std::vector<std::uint32_t> meshGroups, meshFaces, meshVertices;
    std::vector<std::uint32_t> lastMesh;  // that each vertex is in
    std::vector<std::uint16_t> vertexNumbers;
};

// With a radius of 2, a centre up to 200 away leaves the model where it is, and one at 201 becomes
// the origin. The rounding to float does no harm, as the rounded value is both subtracted and
// written to the nodes.
Studio::Triple OriginFor(const Point<3>& centre, double radius) {
    constexpr double far = 100;  // radii; from there on, floats would cost two digits of a detail's place
    if (ToVector(centre).length() <= far * radius) return {};
    return {float(centre.x), float(centre.y), float(centre.z)};
}

}  // namespace

bool SmoothModelImp::exportFaces(std::span<const Material* const> materials,
                                 const std::filesystem::path& path) const {
    FaceExport faces(materials, OriginFor(centre, radius_));
    for (const Triangle& triangle : triangles_) faces.add(triangle);
    // With nothing to write, the answer is false and the path isn't touched.
    if (faces.isEmpty()) return false;

    std::string contents;
    try {
        // This comes before the file is opened, so a model that the format can't hold ends in an
        // ExportError with no file begun.
        contents = Studio::Write(faces.file(units_));
    } catch (const Studio::ChunkError& error) {
        throw ExportError(56, L"Error in model export\n%ls", error.wideWhat());
    }
    Platform::SafeFile file(path);
    if (file.status()) throw BadFile(18, L"Could not open file\n%ls", FileReason(file.status()), path);
    file.write(contents);
    if (const Platform::Status error = file.commit())
        throw BadFile(57, L"Could not write database\n%ls", FileReason(error), path);
    return true;
}

}  // namespace Zuv

// Opening a 3D Studio file of a million triangles, against assimp with joined corners and smooth normals.
#include <assimp/postprocess.h>
#include <assimp/Importer.hpp>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <numeric>

#include "platform/imagefile.h"
#include "ratio.h"
#include "zuvtarve/3ds/chunks.h"
#include "zuvtarve/3ds/read3ds.h"

using namespace Zuv;

namespace {

// Writes a 3D Studio file of 16 hilly meshes side by side, then times ReadModel3ds against assimp
// on that same file. Each mesh has 2 * 181 * 181 = 65,522 triangles, which makes 1,048,352 in all.
// The land is split into meshes because corners and faces are numbered with 16 bits here. With a
// texture, a picture is written beside the model, and texture coordinates, a material and its
// groups are added.
constexpr int Meshes = 16, Squares = 181;  // along each side of a mesh

// Rolling land, bare or with a picture on it.
std::filesystem::path WrittenFile(bool textured) {
    // Holds both the model and its picture, as the material names the picture without a folder.
    const std::filesystem::path folder = std::filesystem::temp_directory_path();
    Studio::File file;
    for (int part = 0; part < Meshes; ++part) {
        Studio::Mesh mesh;
        // Row by row, which at() below relies on. Mesh 1 starts at x = 181, where mesh 0 ends, but
        // the height depends on x within the mesh, so all have the same relief.
        for (int y = 0; y <= Squares; ++y)
            for (int x = 0; x <= Squares; ++x)
                mesh.vertices.push_back(
                    {float(x + part * Squares), float(y), 5 * std::sin(x * 0.1f) * std::cos(y * 0.07f)});
        // One for each corner, in the same order. Across mesh number part they run from part to
        // part + 1, and from 0 to 1 along y.
        if (textured) {
            for (const Studio::Triple& vertex : mesh.vertices)
                mesh.textureVertices.push_back({vertex.x / Squares, vertex.y / Squares});
        }
        // The number of a corner in its mesh: at(0, 1) is 182, and the last one, at(181, 181), is
        // 33,123, which fits into 16 bits.
        const auto at = [](int x, int y) { return static_cast<std::uint16_t>(y * (Squares + 1) + x); };
        for (int y = 0; y < Squares; ++y)
            for (int x = 0; x < Squares; ++x) {
                // Both triangles of a square share the diagonal from (x, y) to (x + 1, y + 1) and
                // turn the same way.
                mesh.triangles.faces.push_back({{at(x, y), at(x + 1, y), at(x + 1, y + 1)}});
                mesh.triangles.faces.push_back({{at(x, y), at(x + 1, y + 1), at(x, y + 1)}});
            }
        // All faces are in one smoothing group, so the mesh is smooth across every edge.
        mesh.triangles.smoothing.assign(mesh.triangles.faces.size(), 1);
        if (textured) {
            // Every face of the mesh, by number. The last is 65,521, just within 16 bits; with 182
            // squares along a side it would no longer fit.
            std::vector<std::uint16_t> all(mesh.triangles.faces.size());
            std::iota(all.begin(), all.end(), 0);
            mesh.triangles.groups = {{"land", all}};
        }
        file.scene.objects.push_back({.name = "land " + std::to_string(part), .mesh = std::move(mesh)});
    }
    if (textured) {
        using Platform::operator""_code;
        // Static, so that the pixel outlives the image that is laid over it.
        static constexpr std::uint32_t green = 0xFF40A040;
        Platform::ImageExporter("PNGf"_code, folder / "land.png")
            .write(Platform::Image::over(&green, {.width = 1, .height = 1}, [] {}));
        // The name must be the one that the groups of the meshes use.
        file.scene.materials = {{.name = "land", .texture = Studio::TextureMap{"land.png"}}};
    }
    const auto path = folder / "opening3ds.3ds";
    // The stream is a temporary that closes at the end of this statement, so the file is complete
    // when its path is returned.
    std::ofstream(path, std::ios::binary) << Studio::Write(file);
    return path;
}

void Opening3ds(benchmark::State& state) {
    const std::filesystem::path path = WrittenFile(state.range(0));
    CompareWithPlain(
        state,
        [&] {
            SilentReporter reporter;
            benchmark::DoNotOptimize(ReadModel3ds(path, reporter));
        },
        [&] {
            // Made anew for each run. It owns the scene, so freeing that is part of the time.
            Assimp::Importer importer;
            const auto* scene =
                importer.ReadFile(path, aiProcess_JoinIdenticalVertices | aiProcess_GenSmoothNormals);
            if (!scene) state.SkipWithError(importer.GetErrorString());
        });
    std::filesystem::remove(path);
}
BENCHMARK(Opening3ds)->ArgName("textured")->Arg(0)->Arg(1)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace

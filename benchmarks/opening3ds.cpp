// Opening a 3D Studio file of a million triangles, against assimp with joined corners and smooth normals.
#include <assimp/postprocess.h>
#include <assimp/Importer.hpp>

#include <cmath>
#include <filesystem>
#include <fstream>

#include "ratio.h"
#include "zuvtarve/3ds/chunks.h"
#include "zuvtarve/3ds/read3ds.h"

using namespace Zuv;

namespace {

constexpr int Meshes = 16, Squares = 181;  // along each side of a mesh

// Rolling land.
std::filesystem::path WrittenFile() {
    Studio::File file;
    for (int part = 0; part < Meshes; ++part) {
        Studio::Mesh mesh;
        for (int y = 0; y <= Squares; ++y)
            for (int x = 0; x <= Squares; ++x)
                mesh.vertices.push_back(
                    {float(x + part * Squares), float(y), 5 * std::sin(x * 0.1f) * std::cos(y * 0.07f)});
        const auto at = [](int x, int y) { return static_cast<std::uint16_t>(y * (Squares + 1) + x); };
        for (int y = 0; y < Squares; ++y)
            for (int x = 0; x < Squares; ++x) {
                mesh.triangles.faces.push_back({{at(x, y), at(x + 1, y), at(x + 1, y + 1)}});
                mesh.triangles.faces.push_back({{at(x, y), at(x + 1, y + 1), at(x, y + 1)}});
            }
        mesh.triangles.smoothing.assign(mesh.triangles.faces.size(), 1);
        file.scene.objects.push_back({.name = "land " + std::to_string(part), .mesh = std::move(mesh)});
    }
    const auto path = std::filesystem::temp_directory_path() / "opening3ds.3ds";
    std::ofstream(path, std::ios::binary) << Studio::Write(file);
    return path;
}

void Opening3ds(benchmark::State& state) {
    const std::filesystem::path path = WrittenFile();
    CompareWithPlain(
        state,
        [&] {
            SilentReporter reporter;
            benchmark::DoNotOptimize(ReadModel3ds(path, reporter));
        },
        [&] {
            Assimp::Importer importer;
            const auto* scene =
                importer.ReadFile(path, aiProcess_JoinIdenticalVertices | aiProcess_GenSmoothNormals);
            if (!scene) state.SkipWithError(importer.GetErrorString());
        });
    std::filesystem::remove(path);
}
BENCHMARK(Opening3ds)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace

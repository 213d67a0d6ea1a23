// Opening an FBX file of a million triangles, against assimp with joined corners and smooth normals.
#include <assimp/postprocess.h>
#include <zlib.h>

#include <assimp/Importer.hpp>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <vector>

#include "ratio.h"
#include "zuvtarve/fbx/readfbx.h"
#include "zuvtarve/fbx/testing/binarywriter.h"

using namespace Zuv;

namespace {

using Writer = Fbx::BinaryWriter;

// Makes a compressed array property. The mark has to fit T, such as 'd' for double and 'i' for
// 32-bit integers, as nothing here checks it. The property states the count of numbers, not of
// bytes.
template <class T>
std::string Packed(char mark, const std::vector<T>& numbers) {
    // The most that the compressed data can take. compress2 replaces it with the length really
    // used, to which the string is then cut. Level 1 is zlib's fastest.
    uLongf size = compressBound(numbers.size() * sizeof(T));
    std::string packed(size, 0);
    compress2(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(numbers.data()),
              numbers.size() * sizeof(T), 1);
    packed.resize(size);
    return Writer::list(mark, static_cast<std::uint32_t>(numbers.size()), true, packed);
}

// Rolling land.
std::filesystem::path WrittenFile() {
    // Two triangles for each square: 2 * 708 * 708 = 1,002,528.
    constexpr int squares = 708;  // along each side
    // Points are stored once for each crossing of the grid, normals once for each corner of each
    // triangle.
    std::vector<double> points, normals;
    std::vector<std::int32_t> corners;
    for (int y = 0; y <= squares; ++y)
        for (int x = 0; x <= squares; ++x)
            points.insert(points.end(), {double(x), double(y), 5 * std::sin(x * 0.1) * std::cos(y * 0.07)});
    // Adds one corner and its normal together, which keeps the two lists in step.
    const auto add = [&](int x, int y, bool last) {
        const int point = y * (squares + 1) + x;
        // A negative number ends a polygon: point 710 is written as -711. Taking one more off lets
        // point 0 end one too, as -1.
        corners.push_back(last ? -1 - point : point);
        // The normal of z = f(x, y) is (-df/dx, -df/dy, 1) brought to length 1. The slopes are
        // those of the height above: 5 * 0.1 = 0.5 and 5 * 0.07 = 0.35.
        const double a = -0.5 * std::cos(x * 0.1) * std::cos(y * 0.07),
                     b = 0.35 * std::sin(x * 0.1) * std::sin(y * 0.07), length = std::sqrt(a * a + b * b + 1);
        normals.insert(normals.end(), {a / length, b / length, 1 / length});
    };
    for (int y = 0; y < squares; ++y)
        for (int x = 0; x < squares; ++x) {
            // The commas keep the order of the calls, and only the third corner closes the
            // triangle.
            add(x, y, false), add(x + 1, y, false), add(x + 1, y + 1, true);
            add(x, y, false), add(x + 1, y + 1, false), add(x, y + 1, true);
        }

    // The version, which the header below repeats.
    Writer file(7400);
    const auto text = [&](const char* name, const char* value) {
        file.element(name, 1, Writer::text(value));
    };
    const auto number = [&](const char* name, std::int32_t value) {
        file.element(name, 1, Writer::value('I', value));
    };
    // The three properties that both objects start with, which is why their elements state a count
    // of 3.
    const auto object = [](std::int64_t id, std::string_view name, std::string_view kind) {
        return Writer::value('L', id) + Writer::text(name) + Writer::text(kind);
    };
    file.element("FBXHeaderExtension", 0, "", [&] { number("FBXVersion", 7400); });
    file.element("GlobalSettings", 0, "", [&] { number("Version", 1000); });
    file.element("Objects", 0, "", [&] {
        // The name holds a zero byte, so its length is given: 4 + 2 + 8 = 14. Without it the text
        // would end after "land".
        file.element("Geometry", 3, object(1, std::string_view("land\0\1Geometry", 14), "Mesh"), [&] {
            file.element("Vertices", 1, Packed('d', points));
            file.element("PolygonVertexIndex", 1, Packed('i', corners));
            // The normals are listed directly, one for each entry of PolygonVertexIndex, with no
            // list of indices.
            file.element("LayerElementNormal", 1, Writer::value('I', 0), [&] {
                text("MappingInformationType", "ByPolygonVertex");
                text("ReferenceInformationType", "Direct");
                file.element("Normals", 1, Packed('d', normals));
            });
            // Refers to the normals above by their type and their number, 0.
            file.element("Layer", 1, Writer::value('I', 0), [&] {
                file.element("LayerElement", 0, "", [&] {
                    text("Type", "LayerElementNormal");
                    number("TypedIndex", 0);
                });
            });
        });
        file.element("Model", 3, object(2, std::string_view("land\0\1Model", 11), "Mesh"),
                     [&] { number("Version", 232); });
    });
    // Ties the objects together by their ids: the model, 2, to the root, 0, and the geometry, 1,
    // to the model.
    file.element("Connections", 0, "", [&] {
        const auto connect = [&](std::int64_t part, std::int64_t owner) {
            file.element("C", 3, Writer::text("OO") + Writer::value('L', part) + Writer::value('L', owner));
        };
        connect(2, 0);
        connect(1, 2);
    });
    // Has to come before the bytes are taken.
    file.end();
    const auto path = std::filesystem::temp_directory_path() / "openingfbx.fbx";
    std::ofstream(path, std::ios::binary) << file.bytes;
    return path;
}

void OpeningFbx(benchmark::State& state) {
    const std::filesystem::path path = WrittenFile();
    CompareWithPlain(
        state,
        [&] {
            SilentReporter reporter;
            benchmark::DoNotOptimize(ReadModelFbx(path, reporter));
        },
        [&] {
            // Owns the scene, so each run also pays for freeing it.
            Assimp::Importer importer;
            const auto* scene =
                importer.ReadFile(path, aiProcess_JoinIdenticalVertices | aiProcess_GenSmoothNormals);
            if (!scene) state.SkipWithError(importer.GetErrorString());
        });
    std::filesystem::remove(path);
}
BENCHMARK(OpeningFbx)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace

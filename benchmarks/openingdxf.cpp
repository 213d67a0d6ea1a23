// Opening a drawing of 300,000 faces that share their corners, against a loop that reads the file and parses
// its numbers: into the database, and as a model.
#include <cmath>
#include <filesystem>
#include <fstream>

#include "dwg/database/database.h"
#include "dwg/readmodeldwg.h"
#include "ratio.h"
#include "sumofnumbers.h"

using namespace Zuv;

namespace {

// A ball.
struct WrittenFile {
    // Faces around the ball and from bottom to top: 600 * 500 = 300,000.
    static constexpr int Around = 600, Up = 500;
    const std::filesystem::path path = std::filesystem::temp_directory_path() / "opening.dxf";

    WrittenFile() {
        // Local to the constructor, so the file is flushed and closed before a benchmark reads it.
        std::ofstream file(path);
        // DXF is made of pairs of lines, a group code and then its value.
        file << "  0\nSECTION\n  2\nENTITIES\n";
        for (int j = 0; j < Up; ++j)
            for (int i = 0; i < Around; ++i) {
                file << "  0\n3DFACE\n  8\nclay\n";
                // In order around the face. i + 1 can reach Around and j + 1 can reach Up, so
                // there is one more row of corners than of faces.
                const int corners[][2] = {{i, j}, {i + 1, j}, {i + 1, j + 1}, {i, j + 1}};
                for (int k = 0; k < 4; ++k) {
                    // The remainder takes column 600 back to column 0, so the last faces get
                    // exactly the corners of the first. The half step keeps the rows off the
                    // poles: they run from about -89.8 to 89.8 degrees, and no face shrinks to a
                    // triangle.
                    const double a = 2 * M_PI * (corners[k][0] % Around) / Around,
                                 e = M_PI * (corners[k][1] + 0.5) / (Up + 1) - M_PI / 2;
                    // The codes are 10, 20 and 30 for x, y and z of the first corner, up to 13, 23
                    // and 33 for the fourth. Neighbours compute a shared corner alike, so it has
                    // the same digits in each of them.
                    file << " 1" << k << "\n"
                         << 100 * std::cos(a) * std::cos(e) << "\n 2" << k << "\n"
                         << 100 * std::sin(a) * std::cos(e) << "\n 3" << k << "\n"
                         << 100 * std::sin(e) << "\n";
                }
            }
        file << "  0\nENDSEC\n  0\nEOF\n";
    }
    // Runs when the benchmark function returns, after its last read of the file.
    ~WrittenFile() { std::filesystem::remove(path); }
};

void DrawingIntoDatabase(benchmark::State& state) {
    const WrittenFile file;
    CompareWithPlain(
        state,
        [&] {
            // A new database for each run, so that none starts with the entities of the last.
            DrawingDatabase drawing;
            drawing.read(file.path, DrawingDatabase::Damage::Refused, [](double) {});
            benchmark::DoNotOptimize(drawing.modelSpace().entities.size());
        },
        [&] { benchmark::DoNotOptimize(SumOfNumbers(file.path)); });
}
BENCHMARK(DrawingIntoDatabase)->UseManualTime()->Unit(benchmark::kMillisecond);

// Goes on to a model where DrawingIntoDatabase stops at the entities. Both have the same plain
// loop, so their ratios can be compared.
void OpeningDxf(benchmark::State& state) {
    const WrittenFile file;
    CompareWithPlain(
        state,
        [&] {
            SilentReporter reporter;
            benchmark::DoNotOptimize(ReadModelDwg(file.path, reporter, Angle::fromDegrees(30), true, false));
        },
        [&] { benchmark::DoNotOptimize(SumOfNumbers(file.path)); });
}
BENCHMARK(OpeningDxf)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace

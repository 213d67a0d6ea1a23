// Opening a text model of a million triangles, against a loop that reads the file and parses its numbers.
#include <cmath>
#include <filesystem>
#include <fstream>

#include "ratio.h"
#include "sumofnumbers.h"
#include "zuvtarve/thf/readthf.h"

using namespace Zuv;

namespace {

// Writes a ball as text and times ReadModelThf against a plain pass over the numbers of the same
// file. The ball has 501 rows of 1000 corners, and two triangles for each of the 1000 * 500 cells
// between them, a million in all. The file is removed after the comparison.
constexpr int Around = 1000, Up = 500;

// A ball, smooth all over.
std::filesystem::path WrittenFile() {
    const auto path = std::filesystem::temp_directory_path() / "opening.thf";
    std::ofstream file(path);
    file << "Y " << Around * (Up + 1) << "\n";
    for (int j = 0; j <= Up; ++j)
        for (int i = 0; i < Around; ++i) {
            // The half step keeps the first and last rows off the poles, where all corners of a
            // row would coincide.
            const double a = 2 * M_PI * i / Around, e = M_PI * (j + 0.5) / (Up + 1) - M_PI / 2;
            file << 1000 * std::cos(a) * std::cos(e) << " " << 1000 * std::sin(a) * std::cos(e) << " "
                 << 1000 * std::sin(e) << "\n";
        }
    file << "0\n" << 2 * Around * Up << "\n";
    for (int j = 0; j < Up; ++j)
        for (int i = 0; i < Around; ++i) {
            // Corners are numbered from 1. After i = 999, next is 0, which closes the ring. The
            // highest number is 500,001 + 999 = 501,000, the count in the first line.
            const int low = j * Around + 1, high = low + Around, next = (i + 1) % Around;
            file << "1 clay\n3 " << low + i << " " << low + next << " " << high + next << "\n";
            file << "1 clay\n3 " << low + i << " " << high + next << " " << high + i << "\n";
        }
    return path;
}

void OpeningThf(benchmark::State& state) {
    const std::filesystem::path path = WrittenFile();
    CompareWithPlain(
        state,
        [&] {
            SilentReporter reporter;
            benchmark::DoNotOptimize(ReadModelThf(path, Angle::fromDegrees(30), reporter));
        },
        [&] { benchmark::DoNotOptimize(SumOfNumbers(path)); });
    std::filesystem::remove(path);
}
BENCHMARK(OpeningThf)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace

// A library of 5000 styles with pictures opens, against reading the file and its property list.
#include <cstdio>
#include <filesystem>

#include "platform/files.h"
#include "platform/propertylist.h"
#include "ratio.h"
#include "tvlmain/styles/stylelib.h"
#include "tvlmain/styles/stylethumb.h"
#include "zuvcore/format.h"

namespace fs = std::filesystem;

namespace {

// The constructor of LibraryFile writes a library of 50 categories with 100 styles each to the
// temporary directory, and its destructor deletes it. Opening holds one in a static, so the file
// is written at the first call and serves the later ones too. Each round makes a StyleLib from the
// path and asks for its status, then reads the same file into a string and parses that.
constexpr int Categories = 50, StylesInEach = 100;

struct LibraryFile {
    LibraryFile() {
        fs::remove(path);
        const auto library = Zuv::MakeHandle<StyleLib>(path, StyleLib::Create);
        library->setName(L"All");
        VectorThumb<std::uint16_t> thumb(48, 48);
        // The last of the 48 × 48 pixels has number 2303, and 2303 * 2303 / 300 gives 17679, which
        // fits into 16 bits.
        for (std::size_t i = 0; i < thumb.pixels.size(); i++) thumb.pixels[i] = std::uint16_t(i * i / 300);
        for (int c = 0; c < Categories; c++) {
            StyleCat* const category =
                library->addCategory(nullptr, Zuv::FormatWideString(L"Category %d", c));
            for (int s = 0; s < StylesInEach; s++) {
                TsvStyle& style = *category->addStyle(Zuv::FormatWideString(L"Style %d", s));
                style.setString(L"Toolbox\\ToolState", L"2001,0,1,1,1,0");
                for (int k = 0; k < 20; k++)
                    style.setDouble(Zuv::FormatWideString(L"Brush\\Setting %d", k), k * 0.37);
                WriteThumbnail(style, TextureField, {}, &thumb);
            }
        }
        // A failure is printed, and the benchmark runs on.
        if (const int failure = library->close()) std::fprintf(stderr, "not saved: %d\n", failure);
    }
    ~LibraryFile() { fs::remove(path); }

    // Initialized before the constructor's body, which needs it at once to remove what an earlier
    // run may have left.
    const fs::path path = fs::temp_directory_path() / "stylelibrary-benchmark.xml";
};

void Opening(benchmark::State& state) {
    static const LibraryFile file;
    const auto readOnly = [] {
        std::string xml;
        Platform::readFile(file.path, xml);
        Platform::PropertyValue root;
        benchmark::DoNotOptimize(Platform::readPropertyList(xml, root));
    };
    readOnly();  // whoever comes first waits for memory from the system
    CompareWithPlain(
        state, [] { benchmark::DoNotOptimize(Zuv::MakeHandle<StyleLib>(file.path, 0)->status()); }, readOnly);
}

}  // namespace

BENCHMARK(Opening)->UseManualTime()->Unit(benchmark::kMillisecond);

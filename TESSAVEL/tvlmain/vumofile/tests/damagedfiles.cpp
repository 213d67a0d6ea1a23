/*
 * Tries damaged pictures: some with pairs of bytes overwritten, some cut short, some stored in a
 * folder. Overwritten and stored ones go through the fuzzer's entry point and must end within ten
 * seconds, whatever the result. Those cut short go straight to the reader, which must return a
 * negative status.
 */
#include <chrono>
#include <fstream>
#include <iterator>

#include "testpicture.h"
#include "zuvcore/testing/processortime.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size);

namespace {

std::string Contents(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

class DamagedFile : public VumoFileTest {
protected:
    // What matters is that it ends, soon, and harms nothing: some damage leaves another sound picture.
    void open(const std::string& bytes, const std::string& what) {
        const auto start = ProcessorTime::now();
        LLVMFuzzerTestOneInput(reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size());
        EXPECT_LT(ProcessorTime::now() - start, std::chrono::seconds(10)) << what;
    }
};

}  // namespace

TEST_F(DamagedFile, EndsWhereverItWasHit) {
    TestDocument document;
    ASSERT_EQ(document.createNew(BlankParams(65, 2)), 0);
    document.addMaterial(3, L"a", {1, 2, 3}, false);
    TileHandle holder;
    for (const bool flatten : {false, true}) {
        if (flatten) document.bakeComposite();
        *document.baseDepth->pixelForWrite(1, 1, holder) = 4;
        ASSERT_EQ(save(document, flatten), 0);
        // Kept in memory, because the shortened copies below overwrite the file.
        const std::string sound = Contents(file);
        for (std::size_t at = 0; at + 1 < sound.size(); at += 2) {
            std::string bytes = sound;
            // The three values take turns: 0 at byte 0, FF at byte 2, 7F at byte 4, and 0 again at
            // byte 6.
            bytes[at] = bytes[at + 1] = "\0\x7F\xFF"[at % 3];
            open(bytes, "byte " + std::to_string(at));
        }
        // Begins with an empty file, then 37 bytes, 74 and so on.
        for (std::size_t size = 0; size < sound.size(); size += 37) {
            std::ofstream(file, std::ios::binary) << sound.substr(0, size);
            TestDocument read;
            EXPECT_LT(format.Read(read, file, false), 0) << size << " bytes";
        }
    }
}

// What fuzzing has found.
TEST_F(DamagedFile, OfOldStillEnds) {
    for (const auto& entry : std::filesystem::directory_iterator(TEST_DATA / "damaged"))
        open(Contents(entry.path()), entry.path().filename());
}

/*
 * Gives the tests a folder of their own, a way to save into it and planes with recognisable
 * pixels. The folder is made before each test and removed with all its contents afterwards; its
 * name has the process number, so test programs running side by side don't meet.
 */
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "platform/safefile.h"
#include "tvlmain/testing/samepicture.h"
#include "tvlmain/testing/testdocument.h"
#include "tvlmain/vumofile/tessavelvumofile.h"

// A folder that goes with the test.
class VumoFileTest : public testing::Test {
protected:
    VumoFileTest() {
        UseTestTexts();
        std::filesystem::create_directories(folder);
    }
    ~VumoFileTest() override { std::filesystem::remove_all(folder); }

    int save(VumoDocument& document, bool flatten = false) {
        Platform::SafeFile target(file);
        const int status = format.Write(document, target, folder.wstring() + L"/", flatten);
        // Commits only after a Write that returned 0; otherwise the status of the Write is passed
        // on.
        return status ? status : target.commit();
    }

    // Must stay above file, which is initialised from it.
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("vumofile " + std::to_string(getpid()));
    const std::filesystem::path file = folder / "picture.vmx";
    TessavelVumoFile format;
};

// Other pixels for each seed, in part of the tiles.
template <class Plane>
Zuv::Handle<Plane> TestPlane(const VumoDocument& document, unsigned seed) {
    const auto plane = Zuv::MakeHandle<Plane>(document);
    TileHandle holder;
    // Seed 4 fills tiles 0, 2, 4 and so on, seed 5 tiles 1, 4, 7. In a picture of one tile an odd
    // seed fills nothing.
    for (int tile = seed % 2; tile < plane->slotCount(); tile += 1 + seed % 3) {
        auto* pixels = reinterpret_cast<std::uint8_t*>(plane->tileForWrite(tile, holder));
        for (std::size_t i = 0; i < holder->size(); ++i)
            pixels[i] = static_cast<std::uint8_t>((seed + 1) * (i * i >> 7) + i % 3);
    }
    if (document.isCubeMap()) plane->copyCubeFaceEdges(document.height());
    return plane;
}

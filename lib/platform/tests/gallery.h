#pragma once

#include "platform/program.h"

namespace Platform {

// While it lives, the program has the gallery's resources.
class GalleryProgram {
public:
    static constexpr std::uint32_t Signature = 0x67616C6C;  // 'gall'

    GalleryProgram() : before(program()) {
        setProgram({.identifier = "test.gallery",
                    .name = L"Gallery",
                    .eventClass = Signature,
                    .signature = Signature,
                    .resources = std::filesystem::path(TEST_DATA) / "resources"});
    }
    ~GalleryProgram() { setProgram(before); }

private:
    const ProgramIdentity before;
};

}  // namespace Platform

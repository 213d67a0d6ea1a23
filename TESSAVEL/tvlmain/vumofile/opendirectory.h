#pragma once

#include <cstdint>

#include "platform/tiffstream.h"
#include "tvlmain/vumofile/patchedfile.h"
#include "tvlmain/vumofile/tiffinput.h"

// One directory of a file, open in the TIFF library, which takes it for the only one. So it needn't be sound
// itself in what the library asks of a whole file, and several threads can each have it open. Throws a
// PStatusSet when the library refuses it.
class OpenDirectory {
public:
    OpenDirectory(const PatchedFile& file, const TiffInput& input, const TiffDirectory& directory);
    OpenDirectory(const OpenDirectory&) = delete;
    OpenDirectory& operator=(const OpenDirectory&) = delete;

    TIFF* get() const { return tiff_.get(); }
    template <class Value>
    Value tag(std::uint32_t number) const {  // what the library takes for the default when there is none
        Value value{};
        TIFFGetFieldDefaulted(get(), number, &value);
        return value;
    }

private:
    PatchedFile file_;
    Platform::Tiff tiff_;
};

/*
 * Teaches the TIFF library the private Vumo tags, which TIFFSetField would otherwise refuse. Once
 * InstallVumoTagExtender() has registered it, the library calls VumoTagExtender() for each file it
 * opens, so this must come before the opening.
 */
#include "zuvvumo/vumoformat.h"

#include <tiffio.h>

#include <array>

namespace {

TIFFExtendProc previousExtender = nullptr;

void VumoTagExtender(TIFF* tiff) {
    static char names[3][32] = {"TessavelSubfileData", "TessavelPartialTileOffsets", "TessavelSubfileData8"};
    static const std::array<TIFFFieldInfo, 3> fields = {{
        {TessavelSubfileData, 1, 1, TIFF_LONG, FIELD_CUSTOM, true, false, names[0]},
        {TessavelPartialTileOffsets, TIFF_VARIABLE, TIFF_VARIABLE, TIFF_LONG, FIELD_CUSTOM, true, true,
         names[1]},
        {TessavelSubfileData8, 1, 1, TIFF_LONG8, FIELD_CUSTOM, true, false, names[2]},
    }};
    TIFFMergeFieldInfo(tiff, fields.data(), fields.size());
    if (previousExtender) previousExtender(tiff);
}

}  // namespace

void InstallVumoTagExtender() {
    // Runs once, even with several threads. A second registration would make the extender its own
    // predecessor, and it would call itself without end.
    [[maybe_unused]] static const bool installed = [] {
        previousExtender = TIFFSetTagExtender(VumoTagExtender);
        return true;
    }();
}

#pragma once

#include <string>

#include "platform/tiffstream.h"
#include "tvlmain/vumofile/vumoblockwriter.h"
#include "zuvvumo/vumoformat.h"

class TileBitmap;
class VumoDocument;

// How long the document's file can become at the most.
std::uint64_t LongestFile(const VumoDocument& document, bool flat);

// Writes a document to one file. Whatever goes wrong is thrown.
class VumoFileWriter {
public:
    // Flat: the composite alone, and what of the base picture differs from it.
    // Big: the file may pass the 4 GB of a classic TIFF.
    VumoFileWriter(VumoDocument& document, Platform::SafeFile& file, const std::wstring& folder, bool flat,
                   bool big);
    void writeDocument();

private:
    void writeFlatForm();
    void writeLayeredForm();

    // A plane with its block: of a layer, counted from 0, or the base picture. Does nothing without a plane.
    void writeDirectory(VumoBlock kind, const TileBitmap* plane, int layer = BasePicture,
                        const TileBitmap* reference = nullptr);
    void writeTexts();
    void writePreview();
    void finishDirectory();
    void markAsPartial();

    static constexpr int BasePicture = -1;

    VumoDocument& document_;
    Platform::SafeFile& file_;
    const bool flat_, big_;
    Platform::Tiff tiff_;
    VumoBlockWriter blocks_;
};

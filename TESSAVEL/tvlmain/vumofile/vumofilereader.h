#pragma once

#include <filesystem>
#include <map>
#include <vector>

#include "platform/tiffstream.h"
#include "tvlmain/vumofile/patchedfile.h"
#include "tvlmain/vumofile/planereader.h"
#include "tvlmain/vumofile/tiffinput.h"
#include "tvlmain/vumofile/vumoblockreader.h"
#include "zuvcore/handle.h"
#include "zuvvumo/vumoformat.h"

class OpenDirectory;

// Reads one file into a document. Whatever goes wrong is thrown.
class VumoFileReader {
public:
    VumoFileReader(VumoDocument& document, const std::filesystem::path& file, bool headerOnly);
    void readDocument();

private:
    // A directory that holds a plane, and its block.
    struct PlaneDirectory {
        TiffDirectory directory;
        VumoBlock kind;
        std::uint64_t block;
    };

    // First all directories are looked through. They tell the document's size, texts and kind.
    void scan();
    void catalogue(TiffDirectory directory);
    std::uint64_t blockOf(const OpenDirectory& open, const TiffDirectory& directory) const;
    void takeSize(const OpenDirectory& open);
    void takeForm(const OpenDirectory& open);
    void takeTexts(const OpenDirectory& open, bool first);
    void takePanorama(VumoBlock camera, bool first);

    void readPlane(const PlaneDirectory& from);
    template <class Plane>
    void readPixels(Zuv::Handle<Plane>& plane, const PlaneDirectory& from, int samples = 1,
                    const Zuv::Handle<Plane>& under = nullptr);
    void completeFlatForm();

    VumoDocument& document_;
    const bool headerOnly_;
    PatchedFile file_;
    const Platform::Tiff tiff_;  // the file as a whole
    TiffInput input_;
    VumoBlockReader blocks_;
    PlaneReader planes_;

    std::map<VumoBlock, std::vector<PlaneDirectory>> catalogue_;  // Camera has those of panoramas too
    std::int64_t width_ = 0, height_ = 0;                         // in the file
    bool textsAreUtf8_ = true;
};

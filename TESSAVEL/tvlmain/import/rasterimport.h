#pragma once

#include <array>
#include <filesystem>
#include <memory>
#include <span>
#include <string>

#include "tvlmain/cutout/cutoutsettings.h"
#include "tvlmain/import/rasterarray.h"
#include "tvlmain/texture/rastertexture.h"
#include "zuvcore/handle.h"

class VumoDocument;
namespace Zuv {
class SmoothModel;
}

// What a file is loaded for. It says which kinds can be read.
enum class ImportPurpose : int {
    IntoPicture = 1,   // a new layer, or those of a depth image or layered file
    IntoPanorama = 2,  // the same, and panoramas
    Mark = 3,          // of brush, painter and stamps; pictures of styles
    Cutout = 4,        // pictures and models
    Texture = 5,
    CubeTexture = 6,  // pictures and panoramas, as the next but one
    Grain = 7,
    CubeGrain = 8,
    Link = 9,  // only its path is wanted
    Cursor = 10,
    NewDocument = 11,
};

// What a texture is made for.
enum class TextureKind : int {
    Tiled = 0,      // repeats
    Single = 1,     // stands alone; without alpha a painted ground is clear, by the colour of its first pixel
    TiledMask = 2,  // only covers: by its alpha or, without one, the more the darker it is
    SingleMask = 3,
    AsStored = 4,
};
Zuv::Handle<RasterTexture> MakeTexture(const RasterArray& image, TextureKind kind);

// Loads a picture, a depth image, a panorama or a model from a file.
class RasterImport : public Zuv::Handlable {
public:
    explicit RasterImport(ImportPurpose purpose, bool reportFailures = true);
    ~RasterImport() override;

    // For depth images and layered files: the size that the picture shall have. A depth image then lies in
    // its middle, layers from its top left corner. Panoramas of another size are scaled.
    void setRequestedSize(int width, int height) { requestedWidth_ = width, requestedHeight_ = height; }
    // Else a photo whose end is missing gives what there is of it.
    void setNeedsWholeFile(bool needs) { needsWholeFile_ = needs; }
    // Pixels that cover less count as clear.
    void setAlphaThreshold(float threshold) { alphaThreshold_ = threshold; }

    bool load(const std::wstring& pathOrUrl);  // shows the failure itself, if it is to report
    // For who keeps what the file held: loads it only if it was written since then, and shows no failure.
    // False leaves in use what he has; so does a file that is just being written, or has gone.
    bool loadIfNewer(const std::wstring& pathOrUrl, const Zuv::FileStamp& then);

    int status() const { return status_; }
    const std::wstring& path() const { return path_; }
    // One of these three is there after a load.
    const Zuv::Handle<RasterArray>& raster() const { return raster_; }
    VumoDocument* importDocument() const { return document_.get(); }
    const Zuv::Handle<Zuv::SmoothModel>& model() const { return model_; }
    const CutoutSourceInfo& info() const { return info_; }
    bool isCutShort() const { return isCutShort_; }  // the end of the picture's file is missing

    // Of the loaded picture; null without one. Each kind is made once.
    Zuv::Handle<RasterTexture> makeTexture(TextureKind kind);

    enum Status {
        Loaded = 0,
        Unreadable = -2,
        UnknownKind = -7,
        Cancelled = -11,
        NotThere = -24,
    };

private:
    bool find(const std::wstring& pathOrUrl, std::filesystem::path& file);
    int read(const std::filesystem::path& file);
    int readDepthImage(const std::filesystem::path& file);
    bool readShownPicture(const std::filesystem::path& file);
    int readLayeredFile(const std::filesystem::path& file);
    int readImage(const std::filesystem::path& file);
    int readPanorama(const std::filesystem::path& file);
    int readModel(const std::filesystem::path& file);
    void report(const std::filesystem::path& file) const;

    ImportPurpose purpose_;
    bool reportFailures_;
    int requestedWidth_ = 0, requestedHeight_ = 0;
    float alphaThreshold_ = 0;
    bool needsWholeFile_ = false;

    int status_ = 0;
    std::wstring failure_;    // what a reader says of it, if it says more than the status
    bool userKnows_ = false;  // has been told
    bool isCutShort_ = false, hasMorePages_ = false;
    std::wstring path_;
    Zuv::Handle<RasterArray> raster_;
    std::unique_ptr<VumoDocument> document_;
    Zuv::Handle<Zuv::SmoothModel> model_;
    CutoutSourceInfo info_;
    std::array<Zuv::Handle<RasterTexture>, 5> textures_;
};

// Brings a texture that somebody keeps up to date with its file. make gets the import, and answers the
// texture. Whether there is another one now.
template <class Texture, class Make>
bool ReadAgainIfNewer(Zuv::Handle<Texture>& kept, const std::wstring& file, ImportPurpose purpose,
                      const Make& make) {
    RasterImport import(purpose);
    if (!kept || !import.loadIfNewer(file, kept->fileStamp)) return false;
    const Zuv::Handle<Texture> now = make(import);
    if (now) kept = now;
    return bool(now);
}

// Whether it looks like a file that can be loaded for the purpose.
bool CanImport(const std::filesystem::path& file, ImportPurpose purpose);
// Whether files that are dragged over a tool can be dropped there.
bool CanImportDrag(std::span<const std::filesystem::path> files, bool severalAllowed, ImportPurpose purpose);

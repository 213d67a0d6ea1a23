#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "platform/propertylist.h"
#include "tvlmain/document/documentcontent.h"
#include "tvlmain/document/paintingstate.h"
#include "zuvcore/extent.h"
#include "zuvcore/interlock.h"
#include "zuvvumo/channel.h"
#include "zuvvumo/documentframe.h"
#include "zuvvumo/pixel.h"
#include "zuvvumo/surfaceframe.h"

class CFloatingCutoutItem;
class CubicDrawable;
class FaceRects;
class ScaledDrawable;
class StreamImage;
struct Histogram;
struct PaintSpan;
class RasterArray;

// A depth image in memory: colour, depth and material of every pixel, the layers painted over them, and the
// camera that saw them. Make one, then createNew or readFile fills it; a document that is ready has all
// planes, at least one layer and an undo buffer. Status codes are 0 or negative (Zuv::ErrorText says what
// they mean).
//
// Main thread only. The interlocks tell when an operation gets in another's way: whoever walks the layers
// enters layerInterlock shared, whoever adds, removes or moves them exclusively. Where both are needed, it
// comes first.
class VumoDocument : public DocumentFrame, public DocumentContent {
public:
    VumoDocument();
    virtual ~VumoDocument();
    VumoDocument(const VumoDocument&) = delete;
    VumoDocument& operator=(const VumoDocument&) = delete;

    virtual void setModified(bool modified) = 0;  // shown in the windows' titles

    mutable Zuv::InterlockWord layerInterlock{0};
    mutable Zuv::InterlockWord tileFlagInterlock{0};
    PaintingState paintingState{*this};

    // Changed in a way that undo can't take back since it was last saved: undoing everything else leaves it
    // modified.
    bool changedBeyondUndo = false;

    // The floating cutouts as the file stores them, left by its reader for the cutout manager. Saving stores
    // them again until the manager has imported them and empties this.
    Platform::PropertyDictionaryRef storedCutouts;
    int fileCompression = 0;   // the compression that its file has; 0: another, or no file
    Zuv::Point<3> saveOrigin;  // where the cutouts' shadows fell from at the last save
    const int serialNumber;    // 1 for the first document of the run

    int width() const { return tiles.width; }
    int height() const { return tiles.height; }
    const TileGeometry& tileGeometry() const override { return tiles; }
    Zuv::Handle<ViewProj> projection() const override { return cameraProjection; }
    bool isCubeMap() const { return cameraProjection && cameraProjection->isCubeMap(); }

    // ---- Life (documentlife.cpp) ----

    int createNew(const NewDocumentParams& params);
    int prepareForEditing();  // after the planes were made or read: completes all that is missing
    void reset();             // leaves it without a picture
    void setProjectionParams(const ProjectionParams& params);  // and builds the projection for this size
    void detachTools();          // those that remember the document, before it goes or becomes another
    void computePicturePlane();  // and the depth tolerance: both follow from projection and size

    // ---- Files (documentfile.cpp) ----

    int readFile(const std::filesystem::path& file, StreamImage& format);  // shows the error itself
    int save(const std::filesystem::path& file, StreamImage* format);
    int saveAs(const std::filesystem::path& file, StreamImage* format);  // and the document goes by its name
    bool hasFileChanged() const;                                         // somebody else has written it since
    void stampSaveTexts();

    // ---- Pixels (pixelqueries.cpp) ----
    // Pointers are good while the holder keeps the tile, and run on to the end of its row. Outside the image
    // they are null, and values 0.

    const RgbaPixel* baseColourPixel(int x, int y, TileHandle& holder) const;
    const std::uint32_t* baseDepthPixel(int x, int y, TileHandle& holder) const;
    const std::uint16_t* baseMaterialPixel(int x, int y, TileHandle& holder) const;
    RgbaPixel baseColourAt(int x, int y) const;
    std::uint32_t baseDepthAt(int x, int y) const;
    std::uint16_t baseMaterialAt(int x, int y) const;

    // The composite as it was when the present or last stroke began.
    const RgbaPixel* workingColourPixel(int x, int y, TileHandle& holder);
    const std::uint32_t* workingDepthPixel(int x, int y, TileHandle& holder);
    const std::uint16_t* workingMaterialPixel(int x, int y, TileHandle& holder);
    RgbaPixel workingColourAt(int x, int y);
    std::uint32_t workingDepthAt(int x, int y);
    std::uint16_t workingMaterialAt(int x, int y);

    // The composite as it is now.
    const RgbaPixel* compositeColourPixel(int x, int y, TileHandle& holder);
    const std::uint32_t* compositeDepthPixel(int x, int y, TileHandle& holder);
    const std::uint16_t* compositeMaterialPixel(int x, int y, TileHandle& holder);
    RgbaPixel compositeColourAt(int x, int y);
    std::uint32_t compositeDepthAt(int x, int y);
    std::uint16_t compositeMaterialAt(int x, int y);

    // For painting in the current layer: they make the plane that it lacks, and have the rest of the tile's
    // row composed anew. Whoever goes on to other rows marks the tile himself.
    RgbaPixel* layerColourPixel(int x, int y, TileHandle& holder);
    std::uint32_t* layerDepthPixel(int x, int y, TileHandle& holder);
    std::uint8_t* layerDepthAlphaPixel(int x, int y, TileHandle& holder);
    std::uint16_t* layerMaterialPixel(int x, int y, TileHandle& holder);
    std::uint8_t* layerMaterialAlphaPixel(int x, int y, TileHandle& holder);

    // All that a mark needs from (x, y) on. Returns how many pixels lie from there to the end of the tile's
    // row; 0 outside the image. Without the picture, the base stands for it, and nothing is composed.
    int paintSpanPointers(int x, int y, PaintSpan& span, bool withCaches, bool withPicture = true,
                          bool withAlphas = false);

    DocumentLayer* currentLayerRecord();  // null when there is none

    // ---- The composite's tiles ----

    void flattenAll();                            // brings the whole composite up to date
    void resizeTileFlags(int width, int height);  // a new size and grid; every plane must follow
    void markTileDirty(int tile);
    void markTilePart(int tile, const OutdatedPart& part);
    // Every tile that the layer can change; with its opacity or blend type only the colour does.
    void invalidateLayer(const DocumentLayer& layer, bool onlyColour = false);

    // ---- Surfaces (surfacequeries.cpp) ----

    Zuv::Point<3> pixelToWorld(int x, int y, std::uint32_t depth) const;
    Zuv::Plane backgroundPlaneAt(int x) const;  // where a pixel of this column has no depth
    Zuv::Plane fittedPlaneAt(int x, int y, bool useBase = false);  // through the pixel and two neighbours
    // The same, made steadier by the pixels around that lie on the same surface.
    Zuv::Plane surfacePlaneAt(int x, int y, bool* noDepth = nullptr, bool useBase = false);
    // These two take floating cutouts for part of the picture, except the given one.
    Zuv::Plane surfacePlaneWithCutouts(PixelPoint pixel, const CFloatingCutoutItem* skip, bool& noDepth);
    SurfaceFrame surfaceFrameAt(PixelPoint pixel, const SurfaceFrameOptions& options, bool keepVInSurface,
                                const CFloatingCutoutItem* skip);
    std::uint32_t computeDepthTolerance() const;

    // ---- Channels: what views show (documentdrawing.cpp). Codes are those of Channel. ----

    RgbPixel channelColourAt(int channel, int x, int y);
    RgbaPixel channelPixelAt(int channel, int x, int y);
    Zuv::Handle<TileBitmap> channelBitmap(int channel);  // null for what is no channel
    // The block must lie within one tile; its rows are that tile's row length apart.
    const RgbPixel* channelBlockRGB(int channel, int x, int y, int width, int height, TileHandle& holder);
    const RgbaPixel* channelBlockRGBA(int channel, int x, int y, int width, int height, TileHandle& holder);

    // Draw the part within both extents. 0, NotPossible for such a target, or Cancelled.
    virtual int drawFlat(ScaledDrawable& target, int channel, const Zuv::IntExtent& first,
                         const Zuv::IntExtent& second, std::span<const Zuv::IntExtent> further = {},
                         const std::atomic<bool>* cancel = nullptr);
    virtual int drawCubic(CubicDrawable& target, int channel, const FaceRects& rects,
                          const Zuv::IntExtent& output, const std::atomic<bool>* cancel = nullptr);

    // ---- The whole image (imageoperations.cpp) ----

    Histogram lightnessHistogram(bool useBase);
    int autoLevels();      // stretches the current layer to the full range of lightness
    void bakeComposite();  // the composite becomes the base picture
    void putImageInCurrentLayer(const RasterArray& image);
    int mergeMaterials(const std::vector<std::uint16_t>& ids);  // all become the first
    // pageGrows: where all of a plane has one depth, the margins get it as well. Else they have none.
    int extendCanvas(int left, int right, int top, int bottom, bool pageGrows = false);
    std::uint64_t memoryUse();
    int runOperation5();       // the command that reverts the document, with its windows
    void changeImageExtent();  // the command that asks for new margins

    // ---- Materials (materials.cpp). Ids that have no entry give false, empty texts and black. ----

    int materialCount() const { return static_cast<int>(materials.size()); }
    std::uint16_t highestMaterialId() const { return materials.empty() ? 0 : materials.rbegin()->first; }
    bool hasMaterial(std::uint16_t id) const { return materials.contains(id); }
    RgbPixel materialColour(std::uint16_t id) const override;
    bool materialFlag(std::uint16_t id) const;  // provisional
    const MaterialLink& materialLink(std::uint16_t id) const;
    std::wstring materialNameCopy(std::uint16_t id) const;
    std::wstring materialDisplayName(std::uint16_t id) const;
    std::vector<std::uint16_t> materialIdsWithLinks() const;

    bool setMaterial(std::uint16_t id, const std::wstring& name, RgbPixel colour);
    bool setMaterialTexts(std::uint16_t id, const MaterialLink& link);
    // Makes an entry, or commits a provisional one; never overwrites another. An empty display name changes
    // none.
    bool addMaterial(std::uint16_t id, const std::wstring& name, RgbPixel colour, bool provisional,
                     const std::wstring& displayName = {});
    // Makes an entry under the lowest free id, numbered when the name is taken. 0 when all ids are in use.
    std::uint16_t createMaterial(const std::wstring& name, RgbPixel colour, bool alwaysNumber,
                                 bool provisional);
    bool removeMaterial(std::uint16_t id);  // one still in use goes with its last use

    void retainMaterial(std::uint16_t id);
    void releaseMaterial(std::uint16_t id);  // one use less; a provisional material stays from now on
    void dropMaterialUse(std::uint16_t id);  // one use less; a provisional material goes with the last

    std::uint16_t findMaterialByName(const std::wstring& name, std::uint16_t skip = 0) const;  // 0: none
    bool findMaterialsMatching(std::set<std::uint16_t>& ids, const std::wstring& pattern,
                               std::uint16_t skip) const;
    void uniquifyMaterialNames();
    // Gives the other document's pixels the ids that hold here. False when there are too few ids for all.
    bool importMaterials(VumoDocument& other);

    // Undo has recorded what changed in cutouts and materials.
    void clearPendingChanges();

    // ---- Names and texts ----

    std::wstring nextLayerName() const;
    std::vector<std::wstring> nextLayerNames(std::size_t count) const;
    std::wstring uniqueLayerName(const std::wstring& proposed) const;
    void uniqueLayerNames(std::vector<std::wstring>& proposed) const;  // one number for all when one is taken
    std::wstring depthText(PixelPoint pixel, std::uint32_t depth) const;  // for people to read
};

// Whether an image of this size can hold a cube map: six square faces side by side.
bool FitsCubeMap(int width, int height);

// The camera of a blank document. The near depth becomes that of code 0.
ProjectionParams DefaultProjectionParams(int kind, int width, int height, double farDepth, double nearDepth);

// Megabytes that a document of this size takes beyond the given one.
double NewDocumentMemoryMB(int width, int height, const VumoDocument* beside);

/*
 * Builds a new document, makes one ready for painting, and empties it again. createNew settles the
 * size first, then makes the base planes and the camera, and calls prepareForEditing for the
 * layers, composites, painting buffers and undo history; a picture to start from is added only
 * after that, because adding it needs them. Access to the layer list here goes partly under
 * layerInterlock: exclusive where the list itself changes, shared where it is walked in
 * prepareForEditing. Both functions turn a failed allocation into the status NoMemory.
 */
#include <algorithm>
#include <new>

#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/cutoutscene/shownsurface.h"
#include "tvlmain/document/applicatorrun.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/light/lastlight.h"
#include "tvlmain/program.h"
#include "zuvcore/errors.h"
#include "zuvcore/pathtext.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/worldplane.h"

// Defaulted here and not in the class, so the code that copies, moves and destroys the members is
// generated where the headers above are known.
DocumentContent::DocumentContent() = default;
DocumentContent::DocumentContent(const DocumentContent&) = default;
DocumentContent::DocumentContent(DocumentContent&&) noexcept = default;
DocumentContent& DocumentContent::operator=(const DocumentContent&) = default;
DocumentContent& DocumentContent::operator=(DocumentContent&&) noexcept = default;
DocumentContent::~DocumentContent() = default;

namespace {

// In pixels per metre: 72 / 0.0254.
constexpr float ScreenResolution = 2834.6458f;  // 72 pixels per inch
constexpr std::uint32_t BlankDepth = 0x7FFFFFFF;
constexpr RgbaPixel White{255, 255, 255, 255}, Black{0, 0, 0, 255};

// Counts up only, so a serial number isn't given again when its document is gone. The first
// document gets 1.
int documentsMade = 0;

// A blank panorama stands on a ground, one tenth of the way into its depth range. Above the horizon is
// nothing.
void fillWithGround(VumoDocument& document, bool colourToo) {
    const int width = document.width(), height = document.height();
    // The ground passes through the centre of the last of the six squares: in a picture of 600 ×
    // 100 that is the pixel (550, 50).
    const Zuv::Plane ground({0, 0, 1}, document.pixelToWorld(width - height / 2, height / 2, 429496729));
    const WorldPlane prepared(ground, document, 0);
    TileHandle depthTile, colourTile;
    for (int tile = 0; tile < document.tiles.tileCount(); ++tile) {
        const TileArea area = document.tiles.area(tile);
        std::uint32_t* depth = document.baseDepth->tileForWrite(tile, depthTile);
        RgbaPixel* colour = document.baseColour->tileForWrite(tile, colourTile);
        // The two pointers go on by one per pixel and are never moved at the end of a row, so a
        // tile's pixels must lie row after row, as wide as its area.
        for (int y = area.y; y < area.y + area.height; ++y)
            for (int x = area.x; x < area.x + area.width; ++x, ++depth, ++colour) {
                std::uint32_t code = 0;
                // A code of 0 or NoDepth counts as a miss even when the plane gives a depth. A
                // miss is painted black, unless colourToo is false: then the colour is white
                // throughout and just the depths tell ground from nothing.
                const bool shows = prepared.depthAt(code, x, y) && code != 0 && code != NoDepth;
                *depth = shows ? code : NoDepth;
                *colour = shows || !colourToo ? White : Black;
            }
    }
}

// The first layer of a document that has none: a copy of the base picture that costs no memory.
void copyBasePicture(DocumentLayer& layer, const VumoDocument& document) {
    layer.colour = Zuv::MakeHandle<RgbaBitmap>(document);
    layer.colour->shareAllTiles(*document.baseColour, true);
    layer.depth = Zuv::MakeHandle<ZBitmap>(document);
    layer.depth->shareAllTiles(*document.baseDepth, true);
    // Both masks are 255 throughout, so the depth and material of this layer count everywhere. The
    // second one shares the tiles of the first.
    layer.depthMask = Zuv::MakeHandle<ByteAlphaBitmap>(document);
    layer.depthMask->fill(255);
    layer.material = Zuv::MakeHandle<MatBitmap>(document);
    layer.material->shareAllTiles(*document.baseMaterial, true);
    layer.materialMask = Zuv::MakeHandle<ByteAlphaBitmap>(document);
    layer.materialMask->shareAllTiles(*layer.depthMask, true);
}

// The layer to begin with: what is painted there shows. When all are hidden, the topmost.
int topShownLayer(const std::vector<DocumentLayer>& layers) {
    // The topmost layer is the last in the list. With three layers of which the last is hidden,
    // the result is 1; an empty list gives -1.
    const int last = int(layers.size()) - 1;
    for (int i = last; i >= 0; --i)
        if (layers[std::size_t(i)].visible) return i;
    return last;
}

}  // namespace

// Six squares side by side: 600 × 100 fits. The remainder is tested too, since 605 / 6 is also 100
// in whole numbers. A height of 1 is refused.
bool FitsCubeMap(int width, int height) { return height >= 2 && width % 6 == 0 && width / 6 == height; }

VumoDocument::VumoDocument() : serialNumber(++documentsMade) { cutoutDefaults = CurrentCutoutDefaults(); }

// The order matters: a run still active on this document ends while its planes exist, then the
// tools let go of the document, and then its content goes. A run that belongs to another document
// is left alone.
VumoDocument::~VumoDocument() {
    if (GetActivePaintingState() == &paintingState) EndApplicatorRun(paintingState, false);
    detachTools();
    reset();
}

// These helpers live outside the document and may still refer to it. The last light is forgotten
// just when it belongs to this document, so that closing one document doesn't disturb work in
// another.
void VumoDocument::detachTools() {
    ReleaseTextureDocument(this);
    if (GetLastLightDocument() == this) ForgetLastLight();
    DropFilterPreview(*this);
    ShownSurface::forget(*this);
}

// Leaves the size, the camera's parameters, the current layer's index and the painting state as
// they are. Whoever fills the document again sets them, as createNew and prepareForEditing do.
void VumoDocument::reset() {
    filePath.clear();
    fileStamp = {};
    foundFiles.clear();
    baseColour = nullptr;
    baseDepth = nullptr;
    baseMaterial = nullptr;
    {
        // The block keeps the lock for the clearing alone.
        const Zuv::ExclusiveInterlock writing(layerInterlock);
        layers.clear();
    }
    compositeColour = nullptr;
    compositeDepth = nullptr;
    compositeMaterial = nullptr;
    texts = {};
    cameraProjection = nullptr;
    changedBeyondUndo = false;
    materials.clear();
    floatingCutouts = nullptr;
    storedCutouts = nullptr;
    cutoutDefaults = CurrentCutoutDefaults();
    showsCutouts = true;  // not every file tells
}

// For the two parallel kinds, the window is one unit less than the pixels on each side: a plan of
// 101 × 51 runs from -50 to 50 across and from 25 down to -25. The eye stands off the origin by
// half the depth range: near 0 and far 1000 put it at 500.
ProjectionParams DefaultProjectionParams(int kind, int width, int height, double farDepth, double nearDepth) {
    ProjectionParams params;
    const double halfWidth = (width - 1) * 0.5, halfHeight = (height - 1) * 0.5;
    switch (kind) {
        case NewDocumentParams::Plan:
            params.kind = CameraKind::Parallel;
            params.eye = {0, 0, (farDepth - nearDepth) * 0.5};
            params.viewXAxis = {1, 0, 0};
            params.viewYAxis = {0, 1, 0};
            params.viewDirection = {0, 0, -1};
            params.windowMinimum = {-halfWidth, halfHeight, 0};
            params.windowMaximum = {halfWidth, -halfHeight, 0};
            break;
        case NewDocumentParams::Elevation:  // its last row stands at the eye's height
            params.kind = CameraKind::Parallel;
            params.eye = {(farDepth - nearDepth) * 0.5, 0, 0};
            params.viewXAxis = {0, 1, 0};
            params.viewYAxis = {0, 0, 1};
            params.viewDirection = {-1, 0, 0};
            params.windowMinimum = {-halfWidth, height - 1.0, 0};
            params.windowMaximum = {halfWidth, 0, 0};
            break;
        case NewDocumentParams::CubeMap:
            params.kind = CameraKind::CubeMap;
            params.viewXAxis = {1, 0, 0};
            params.viewYAxis = {0, 0, 1};
            params.viewDirection = {0, 1, 0};
            params.windowMinimum = {-1, 1, 1};
            params.windowMaximum = {1, -1, 1};
            break;
        default:
            // Any other kind gets the plain defaults; the depths passed in aren't used.
            return params;
    }
    params.projectionDirection = {0, 0, 1};
    params.nearDepth = nearDepth;
    params.farDepth = farDepth;
    return params;
}

// The projection is built for the size the document has now, so the size must be set before this
// is called.
void VumoDocument::setProjectionParams(const ProjectionParams& params) {
    camera = params;
    cameraProjection = Zuv::MakeHandle<ViewProj>(camera, width(), height());
}

void VumoDocument::computePicturePlane() {
    // Three corners: top left, bottom left and top right. They are taken at the full width and
    // height, one past the last pixel. createNew sets the camera first, then calls this.
    picturePlane = {pixelToWorld(0, 0, NoDepth), pixelToWorld(0, height(), NoDepth),
                    pixelToWorld(width(), 0, NoDepth)};
    depthTolerance = computeDepthTolerance();
}

// Up to the size check nothing in the document is touched, so an unreadable picture or a bad size
// leaves it as it was. A failure after that leaves what has been set so far.
int VumoDocument::createNew(const NewDocumentParams& params) try {
    const bool fromPicture = params.source == NewDocumentParams::Picture;
    const bool cubeMap = params.kind == NewDocumentParams::CubeMap;
    Zuv::Handle<RasterImport> import;
    int newWidth = params.width, newHeight = params.height;
    if (fromPicture) {
        const bool hasLayers = CanImport(Zuv::PathFromText(params.imagePath), ImportPurpose::IntoPicture);
        import = Zuv::MakeHandle<RasterImport>(hasLayers ? ImportPurpose::IntoPicture
                                                         : ImportPurpose::NewDocument);
        import->setNeedsWholeFile(params.needsWholeFile);
        if (!import->load(params.imagePath)) return import->status();
        // The picture's own size replaces the one asked for. A file that loads but offers neither
        // a document nor a raster can't be used.
        if (const VumoDocument* document = import->importDocument()) {
            newWidth = document->width();
            newHeight = document->height();
        } else if (const auto raster = import->raster()) {
            newWidth = raster->width;
            newHeight = raster->height;
        } else {
            return NotStorable;
        }
    }
    if (newWidth < 1 || newHeight < 1 || (cubeMap && !FitsCubeMap(newWidth, newHeight))) return NotStorable;
    // Comes before the planes, which take their size from the document.
    resizeTileFlags(newWidth, newHeight);

    baseColour = Zuv::MakeHandle<RgbaBitmap>(*this);
    baseDepth = Zuv::MakeHandle<ZBitmap>(*this);
    xResolution = params.xResolution != 0 ? params.xResolution : ScreenResolution;
    yResolution = params.yResolution != 0 ? params.yResolution : ScreenResolution;
    setProjectionParams(
        DefaultProjectionParams(params.kind, newWidth, newHeight, params.farDepth, params.nearDepth));
    computePicturePlane();
    if (cubeMap) {
        fillWithGround(*this, !fromPicture);
    } else {
        baseColour->fill(White);
        baseDepth->fill(BlankDepth);
    }

    // Needed before the picture is added: DoDocumentOperation refuses AddDocument while there is
    // no undo buffer, and the raster goes into the layer that is made here.
    if (const int status = prepareForEditing()) return status;
    if (fromPicture) {
        if (VumoDocument* document = import->importDocument()) {
            if (const int status =
                    DoDocumentOperation(paintingState, DocumentOperation::AddDocument, document))
                return status;
            const Zuv::ExclusiveInterlock writing(layerInterlock);
            if (layers.size() >= 2) {
                // The first layer is the blank one from prepareForEditing, and the picture's own
                // layers take its place. This copy of the record keeps its planes alive after the
                // erasure, for the heir below. The cutout position moves down by one with the
                // layers.
                const DocumentLayer blank = layers.front();
                layers.erase(layers.begin());
                --cutoutLayerPosition;
                // What is placed in the picture stands on its depths.
                if (std::ranges::none_of(layers, [](const auto& layer) { return bool(layer.depth); })) {
                    // The lowest visible layer inherits the blank depth, or the lowest of all when
                    // none is visible. At least one layer is left here, as there were two or more
                    // before.
                    const auto lowest = std::ranges::find_if(layers, &DocumentLayer::visible);
                    DocumentLayer& heir = lowest != layers.end() ? *lowest : layers.front();
                    heir.depth = blank.depth;
                    heir.depthMask = blank.depthMask;
                }
            }
            currentLayer = topShownLayer(layers);
        } else {
            putImageInCurrentLayer(*import->raster());
        }
        for (int tile = 0; tile < tiles.tileCount(); ++tile) markTileDirty(tile);
        bakeComposite();
        // Replaces the history begun in prepareForEditing, so undo can't take the picture out
        // again and lead back to the blank document.
        paintingState.setUndoBuffer(NewUndoBuffer(*this));
    }
    creation = params;
    // True when a picture was read completely, false when it was cut short or there was none.
    creation.needsWholeFile = import && !import->isCutShort();  // a revert may not give less
    changedBeyondUndo = false;
    return 0;
} catch (const std::bad_alloc&) {
    return NoMemory;
}

// Makes what is missing and keeps what fits, so it serves a document that has just its base colour
// as well as one that has layers already. Without a base colour there is nothing to edit.
int VumoDocument::prepareForEditing() try {
    if (!baseColour) return NoDocument;
    if (!baseDepth) baseDepth = Zuv::MakeHandle<ZBitmap>(*this);
    if (!baseMaterial) baseMaterial = Zuv::MakeHandle<MatBitmap>(*this);

    if (layers.empty()) {
        // The layer is finished before the lock is taken, so readers of the list wait only for the
        // insertion.
        DocumentLayer layer;
        copyBasePicture(layer, *this);
        const Zuv::ExclusiveInterlock writing(layerInterlock);
        layers.push_back(layer);
        cutoutLayerPosition = 1;
    } else {
        const Zuv::SharedInterlock reading(layerInterlock);
        for (const DocumentLayer& layer : layers)
            layer.forEachPlane([](TileBitmap& plane) { plane.releaseZeroTiles(); });
    }
    {
        const Zuv::SharedInterlock reading(layerInterlock);
        std::vector<DocumentLayer*> nameless;
        for (DocumentLayer& layer : layers)
            if (layer.name.empty()) nameless.push_back(&layer);
        // The names are fetched in one call for the whole number of nameless layers, and given out
        // in list order.
        const std::vector<std::wstring> names = nextLayerNames(nameless.size());
        for (std::size_t i = 0; i < nameless.size(); ++i) nameless[i]->name = names[i];
        if (!currentLayerRecord()) currentLayer = topShownLayer(layers);
    }
    {
        const Zuv::ExclusiveInterlock writing(tileFlagInterlock);
        std::fill(tileFlags.begin(), tileFlags.end(), std::uint8_t(1));
        // A composite is kept when it has the document's present tile geometry; one that is
        // missing or of another size is made anew.
        const auto fits = [this](const auto& plane) { return plane && plane->geometry() == tiles; };
        if (!fits(compositeColour)) compositeColour = Zuv::MakeHandle<RgbaBitmap>(*this);
        if (!fits(compositeDepth)) compositeDepth = Zuv::MakeHandle<ZBitmap>(*this);
        if (!fits(compositeMaterial)) compositeMaterial = Zuv::MakeHandle<MatBitmap>(*this);
    }
    // Old buffers go first; the new ones take the document's present size.
    paintingState.dropDocumentBuffers();
    paintingState.setCoverageBitmap(Zuv::MakeHandle<AlphaBitmap>(*this));
    paintingState.setCacheAlphaBitmap(Zuv::MakeHandle<AlphaBitmap>(*this));
    paintingState.setRgbCacheBitmap(Zuv::MakeHandle<RgbCacheBitmap>(*this));
    paintingState.setColourAlphaBitmap(Zuv::MakeHandle<ByteAlphaBitmap>(*this));
    if (!floatingCutouts) floatingCutouts = NewFloatingCutout(*this);
    newMaterialIds.clear();
    // Comes last, as DoDocumentOperation takes an undo buffer as the sign that there is a picture
    // to work on.
    paintingState.setUndoBuffer(NewUndoBuffer(*this));
    return 0;
} catch (const std::bad_alloc&) {
    return NoMemory;
}

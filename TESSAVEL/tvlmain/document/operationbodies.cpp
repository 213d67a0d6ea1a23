/*
 * Reverts a document, adds an image or another document's layers to it, and exports it. A revert
 * keeps a copy, empties the document, rebuilds it and ends in FinishReading, which restores the
 * cutouts and starts a new undo buffer; a failed rebuild puts the copy back. The two ways of
 * adding layers check first and show a refusal. They then change the layer list under the
 * exclusive layerInterlock and record the undo step last. Layers from another document may have
 * their depths converted between the two cameras.
 */
#include "tvlmain/document/operationbodies.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <span>
#include <vector>

#include "platform/files.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/cutoutsfile.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/writtenfile.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/program.h"
#include "tvlmain/pseudocursor/hiding.h"
#include "tvlmain/rastexpo/rasterexport.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/reachable.h"
#include "zuvvumo/documentstatus.h"

namespace {

constexpr int LayerAddedLabel = 10304;
constexpr std::uint32_t NoImageMessage = 11007, ReadingCutoutsMessage = 11159, CutoutsMissingMessage = 90085,
                        RevertMessage = 90086;

std::wstring nameWithoutExtension(const std::wstring& path) {
    return Zuv::TextFromPath(Zuv::PathFromText(path).stem());
}

// All of a document that a revert replaces.
struct KeptDocument {
    // Has to be made before the document is reset. The first member copies just the
    // DocumentContent part of the document; the undo buffer and stored cutouts lie outside that
    // part and are therefore kept separately.
    explicit KeptDocument(VumoDocument& document)
        : content(document),
          storedCutouts(document.storedCutouts),
          undoBuffer(document.paintingState.undoBuffer()),
          changedBeyondUndo(document.changedBeyondUndo) {}

    // Writes back the same four things that the constructor took, while holding the layers
    // exclusively. The painting planes are dropped at the end because a failed rebuild may have
    // left them filled from a half-made document; they are filled again when next asked for.
    void putBack(VumoDocument& document) const {
        const Zuv::ExclusiveInterlock changing(document.layerInterlock);
        static_cast<DocumentContent&>(document) = content;
        document.storedCutouts = storedCutouts;
        document.changedBeyondUndo = changedBeyondUndo;
        document.paintingState.setUndoBuffer(undoBuffer);
        document.paintingState.dropDocumentBuffers();
    }

    const DocumentContent content;
    const Platform::PropertyDictionaryRef storedCutouts;
    const Zuv::Handle<UndoBuffer> undoBuffer;
    const bool changedBeyondUndo;
};

// Runs on a document that has already been reset, so each value comes from the kept copy. Without
// a file path, the creation parameters are used, but with the size, depth range and resolution
// that the document had last.
int rebuild(VumoDocument& document, const KeptDocument& kept) {
    const DocumentContent& content = kept.content;
    if (!content.filePath.empty())
        return DoDocumentOperation(document.paintingState, DocumentOperation::Read,
                                   Zuv::PathFromText(content.filePath));
    NewDocumentParams params = content.creation;
    params.width = content.tiles.width;
    params.height = content.tiles.height;
    params.nearDepth = content.camera.nearDepth;
    params.farDepth = content.camera.farDepth;
    params.xResolution = content.xResolution;
    params.yResolution = content.yResolution;
    return document.createNew(params);
}

// Empty when the layers can be added.
std::wstring whyNotToAdd(const VumoDocument& document, const VumoDocument& other) {
    constexpr std::uint32_t otherSizeMessage = 90160, otherKindMessage = 90161;
    if (other.layers.empty()) return Zuv::MessageText(NoImageMessage);
    if (!other.projection()) return {};  // layered files have no camera: they fit any picture
    if (document.isCubeMap() != other.isCubeMap()) return Zuv::MessageText(otherKindMessage);
    // Flat pictures may differ in size. For cube maps the heights alone are compared: 1024 against
    // 2048 is refused, with both sizes in the message.
    if (!document.isCubeMap() || document.height() == other.height()) return {};
    return Zuv::FormatWideString(Zuv::MessageText(otherSizeMessage), document.width(), document.height(),
                                 other.width(), other.height());
}

// How many of the second camera's world units one of the first has. Where both look at the same model, one of
// them may only have been given another size since.
double unitsOf(const ProjectionParams& from, const ProjectionParams& to) {
    // With 10 mm per unit in the first and 5 mm in the second, the result is 2. The same eye
    // position gives 1 whatever the sizes say.
    return from.eye == to.eye ? 1 : MillimetresPerWorldUnit(from) / MillimetresPerWorldUnit(to);
}

// Whether both are of a scene, such as one that was rendered again. With other cameras one may be a blank
// page or panorama, whose depths say nothing, unless they look from the same place.
bool showScenes(const VumoDocument& other, const VumoDocument& document) {
    const ProjectionParams &from = other.camera, &to = document.camera;
    if (!other.projection() || !document.projection() || from.kind != to.kind) return false;
    // The first eye is converted to the second camera's units before the two are compared.
    // Perspective cameras pass at any distance; other kinds must lie within a hundredth of the
    // near depth, so 2 units apart is still accepted for a near depth of 200.
    const double apart = (ToVector(from.eye) * unitsOf(from, to) - ToVector(to.eye)).length();
    return from.kind == CameraKind::Perspective || apart <= 0.01 * std::abs(to.nearDepth);  // typed by hand
}

// Depths count from the nearest thing of a model to its farthest, which are others once it has changed or has
// got a ground. What is imported stays as far away as it was.
void keepDistances(ZBitmap& depth, const ProjectionParams& from, const ProjectionParams& to) {
    // A code stands for the distance nearDepth + code * DepthUnit, and solving for the same
    // distance in the other camera gives these two numbers. Say units is 1, the source starts at
    // 100 with steps of 0.01, and the target starts at 90 with steps of 0.02. Then scale is 0.5
    // and first is 500, so code 1000, at distance 110, stays 1000: 90 + 1000 * 0.02.
    const double units = unitsOf(from, to), scale = DepthUnit(from) * units / DepthUnit(to);
    const double first = (from.nearDepth * units - to.nearDepth) / DepthUnit(to);
    if (scale == 1 && first == 0) return;
    for (int tile = 0; tile < depth.slotCount(); ++tile) {
        if (depth.isEmptyTile(tile)) continue;
        TileHandle holder;
        std::uint32_t* const pixels = depth.tileForWrite(tile, holder);
        const TileArea area = depth.geometry().area(tile);
        // Clamping keeps a converted depth off 0 and NoDepth, which have meanings of their own.
        // With scale 1 and first -500, code 300 would come to -200 and is stored as 1.
        for (std::uint32_t& code : std::span(pixels, std::size_t(area.width) * area.height))
            if (code != 0 && code != NoDepth)  // 0: nothing is written there
                code = std::uint32_t(std::clamp(std::round(first + scale * code), 1.0, NoDepth - 1.0));
    }
}

}  // namespace

// Any status but 0 from the rebuild restores the kept copy and is handed on. On success the
// current layer is fitted to the layers there are now: a kept index of 4 becomes 2 among three
// layers, and -1 when there are none.
int RevertDocument(PaintingState& state) {
    VumoDocument& document = state.document();
    const PseudoCursorHidden hidden;
    const KeptDocument kept(document);
    document.reset();
    state.dropDocumentBuffers();
    if (const int status = rebuild(document, kept)) {
        kept.putBack(document);
        return status;
    }
    // There may have been none, when all layers were deleted.
    document.currentLayer =
        std::min(std::max(kept.content.currentLayer, 0), static_cast<int>(document.layers.size()) - 1);
    FinishReading(document);
    return 0;
}

void FinishReading(VumoDocument& document) {
    bool differsFromFile = false, isCutShort = false;
    const std::wstring name = Platform::displayName(Zuv::PathFromText(document.filePath));
    if (document.storedCutouts) {
        const ProgressLevel progress(ReadingCutoutsMessage, name);
        differsFromFile = RestoreStoredCutouts(document);
        // A cancel counts only if cutouts are still lacking, so one that arrives after the last of
        // them raises no message.
        isCutShort = UserCancelled() && LacksStoredCutouts(document);
    }
    document.setModified(differsFromFile);
    // The undo buffer made next begins after the cutouts were restored, so undoing can't take back
    // a difference that they made.
    document.changedBeyondUndo = differsFromFile;
    document.paintingState.setUndoBuffer(NewUndoBuffer(document));
    DocumentChanged(document, Changed::Cutouts);
    TellFoundFiles(document.foundFiles);
    // Told last, when the progress level has ended and the document is ready for use even without
    // the cutouts.
    if (isCutShort)
        UserDialogue::current().alertText(
            Zuv::FormatWideString(Zuv::MessageText(CutoutsMissingMessage), name),
            Zuv::MessageText(RevertMessage), AlertKind::Note);
}

int AddImageAsLayer(PaintingState& state, const RasterImport& import) {
    VumoDocument& document = state.document();
    const auto& raster = import.raster();
    if (!raster || raster->colour.empty()) {
        UserDialogue::current().alertText(Zuv::MessageText(NoImageMessage), {}, AlertKind::Caution);
        return NotPossible;
    }
    DocumentLayer layer;
    layer.name = document.uniqueLayerName(nameWithoutExtension(import.path()));
    {
        const Zuv::ExclusiveInterlock changing(document.layerInterlock);
        const int count = static_cast<int>(document.layers.size());
        document.layers.push_back(layer);
        document.currentLayer = count;
        // A cutout position behind the last layer stays behind it: with three layers, 3 becomes 4.
        // A lower position still points between the same layers.
        if (document.cutoutLayerPosition == count) ++document.cutoutLayerPosition;
    }
    // The image goes into whichever layer is current, so the new layer must have been made current
    // above.
    document.putImageInCurrentLayer(*raster);
    state.undoBuffer()->record(LayerAddedLabel);
    return 0;
}

int AddLayersOfDocument(PaintingState& state, VumoDocument& other) {
    VumoDocument& document = state.document();
    const Zuv::SharedInterlock readingOther(other.layerInterlock);
    std::wstring reason = whyNotToAdd(document, other);
    // Materials are imported only once the layers are known to fit, and a failure here returns
    // before any layer is added.
    if (reason.empty() && !document.importMaterials(other)) reason = Zuv::ErrorText(NotPossible);
    if (!reason.empty()) {
        UserDialogue::current().alertText(reason, {}, AlertKind::Caution);
        return NotPossible;
    }

    // Layer "Clouds" from a file whose name is "Sky" before the extension is proposed as "Sky -
    // Clouds". The names are made unique as one list.
    std::vector<std::wstring> names;
    for (const DocumentLayer& layer : other.layers)
        names.push_back(nameWithoutExtension(other.filePath) + L" - " + layer.name);
    document.uniqueLayerNames(names);

    const bool keepsDistances = showScenes(other, document);
    std::vector<DocumentLayer> added(other.layers.size());
    for (std::size_t i = 0; i < added.size(); ++i) {
        // The copies are made and converted before the exclusive interlock is taken, so that it is
        // held just for the insertion.
        added[i].copyInto(other.layers[i], document);
        if (keepsDistances && added[i].depth) keepDistances(*added[i].depth, other.camera, document.camera);
        added[i].name = names[i];
    }
    {
        const Zuv::ExclusiveInterlock changing(document.layerInterlock);
        const int count = static_cast<int>(added.size());
        if (!document.currentLayerRecord()) document.currentLayer = -1;  // all layers have been deleted
        document.layers.insert(document.layers.begin() + document.currentLayer + 1, added.begin(),
                               added.end());
        // This needs the old currentLayer, so it comes before the next line. With current layer 1,
        // three new layers go in at index 2: a cutout position of 2 becomes 5, while 1 stays.
        if (document.currentLayer < document.cutoutLayerPosition) document.cutoutLayerPosition += count;
        if (document.currentLayer < 0) document.currentLayer = count - 1;  // or nobody could paint
    }
    for (const DocumentLayer& layer : added)
        if (layer.visible) document.invalidateLayer(layer);
    state.undoBuffer()->record(LayerAddedLabel);
    return 0;
}

int ExportDocument(PaintingState& state, const ExportRequest& request) {
    const auto exporter = CreateRasterExport(request.path, request.format, request.asksSettings);
    const WaitCursorShown waiting;
    if (request.resize) exporter->setOutputSize(request.width, request.height);
    VumoDocument& document = state.document();
    const int status = exporter->exportDocument(document, request);
    // An export over the document's own file replaces what the document was read from, so the
    // stamp is taken again from the file as now written.
    if (status == 0 && !document.filePath.empty() &&
        Platform::sameFile(Zuv::PathFromText(document.filePath), request.path)) {
        document.fileStamp = Zuv::StampOf(request.path);
        NoteLastingChange(document);  // its layers are no longer in any file
    }
    if (status != 0 && status != Cancelled)
        UserDialogue::current().alertText(WriteErrorText(status), Zuv::TextFromPath(request.path),
                                          AlertKind::Caution);
    HideProgressWindow();
    return status;
}

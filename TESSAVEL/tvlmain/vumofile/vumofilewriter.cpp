/*
 * Writes a document as a TIFF through libtiff: a directory for each plane it has, plus a small
 * preview. writeDocument picks the flat form, which flattens first and adds the base planes that
 * differ from the composite, or the layered form, which stores the base planes and then those of
 * the layers. Planes of both go through writeDirectory, which writes a block, refers to it by a
 * tag and then writes the pixels. Failure and cancelling leave as a thrown status.
 */
#include "tvlmain/vumofile/vumofilewriter.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "platform/safefile.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/vumofile/planewriter.h"
#include "tvlmain/vumofile/tiffinput.h"
#include "zuvcore/widestring.h"

namespace {

// Keeps the floating cutouts out of the composite for as long as it lives.
class CutoutsHidden {
public:
    // Notes the visible cutouts before the flag changes. If there are none, neither this nor the
    // destructor touches the document, so a flag that was already false isn't turned on at the
    // end.
    explicit CutoutsHidden(VumoDocument& document) : document_(document) {
        if (document.showsCutouts && document.floatingCutouts)
            document.floatingCutouts->visibleCutouts(cutouts_);
        show(false);
    }
    ~CutoutsHidden() { show(true); }
    CutoutsHidden(const CutoutsHidden&) = delete;
    CutoutsHidden& operator=(const CutoutsHidden&) = delete;

private:
    // Changing the flag isn't enough. The tiles under each cutout and its shadow are marked dirty
    // both when hiding and when showing, so that they are drawn anew.
    void show(bool shown) {
        if (cutouts_.empty()) return;
        document_.showsCutouts = shown;
        for (const auto& cutout : cutouts_) {
            markTiles(cutout->data().coverage().get());
            markTiles(cutout->data().shadow().get());
        }
    }
    // Uses the plane's tile numbers for the document as they are, so both need the same tile
    // layout.
    void markTiles(const TileBitmap* plane) {
        if (!plane) return;
        for (int tile = 0; tile < plane->slotCount(); ++tile)
            if (!plane->isEmptyTile(tile)) document_.markTileDirty(tile);
    }

    VumoDocument& document_;
    CutoutSet cutouts_;
};

// The format has no shorter texts.
std::string padText(std::string text) {
    text.resize(std::max<std::size_t>(text.size(), 4), ' ');
    return text;
}

// Expects planes with the same tiling, as tile numbers of the first are used in both. Ends at the
// first difference.
bool Differ(const TileBitmap& a, const TileBitmap& b) {
    for (int tile = 0; tile < a.slotCount(); ++tile)
        if (!(a.tileAt(tile) == b.tileAt(tile))) return true;
    return false;
}

void CheckCancel(double progress) {
    if (!SetProgress(progress)) throw PStatusSet(Cancelled);
}

}  // namespace

std::uint64_t LongestFile(const VumoDocument& document, bool flat) {
    // Packed noise grows by half; tiles without anything all but vanish.
    const bool packs = document.compression == 5;
    std::uint64_t bytes = 64 << 20;  // for all that isn't pixels
    const auto add = [&](const TileBitmap& plane) {
        const TileGeometry& geometry = plane.geometry();
        // A tile of 256 by 256 pixels with 4 bytes each has 262144 bytes. With packing it counts
        // as 393216, or as 5242 if it is empty.
        const std::uint64_t tileBytes =
            std::uint64_t(geometry.tileWidth) * geometry.tileHeight * plane.bytesPerPixel();
        for (int tile = 0; tile < plane.slotCount(); ++tile)
            bytes += !packs ? tileBytes : plane.isEmptyTile(tile) ? tileBytes / 50 : tileBytes * 3 / 2;
    };
    const auto addPicture = [&](const auto& colour, const auto& depth, const auto& material) {
        if (colour) add(*colour);
        if (depth) add(*depth);
        if (material) add(*material);
    };
    addPicture(document.baseColour, document.baseDepth, document.baseMaterial);
    if (flat)
        addPicture(document.compositeColour, document.compositeDepth, document.compositeMaterial);
    else
        for (const DocumentLayer& layer : document.layers) layer.forEachPlane(add);
    return bytes;
}

VumoFileWriter::VumoFileWriter(VumoDocument& document, Platform::SafeFile& file, const std::wstring& folder,
                               bool flat, bool big)
    : document_(document),
      file_(file),
      flat_(flat),
      big_(big),
      tiff_(nullptr, TIFFClose),
      blocks_(document, file, folder, flat, big) {
    // Has to come before the TIFF is opened, since libtiff calls the extender while it sets up a
    // handle. That is why tiff_ starts out empty and is filled here.
    InstallVumoTagExtender();
    tiff_ = Platform::openTiff(file, big ? "w8" : "w");
    if (!tiff_) throw PStatusSet(file.status() ? WriteFailed : Malformed);
}

void VumoFileWriter::writeDocument() {
    flat_ ? writeFlatForm() : writeLayeredForm();
    // Without a colour and a depth plane these have found no place, and no file can be opened without them.
    if (!blocks_.hasBody(VumoBlock::Document) || !blocks_.hasBody(VumoBlock::Camera))
        throw PStatusSet(NotStorable);
    tiff_.reset();  // writes what is left, and has no way to tell when it can't
    if (file_.status()) throw PStatusSet(WriteFailed);
}

void VumoFileWriter::writeFlatForm() {
    // Has to precede flattenAll, so that the composite is drawn without the cutouts, and lives to
    // the end of the method, so that the preview lacks them too.
    const CutoutsHidden hidden(document_);
    document_.flattenAll();
    // What is drawn meanwhile doesn't change these.
    const auto colour = Zuv::MakeHandle<UndoBitmap>(*document_.compositeColour);
    const auto depth = Zuv::MakeHandle<UndoBitmap>(*document_.compositeDepth);
    const auto material = Zuv::MakeHandle<UndoBitmap>(*document_.compositeMaterial);

    constexpr double steps = 7;
    ProgressRange progress(1 / steps);
    writeDirectory(VumoBlock::Document, colour.get());
    progress.step(2 / steps);
    writePreview();
    progress.step(3 / steps);
    writeDirectory(VumoBlock::Camera, depth.get());
    progress.step(4 / steps);
    writeDirectory(VumoBlock::Materials, material.get());

    progress.step(5 / steps);
    // Compared with the copy and not with the live composite, because the copy is what went into
    // the file. A base plane equal to it is left out.
    if (Differ(*document_.baseColour, *colour))
        writeDirectory(VumoBlock::BaseColour, document_.baseColour.get());
    progress.step(6 / steps);
    if (Differ(*document_.baseDepth, *depth))
        writeDirectory(VumoBlock::BaseDepth, document_.baseDepth.get(), BasePicture, depth.get());
    progress.step(1);
    if (Differ(*document_.baseMaterial, *material))
        writeDirectory(VumoBlock::BaseMaterial, document_.baseMaterial.get(), BasePicture, material.get());
}

void VumoFileWriter::writeLayeredForm() {
    const Zuv::SharedInterlock reading(document_.layerInterlock);
    // Four steps for the base picture and its preview, five for each layer: with 2 layers 14, and
    // the last plane ends at 14/14. Absent planes count as well, so the sum holds whatever a layer
    // contains.
    const double steps = 5.0 * static_cast<double>(document_.layers.size()) + 4;
    int step = 1;
    ProgressRange progress(1 / steps);
    writeDirectory(VumoBlock::Document, document_.baseColour.get());
    progress.step(++step / steps);
    if (document_.baseColour) writePreview();
    progress.step(++step / steps);
    writeDirectory(VumoBlock::Camera, document_.baseDepth.get());
    progress.step(++step / steps);
    writeDirectory(VumoBlock::Materials, document_.baseMaterial.get());
    for (int i = 0; i < static_cast<int>(document_.layers.size()); ++i) {
        const DocumentLayer& layer = document_.layers[i];
        const std::pair<VumoBlock, const TileBitmap*> planes[] = {
            {VumoBlock::Document, layer.colour.get()},           {VumoBlock::Camera, layer.depth.get()},
            {VumoBlock::DepthMask, layer.depthMask.get()},       {VumoBlock::Materials, layer.material.get()},
            {VumoBlock::MaterialMask, layer.materialMask.get()},
        };
        for (const auto& [kind, plane] : planes) {
            progress.step(++step / steps);
            writeDirectory(kind, plane, i);
        }
    }
}

void VumoFileWriter::writeDirectory(VumoBlock kind, const TileBitmap* plane, int layer,
                                    const TileBitmap* reference) {
    // Leaves before the block is written, so that no block is without a directory. The check in
    // writeDocument relies on this.
    if (!plane) return;
    ProgressRange progress(0.1);
    if (kind == VumoBlock::Document) writeTexts();
    // Comes before the directory, whose tag needs the number returned here. The tag has 64 bits in
    // a big file and 32 in a classic one.
    const std::uint64_t block = blocks_.write(kind, layer);
    if (big_)
        TIFFSetField(tiff_.get(), TessavelSubfileData8, block);
    else
        TIFFSetField(tiff_.get(), TessavelSubfileData, Zuv::Narrowed<std::uint32_t>(block));
    CheckCancel(0);
    progress.step(1);
    const bool partial = WritePlane(tiff_.get(), *plane, reference, document_.compression == 5, flat_);
    // The directory must be in the file before markAsPartial, which looks it up there and
    // overwrites it.
    finishDirectory();
    if (partial) markAsPartial();
}

void VumoFileWriter::finishDirectory() {
    if (!TIFFWriteDirectory(tiff_.get())) throw PStatusSet(WriteFailed);
}

void VumoFileWriter::writeTexts() {
    TIFF* const tiff = tiff_.get();
    // 10000 per metre becomes 100 per centimetre. The cast matters because TIFFSetField takes
    // variable arguments and reads a double here.
    TIFFSetField(tiff, TIFFTAG_XRESOLUTION, double(document_.xResolution / 100));
    TIFFSetField(tiff, TIFFTAG_YRESOLUTION, double(document_.yResolution / 100));
    TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_CENTIMETER);
    const DocumentTexts& texts = document_.texts;
    const std::pair<std::uint32_t, const std::wstring&> tags[] = {
        {TIFFTAG_IMAGEDESCRIPTION, texts.description},
        {TIFFTAG_SOFTWARE, texts.software},
        {TIFFTAG_DATETIME, texts.dateTime},
        {TIFFTAG_ARTIST, texts.artist},
        {TIFFTAG_HOSTCOMPUTER, texts.hostComputer},
        {TIFFTAG_COPYRIGHT, texts.copyright},
    };
    for (const auto& [tag, text] : tags)
        if (!text.empty()) TIFFSetField(tiff, tag, padText(Zuv::WideToUtf8(text)).c_str());
}

// The library wants every directory to have TileOffsets, so the one that it has just written, the last of the
// file, gets the tag of partial planes in its place.
void VumoFileWriter::markAsPartial() {
    TiffInput input(tiff_.get());
    TiffDirectory directory;
    // A directory knows only the position of the next one, so the chain is followed from the
    // start. At its end the variable holds the last.
    for (std::uint64_t position = input.firstDirectory(); position != 0; position = directory.next)
        directory = input.readDirectory(position);
    directory.rename(TIFFTAG_TILEOFFSETS, TessavelPartialTileOffsets);
    file_.seek(directory.position);
    if (!file_.write(input.bytesOf(directory))) throw PStatusSet(WriteFailed);
}

// The composite over white, at most 100 pixels wide and high. Of a panorama its first face.
void VumoFileWriter::writePreview() {
    const int fullWidth = document_.isCubeMap() ? document_.width() / 6 : document_.width();
    // A picture of 400 by 250 gets scale 4 and a preview of 100 by 63. The 1 keeps small pictures
    // from being enlarged. With 1000 by 2 the height would round to 0, so it is held at 1 below.
    const float scale = std::max({1.0f, fullWidth / 100.0f, document_.height() / 100.0f});
    const auto rounded = [](float value) { return static_cast<int>(std::floor(value + 0.5f)); };
    const int width = std::max(1, rounded(fullWidth / scale));
    const int height = std::max(1, rounded(document_.height() / scale));

    std::vector<RgbPixel> pixels;
    {
        const ProgressRange progress(0.8);
        for (int y = 0; y < height; ++y) {
            CheckCancel(double(y) / height);
            for (int x = 0; x < width; ++x)
                pixels.push_back(
                    OverWhite(document_.compositeColourAt(rounded(x * scale), rounded(y * scale))));
        }
    }
    TIFF* const tiff = tiff_.get();
    // As many rows as it takes to fill 8192 bytes, rounded up. A width of 100 has 300 bytes a row
    // and gets 28 rows, so a height of 100 makes strips of 28, 28, 28 and 16 rows.
    const int rowBytes = 3 * width, rows = (rowBytes + 8191) / rowBytes;
    TIFFSetField(tiff, TIFFTAG_SUBFILETYPE, FILETYPE_REDUCEDIMAGE);
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, height);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 3);
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, rows);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    for (int y = 0; y < height; y += rows) {
        CheckCancel(1);
        const tmsize_t bytes = std::min(rows, height - y) * rowBytes;
        if (TIFFWriteEncodedStrip(tiff, y / rows, &pixels[std::size_t(y) * width], bytes) < 0)
            throw PStatusSet(WriteFailed);
    }
    finishDirectory();
}

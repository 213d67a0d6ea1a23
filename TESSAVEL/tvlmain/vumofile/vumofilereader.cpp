/*
 * Opens a document's file and fills the document in two passes. The first walks the chain of
 * directories, reduces each to the tags that the library needs, and sorts those with a known block
 * by kind in catalogue_, checking size, version and panorama form on the way. The second takes the
 * kinds in a fixed order: blocks_ reads each block and names its layer, and planes_ reads the
 * pixels into that layer or the base picture. A flat file gets its one layer beforehand and its
 * masks and missing base planes at the end. With headerOnly the blocks are read but no pixels.
 */
#include "tvlmain/vumofile/vumofilereader.h"

#include <algorithm>
#include <array>
#include <limits>
#include <set>
#include <utility>

#include "toolkit/progress.h"
#include "tvlmain/document/document.h"
#include "tvlmain/vumofile/opendirectory.h"
#include "zuvcore/pathtext.h"

namespace {

constexpr float DefaultResolution = 3779.5276f;  // 96 pixels per inch, in pixels per metre

// What the TIFF library gets to see of a directory. The values of others could be as large as the file.
constexpr std::array<std::uint16_t, 29> ShownTags = {
    TIFFTAG_SUBFILETYPE,    TIFFTAG_IMAGEWIDTH,      TIFFTAG_IMAGELENGTH,  TIFFTAG_BITSPERSAMPLE,
    TIFFTAG_COMPRESSION,    TIFFTAG_PHOTOMETRIC,     TIFFTAG_FILLORDER,    TIFFTAG_IMAGEDESCRIPTION,
    TIFFTAG_STRIPOFFSETS,   TIFFTAG_SAMPLESPERPIXEL, TIFFTAG_ROWSPERSTRIP, TIFFTAG_STRIPBYTECOUNTS,
    TIFFTAG_XRESOLUTION,    TIFFTAG_YRESOLUTION,     TIFFTAG_PLANARCONFIG, TIFFTAG_RESOLUTIONUNIT,
    TIFFTAG_SOFTWARE,       TIFFTAG_DATETIME,        TIFFTAG_ARTIST,       TIFFTAG_HOSTCOMPUTER,
    TIFFTAG_PREDICTOR,      TIFFTAG_TILEWIDTH,       TIFFTAG_TILELENGTH,   TIFFTAG_TILEOFFSETS,
    TIFFTAG_TILEBYTECOUNTS, TIFFTAG_EXTRASAMPLES,    TIFFTAG_COPYRIGHT,    TessavelSubfileData,
    TessavelSubfileData8,
};

// Mode "h" makes the library read just the header, as scan goes through the directories itself. A
// file that isn't open and one the library refuses both end as Malformed.
Platform::Tiff OpenWhole(PatchedFile& file) {
    InstallVumoTagExtender();
    Platform::Tiff tiff(nullptr, TIFFClose);
    if (file.isOpen()) tiff = Platform::openTiff(file, "rh");
    if (!tiff) throw PStatusSet(Malformed);
    return tiff;
}

std::wstring FolderOf(const std::filesystem::path& file) {
    // Appending an empty name leaves a separator at the end, which the block reader expects of its
    // folder.
    return Zuv::TextFromPath(std::filesystem::absolute(file).parent_path() / "");
}

// These base planes occur in flat files, while a layered one marks its base picture by a layer
// index without a layer.
bool IsOfFlatForm(VumoBlock kind) {
    return kind == VumoBlock::BaseColour || kind == VumoBlock::BaseDepth || kind == VumoBlock::BaseMaterial;
}
bool IsMask(VumoBlock kind) { return kind == VumoBlock::DepthMask || kind == VumoBlock::MaterialMask; }

}  // namespace

// input_ needs the open tiff_, which needs file_, and blocks_ and planes_ work on input_. The
// class must declare them in this order, since that decides which is built first.
VumoFileReader::VumoFileReader(VumoDocument& document, const std::filesystem::path& file, bool headerOnly)
    : document_(document),
      headerOnly_(headerOnly),
      file_(file),
      tiff_(OpenWhole(file_)),
      input_(tiff_.get()),
      blocks_(document, input_, FolderOf(file)),
      planes_(file_, input_) {}

void VumoFileReader::readDocument() {
    ProgressRange progress(0.1);
    scan();
    if (catalogue_[VumoBlock::Document].empty() || catalogue_[VumoBlock::Camera].empty())
        throw PStatusSet(Malformed);
    // Faces stored one above the other lie side by side in the document, so width and height
    // change places: 512 x 3072 in the file becomes 3072 x 512. takeSize couldn't know this yet.
    if (planes_.stackedFaces) document_.resizeTileFlags(int(height_), int(width_));
    if (!SetProgress(0)) throw PStatusSet(Cancelled);
    progress.step(1);

    // The blocks of a flat file name no layer, and read returns the front one, which must
    // therefore exist before the first block.
    if (blocks_.version == 1) {
        const Zuv::ExclusiveInterlock writing(document_.layerInterlock);
        document_.layers.clear();
        document_.layers.emplace_back();
        document_.cutoutLayerPosition = 1;
    }
    std::size_t count = 0, read = 0;
    for (const auto& [kind, directories] : catalogue_) count += directories.size();
    ProgressRange planes;
    // The document block comes first because it sets up the layers that the others refer to. The
    // base kinds come last, as their planes start from the tiles of the composite read before
    // them.
    for (const VumoBlock kind :
         {VumoBlock::Document, VumoBlock::Camera, VumoBlock::Materials, VumoBlock::DepthMask,
          VumoBlock::MaterialMask, VumoBlock::BaseColour, VumoBlock::BaseDepth, VumoBlock::BaseMaterial}) {
        const auto& directories = catalogue_[kind];
        for (const PlaneDirectory& directory : directories) {
            planes.step(double(++read) / double(count));
            readPlane(directory);
        }
        // Masks and base planes have nothing in common to tell; of the other kinds one block must
        // have had the body.
        const bool needsBody = !IsMask(kind) && !IsOfFlatForm(kind);
        if (needsBody && !directories.empty() && !blocks_.hasBody(kind)) throw PStatusSet(Malformed);
    }
    if (blocks_.version == 1) completeFlatForm();
}

// ---- Looking through

void VumoFileReader::scan() {
    std::set<std::uint64_t> seen;
    for (std::uint64_t position = input_.firstDirectory(); position != 0;) {
        // A chain that comes back to a directory already seen would never end.
        if (!seen.insert(position).second) throw PStatusSet(Malformed);
        TiffDirectory directory = input_.readDirectory(position);
        // Taken now, since the directory is moved away below.
        position = directory.next;
        // Those without a block, such as the preview, are nothing to us.
        if (directory.has(TessavelSubfileData) || directory.has(TessavelSubfileData8))
            catalogue(std::move(directory));
    }
}

void VumoFileReader::catalogue(TiffDirectory directory) {
    // Where the library looks for the offsets of a partial plane.
    if (!directory.has(TIFFTAG_TILEOFFSETS))
        directory.rename(TessavelPartialTileOffsets, TIFFTAG_TILEOFFSETS);
    std::erase_if(directory.entries, [](const TiffDirectory::Entry& entry) {
        return std::find(ShownTags.begin(), ShownTags.end(), entry.tag) == ShownTags.end();
    });
    const OpenDirectory open(file_, input_, directory);

    const std::uint64_t block = blockOf(open, directory);
    if (block == 0) return;
    input_.seek(block);
    const VumoBlock kind{input_.readU32()};
    // Plain and panoramic cameras share a list, so the checks for the first block and for a body
    // cover both.
    const VumoBlock group = kind == VumoBlock::Panorama ? VumoBlock::Camera : kind;
    const bool known = group == VumoBlock::Document || group == VumoBlock::Camera ||
                       group == VumoBlock::Materials || IsMask(group) || IsOfFlatForm(group);
    // Unknown kinds are passed over before the size check, so they may have other dimensions.
    if (!known) return;

    auto& others = catalogue_[group];
    const bool first = others.empty();
    // The order matters: takePanorama needs the width and height from here and the version from
    // takeForm, and both go on reading right behind the block's kind.
    takeSize(open);
    if (group == VumoBlock::Document && first) takeForm(open);
    // A flat file has no masks and one block of each group; a layered one has no base kinds. The
    // version is 0 until the first document block is seen, so a base plane ahead of that is
    // refused too.
    if (blocks_.version == 1 ? IsMask(group) || !first : IsOfFlatForm(group)) throw PStatusSet(Malformed);
    if (group == VumoBlock::Camera) takePanorama(kind, first);
    takeTexts(open, group == VumoBlock::Document && first);
    others.push_back({std::move(directory), kind, block});
}

// 0 when it has none.
std::uint64_t VumoFileReader::blockOf(const OpenDirectory& open, const TiffDirectory& directory) const {
    std::uint64_t offset = 0;
    // A BigTIFF file may hold either tag; the 64-bit one goes first if it gives an offset.
    if (input_.isBig() && TIFFGetField(open.get(), TessavelSubfileData8, &offset) && offset != 0)
        return offset;
    std::uint32_t shortOffset = 0;
    // A tag that is there but that the library can't deliver is an error, not a directory without
    // a block.
    if (directory.has(TessavelSubfileData) && !TIFFGetField(open.get(), TessavelSubfileData, &shortOffset))
        throw PStatusSet(Malformed);
    return shortOffset;
}

void VumoFileReader::takeSize(const OpenDirectory& open) {
    // 64 bits, so that the product below can't overflow: both sides are known to fit an int by the
    // time it is formed.
    const std::int64_t width = open.tag<std::uint32_t>(TIFFTAG_IMAGEWIDTH);
    const std::int64_t height = open.tag<std::uint32_t>(TIFFTAG_IMAGELENGTH);
    // The first directory with a known block sets the size, and later ones must match it. Its area
    // is held against the file's length before anything is sized by it.
    if (width_ == 0) {
        constexpr int most = std::numeric_limits<int>::max();
        if (width < 1 || height < 1 || width > most || height > most ||
            width * height / MostPacked > std::int64_t(input_.size()))
            throw PStatusSet(Malformed);
        document_.resizeTileFlags(int(width), int(height));
        width_ = width;
        height_ = height;
    }
    if (width != width_ || height != height_) throw PStatusSet(Malformed);
}

// From the first document block, behind its kind.
void VumoFileReader::takeForm(const OpenDirectory& open) {
    blocks_.version = input_.readU16();
    if (blocks_.version != 1 && blocks_.version != 2) throw PStatusSet(UnknownLayout);
    // A layered file has UTF-8 texts, and the minor version is read just for a flat one, where it
    // must be at least 3.
    textsAreUtf8_ = blocks_.version != 1 || input_.readU16() >= 3;

    const auto compression = open.tag<std::uint16_t>(TIFFTAG_COMPRESSION);
    // A first value from the directory; readDocumentBody replaces it with the one in the block.
    document_.compression =
        compression == COMPRESSION_NONE || compression == COMPRESSION_LZW ? compression : 0;

    const auto x = open.tag<float>(TIFFTAG_XRESOLUTION), y = open.tag<float>(TIFFTAG_YRESOLUTION);
    const auto unit = open.tag<std::uint16_t>(TIFFTAG_RESOLUTIONUNIT);
    // Pixels per metre for each pixel per unit: 300 per inch become about 11811. Without a unit
    // the factor is 0, and the default applies.
    const double perMetre = unit == RESUNIT_INCH ? 1 / 0.0254 : unit == RESUNIT_CENTIMETER ? 100 : 0;
    const bool known = x > 0 && y > 0 && perMetre > 0;
    document_.xResolution = known ? static_cast<float>(x * perMetre) : DefaultResolution;
    document_.yResolution = known ? static_cast<float>(y * perMetre) : DefaultResolution;
}

// From a camera block, behind its kind.
void VumoFileReader::takePanorama(VumoBlock camera, bool first) {
    bool panorama = camera == VumoBlock::Panorama;
    // In a flat file the camera kind in the body decides, not the kind of the block. The three
    // words are the two halves of the version together, the reserved word and the camera kind, as
    // read and readCameraBody take them.
    if (blocks_.version == 1) {
        input_.readU32();  // the version
        input_.readU32();
        panorama = CameraKind(input_.readU32()) == CameraKind::CubeMap;
    }
    // Camera planes of different layers must agree on the form, as planes_ keeps one setting for
    // the whole file.
    if (!first && panorama != planes_.panorama) throw PStatusSet(Malformed);
    planes_.panorama = panorama;
    // Six square faces either stand in a column, such as 512 x 3072, or in a row, such as 3072 x
    // 512. Another shape is refused.
    planes_.stackedFaces = panorama && width_ * 6 == height_;
    if (panorama && !planes_.stackedFaces && height_ * 6 != width_) throw PStatusSet(Malformed);
}

void VumoFileReader::takeTexts(const OpenDirectory& open, bool first) {
    DocumentTexts& texts = document_.texts;
    const std::pair<std::uint32_t, std::wstring*> tags[] = {
        {TIFFTAG_IMAGEDESCRIPTION, &texts.description}, {TIFFTAG_ARTIST, &texts.artist},
        {TIFFTAG_COPYRIGHT, &texts.copyright},          {TIFFTAG_SOFTWARE, &texts.software},
        {TIFFTAG_HOSTCOMPUTER, &texts.hostComputer},    {TIFFTAG_DATETIME, &texts.dateTime},
    };
    for (const auto& [tag, text] : tags) {
        const char* stored = nullptr;
        // The first document directory has the last word; others just fill in texts that are still
        // empty.
        if (TIFFGetField(open.get(), tag, &stored) && (first || text->empty()))
            *text = DecodeText(stored, textsAreUtf8_);
    }
}

// ---- Planes

namespace {

template <class Plane>
void ShareIfNone(Zuv::Handle<Plane>& plane, const Zuv::Handle<Plane>& other, const VumoDocument& document) {
    // Does nothing if the file brought a plane of its own or there is none to share from.
    if (plane || !other) return;
    plane = Zuv::MakeHandle<Plane>(document);
    plane->shareAllTiles(*other, true);
}

}  // namespace

// Reads into a new plane and puts it in place at the end, so a failed read leaves the old one.
// Given a plane under it, the new one starts with its tiles, and those that the file doesn't store
// keep showing it.
template <class Plane>
void VumoFileReader::readPixels(Zuv::Handle<Plane>& plane, const PlaneDirectory& from, int samples,
                                const Zuv::Handle<Plane>& under) {
    const auto fresh = Zuv::MakeHandle<Plane>(document_);
    if (under) fresh->shareAllTiles(*under, true);
    planes_.read(from.directory, samples, *fresh);
    plane = fresh;
}

void VumoFileReader::readPlane(const PlaneDirectory& from) {
    ProgressRange progress(headerOnly_ ? 1 : 0.1);
    input_.seek(from.block);
    DocumentLayer* const layer = blocks_.read(from.kind);
    // Masks belong to layers, and the switch below uses the layer without a further check.
    if (IsMask(from.kind) && !layer) throw PStatusSet(Malformed);
    if (headerOnly_) return;
    progress.step(1);

    const bool flat = blocks_.version == 1;
    switch (from.kind) {
        case VumoBlock::Document:
            // The colour of a flat file has 3 samples, that of a layered one 4.
            readPixels(layer ? layer->colour : document_.baseColour, from, flat ? 3 : 4);
            break;
        case VumoBlock::Camera:
        case VumoBlock::Panorama:
            readPixels(layer ? layer->depth : document_.baseDepth, from);
            break;
        case VumoBlock::Materials:
            readPixels(layer ? layer->material : document_.baseMaterial, from);
            break;
        case VumoBlock::DepthMask:
            readPixels(layer->depthMask, from);
            break;
        case VumoBlock::MaterialMask:
            readPixels(layer->materialMask, from);
            break;
        case VumoBlock::BaseColour:
            // The layer can't be null here: the catalogue lets base kinds through for flat files
            // alone, and for those read returns the front layer.
            readPixels(document_.baseColour, from, 3, layer->colour);
            break;
        case VumoBlock::BaseDepth:
            readPixels(document_.baseDepth, from, 1, layer->depth);
            break;
        case VumoBlock::BaseMaterial:
            readPixels(document_.baseMaterial, from, 1, layer->material);
            break;
    }
}

// A flat file has neither masks nor what of the base picture is as in the composite.
void VumoFileReader::completeFlatForm() {
    DocumentLayer& layer = document_.layers.front();
    // 255 throughout makes the mask cover the whole plane. A plane that wasn't read, as with
    // headerOnly, gets no mask.
    if (layer.depth) {
        layer.depthMask = Zuv::MakeHandle<ByteAlphaBitmap>(document_);
        layer.depthMask->fill(255);
    }
    if (layer.material) {
        layer.materialMask = Zuv::MakeHandle<ByteAlphaBitmap>(document_);
        layer.materialMask->fill(255);
    }
    // Without a base block the base picture equals the composite, and so shares its tiles.
    ShareIfNone(document_.baseColour, layer.colour, document_);
    ShareIfNone(document_.baseDepth, layer.depth, document_);
    ShareIfNone(document_.baseMaterial, layer.material, document_);
}

/*
 * Parses the blocks that directories point to and stores their content in the document. A block
 * starts with its kind and version; a layered file adds a layer index, and the shared body follows
 * in one block of a kind. The document block has to be read first, because its body fills
 * layerTable_, through which the indices of later blocks find their layers. The version must be
 * set before the first call of read, and in a flat file the document must already have its one
 * layer.
 */
#include "tvlmain/vumofile/vumoblockreader.h"

#include <algorithm>

#include "tvlmain/document/document.h"
#include "tvlmain/stages/blendtype.h"
#include "tvlmain/styles/stylevalues.h"
#include "tvlmain/vumofile/tiffinput.h"
#include "zuvcore/widestring.h"

namespace {

// As many as there are 16-bit ids other than 0. It also ends a chain of entries that leads back
// into itself.
constexpr int MostMaterials = 65535;

// Codes 1 and 5 are TIFF's numbers for no compression and LZW; another code becomes 0.
int CompressionFrom(std::uint32_t code) { return code == 1 || code == 5 ? static_cast<int>(code) : 0; }

}  // namespace

std::wstring DecodeText(const std::string& bytes, bool utf8) {
    const std::wstring text = Zuv::Utf8ToWide(bytes);
    // Bytes that survive the way to wide characters and back were valid UTF-8. Plain ASCII passes
    // here too, whatever the file's age.
    if (utf8 || Zuv::WideToUtf8(text) == bytes) return text;

    // Otherwise it comes from a Mac of the time before UTF-8.
    static constexpr wchar_t MacRoman[] =
        L"ÄÅÇÉÑÖÜáàâäãåçéèêëíìîïñóòôöõúùûü†°¢£§•¶ß®©™´¨≠ÆØ∞±≤≥¥µ∂∑∏π∫ªºΩæø"
        L"¿¡¬√ƒ≈∆«»…\u00A0ÀÃÕŒœ–—“”‘’÷◊ÿŸ⁄€‹›ﬁﬂ‡·‚„‰ÂÊÁËÈÍÎÏÌÓÔ\uF8FFÒÚÛÙıˆ˜¯˘˙˚¸˝˛ˇ";
    static_assert(std::size(MacRoman) == 128 + 1);
    std::wstring decoded;
    // The table starts at byte 128: 0x80 takes index 0, an Ä, while bytes below 128 are ASCII and
    // stand for themselves.
    for (const unsigned char c : bytes) decoded += c < 128 ? static_cast<wchar_t>(c) : MacRoman[c - 128];
    return decoded;
}

std::wstring VumoBlockReader::readText() { return Zuv::Utf8ToWide(input_.readString()); }

DocumentLayer* VumoBlockReader::layer(std::int32_t index) {
    // The index comes from the file. -1 means the base picture, and one beyond the table gives
    // null as well.
    if (index < 0 || index >= static_cast<int>(layerTable_.size())) return nullptr;
    return &document_.layers[layerTable_[index]];
}

DocumentLayer* VumoBlockReader::read(VumoBlock kind) {
    if (VumoBlock(input_.readU32()) != kind) throw PStatusSet(Malformed);
    if (input_.readU16() != version) throw PStatusSet(UnknownLayout);
    const int minor = input_.readU16();
    const bool flat = version == 1;
    const std::int32_t index = flat ? 0 : static_cast<std::int32_t>(input_.readU32());

    const bool camera = kind == VumoBlock::Camera || kind == VumoBlock::Panorama;
    if (camera || kind == VumoBlock::Document || kind == VumoBlock::Materials) {
        // A flat block has no such word and is taken to have its body; in a layered file 1
        // announces it.
        if (flat || input_.readU16() == 1) {
            // Both camera kinds count as one here, so a second body is refused even if one is a
            // panorama.
            if (!bodies_.insert(camera ? VumoBlock::Camera : kind).second) throw PStatusSet(Malformed);
            if (camera)
                readCameraBody(kind == VumoBlock::Panorama);
            else
                kind == VumoBlock::Document ? readDocumentBody(minor) : readMaterials(minor);
        }
    }
    // Looked up after the body, because a document block fills layerTable_ just above.
    return flat ? &document_.layers.front() : layer(index);
}

// ---- Document

void VumoBlockReader::readDocumentBody(int minor) {
    const bool flat = version == 1;
    // The oldest flat form has no field for the compression and is taken as LZW.
    document_.compression = flat && minor < 1 ? 5 : CompressionFrom(input_.readU32());
    if (!flat || minor >= 2) readCutouts();
    if (flat) return;
    readLayers();
    if (minor >= 1) document_.showsCutouts = input_.readU16() & 1;
}

void VumoBlockReader::readCutouts() {
    const bool present = input_.readU16() == 1;
    input_.readU16();  // their number
    if (!present) return;
    const std::uint64_t end = input_.readOffset();
    const std::uint32_t length = input_.readU32();
    const std::string data = input_.readData(length);
    Platform::PropertyValue list;
    const bool isList = Platform::readPropertyList(data, list) == Platform::NoError;
    if (const auto* root = isList ? std::get_if<Platform::PropertyDictionaryRef>(&list) : nullptr) {
        MakeFilenamesAbsolute(**root, folder_, document_.foundFiles);
        document_.storedCutouts = *root;
    } else {
        // What can't be parsed is kept as raw bytes under a key of its own, from which cutoutsXml
        // can write it out again.
        document_.storedCutouts = std::make_shared<Platform::PropertyDictionary>();
        document_.storedCutouts->set(UnreadCutouts, Platform::PropertyData(data.begin(), data.end()));
    }
    input_.skipTo(end);
}

void VumoBlockReader::readLayers() {
    std::vector<DocumentLayer> layers(input_.readU16());
    std::vector<int> below, above;  // the floating cutouts
    for (int i = 0; i < static_cast<int>(layers.size()); ++i) {
        const std::uint64_t end = input_.readOffset();
        const int flags = input_.readU16();
        (flags & 2 ? above : below).push_back(i);

        DocumentLayer& layer = layers[i];
        layer.visible = flags & 1;
        // Keeps an unknown number within the range of the blend types.
        layer.blendType = std::min<int>(input_.readU16(), BlendTypeCount - 1);
        const double opacity = input_.readDouble();
        // Written so that NaN fails the comparison and ends as 0, like negative values; those
        // above 1 become 1.
        layer.opacity = opacity > 0 ? static_cast<float>(std::min(opacity, 1.0)) : 0;
        input_.readU32();  // the texts' lengths, which their ends tell too
        layer.name = readText();
        // A record may end after its first text, so its end decides whether there is a second.
        if (input_.position() < end) {
            input_.readU32();
            layer.secondText = readText();
        }
        input_.skipTo(end);
    }

    std::vector<DocumentLayer> ordered;
    layerTable_.resize(layers.size());
    for (const auto* part : {&below, &above})
        for (const int i : *part) {
            // Layers below the cutouts come first. With flags 0, 2, 0 the file's layers 0, 1, 2 go
            // to places 0, 2, 1, and the cutouts lie at position 2.
            layerTable_[i] = static_cast<int>(ordered.size());
            ordered.push_back(std::move(layers[i]));
        }
    // The new list is complete by now, so the lock covers just the exchange.
    const Zuv::ExclusiveInterlock writing(document_.layerInterlock);
    document_.layers = std::move(ordered);
    document_.cutoutLayerPosition = static_cast<int>(below.size());
}

// ---- Camera

void VumoBlockReader::readCameraBody(bool panorama) {
    // Filled apart from the document, whose camera stays as it was if a read throws.
    ProjectionParams camera;
    const std::uint32_t reserved = input_.readU32();
    if (reserved > 1) throw PStatusSet(Malformed);
    camera.reserved = static_cast<int>(reserved);
    camera.kind = static_cast<CameraKind>(input_.readU32());
    camera.eye = input_.readPoint();
    if (panorama) {
        camera.viewYAxis = input_.readVector();
        camera.viewDirection = input_.readVector();
        camera.viewTarget = input_.readPoint();
        camera.viewAngle = Zuv::Angle::fromDegrees(input_.readDouble());
        // A panorama's block has no X axis and no window: the axis follows from the other two, and
        // the window is fixed.
        camera.viewXAxis = camera.viewDirection.cross(camera.viewYAxis);
        camera.projectionDirection = {0, 0, 1};
        camera.windowMinimum = {-1, 1, 1};
        camera.windowMaximum = {1, -1, 1};
    } else {
        camera.viewXAxis = input_.readVector();
        camera.viewYAxis = input_.readVector();
        camera.viewDirection = input_.readVector();
        camera.projectionDirection = input_.readVector();
        camera.windowMinimum = input_.readPoint();
        camera.windowMaximum = input_.readPoint();
        camera.viewTarget = camera.eye;
    }
    camera.nearDepth = input_.readDouble();
    camera.farDepth = input_.readDouble();
    camera.lengthScale = input_.readDouble();
    camera.lengthUnit = static_cast<int>(input_.readU32());
    document_.camera = camera;
}

// ---- Materials

void VumoBlockReader::readMaterials(int minor) {
    const std::uint32_t count = input_.readU32();
    std::uint64_t entry = input_.readOffset();  // the last one; each knows the one before it
    if ((count == 0) != (entry == 0)) throw PStatusSet(Malformed);
    // A layered file's chain ends at offset 0; in a flat file the count can end it sooner.
    for (int read = 0; entry != 0 && !(version == 1 && read == static_cast<int>(count)); ++read) {
        if (read == MostMaterials) throw PStatusSet(Malformed);
        input_.seek(entry);
        // The link to the entry before comes first in each entry, and readMaterial goes on right
        // behind it.
        entry = input_.readOffset();
        readMaterial(minor);
    }
}

void VumoBlockReader::readMaterial(int minor) {
    const bool flat = version == 1;
    const std::uint16_t id = input_.readU16();
    RgbPixel colour;
    colour.red = input_.readU8();
    colour.green = input_.readU8();
    colour.blue = input_.readU8();
    const std::wstring name = DecodeText(input_.readString(), !flat || minor > 0);
    MaterialLink link;
    if (!flat || minor >= 2) {
        link.address = readText();
        link.description = readText();
    }
    if (!flat || minor >= 3) link.isFile = input_.readU8() != 0;
    if (id == 0) return;  // stands for no material
    document_.addMaterial(id, name, colour, false);
    document_.setMaterialTexts(id, link);
}

/*
 * Writes a document's blocks and returns where each one starts, so that the caller can refer to
 * it. The first block of a kind that can have a body gets it, and bodies_ remembers this, so later
 * ones hold little more than their header. Sections of variable length begin with the offset of
 * their end, worked out before their data is written. Materials are the exception: they form a
 * chain ahead of their block, which then holds the count and the last entry's offset.
 */
#include "tvlmain/vumofile/vumoblockwriter.h"

#include "platform/safefile.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/cutout/storedlight.h"
#include "tvlmain/document/document.h"
#include "tvlmain/styles/stylelib.h"
#include "tvlmain/styles/stylevalues.h"
#include "zuvcore/widestring.h"

// A flat file doesn't tell that all cutouts are hidden, and so goes without them. They are hidden while it is
// written, whatever the user sees.
VumoBlockWriter::VumoBlockWriter(VumoDocument& document, Platform::SafeFile& file, const std::wstring& folder,
                                 bool flat, bool big)
    : VumoBlockStream(file, big),
      document_(document),
      file_(file),
      folder_(folder),
      flat_(flat),
      withPlacedCutouts_(!flat || document.showsCutouts) {}

std::uint64_t VumoBlockWriter::write(VumoBlock kind, int layer) {
    const bool camera = kind == VumoBlock::Camera, materials = kind == VumoBlock::Materials;
    const bool canHaveBody = camera || materials || kind == VumoBlock::Document;
    const bool hasBody = canHaveBody && bodies_.insert(kind).second;
    // The entries lie outside the block and must be complete before it begins, as its body points
    // to the last of them.
    const MaterialChain chain = materials && hasBody ? writeMaterials() : MaterialChain();

    const std::uint64_t start = beginBlock();
    const bool panorama = camera && document_.camera.kind == CameraKind::CubeMap;
    writeU32(static_cast<std::uint32_t>(panorama ? VumoBlock::Panorama : kind));
    if (flat_) {
        writeU16(1);
        // The minor version tells the reader which fields to expect: with 3 a flat document block
        // has compression and cutouts, and a material has its link texts and the file mark.
        writeU16(kind == VumoBlock::Document || materials ? 3 : 0);
    } else {
        writeU16(2);
        writeU16(kind == VumoBlock::Document ? 1 : 0);
        writeU32(static_cast<std::uint32_t>(layer));
        // Says whether the body follows. Flat blocks lack this word, as their reader expects the
        // body anyway.
        if (canHaveBody) writeU16(hasBody);
    }
    if (!hasBody) return start;
    if (camera) {
        writeCamera(document_.camera);
    } else if (materials) {
        writeU32(chain.count);
        writeOffset(chain.last);
    } else {
        writeDocumentBody();
    }
    return start;
}

// ---- Document

void VumoBlockWriter::writeDocumentBody() {
    writeU32(static_cast<std::uint32_t>(document_.compression));
    writeCutouts();
    if (!flat_) writeLayers();
    writeU16(!flat_ && document_.showsCutouts);
}

// As an XML property list, empty for none. Those that a file held are stored again as long as nobody has
// imported them. How cutouts meet the picture is stored without any, too, once the user or a file has told
// it.
std::string VumoBlockWriter::cutoutsXml(std::uint16_t& count) const {
    std::string xml;
    Platform::PropertyDictionaryRef root;
    const auto library = Zuv::MakeHandle<StyleLib>(document_.filePath);
    const auto* const unread = document_.storedCutouts
                                   ? document_.storedCutouts->get<Platform::PropertyData>(UnreadCutouts)
                                   : nullptr;
    const auto& layer = document_.floatingCutouts;
    // An empty stored dictionary, or defaults that differ from the standard ones, are reason
    // enough to write a list without cutouts.
    const bool tellsDefaults = document_.storedCutouts ? document_.storedCutouts->items.empty()
                                                       : !(document_.cutoutDefaults == CutoutDefaults());
    if (layer && withPlacedCutouts_ && (!layer->isEmpty() || tellsDefaults)) {
        if (!layer->WriteCutoutsFile(*library, false, false)) throw PStatusSet(NotStorable);
        // With those that couldn't be placed, or not even read, when the file was opened.
        if (document_.storedCutouts) {
            for (const auto& category : StyleNodes(*document_.storedCutouts, L"Categories"))
                if (!library->pasteCategory(nullptr, *category)) throw PStatusSet(NotStorable);
            if (unread) library->dictionary()->set(UnreadCutouts, *unread);
        }
        xml = library->xmlData(folder_, document_.foundFiles);
        root = library->dictionary();
    } else if (document_.storedCutouts) {
        // Raw bytes that couldn't be parsed go back as they were, with the count left at 0.
        if (unread && StyleNodes(*document_.storedCutouts, L"Categories").empty())
            return {unread->begin(), unread->end()};
        // A copy, because the defaults and relative file names below must not get into the
        // document's own list.
        root = deepCopy(*document_.storedCutouts);
        StoreCutoutDefaults(document_, *root);
        MakeFilenamesRelative(*root, folder_, document_.foundFiles);
        writePropertyList(root, xml);
    }
    if (!root) return {};
    if (xml.empty()) throw PStatusSet(NotStorable);
    // Counts the groups and styles inside the top categories, not these themselves: one with 1
    // group and 3 styles and another with 2 styles give 6.
    for (const auto& category : StyleNodes(*root, L"Categories"))
        count += StyleNodes(*category, L"Categories").size() + StyleNodes(*category, L"Styles").size();
    return xml;
}

void VumoBlockWriter::writeCutouts() {
    std::uint16_t count = 0;
    const std::string xml = cutoutsXml(count);
    writeU16(!xml.empty());
    writeU16(count);
    if (xml.empty()) return;
    // The end is counted from here, before the offset and the length are written. With 4-byte
    // offsets, 500 bytes of data and a section at 1000, it is 1000 + 8 + 500 = 1508.
    const int rest = offsetBytes() + 4;  // of this section, up to the data
    writeOffset(position() + rest + xml.size());
    writeU32(Zuv::Narrowed<std::uint32_t>(xml.size()));
    writeBytes(xml.data(), xml.size());
}

void VumoBlockWriter::writeLayers() {
    writeU16(Zuv::Narrowed<std::uint16_t>(document_.layers.size()));
    for (int i = 0; i < static_cast<int>(document_.layers.size()); ++i) {
        const DocumentLayer& layer = document_.layers[i];
        const std::string name = Zuv::WideToUtf8(layer.name), secondText = Zuv::WideToUtf8(layer.secondText);
        // Offset, flags, blend type, opacity, then a length and a NUL for each text. With 4-byte
        // offsets this is 26, and a layer named "Sky" without a second text takes 29 bytes. A new
        // field must be added here too, or skipTo in the reader lands in the wrong place.
        const int rest = offsetBytes() + 2 + 2 + 8 + 4 + 1 + 4 + 1;  // of the record, without the texts
        writeOffset(position() + rest + name.size() + secondText.size());
        // Bit 1 is visibility, bit 2 a place above the cutouts, from which readLayers finds their
        // position again.
        writeU16((layer.visible ? 1 : 0) | (i >= document_.cutoutLayerPosition ? 2 : 0));
        writeU16(static_cast<std::uint16_t>(layer.blendType));
        writeDouble(layer.opacity);
        for (const std::string* text : {&name, &secondText}) {
            // The length includes the NUL that ends the text.
            writeU32(Zuv::Narrowed<std::uint32_t>(text->size() + 1));
            writeString(*text);
        }
    }
}

// ---- Materials

VumoBlockWriter::MaterialChain VumoBlockWriter::writeMaterials() {
    const ProgressRange progress(0.9);
    MaterialChain chain;
    beginBlock();
    for (const auto& [id, entry] : document_.materials) {
        if (!SetProgress(double(id) / document_.highestMaterialId())) throw PStatusSet(Cancelled);
        // Material 0 stands for none, and provisional ones aren't stored, so the chain's count can
        // be smaller than the table.
        if (id == 0 || entry.provisional) continue;
        const std::uint64_t start = position();
        // Each entry points back to the one before it, and the first holds 0, which ends the
        // chain. Entries at 100, 140 and 190 hold 0, 100 and 140, and the block gets count 3 and
        // offset 190.
        writeOffset(chain.last);
        writeU16(id);
        const RgbPixel colour = document_.materialColour(id);
        writeU8(colour.red);
        writeU8(colour.green);
        writeU8(colour.blue);
        writeString(Zuv::WideToUtf8(entry.name));
        writeString(Zuv::WideToUtf8(entry.link.address));
        writeString(Zuv::WideToUtf8(entry.link.description));
        writeU8(entry.link.isFile);
        chain = {chain.count + 1, start};
    }
    return chain;
}

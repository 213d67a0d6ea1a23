/*
 * Writes the numbers, names, colours and links of a cutout's materials into its style, and gives
 * them back after the cutout was placed again. For each cutout, take() first settles which numbers
 * its materials have, then notes their looks by these numbers and restores the links. Names can't
 * be given before all cutouts are there, because they must differ within the document: finish()
 * does that once, at the end.
 */
#include "tvlmain/cutout/cutoutmaterials.h"

#include <utility>

#include "tvlmain/cutout/cutoutrecord.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/document/document.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylevalues.h"
#include "zuvcore/widestring.h"
#include "zuvvumo/materialremap.h"

namespace {

constexpr wchar_t Materials[] = L"CM\\Links";  // older files have nothing else of them there

// Red is the lowest byte: the colour 1, 2, 3 becomes 1 + 512 + 196608 = 197121, and colourOf takes
// it apart again.
int numberOf(RgbPixel colour) { return colour.red | colour.green << 8 | colour.blue << 16; }
RgbPixel colourOf(int number) {
    return {std::uint8_t(number), std::uint8_t(number >> 8), std::uint8_t(number >> 16)};
}

// In the document's own file, layers may hold the material, too: who builds on a cutout can paint with it.
void restoreMaterialNumber(const SettingsStore& store, VumoDocument& document,
                           const Zuv::Handle<CFloatingCutoutItem>& cutout) {
    FloatingCutoutData& data = cutout->data();
    const int stored = store.getInt(CutoutRecord, L"MatNumber", 0);
    // A stored number must survive the cut to 16 bits: 70000 would become 4464, differs and is
    // refused. 0 is what a missing entry gives.
    const auto number = std::uint16_t(stored);
    if (data.materials.size() != 1 || data.material() || stored != number || number == 0) return;
    std::uint16_t& id = data.materials.front().id;
    if (id == number) return;
    const std::wstring name = store.getString(CutoutRecord, L"MatName", L"");
    // A free number is taken with the stored name and the colour that the cutout's material has
    // now. One in use is joined only if its name is the stored one; otherwise it is another
    // material and the cutout keeps its own.
    if (!document.hasMaterial(number))
        document.addMaterial(number, name, document.materialColour(id), true,
                             document.materialDisplayName(id));
    else if (document.materialNameCopy(number) != name)
        return;
    document.retainMaterial(number);
    // The exchange puts the new number into the cutout's entry and hands out the old one, whose
    // use ends here. The uses counted in the document must always match the entries.
    document.dropMaterialUse(std::exchange(id, number));
    OutdateCutouts(document, {cutout});
}

// The same for a model, which can share materials with the picture by their names. They may have others now.
void joinMaterialsOfDocument(const Platform::PropertyDictionary& style, VumoDocument& document,
                             const Zuv::Handle<CFloatingCutoutItem>& cutout) {
    FloatingCutoutData& data = cutout->data();
    const auto pixels = data.material();
    const auto records = style.dictionary(Materials);
    // Only cutouts with a plane of material numbers get past this, and restoreMaterialNumber takes
    // only those without one, so at most one of the two changes a cutout.
    if (!pixels || !records) return;
    MaterialRemap remap;
    bool joins = false;
    for (CutoutMaterialEntry& material : data.materials) {
        const auto record = records->dictionary(material.displayName);
        std::int32_t stored = 0;
        std::wstring name;
        ReadStyleInt(record.get(), L"number", stored);
        ReadStyleString(record.get(), L"name", name);
        const auto number = std::uint16_t(stored);
        if (stored != number || number == material.id || !document.hasMaterial(number) ||
            document.materialFlag(number) || document.materialNameCopy(number) != name)
            continue;
        // The pairs are collected here and applied to the pixels once, after the loop. The pixels
        // hold numbers, too, and must follow the entries.
        remap.set(material.id, number);
        document.retainMaterial(number);
        document.dropMaterialUse(std::exchange(material.id, number));
        joins = true;
    }
    if (!joins) return;
    remap.apply(*pixels, [](int) {});
    OutdateCutouts(document, {cutout});
}

// Of those that only cutouts have. One that is there already stays.
void restoreLinks(const Platform::PropertyDictionary& style, VumoDocument& document,
                  const FloatingCutoutData& data) {
    const auto materials = style.dictionary(Materials);
    if (!materials) return;
    for (const CutoutMaterialEntry& material : data.materials) {
        const auto record = materials->dictionary(material.displayName);
        // The flag must be set here, whereas joinMaterialsOfDocument passes over materials that
        // have it.
        if (!record || !document.materialFlag(material.id) ||
            document.materialLink(material.id) != MaterialLink())
            continue;
        MaterialLink link;
        ReadStyleString(record.get(), L"address", link.address);
        ReadStyleString(record.get(), L"description", link.description);
        const bool* const isFile = record->get<bool>(L"isFile");
        link.isFile = isFile && *isFile;
        document.setMaterialTexts(material.id, link);
    }
}

}  // namespace

void WriteCutoutMaterials(TsvStyle& style, const FloatingCutoutDataImp& data) {
    const VumoDocument& document = data.mutableDocument();
    // A single material is also written under the plain keys, which restoreMaterialNumber and the
    // fallback in noteLooks read.
    if (data.materials.size() == 1) {
        const std::uint16_t id = data.materials.front().id;
        const SettingsStore store(&style);
        store.putString(CutoutRecord, L"MatName", document.materialNameCopy(id));
        store.putInt(CutoutRecord, L"MatCol", numberOf(document.materialColour(id)));
        store.putInt(CutoutRecord, L"MatNumber", id);
    }
    const auto materials = std::make_shared<Platform::PropertyDictionary>();
    for (const CutoutMaterialEntry& material : data.materials) {
        const MaterialLink& link = document.materialLink(material.id);
        const auto record = std::make_shared<Platform::PropertyDictionary>();
        record->set(L"number", std::int64_t(material.id));
        record->set(L"name", document.materialNameCopy(material.id));
        record->set(L"colour", std::int64_t(numberOf(document.materialColour(material.id))));
        record->set(L"address", link.address);
        record->set(L"description", link.description);
        record->set(L"isFile", link.isFile);
        // The key is the display name, by which all the readers here look a material up again; its
        // number may be another one by then.
        materials->set(material.displayName, record);
    }
    if (!materials->items.empty()) style.dictionary()->set(Materials, materials);
}

CutoutMaterialsReader::CutoutMaterialsReader(VumoDocument& into) : document(into) {
    // Must run before the first cutout is placed, since the materials that placing creates would
    // otherwise pass for the document's own and never get their looks.
    for (const auto& [id, material] : document.materials) present.insert(id);
}

void CutoutMaterialsReader::take(TsvStyle& style, const Zuv::Handle<CFloatingCutoutItem>& cutout,
                                 bool fromOwnFile) {
    const SettingsStore store(&style);
    const Platform::PropertyDictionary& record = *style.dictionary();
    // This comes before noteLooks, which files the looks under the numbers: a cutout that has
    // joined a material of the document then leaves that one's name and colour alone.
    if (fromOwnFile) {
        restoreMaterialNumber(store, document, cutout);
        joinMaterialsOfDocument(record, document, cutout);
    }
    noteLooks(store, record, cutout->data());
    restoreLinks(record, document, cutout->data());
}

void CutoutMaterialsReader::noteLooks(const SettingsStore& store, const Platform::PropertyDictionary& style,
                                      const FloatingCutoutData& data) {
    const auto records = style.dictionary(Materials);
    for (const CutoutMaterialEntry& material : data.materials) {
        if (present.contains(material.id)) continue;
        Look look{{}, document.materialColour(material.id)};
        const auto record = records ? records->dictionary(material.displayName) : nullptr;
        std::int32_t colour = 0;
        if (ReadStyleInt(record.get(), L"colour", colour)) {
            look.colour = colourOf(colour);
            ReadStyleString(record.get(), L"name", look.name);
        } else if (data.materials.size() == 1) {
            look.name = store.getString(CutoutRecord, L"MatName", L"");
            // A missing entry reads as 0, too, so 0 leaves the colour that the material has now.
            if (const int stored = store.getInt(CutoutRecord, L"MatCol", 0)) look.colour = colourOf(stored);
        }
        looks[material.id] = look;
    }
}

void CutoutMaterialsReader::finish() {
    // Names are compared in lower case. Those of materials without a noted look are taken from the
    // start, since they won't be renamed.
    std::set<std::wstring> taken;
    for (const auto& [id, material] : document.materials)
        if (!looks.contains(id)) taken.insert(Zuv::ToLower(material.name));
    const auto take = [&](const std::wstring& name) {
        return !name.empty() && taken.insert(Zuv::ToLower(name)).second;
    };
    // All names from the files are claimed before any substitute is sought, so that no substitute
    // can take the name of a later material. If materials 3 and 5 both come as "Oak", 3 keeps it
    // and 5 is left without one.
    for (auto& [id, look] : looks)
        if (!take(look.name)) look.name.clear();
    for (auto& [id, look] : looks) {
        if (look.name.empty() && take(document.materialNameCopy(id)))
            look.name = document.materialNameCopy(id);
        // The last resort numbers the display name: "Wood 1", or "Wood 2" if that is taken. It
        // ends because only finitely many names are taken.
        for (int number = 1; look.name.empty(); ++number) {
            const std::wstring name = document.materialDisplayName(id) + L" " + Zuv::IntToWideString(number);
            if (take(name)) look.name = name;
        }
        document.setMaterial(id, look.name, look.colour);
    }
}

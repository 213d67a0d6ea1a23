/*
 * Manages a document's materials, a map from 16-bit ids to names, colours and links, in which the
 * functions here use 0 for "no material". Entries are added as lasting or provisional, and use
 * counts decide whether a removed one vanishes at once or stays provisional until its last use is
 * dropped. Colours of low ids are also kept in colourTable, which is read first and must be
 * changed along with the entry. Importing matches materials by name and renumbers the other
 * document's pixels to fit this one.
 */
#include <unordered_map>

#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentchange.h"
#include "zuvcore/messages.h"
#include "zuvcore/textwalk.h"
#include "zuvcore/widestring.h"
#include "zuvvumo/materialremap.h"

namespace {

constexpr std::uint32_t DuplicateNameMessage = 10131;  // a name and a number
constexpr int LastMaterialId = 65535;

const MaterialEntry* entryOf(const VumoDocument& document, std::uint16_t id) {
    const auto found = document.materials.find(id);
    return found == document.materials.end() ? nullptr : &found->second;
}
MaterialEntry* entryOf(VumoDocument& document, std::uint16_t id) {
    // as_const picks the const overload; without it the function would call itself for ever. The
    // cast is allowed because the document it came from isn't const.
    return const_cast<MaterialEntry*>(entryOf(std::as_const(document), id));
}

// The lowest id from the given one on that has no entry; 0 when all are taken.
std::uint16_t freeMaterialId(const VumoDocument& document, int from = 1) {
    // The map is sorted, so entries and ids advance in step and the first mismatch is a gap: with
    // 1, 2 and 4 taken the result is 3. The counter is an int, so it can pass 65535 and end the
    // loop.
    for (auto entry = document.materials.lower_bound(std::uint16_t(from)); from <= LastMaterialId;
         ++entry, ++from)
        if (entry == document.materials.end() || entry->first != from) return std::uint16_t(from);
    return 0;
}

}  // namespace

// ---- Queries ----

RgbPixel VumoDocument::materialColour(std::uint16_t id) const {
    // Low ids get the table's colour even without an entry; other ids without one give the default
    // colour.
    if (id < colourTable.size()) return colourTable[id];
    const MaterialEntry* entry = entryOf(*this, id);
    return entry ? entry->colour : RgbPixel{};
}
bool VumoDocument::materialFlag(std::uint16_t id) const {
    const MaterialEntry* entry = entryOf(*this, id);
    return entry && entry->provisional;
}
const MaterialLink& VumoDocument::materialLink(std::uint16_t id) const {
    // Gives unknown ids something lasting to refer to. The reference to a real entry's link holds
    // only until that entry is erased.
    static const MaterialLink none;
    const MaterialEntry* entry = entryOf(*this, id);
    return entry ? entry->link : none;
}
std::wstring VumoDocument::materialNameCopy(std::uint16_t id) const {
    const MaterialEntry* entry = entryOf(*this, id);
    return entry ? entry->name : std::wstring();
}
std::wstring VumoDocument::materialDisplayName(std::uint16_t id) const {
    const MaterialEntry* entry = entryOf(*this, id);
    if (!entry) return {};
    return entry->displayName.empty() ? entry->name : entry->displayName;
}
std::vector<std::uint16_t> VumoDocument::materialIdsWithLinks() const {
    std::vector<std::uint16_t> ids;
    for (const auto& [id, entry] : materials)
        if (!entry.link.address.empty() || !entry.link.description.empty()) ids.push_back(id);
    return ids;
}

std::uint16_t VumoDocument::findMaterialByName(const std::wstring& name, std::uint16_t skip) const {
    // Case doesn't matter, and of several matches the lowest id is returned. Ids start at 1 in
    // freeMaterialId, so 0 can mean that none was found.
    const std::wstring sought = Zuv::ToLower(name);
    for (const auto& [id, entry] : materials)
        if (id != skip && Zuv::ToLower(entry.name) == sought) return id;
    return 0;
}

bool VumoDocument::findMaterialsMatching(std::set<std::uint16_t>& ids, const std::wstring& pattern,
                                         std::uint16_t skip) const {
    const std::wstring sought = Zuv::ToLower(pattern);
    // Matches are added to what the set already holds. The result tells whether this call matched
    // anything, even an id that was in the set before.
    bool found = false;
    for (const auto& [id, entry] : materials)
        if (id != skip && Zuv::WildcardMatch(Zuv::ToLower(entry.name), sought, {})) {
            ids.insert(id);
            found = true;
        }
    return found;
}

// ---- Changes ----

bool VumoDocument::setMaterial(std::uint16_t id, const std::wstring& name, RgbPixel colour) {
    MaterialEntry* entry = entryOf(*this, id);
    if (!entry) return false;
    entry->name = name;
    entry->colour = colour;
    // materialColour looks here first and would otherwise go on returning the old colour.
    if (id < colourTable.size()) colourTable[id] = colour;
    DocumentChanged(*this, Changed::Materials);
    return true;
}

bool VumoDocument::setMaterialTexts(std::uint16_t id, const MaterialLink& link) {
    MaterialEntry* entry = entryOf(*this, id);
    if (!entry) return false;
    entry->link = link;
    return true;
}

bool VumoDocument::addMaterial(std::uint16_t id, const std::wstring& name, RgbPixel colour, bool provisional,
                               const std::wstring& displayName) {
    // An existing entry gives way only when it is provisional and the new one is lasting. Its use
    // count then survives, because the same entry is overwritten.
    if (const MaterialEntry* old = entryOf(*this, id); old && (provisional || !old->provisional))
        return false;
    MaterialEntry& entry = materials[id];
    entry.name = name;
    entry.colour = colour;
    if (!displayName.empty()) entry.displayName = displayName;
    entry.provisional = provisional;
    if (!provisional) newMaterialIds.push_back(id);
    if (id < colourTable.size()) colourTable[id] = colour;
    DocumentChanged(*this, Changed::Materials);
    return true;
}

// With "Sand" taken the new material becomes "Sand 1", or "Sand 2" if that is taken too, while its
// display name stays "Sand". Returns 0 when no id is free. The id has no entry yet, so addMaterial
// can't refuse it.
std::uint16_t VumoDocument::createMaterial(const std::wstring& name, RgbPixel colour, bool alwaysNumber,
                                           bool provisional) {
    const std::uint16_t id = freeMaterialId(*this);
    if (id == 0) return 0;
    std::wstring candidate = name;
    if (alwaysNumber || findMaterialByName(name)) {
        int number = 0;
        do candidate = name + L" " + Zuv::IntToWideString(++number);
        while (findMaterialByName(candidate));
    }
    addMaterial(id, candidate, colour, provisional, name);
    return id;
}

bool VumoDocument::removeMaterial(std::uint16_t id) {
    MaterialEntry* entry = entryOf(*this, id);
    if (!entry) return false;
    // Something still uses the id, so the entry stays as provisional and dropMaterialUse erases it
    // with the last use.
    if (entry->useCount > 0)
        entry->provisional = true;
    else
        materials.erase(id);
    DocumentChanged(*this, Changed::Materials);
    return true;
}

void VumoDocument::retainMaterial(std::uint16_t id) {
    if (MaterialEntry* entry = entryOf(*this, id)) ++entry->useCount;
}

void VumoDocument::releaseMaterial(std::uint16_t id) {
    MaterialEntry* entry = entryOf(*this, id);
    if (!entry) return;
    // Unlike dropMaterialUse, this makes a provisional entry lasting and lists it as new, so it
    // stays even when its count falls to 0.
    if (entry->provisional) {
        entry->provisional = false;
        newMaterialIds.push_back(id);
    }
    if (entry->useCount > 0) --entry->useCount;
}

void VumoDocument::dropMaterialUse(std::uint16_t id) {
    MaterialEntry* entry = entryOf(*this, id);
    // Stops the count from going below 0.
    if (!entry || entry->useCount == 0) return;
    // The count is already 0 here, so removeMaterial erases the entry instead of marking it again.
    if (--entry->useCount == 0 && entry->provisional) removeMaterial(id);
}

void VumoDocument::clearPendingChanges() {
    if (floatingCutouts) floatingCutouts->clearPendingChanges();
    newMaterialIds.clear();
}

// ---- Several at once ----

void VumoDocument::uniquifyMaterialNames() {
    std::map<std::wstring, std::vector<std::uint16_t>> idsOfName;
    // Names differing only in case share a group, with ids in ascending order.
    for (const auto& [id, entry] : materials) idsOfName[Zuv::ToLower(entry.name)].push_back(id);

    std::wstring format;
    Zuv::GetResourceString(DuplicateNameMessage, format);
    const auto numbered = [&](const std::wstring& name, int number) {
        return Zuv::FormatWideString(format, name, number);
    };
    if (numbered(L"", 1) == numbered(L"", 2)) format = L"%ls %d";  // a text without a number would never do

    // Holds the names of all groups from the start, so a generated name can't collide with an
    // unrelated material.
    std::set<std::wstring> taken;
    for (const auto& group : idsOfName) taken.insert(group.first);
    for (const auto& [lowerName, ids] : idsOfName) {
        if (ids.size() < 2) continue;
        // A copy, since an empty name makes the first entry be renamed as well, and the rest must
        // still be numbered from the original.
        const std::wstring name = materials[ids.front()].name;
        int number = 0;
        for (const std::uint16_t id : ids) {
            // The lowest id keeps its name. With a format like "%ls %d", ids 2 "Sand", 5 "sand"
            // and 9 "SAND" become "Sand", "Sand 1" and "Sand 2".
            if (id == ids.front() && !name.empty()) continue;
            std::wstring candidate;
            do candidate = numbered(name, ++number);
            while (!taken.insert(Zuv::ToLower(candidate)).second);
            materials[id].name = candidate;
        }
    }
}

bool VumoDocument::importMaterials(VumoDocument& other) {
    if (other.materials.empty()) return true;

    std::unordered_map<std::wstring, std::uint16_t> idOfName;
    // Here names must match exactly, case included. If several entries share a name, the highest
    // id wins.
    for (const auto& [id, entry] : materials) idOfName[entry.name] = id;

    // Settled first: either there is an id for each, or nothing changes.
    struct NewMaterial {
        std::uint16_t id;
        const MaterialEntry* entry;
    };
    std::vector<NewMaterial> toAdd;
    MaterialRemap remap;
    bool renumbers = false;
    // The chosen ids aren't in the map yet, so freeMaterialId would offer them again; the cursor
    // moves past each. With 1 and 3 taken, two new materials get 2 and 4.
    int cursor = 1;
    for (const auto& [id, entry] : other.materials) {
        std::uint16_t here = 0;
        if (const auto known = idOfName.find(entry.name); known != idOfName.end()) {
            here = known->second;
        } else {
            here = cursor <= LastMaterialId ? freeMaterialId(*this, cursor) : 0;
            if (here == 0) return false;
            cursor = here + 1;
            toAdd.push_back({here, &entry});
        }
        if (here != id) {
            remap.set(id, here);
            renumbers = true;
        }
    }
    // Every id was free when chosen, so addMaterial accepts them all. The stored pointers stay
    // valid because other's map isn't changed.
    for (const auto& [id, entry] : toAdd) {
        addMaterial(id, entry->name, entry->colour, false);
        setMaterialTexts(id, entry->link);
    }

    if (!renumbers) return true;
    // From here on the other document's planes use this document's ids, while its own material map
    // keeps the old ones.
    if (other.baseMaterial) remap.apply(*other.baseMaterial, [](int) {});
    {
        const Zuv::SharedInterlock reading(other.layerInterlock);
        for (const DocumentLayer& layer : other.layers)
            if (layer.material)
                remap.apply(*layer.material, [&other](int tile) { other.markTileDirty(tile); });
    }
    return true;
}

/*
 * Keeps the given materials in their order and numbers the rows by place in that vector, so an
 * item of the list is also an index into it.
 */
#include "tarvek/document/materiallist.h"

#include <numeric>

#include "platform/program.h"

using namespace Platform;

void MaterialList::setMaterials(std::vector<Zuv::Material*> shown) {
    materials = std::move(shown);
    setRowCount(int(materials.size()), true);
    scrollToRow(0);
}

std::vector<Zuv::Material*> MaterialList::selectedMaterials() {
    std::vector<Zuv::Material*> selected;
    // The pointers are those given to setMaterials, so they hold no longer than the model's
    // materials do.
    for (const int item : getSelectedItems()) selected.push_back(materials[std::size_t(item)]);
    return selected;
}

void MaterialList::rebuildRows(Items& items) {
    items.resize(materials.size());
    std::iota(items.begin(), items.end(), 0);
}

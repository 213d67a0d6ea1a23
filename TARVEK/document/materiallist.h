#pragma once

#include <vector>

#include "toolkit/nsslist.h"
#include "zuvtarve/material.h"

// Materials by name, in a window. Items are their places in the list, from 0.
class MaterialList : public NSSList {
public:
    MaterialList() : NSSList(true) {}

    void setMaterials(std::vector<Zuv::Material*> shown);  // selects none
    std::vector<Zuv::Material*> selectedMaterials();

protected:
    std::wstring rowText(int item) override { return materials[std::size_t(item)]->name; }
    void rebuildRows(Items& items) override;

    std::vector<Zuv::Material*> materials;
};

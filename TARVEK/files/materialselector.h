#pragma once

#include <vector>

#include "zuvtarve/material.h"

// Let the user choose among the materials, and keep the chosen ones in the list. False, and the list as it
// was, when he chooses none.
bool ChooseMaterials(std::vector<Zuv::Material*>& materials);
bool RunExportSelector(std::vector<Zuv::Material*>& materials);  // and whether into one file

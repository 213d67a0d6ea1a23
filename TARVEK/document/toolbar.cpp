/*
 * Lists the commands of the toolbar in a table, which the constructor hands to CommandToolbar. The
 * default items are then read from the rows in table order, so moving a row moves its button.
 */
#include "tarvek/document/toolbar.h"

using namespace Platform;

namespace {

constexpr ToolbarRow toolbarRows[] = {
    {"tarvek.main.ground", "tGnd"_code, 800},
    {"tarvek.main.wholemodel", "wMod"_code, 801},
    {"tarvek.main.lookatcentre", "lCen"_code, 802},
    {"tarvek.main.viewprevious", "pVue"_code, 803, "baro"_code},
    {"tarvek.main.viewnext", "nVue"_code, 804, "faro"_code},
    {"tarvek.main.shadows", "Shad"_code, 805},
    {"tarvek.main.smooth", "Smth"_code, 806},
    {"tarvek.main.nudgeforward", "Nfwd"_code, 807},
    {"tarvek.main.nudgeback", "Nbck"_code, 808},
    {"tarvek.main.advancemodel", "Advm"_code, 809},
};

}  // namespace

ModelToolbar::ModelToolbar(Object made) : CommandToolbar(made, ClassId, toolbarRows) {}

void ModelToolbar::getDefaultIdentifiers(std::vector<std::string>& identifiers) const {
    using namespace ToolbarItems;
    for (std::size_t i = 0; i < rows.size(); ++i) {
        identifiers.emplace_back(rows[i].identifier);
        // The numbers are row positions from 0, making groups of 3, 2, 2 and 3; a row inserted in
        // the table shifts them.
        const bool endsGroup = i == 2 || i == 4 || i == 6 || i == 9;
        if (endsGroup) identifiers.emplace_back(Separator);
    }
    for (const char* item : {FlexibleSpace, Customize}) identifiers.emplace_back(item);
}

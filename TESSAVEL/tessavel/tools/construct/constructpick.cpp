/*
 * Takes the name of a material from the picture and makes it the construct effect's base or build
 * material. While the pick runs, moved() shows the name under the cursor; ended() writes it to the
 * panel's settings, applies them and refreshes the controls.
 */
#include "tessavel/tools/construct/constructpick.h"

#include "tessavel/documentwindow/documentviews.h"
#include "tvlmain/document/document.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

void SetConstruct::MaterialPicker::start() {
    constexpr int materialCursor = 783;
    if (begin(materialCursor)) ShowStatusMessage(10424);
}

void SetConstruct::MaterialPicker::pressed(const PickPlace& place) {
    // A press that hits nothing gives up the pick, so the settings stay as they were.
    if (!place.hit) cancel();
}

void SetConstruct::MaterialPicker::moved(const PickPlace& place) {
    if (!place.document || !place.hit) return ShowStatusMessage(10424);
    const std::wstring found = materialAt(place).value_or(Zuv::MessageText(10132));
    Views().showStatusMessage(Zuv::FormatWideString(Zuv::MessageText(10423), found));
}

void SetConstruct::MaterialPicker::ended(const PickPlace& place, Pick how) {
    HideProgressWindow();
    if (how != Pick::Cancelled && place.hit) {
        ConstructSettings& settings = panel.settings.construct;
        const bool isBase = what == Sample::BaseMaterial;
        (isBase ? settings.materialBaseName : settings.materialName) =
            materialAt(place).value_or(std::wstring());
        // A name has no effect on the choice while the material at the mouse is in force, so that
        // is switched off.
        settings.materialAtMouse = false;
        settings.newMaterial = isBase;
        panel.settings.apply();
    }
    // Needed after a cancel too, as the pick buttons show whether a pick runs.
    panel.updateControls();
}

std::optional<std::wstring> SetConstruct::MaterialPicker::materialAt(const PickPlace& place) {
    const auto sample = GetPickedSample(true);
    if (!sample || !place.document) return {};
    const std::wstring name = place.document->materialNameCopy(sample->material);
    return name.empty() ? std::nullopt : std::optional(name);
}

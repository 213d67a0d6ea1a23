/*
 * Connects the controls for a style's action to a dialog window and reads back what the user left
 * there. attach comes first, then show fills in the style's values, and choose or setEditable
 * decides which controls can be used. The choice between fields and command, the available fields
 * and the editable flag together determine that, and updateEnabled works it out anew after a
 * change of any of them.
 */
#include "tessavel/stylebrowser/styleactioncontrols.h"

#include <algorithm>

#include "tvlmain/styles/stylelisting.h"

namespace {

constexpr int LastCommand = 13, BlendLayerCommand = 12;

// Tool and effect are one choice for the user.
constexpr std::uint32_t FieldsOfBox[] = {
    ToolField | EffectField, MatteField, ColourField, TextureField, GrainField, BlendField, FogField,
    ThumbnailFileField,
};

}  // namespace

StyleActionControls::StyleActionControls()
    : commands([](Platform::Menu menu) {
          // Item positions start at 1 and follow the command numbers, so the menu's value is the
          // command itself.
          menu.removeItems(1, menu.itemCount());
          for (int command = 1; command <= LastCommand; command++) menu.append(StyleCommandText(command));
      }) {}

void StyleActionControls::attach(Platform::Window window) {
    choice.attach(window, ids[0]);
    // The eight boxes take ids 6 to 13, in the order of FieldsOfBox.
    for (std::size_t i = 0; i < boxes.size(); i++) boxes[i].attach(window, ids[1 + i]);
    commands.attach(window, 15);
    commands.rebuildMenu();
    layerBlend.attach(window, 18);
    amount.attach(window, 19);
    amount.setValue(100);
    choice.whenChanged([this](int) { updateEnabled(); });
    commands.whenChanged([this](int) { updateEnabled(); });
}

void StyleActionControls::show(TsvStyle& style, std::uint32_t availableFields, std::uint32_t checked) {
    // This doesn't enable anything: choose or setEditable has to follow for the new fields to
    // count.
    available = availableFields;
    for (std::size_t i = 0; i < boxes.size(); i++) {
        // Tool and effect share a box, which is named after the tool field alone.
        const std::uint32_t fields = FieldsOfBox[i], first = fields & ~EffectField;
        std::wstring title = StyleFieldName(first);
        // A tool's summary names its effect, too.
        if (const std::uint32_t shown = fields & available)
            title += L": " + StyleFieldSummary(style, shown & first ? first : shown);
        boxes[i].setTitle(title);
        boxes[i].setChecked(checked & fields);
    }
    if (style.isCommand()) commands.setValue(style.command);
    // Blend types count from 0 and menu items from 1: type 0 is item 1, and blendType() subtracts
    // it again.
    layerBlend.setValue(style.layerBlendType + 1);
    // A stored amount of 0 shows as 1, one of 150 as 100.
    amount.setValue(std::clamp(style.layerBlendAmount, 1, 100));
}

void StyleActionControls::choose(Choice chosen, bool canChange) {
    choice.setValue(chosen);
    choice.setEnabled(canChange);
    updateEnabled();
}

void StyleActionControls::setEditable(bool on) {
    editable = on;
    updateEnabled();
}

void StyleActionControls::updateEnabled() {
    const bool isCommand = choice.getValue() == Command;
    for (std::size_t i = 0; i < boxes.size(); i++)
        boxes[i].setEnabled(editable && !isCommand && (FieldsOfBox[i] & available));
    commands.setEnabled(editable && isCommand);
    const bool blends = editable && isCommand && commands.getValue() == BlendLayerCommand;
    layerBlend.setEnabled(blends);
    amount.setEnabled(blends);
}

int StyleActionControls::command() const { return choice.getValue() == Command ? commands.getValue() : 0; }

std::uint32_t StyleActionControls::fields() const {
    std::uint32_t fields = 0;
    for (std::size_t i = 0; i < boxes.size(); i++)
        if (boxes[i].isOn()) fields |= FieldsOfBox[i] & available;
    // Masked by what is available: the first box gives ToolField alone when the style has no
    // effect to offer.
    return fields;
}

int StyleActionControls::blendAmount() const { return std::clamp(amount.getValue(), 1, 100); }

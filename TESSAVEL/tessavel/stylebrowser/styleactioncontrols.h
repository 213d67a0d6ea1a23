#pragma once

#include <array>
#include <vector>

#include "tessavel/controls/blendmodelist.h"
#include "toolkit/checkcontrol.h"
#include "toolkit/numberfields.h"
#include "tvlmain/styles/tsvstyle.h"

// What applying a style does: it sets some of what the tools hold, or carries out a command. A box for each
// field that a style can set says what it would be.
class StyleActionControls {
public:
    static constexpr int ids[] = {5, 6, 7, 8, 9, 10, 11, 12, 13, 15, 18, 19};  // of the interface files

    StyleActionControls();
    void attach(Platform::Window window);

    // The style's values, with boxes for the available fields. Of a command style there are none.
    void show(TsvStyle& style, std::uint32_t available, std::uint32_t checked);
    enum Choice { Fields = 1, Command = 2 };
    void choose(Choice choice, bool canChange);
    void setEditable(bool on);

    // ---- As the user leaves it

    int command() const;  // 0: the style sets fields
    std::uint32_t fields() const;
    int blendType() const { return layerBlend.getValue() - 1; }
    int blendAmount() const;

private:
    void updateEnabled();

    std::uint32_t available = 0;
    bool editable = true;
    RadioControl choice;
    std::array<CheckControl, 8> boxes;
    DropListControl commands;
    BlendModeList layerBlend;  // these two for one of the commands
    IntegerControl amount{1, 100, 1, 100};
};

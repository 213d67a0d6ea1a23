#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "tvlmain/styles/strokerecord.h"
#include "tvlmain/styles/styleitem.h"
#include "tvlmain/tools.h"
#include "zuvvumo/pixel.h"

// The state of the toolbox that a style was saved with, for showing it.
struct ToolState {
    ToolMode toolMode = ToolMode::None;
    int lockMask = 0;
    EffectType effectType = EffectType::None;  // None: unknown
    bool textureOn = false;
    int textureLevel = 100;
    int grainMode = 0;
    int blendMode = 0;
    int fogMode = 0;
    int fade = 100;
    int resultLevel = 100;
    RgbPixel colour;
    std::wstring toolText, locksText, effectText, fogText, resultText, textureText, grainText, blendText;
};

// The settings of the tools under a name.
class TsvStyle : public StyleItem {
public:
    // The live style: the tools as they are now.
    TsvStyle();

    bool isValid() const override { return !(flags_ & Live); }
    StyleCat* parentCategory() const override;
    bool isNameTaken(const std::wstring& name) const override;
    int id() const { return id_; }  // in its category, from 1
    bool isCommand() const { return command != 0; }

    // As the dictionary holds them under "FldAvail", "FldActive", … Who changes one writes its key too.
    std::uint32_t availableFields = 0xFF;
    std::uint32_t activeFields = 0xFF;
    std::uint32_t thumbnailFields = 0;  // for which it may have a picture
    int command = 0;                    // does something instead of holding settings
    std::wstring thumbFile;
    int layerBlendAmount = 100;  // percent
    int layerBlendType = 0;
    std::vector<StrokeRecord> strokes;

    // Reads all of that again.
    void readStyleKeys();

    const ToolState& toolState();
    ToolMode toolMode();  // None when applying the style leaves the tool alone
    int grainMode() { return toolState().grainMode; }
    void forgetToolState() { stale_ = true; }  // after its settings were written

    void setStrokeUndone(int position, bool undone);

private:
    TsvStyle(StyleCat& category, int id, Platform::PropertyDictionaryRef dictionary);
    friend class StyleCat;
    friend ToolMode SaveToolState(TsvStyle& style, bool force);

    int id_ = 0;
    ToolState state_;
    bool stale_ = true;
};

// Reads the style's tool state when it is stale or force is set, and returns its tool mode.
ToolMode SaveToolState(TsvStyle& style, bool force);

// Gives the tools the style's settings.
void ApplyStyle(TsvStyle& style);

// Opens a web page that a style names. Says so when the text is no web address.
void OpenStyleURL(const std::wstring& text);

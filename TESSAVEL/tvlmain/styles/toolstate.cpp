/*
 * Turns the settings stored in a style into a ToolState: numbers plus the texts that describe
 * them. SaveToolState reads the toolbox keys through a SettingsStore, translates values that older
 * versions stored, and lets the helpers above it pick the message texts. On the way it switches
 * bits of the style's thumbnailFields. The result is kept in the style, so later calls return at
 * once until the style is marked stale or the caller forces a reading.
 */
#include <cwchar>

#include "tvlmain/stages/blendtype.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/tsvstyle.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

namespace {

constexpr std::uint32_t Unknown = 10034, Off = 10035, On = 10038;

std::wstring Text(std::uint32_t message) {
    std::wstring text;
    Zuv::GetResourceString(message, text);
    return text;
}

std::wstring Percent(int value) { return Zuv::FormatWideString(L"%d%%", value); }

std::wstring CutoutText(const SettingsStore& store) {
    constexpr int Text_ = -1, Absent = -2;
    const int cutout = store.getInt(L"Toolbox", L"Cutout", Absent);
    // Only Text_ looks at the stored cutout type: type 1 gives message 1126. Another type, or no
    // stored cutout, gives 1101; other numbers are put into message 10197.
    if (cutout == Text_ || cutout == Absent)
        return Text(cutout == Text_ && store.getInt(L"Cutout", L"Type", 0) == 1 ? 1126 : 1101);
    return Zuv::FormatWideString(Text(10197), cutout);
}

// Empty for what is no tool.
std::wstring ToolText(ToolMode mode, const SettingsStore& store) {
    constexpr std::uint32_t ManyImages = 1123;
    const int brush = mode == ToolMode::Brush ? store.getInt(L"Brush", L"Type", 0) : 0;
    // Brush types 6 and 7 take this text in place of the brush's own row name.
    if (brush == 6 || brush == 7) return Text(ManyImages);
    if (mode == ToolMode::Cutout) return CutoutText(store);
    const ToolRow* tool = FindTool(mode);
    return tool ? Text(tool->name) : L"";
}

std::wstring LocksText(int mask) {
    // The row order sets the order of the texts, not the bit values: mask 0xA names 0x8 before
    // 0x2.
    constexpr struct { int bit, message; } Locks[] = {{0x1, 10620}, {0x8, 10624}, {0x2, 10621}, {0x4, 10622}};
    std::wstring text;
    for (const auto& lock : Locks)
        if (mask & lock.bit) text += (text.empty() ? L"" : L", ") + Text(lock.message);
    return text.empty() ? Text(Off) : text;
}

constexpr int OldFog = 2;  // among the effects that styles store: an older version knew fog as one

EffectType StoredEffect(int code) {
    // The table goes first, so the old fog code becomes Paint only when no row claims it.
    for (const EffectRow& effect : Effects())
        if (effect.storedCode == code) return effect.type;
    return code == OldFog ? EffectType::Paint : EffectType::None;
}

}  // namespace

ToolMode SaveToolState(TsvStyle& style, bool force) {
    if (!style.stale_ && !force) return style.state_.toolMode;

    SettingsStore store(&style);
    if (style.ownFlags() & StyleItem::Live) store.saveTools();  // to show the tools as they are now
    const auto toolbox = [&store](const wchar_t* key, int standard) {
        return store.getInt(L"Toolbox", key, standard);
    };
    ToolState state;
    int mode = 0, effect = 0, textureOn = 0;
    // Reading stops at the first number that is missing, and the values after it keep the zeros
    // they start with.
    std::swscanf(store.getString(L"Toolbox", L"ToolState", L"").c_str(), L"%d,%d,%d,%d,%d,%d", &mode,
                 &state.lockMask, &effect, &textureOn, &state.grainMode, &state.blendMode);
    state.toolMode = ToolMode(mode);
    state.textureOn = textureOn != 0;
    state.fogMode = toolbox(L"Fog", 0);
    state.fade = toolbox(L"Fad", 100);
    state.textureLevel = toolbox(L"Tex", 100);
    state.resultLevel = toolbox(L"Res", 100);
    const int colour = toolbox(L"Col", 0);
    // The lowest byte is the first component: 0x030201 gives 1, 2, 3.
    state.colour = {std::uint8_t(colour), std::uint8_t(colour >> 8), std::uint8_t(colour >> 16)};

    if (state.fogMode == 3) {  // so an older version stored light
        if (style.activeFields & FogField) state.toolMode = ToolMode::Light;
        state.fogMode = 0;
    }
    state.effectType = StoredEffect(effect);
    // Tests the raw code, since the translated effect no longer tells old fog from Paint. It must
    // follow the reset of mode 3 above.
    if (effect == OldFog) state.fogMode = 1;

    const auto showThumbnail = [&style](std::uint32_t field, bool shown) {
        style.thumbnailFields = shown ? style.thumbnailFields | field : style.thumbnailFields & ~field;
    };
    state.toolText = ToolText(state.toolMode, store);
    if (state.toolText.empty()) {
        state.toolText = Text(Unknown);
        showThumbnail(ToolField, false);
    }
    state.locksText = LocksText(state.lockMask);
    const EffectRow* known = FindEffect(state.effectType);
    state.effectText = Text(known ? known->name : Unknown);
    // Mode 2, for example, shows message 10626.
    state.fogText = Text(state.fogMode >= 1 && state.fogMode <= 3 ? 10624 + state.fogMode : Off);
    state.resultText = Percent(state.resultLevel);
    state.textureText = state.textureOn ? Percent(state.textureLevel) : Text(Off);
    showThumbnail(TextureField, state.textureOn);
    state.grainText = Text(state.grainMode ? On : Off);
    showThumbnail(GrainField, state.grainMode);
    state.blendText = Text(BlendModeMessage(state.blendMode));

    // The cached state is replaced only when the new one is complete.
    style.state_ = std::move(state);
    style.stale_ = false;
    return style.state_.toolMode;
}

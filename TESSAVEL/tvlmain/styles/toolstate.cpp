#include <cwchar>

#include "tvlmain/stages/blendtype.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/tsvstyle.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

namespace {

enum Message : int { Unknown = 10034, Off = 10035, On = 10038 };

std::wstring Text(int message) {
    std::wstring text;
    Zuv::GetResourceString(message, text);
    return text;
}

std::wstring Percent(int value) { return Zuv::FormatWideString(L"%d%%", value); }

std::wstring CutoutText(const SettingsStore& store) {
    constexpr int Text_ = -1, Absent = -2;
    const int cutout = store.getInt(L"Toolbox", L"Cutout", Absent);
    if (cutout == Text_ || cutout == Absent)
        return Text(cutout == Text_ && store.getInt(L"Cutout", L"Type", 0) == 1 ? 1126 : 1101);
    return Zuv::FormatWideString(Text(10197), cutout);
}

// Empty for what is no tool.
std::wstring ToolText(int mode, const SettingsStore& store) {
    switch (mode) {
        case 2001: {
            const int type = store.getInt(L"Brush", L"Type", 0);
            return Text(type == 6 || type == 7 ? 1123 : 1100);
        }
        case 2002:
            return CutoutText(store);
        case 2003:
            return Text(1247);
        case 2004:
            return Text(1106);
        case 2005:
            return Text(10611);
        case 2006:
            return Text(10612);
        case 2008:
            return Text(1219);
        case 2009:
            return Text(1228);
        case 2010:
            return Text(1123);
        case 2016:
            return Text(1124);
        case 2017:
            return Text(1125);
        default:
            return {};
    }
}

std::wstring LocksText(int mask) {
    constexpr struct { int bit, message; } Locks[] = {{0x1, 10620}, {0x8, 10624}, {0x2, 10621}, {0x4, 10622}};
    std::wstring text;
    for (const auto& lock : Locks)
        if (mask & lock.bit) text += (text.empty() ? L"" : L", ") + Text(lock.message);
    return text.empty() ? Text(Off) : text;
}

// What stands in a file for an effect, and what it is. An older version knew fog as an effect.
constexpr struct { int stored, kind; } Effects[] = {{1, 1}, {2, 1}, {3, 2}, {4, 3}, {5, 4}, {7, 5}, {8, 6}};
constexpr int OldFog = 2;
constexpr int EffectMessages[] = {Unknown, 1200, 1201, 1202, 1203, 1205, 1214};

}  // namespace

int SaveToolState(TsvStyle& style, bool force) {
    if (!style.stale_ && !force) return style.state_.toolMode;

    SettingsStore store(&style);
    if (style.ownFlags() & StyleItem::Live) store.saveTools();  // to show the tools as they are now
    const auto toolbox = [&store](const wchar_t* key, int standard) {
        return store.getInt(L"Toolbox", key, standard);
    };
    ToolState state;
    int effect = 0, textureOn = 0;
    std::swscanf(store.getString(L"Toolbox", L"ToolState", L"").c_str(), L"%d,%d,%d,%d,%d,%d",
                 &state.toolMode, &state.lockMask, &effect, &textureOn, &state.grainMode, &state.blendMode);
    state.textureOn = textureOn != 0;
    state.fogMode = toolbox(L"Fog", 0);
    state.fade = toolbox(L"Fad", 100);
    state.textureLevel = toolbox(L"Tex", 100);
    state.resultLevel = toolbox(L"Res", 100);
    const int colour = toolbox(L"Col", 0);
    state.colour = {std::uint8_t(colour), std::uint8_t(colour >> 8), std::uint8_t(colour >> 16)};

    if (state.fogMode == 3) {  // so an older version stored light
        if (style.activeFields & FogField) state.toolMode = 2016;
        state.fogMode = 0;
    }
    for (const auto& e : Effects)
        if (e.stored == effect) state.effectKind = e.kind;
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
    state.effectText = Text(EffectMessages[state.effectKind]);
    state.fogText = Text(state.fogMode >= 1 && state.fogMode <= 3 ? 10624 + state.fogMode : Off);
    state.resultText = Percent(state.resultLevel);
    state.textureText = state.textureOn ? Percent(state.textureLevel) : Text(Off);
    showThumbnail(TextureField, state.textureOn);
    state.grainText = Text(state.grainMode ? On : Off);
    showThumbnail(GrainField, state.grainMode);
    state.blendText = Text(BlendModeMessage(state.blendMode));

    style.state_ = std::move(state);
    style.stale_ = false;
    return style.state_.toolMode;
}

/*
 * Moves the settings of the locks between the record, the stored preferences or style, and the
 * matting tool in use. load and save mirror each other: preferences hold everything, while a style
 * holds only what its locks use, so the toolbox's lock mask must be set before either runs.
 * Numbers read from the store are brought within their limits, and a broken text of colours leaves
 * the record as it was. apply builds the tool from the record and the mask, and SetMatte ties all
 * this to the panel and the lock palette.
 */
#include "tessavel/tools/matte/setmatte.h"

#include <algorithm>
#include <cwchar>
#include <optional>

#include "tessavel/tessavelapp.h"
#include "tessavel/tools/matte/lockpalette.h"
#include "tessavel/tools/matte/mattetable.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/matte/matte.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/format.h"

namespace {

std::wstring materialKey(int index) { return Zuv::FormatWideString(L"Material%d", index); }

// Seven numbers with commas between them. None when there are fewer.
std::optional<std::array<int, 7>> sevenNumbers(const std::wstring& text) {
    std::array<int, 7> numbers{};
    const wchar_t* at = text.c_str();
    for (int& number : numbers) {
        // Every number but the first needs a comma before it. At the end of a short text the
        // terminator is read here and fails the test, so reading never runs past it.
        if (&number != numbers.data() && *at++ != L',') return {};
        wchar_t* end = nullptr;
        // Limited while still a long, as the value might not fit an int.
        number = int(std::clamp(std::wcstol(at, &end, 10), -1000000L, 1000000L));
        // No digits were found, as after the last comma of "1,1,1,1,1,1,".
        if (end == at) return {};
        at = end;
    }
    return numbers;
}

}  // namespace

void CSetMatte::apply() const {
    const int mask = Toolbox().lockMask;
    const MatteLocks locks{.plane = (mask & PlaneLock) != 0,
                           .orientation = (mask & OrientationLock) != 0,
                           .material = (mask & MaterialLock) != 0,
                           .colour = (mask & ColourLock) != 0};
    // The record doesn't know which locks are on, so they go along as flags. With no lock there is
    // no tool at all.
    SetCurrentMattingTool(mask ? Zuv::MakeHandle<Matte>(matte, locks) : Zuv::Handle<Matte>());
}

// Of a lock that a style doesn't use, it has nothing to say: the user's settings stay.
void CSetMatte::load() {
    const bool isStyle = GlobalSettingsStore().hasStyle();
    if (isStyle && !Toolbox().lockMask) return;
    matte.useRestore = getInt(L"UseRestore", 0) == 1;
    matte.invert = getInt(L"Invert", 0) == 1;
    // IsLocked ignores the record it is given and asks the toolbox.
    if (!isStyle || IsLocked<MaterialLock>(matte)) loadMaterials();
    loadTable(MatteTable, matte);
    if (!isStyle || IsLocked<ColourLock>(matte)) loadColours();
}

void CSetMatte::loadMaterials() {
    matte.useMaterialList = getInt(L"MaterialList", 0) != 0;
    // A style that doesn't use the list leaves the user's names alone. Preferences go on, so the
    // names outlast a list that is switched off.
    if (!matte.useMaterialList && GlobalSettingsStore().hasStyle()) return;
    matte.materialPatterns.clear();
    // A single null character, so that a missing key can be told from a stored empty text.
    const std::wstring missing(1, L'\0');  // no name
    for (int i = 0, count = getInt(L"MaterialCount", 0); i < count; ++i) {
        const std::wstring stored = getString(materialKey(i).c_str(), missing);
        // The count isn't relied on: with a count of 2000000000 and two stored names, the loop
        // ends at the third key.
        if (stored == missing) break;
        addMaterial(stored);
    }
    matte.includeBackground = getInt(L"IncludeBackground", 0) != 0;
}

void CSetMatte::save() const {
    putInt(L"UseRestore", matte.useRestore);
    putInt(L"Invert", matte.invert);
    putInt(L"MaterialList", matte.useMaterialList);
    // With the list off, a style gets a count of 0 and no background, but preferences keep both.
    // Keys of an earlier, longer list are not removed; the smaller count keeps load from reading
    // them.
    const bool isStyle = GlobalSettingsStore().hasStyle(), hasList = matte.useMaterialList || !isStyle;
    const int count = hasList ? int(matte.materialPatterns.size()) : 0;
    putInt(L"MaterialCount", count);
    for (int i = 0; i < count; ++i) putString(materialKey(i).c_str(), matte.materialPatterns[std::size_t(i)]);
    putInt(L"IncludeBackground", hasList && matte.includeBackground);
    saveTable(MatteTable, matte);
    if (!isStyle || IsLocked<ColourLock>(matte)) saveColours();
}

void CSetMatte::loadColours() {
    const std::wstring text = getString(L"ColourTolerances", L"");
    if (text.empty()) {
        matte.colourTolerance =
            std::uint8_t(std::clamp(getInt(L"ColourTolerance", matte.colourTolerance), 0, 255));
        matte.colourMode = MatteSettings::OneTolerance;
        return;
    }
    const auto numbers = sevenNumbers(text);
    if (!numbers) return;
    const auto [mode, on1, on2, on3, value1, value2, value3] = *numbers;
    if (mode == MatteSettings::EachChannel) {
        const auto channel = [](int on, int tolerance) {
            // Limited before the cast, or 300 would wrap to 44 instead of becoming 255.
            return MatteSettings::Channel{std::uint8_t(std::clamp(tolerance, 0, 255)), on != 0};
        };
        matte.red = channel(on1, value1);
        matte.green = channel(on2, value2);
        matte.blue = channel(on3, value3);
    } else if (mode == MatteSettings::HueLightnessSaturation) {
        matte.hueEnabled = on1 != 0;
        matte.lightnessEnabled = on2 != 0;
        matte.saturationEnabled = on3 != 0;
        matte.hueTolerance = value1;
        matte.lightnessTolerance = value2;
        matte.saturationTolerance = value3;
        LimitSettings(MatteColourTable, matte);
    } else {
        return;
    }
    // Set last, so a text with an unknown mode changes neither mode nor tolerances.
    matte.colourMode = mode;
}

void CSetMatte::saveColours() const {
    std::wstring text;
    const auto write = [&](bool on1, bool on2, bool on3, int value1, int value2, int value3) {
        text = Zuv::FormatWideString(L"%d,%d,%d,%d,%d,%d,%d", matte.colourMode, int(on1), int(on2), int(on3),
                                     value1, value2, value3);
    };
    if (matte.colourMode == MatteSettings::EachChannel)
        write(matte.red.enabled, matte.green.enabled, matte.blue.enabled, matte.red.tolerance,
              matte.green.tolerance, matte.blue.tolerance);
    else if (matte.colourMode == MatteSettings::HueLightnessSaturation)
        write(matte.hueEnabled, matte.lightnessEnabled, matte.saturationEnabled, matte.hueTolerance,
              matte.lightnessTolerance, matte.saturationTolerance);
    else
        putInt(L"ColourTolerance", matte.colourTolerance);
    // Written even when empty: with one tolerance, an older text left in place would win over it
    // in loadColours.
    putString(L"ColourTolerances", text);
}

bool CSetMatte::addMaterial(const std::wstring& material) {
    // The comparison is exact, so "Oak" and "oak" are two materials.
    if (material.empty() || std::ranges::count(matte.materialPatterns, material)) return false;
    matte.materialPatterns.push_back(material);
    return true;
}

void SetMatte::apply() {
    settings.apply();
    updateControls();
}

void SetMatte::showSettings() {
    // A palette not made yet is left unmade; it reads the record when it is constructed.
    if (LockPalette* palette = TheApp().ifMade<LockPalette>()) palette->updateControls();
}

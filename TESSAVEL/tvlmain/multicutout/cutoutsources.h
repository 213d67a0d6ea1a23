#pragma once

#include <vector>

#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/multicutout/multicutoutsettings.h"

// What is placed: copies of placed cutouts, or new ones from styles. Only one of the lists has something.
struct CutoutSources {
    std::vector<Zuv::Handle<CFloatingCutoutItemImp>> placed;
    std::vector<Zuv::Handle<TsvStyle>> styles;

    std::size_t count() const { return placed.size() + styles.size(); }
    bool isEmpty() const { return count() == 0; }
};

// reports: tells the user why there are none.
CutoutSources CollectCutoutSources(const MultiCutoutSettings& settings, const VumoDocument& document,
                                   bool reports);

// What the settings name in the open libraries. It tells the user what isn't there.
void CheckCutoutStyle(const MultiCutoutSettings& settings);
std::vector<std::wstring> NamesOfCutoutStyles(const std::wstring& library, const std::wstring& category);

// A cutout as a style would place it. The cutout tool keeps its own settings.
struct StyledCutout {
    CutoutSettings settings;
    CutoutSource source;
    bool isText = false;
};
StyledCutout CutoutOfStyle(TsvStyle& style, const VumoDocument& document);

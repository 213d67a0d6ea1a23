/*
 * Gathers the grains of a library's styles once, in the constructor, and hands each stroke to one
 * of them. The turn is shared by all style grains, so it may be larger than the list at hand and
 * is brought into range wherever it is used. It moves on in endStroke, which keeps one grain in
 * charge from beginStroke through all rows of a stroke. Swatch and thumbnail show the first grain,
 * whatever the turn.
 */
#include "tvlmain/grain/stylegrain.h"

#include <algorithm>

#include "toolkit/progress.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/styles/stylelib.h"
#include "zuvvumo/thumb.h"

namespace {

unsigned turn = 0;  // of all style grains together

std::vector<Zuv::Handle<StyleCat>> sortedByName(std::vector<Zuv::Handle<StyleCat>> categories) {
    std::ranges::sort(categories, {}, [](const auto& category) { return category->name(); });
    return categories;
}

// Those with a grain of their own, by the names of their categories and then by their own.
void collectStyles(std::vector<Zuv::Handle<TsvStyle>>& found, const StyleCat& category, bool withInner) {
    // Marks where this category's styles begin. Sorting from there on leaves those of earlier
    // categories in their place.
    const std::size_t before = found.size();
    for (const Zuv::Handle<TsvStyle>& style : category.styles())
        if (style->grainMode() != 0) found.push_back(style);
    std::sort(found.begin() + std::ptrdiff_t(before), found.end(),
              [](const auto& a, const auto& b) { return a->name() < b->name(); });
    if (!withInner) return;
    // Inner categories come after the category's own styles, so the order is the same at each call
    // whatever order the library keeps.
    for (const auto& inner : sortedByName(category.categories())) collectStyles(found, *inner, true);
}

}  // namespace

void RestartStyleGrainTurn() { turn = 0; }

StyleGrain::StyleGrain(const std::wstring& libraryName, const std::wstring& categoryPath) {
    // An empty name looks for no library at all, and the grain stays empty.
    const StyleLib* const library = libraryName.empty() ? nullptr : FindStyleLibraryByName(libraryName);
    if (!library) return;
    std::vector<Zuv::Handle<TsvStyle>> styles;
    if (categoryPath.empty()) {
        for (const auto& category : sortedByName(library->categories()))
            collectStyles(styles, *category, true);
    } else if (const StyleCat* const category = library->findCategory(categoryPath)) {
        collectStyles(styles, *category, false);
    }

    {
        const ProgressLevel progress(11134);
        // A false from SetProgress ends the loop; what was gathered until then stays in use.
        for (std::size_t i = 0; i < styles.size() && SetProgress(double(i) / double(styles.size())); ++i) {
            GrainSettings settings;
            LoadGrainSettings(SettingsStore(styles[i].get()), settings);
            if (settings.type == GrainSettings::Style) continue;  // it could hold this very one
            const GrainImages images = LoadGrainImages(settings);
            // Settings and images are kept beside the tool because readImagesAgain makes a new
            // tool from them.
            if (const auto tool = MakeGrain(settings, images)) grains.push_back({settings, images, tool});
        }
    }
}

bool StyleGrain::readImagesAgain() {
    bool hasNew = false;
    for (Grain& grain : grains) {
        // Where nothing new was read the old tool stays, with whatever it holds for its stroke.
        if (!ReadGrainImagesAgain(grain.settings, grain.images)) continue;
        grain.tool = MakeGrain(grain.settings, grain.images);
        hasNew = true;
    }
    return hasNew;
}

GrainTool* StyleGrain::current() const {
    return grains.empty() ? nullptr : grains[turn % grains.size()].tool.get();
}

void StyleGrain::beginStroke(int x, int y, VumoDocument& document) {
    if (grains.empty()) return;
    // A turn of 5, left by a grain with more styles, becomes 2 among three.
    turn %= unsigned(grains.size());
    current()->beginStroke(x, y, document);
}

void StyleGrain::endStroke() {
    if (grains.empty()) return;
    current()->endStroke();
    // Comes after the grain's own endStroke, since current() goes by the turn. With three grains 2
    // becomes 3, which the next use takes as 0.
    turn = turn % unsigned(grains.size()) + 1;
}

void StyleGrain::processRow(StageRow& row, int first, int end) {
    if (GrainTool* const grain = current()) grain->processRow(row, first, end);
}

void StyleGrain::drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) {
    // Without grains the swatch is filled with the first colour, in keeping with rows that are
    // left as they are.
    if (grains.empty())
        std::fill_n(pixels, std::size_t(width) * height, a);
    else
        grains.front().tool->drawSwatch(width, height, pixels, a, b);
}

Zuv::Handle<Thumb> StyleGrain::thumbnail(ThumbInfo& info) {
    return grains.empty() ? Zuv::Handle<Thumb>() : grains.front().tool->thumbnail(info);
}

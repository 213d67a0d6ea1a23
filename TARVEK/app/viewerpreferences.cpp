/*
 * Holds the one set of viewer settings and moves it between memory and the preferences file by two
 * tables that pair a key with a member. Loading and saving run through the same tables, so a new
 * setting needs a row in one of them to outlast the program. The set is loaded on the first call
 * of Preferences(); callers change it in place, and the changes reach the file only through
 * SaveViewerPreferences(). The palette's extent has an entry of its own beside the tables.
 */
#include "tarvek/app/viewerpreferences.h"

#include <algorithm>

#include "platform/preferences.h"
#include "toolkit/prefstore.h"

namespace {

template <class Value>
struct Row {
    const wchar_t* key;
    Value ViewerPreferences::*value;
};

// The keys are what the file knows: under a renamed one the value stored earlier would not be
// found.
constexpr Row<bool> switches[] = {
    {L"Facet Loops", &ViewerPreferences::facetLoops},
    {L"Use INSUNITS", &ViewerPreferences::useInsUnits},
    {L"Export One File", &ViewerPreferences::exportOneFile},
    {L"Render White", &ViewerPreferences::renderWhite},
    {L"Front Clip", &ViewerPreferences::frontClip},
    {L"View Whole Model", &ViewerPreferences::viewWholeModel},
    {L"Show Thumbwheels", &ViewerPreferences::showThumbwheels},
    {L"Use Aspect", &ViewerPreferences::useAspect},
    {L"3ds Naming", &ViewerPreferences::ignoreMaterialGroups},
    {L"Expand Info", &ViewerPreferences::expandInfo},
    {L"Expand View Params", &ViewerPreferences::expandViewParams},
    {L"Expand Named Views", &ViewerPreferences::expandNamedViews},
    {L"Expand Lights", &ViewerPreferences::expandLights},
    {L"Expand Stereogram", &ViewerPreferences::expandStereogram},
    {L"Expand Thumbnails", &ViewerPreferences::expandThumbnails},
    {L"Show Settings", &ViewerPreferences::showSettings},
    {L"Show Toolbar", &ViewerPreferences::showToolbar},
};

constexpr Row<int> numbers[] = {
    {L"THF Smooth Angle", &ViewerPreferences::thfSmoothing},
    {L"DXF Smooth Angle", &ViewerPreferences::dxfSmoothing},
    {L"SKP Smooth Angle", &ViewerPreferences::skpSmoothing},
    {L"Clip factor", &ViewerPreferences::clipFactor},
    {L"Progress Delay", &ViewerPreferences::progressDelay},
};

ViewerPreferences load() {
    ViewerPreferences read;
    for (const auto& [key, value] : switches) ReadPrefBool({}, key, read.*value);
    for (const auto& [key, value] : numbers) ReadPrefInt({}, key, read.*value);
    // A stored 50 becomes 100, so no caller sees a loaded factor below the least one.
    read.clipFactor = std::max(read.clipFactor, 100);
    return read;
}

PrefRect& settingsExtent() {
    static PrefRect entry({}, L"Settings Extent", {});
    return entry;
}

}  // namespace

ViewerPreferences& Preferences() {
    static ViewerPreferences preferences = load();
    return preferences;
}

Platform::Status SaveViewerPreferences() {
    const ViewerPreferences& current = Preferences();
    for (const auto& [key, value] : switches) WritePrefBool({}, key, current.*value);
    for (const auto& [key, value] : numbers) WritePrefInt({}, key, current.*value);
    // The values above are stored one by one, and this brings them into the file together; its
    // status is the one returned.
    return Platform::preferences().synchronise();
}

bool GetSettingsExtent(Zuv::IntExtent& extent) { return settingsExtent().get(extent); }
void SetSettingsExtent(const Zuv::IntExtent& extent) { settingsExtent().set(extent); }

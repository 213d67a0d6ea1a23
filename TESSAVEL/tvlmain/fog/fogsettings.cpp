/*
 * Loads and saves the fog's settings, also from the forms of older versions. Tables tie each key
 * to its member and to the types for which it counts. The type is stored as a family and a
 * position in that family's list, so loading must settle fogType before it asks the tables'
 * conditions. Where the store has a style, the mode of the other family and the points, axes and
 * pixels that the type doesn't use are left out; otherwise they are kept as well.
 */
#include "tvlmain/fog/fogsettings.h"

#include <cwchar>

#include "tvlmain/document/document.h"
#include "tvlmain/styles/settingstable.h"

namespace {

using Row = Setting<FogSettings>;

constexpr wchar_t Section[] = L"Fog";

// Each instance below has the form of a condition, so the tables can hold it as it is.
template <int... types>
bool isOneOf(const FogSettings& settings) {
    return ((settings.fogType == types) || ...);
}
constexpr auto goesByLength = isOneOf<FogSettings::FogDepth, FogSettings::FogHeight>;
constexpr auto isPoints = isOneOf<FogSettings::FogPoints>;
constexpr auto isElevation = isOneOf<FogSettings::FogElevation>;
constexpr auto isLine = isOneOf<FogSettings::FogImageLine, FogSettings::FogLine>;
constexpr auto isAroundPlace = isOneOf<FogSettings::FogCentre, FogSettings::FogLine>;
constexpr auto isAroundPixels = isOneOf<FogSettings::FogImageCentre, FogSettings::FogImageLine>;
constexpr auto hasPixelEnds = isOneOf<FogSettings::FogImageGradient, FogSettings::FogImageLine>;
constexpr auto hasPointEnds = isOneOf<FogSettings::FogPoints, FogSettings::FogLine>;

bool isCentred(const FogSettings& settings) { return settings.isCentred(); }

constexpr double Farthest = FogSettings::Farthest;

constexpr Row look[] = {
    {L"Transparent", &FogSettings::transparent},
    {L"Amount", &FogSettings::amount, 0, 1},
};
constexpr Row shape[] = {
    {L"Full", &FogSettings::full, -Farthest, Farthest, goesByLength},
    {L"None", &FogSettings::none, -Farthest, Farthest, goesByLength},
    {L"Fixed", &FogSettings::fixed, isPoints},
    {L"FullElev", &FogSettings::fullElev, -FogSettings::MostElevation, FogSettings::MostElevation,
     isElevation},
    {L"NoneElev", &FogSettings::noneElev, -FogSettings::MostElevation, FogSettings::MostElevation,
     isElevation},
    {L"InfiniteLine", &FogSettings::infiniteLine, isLine},
    {L"Range", &FogSettings::range, 0, Farthest, isAroundPlace},
    {L"Atmospheric", &FogSettings::atmospheric, isAroundPlace},
    {L"Dense", &FogSettings::dense, isCentred},
    {L"Range2D", &FogSettings::range2D, 0, Farthest, isAroundPixels},
};
constexpr Row following[] = {
    // Came with version 3.
    {L"DynamicCentre", &FogSettings::dynamicCentre, isCentred},
    {L"CentrePickOffset", &FogSettings::centrePickOffset, 0, Farthest, isAroundPlace},
};

// The types of both families, as they are stored.
constexpr int linearTypes[] = {FogSettings::FogDepth, FogSettings::FogHeight, FogSettings::FogPoints,
                               FogSettings::FogImageGradient, FogSettings::FogElevation};
// What is stored is the position in the list, so the order must stay: FogLine is kept as 2 under
// TwoD.
constexpr int centredTypes[] = {FogSettings::FogCentre, FogSettings::FogImageCentre, FogSettings::FogLine,
                                FogSettings::FogImageLine};
static_assert(std::size(linearTypes) + std::size(centredTypes) == FogSettings::FogTypeCount);

// A missing key gives -1 and, like a number past the end of the list, leaves the type as it was.
template <std::size_t count>
void readType(const SettingsStore& store, const wchar_t* key, const int (&types)[count], int& type) {
    const int stored = store.getInt(Section, key, -1);
    if (stored >= 0 && stored < int(count)) type = types[stored];
}

// The pointer to the member lets one table serve both loading and saving.
struct PointRow {
    const wchar_t* key;
    Zuv::Point<3> FogSettings::*member;
    Row::Condition condition;
};
constexpr PointRow points[] = {
    {L"FullPoint", &FogSettings::fullPoint, hasPointEnds},
    {L"NonePoint", &FogSettings::nonePoint, hasPointEnds},
    {L"Centre", &FogSettings::centre, isOneOf<FogSettings::FogCentre>},
};
struct PixelRow {
    const wchar_t* key;
    PixelPoint FogSettings::*member;
    Row::Condition condition;
};
constexpr PixelRow pixels[] = {
    {L"Full2D", &FogSettings::full2D, hasPixelEnds},
    {L"None2D", &FogSettings::none2D, hasPixelEnds},
    {L"Centre2D", &FogSettings::centre2D, isOneOf<FogSettings::FogImageCentre>},
};
struct AxisRow {
    const wchar_t* key;
    Zuv::Vector<3> FogSettings::*member;
    Row::Condition condition;
};
// The axis of the points counts just while it is fixed, so its condition reads that setting as
// well as the type.
const AxisRow axes[] = {
    {L"Axis", &FogSettings::axis, [](const FogSettings& s) { return isPoints(s) && s.fixed; }},
    {L"ElevAxis", &FogSettings::elevAxis, isElevation},
};

// One test does for three: an infinity or NaN in any part reaches the sum, and infinities of
// opposite sign make NaN.
bool isFinite(const Zuv::Vector<3>& v) { return std::isfinite(v.x + v.y + v.z); }

// The first version knew three types, and depths as parts of what the picture holds.
void loadFirstVersion(const SettingsStore& store, FogSettings& s, const VumoDocument* document) {
    const auto depth = [&](const wchar_t* key, float& value) {
        float part;
        // Text that doesn't begin with a number leaves the value as it was.
        if (std::swscanf(store.getString(Section, key, L"").c_str(), L"%f", &part) != 1) return;
        if (!std::isfinite(part)) return;
        // Stays when there is no document: 0.25 becomes 250. With one, the part is taken of the
        // whole depth range, so 0 gives the near depth and 1 the depth at code NoDepth, in
        // millimetres.
        value = part * 1000;
        if (!document) return;
        const ProjectionParams& camera = document->camera;
        value =
            float((camera.nearDepth + part * DepthUnit(camera) * NoDepth) * MillimetresPerWorldUnit(camera));
    };
    const int mode = store.getInt(Section, L"Mode", -1);
    if (mode < 1 || mode > 3) return;
    // Modes 1 to 3 become types 0 to 2. linearMode has to be set too, since LoadFogSettings later
    // takes fogType from it again.
    s.fogType = s.linearMode = mode - 1;
    if (mode == 1) {
        depth(L"Front", s.none);
        depth(L"Back", s.full);
    } else if (mode == 2) {
        constexpr Row heights[] = {{L"FrontZ", &FogSettings::none, -Farthest, Farthest},
                                   {L"BackZ", &FogSettings::full, -Farthest, Farthest}};
        LoadSettings(store, Section, heights, s);
    } else {
        s.fixed = false;
        s.nonePoint = ToPoint(store.getVector(Section, L"FrontPoint", ToVector(s.nonePoint)));
        s.fullPoint = ToPoint(store.getVector(Section, L"BackPoint", ToVector(s.fullPoint)));
    }
}

}  // namespace

// The spans point into tables that last as long as the program, in the order of the stored
// numbers.
std::span<const int> FogSettings::typesOf(bool centred) {
    if (centred) return centredTypes;
    return linearTypes;
}

void LoadFogSettings(const SettingsStore& store, FogSettings& s, const VumoDocument* document) {
    const int version = store.settingsVersion(), family = store.getInt(Section, L"FogType", -1);
    constexpr int light = 2;  // was a kind of fog once (light/lightparameters.h)
    // Such a store leaves the settings as they are.
    if (family == light) return;
    if (version == 1) loadFirstVersion(store, s, document);
    // Has to follow loadFirstVersion, which may have changed the type: when neither 0 nor 1 is
    // stored, the present type decides.
    const bool centred = family == 1 || (family != 0 && s.isCentred());
    if (!store.hasStyle() || !centred) readType(store, L"LinearMode", linearTypes, s.linearMode);
    if (!store.hasStyle() || centred) readType(store, L"TwoD", centredTypes, s.twoD);
    // Sets fogType from the mode of the chosen family. The conditions below go by it, so this must
    // come before them.
    s.selectFamily(centred);

    // The look isn't read from older stores; they get these values whatever the settings held
    // before.
    if (version < 3) {
        s.transparent = true;
        s.amount = 0;
    } else {
        LoadSettings(store, Section, look, s);
    }
    // A missing channel keeps its present value.
    const auto channel = [&](const wchar_t* key, std::uint8_t now) {
        return std::uint8_t(store.getInt(Section, key, now));
    };
    s.colour.red = channel(L"ColourRed", s.colour.red);
    s.colour.green = channel(L"ColourGreen", s.colour.green);
    s.colour.blue = channel(L"ColourBlue", s.colour.blue);

    // Must come before the axes are read: whether Axis counts depends on Fixed, which is among
    // these rows.
    LoadSettings(store, Section, shape, s);
    if (version < 3) {
        s.dynamicCentre = false;
        s.centrePickOffset = 0;
    } else {
        LoadSettings(store, Section, following, s);
    }
    const auto isHeld = [&](const auto& row) { return !store.hasStyle() || row.condition(s); };
    for (const PointRow& row : points) {
        if (!isHeld(row)) continue;
        const Zuv::Vector<3> stored = store.getVector(Section, row.key, ToVector(s.*row.member));
        if (isFinite(stored)) s.*row.member = ToPoint(stored);
    }
    for (const AxisRow& row : axes) {
        if (!isHeld(row)) continue;
        // A vector without length has no direction. Whether unit gives zeros or NaN for it, the
        // test below keeps the present axis.
        const Zuv::Vector<3> stored = store.getVector(Section, row.key, s.*row.member).unit();
        if (isFinite(stored) && stored.length() > 0) s.*row.member = stored;
    }
    for (const PixelRow& row : pixels) {
        const std::wstring stored = isHeld(row) ? store.getString(Section, row.key, L"") : std::wstring();
        if (stored.empty()) continue;
        // The form is 320/240. Both start at 0, and a number that the text lacks stays so.
        int x = 0, y = 0;
        std::swscanf(stored.c_str(), L"%d/%d", &x, &y);
        s.*row.member = {x, y};
    }
}

// fogType itself isn't stored, just its family and mode, so linearMode or twoD must already agree
// with it.
void SaveFogSettings(const SettingsStore& store, const FogSettings& s) {
    const auto saveType = [&](const wchar_t* key, std::span<const int> types, int type) {
        // A type from outside the list is stored as the list's length, which readType turns down.
        store.putInt(Section, key, int(std::ranges::find(types, type) - types.begin()));
    };
    // False and true become 0 and 1, the two families that selectFamily knows.
    store.putInt(Section, L"FogType", s.isCentred());
    if (!store.hasStyle() || !s.isCentred()) saveType(L"LinearMode", linearTypes, s.linearMode);
    if (!store.hasStyle() || s.isCentred()) saveType(L"TwoD", centredTypes, s.twoD);
    store.putInt(Section, L"ColourRed", s.colour.red);
    store.putInt(Section, L"ColourGreen", s.colour.green);
    store.putInt(Section, L"ColourBlue", s.colour.blue);
    SaveSettings(store, Section, look, s);
    SaveSettings(store, Section, shape, s);
    SaveSettings(store, Section, following, s);
    // The same test as in LoadFogSettings, so a style holds just those rows that loading will ask
    // for.
    const auto isHeld = [&](const auto& row) { return !store.hasStyle() || row.condition(s); };
    for (const PointRow& row : points)
        if (isHeld(row)) store.putVector(Section, row.key, ToVector(s.*row.member));
    for (const AxisRow& row : axes)
        if (isHeld(row)) store.putVector(Section, row.key, s.*row.member);
    for (const PixelRow& row : pixels) {
        const PixelPoint pixel = s.*row.member;
        if (isHeld(row))
            store.putString(Section, row.key, std::to_wstring(pixel.x) + L'/' + std::to_wstring(pixel.y));
    }
}

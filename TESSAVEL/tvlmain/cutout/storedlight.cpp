/*
 * Formats the light, shadow and blending values of cutouts as text and scans them back, for style
 * libraries, for the cutouts stored in a document and for the style of a single cutout. A record
 * counts only when all its fields scan and its numbers are sound; shares are then limited to 0 to
 * 1 and colour channels to 255. A damaged shadow record leaves the defaults as they were, while
 * damaged blending gives type 0 at full opacity.
 */
#include "tvlmain/cutout/storedlight.h"

#include <algorithm>
#include <cmath>
#include <cwchar>

#include "tvlmain/cutout/cutoutrecord.h"
#include "tvlmain/document/document.h"
#include "tvlmain/stages/blendtype.h"
#include "tvlmain/styles/stylevalues.h"
#include "zuvcore/format.h"
#include "zuvvumo/vumoformat.h"

using Zuv::FormatWideString;
using Zuv::Vector;

namespace {

constexpr wchar_t Shadows[] = L"Shadows", Blending[] = L"Blending";

std::wstring shadowsText(const CutoutDefaults& d) {
    return FormatWideString(L"%d %f %f/%f/%f %f %u/%u/%u", CutoutLightVersion, d.shadowStrength,
                            d.lightDirection.x, d.lightDirection.y, d.lightDirection.z, d.lightSpread,
                            d.shadowColour.red, d.shadowColour.green, d.shadowColour.blue);
}

std::wstring blendingText(const CutoutDefaults& d) {
    return FormatWideString(L"%d %f", d.blendType, d.blendOpacity);
}

// A NaN would pass through the clamp, so the callers test with isfinite first.
float shareOf(float value) { return std::clamp(value, 0.0f, 1.0f); }
// 300 becomes 255; the cast alone would wrap it to 44.
std::uint8_t channelOf(unsigned value) { return std::uint8_t(std::min(value, 255u)); }

void readShadows(const std::wstring& text, CutoutDefaults& d) {
    int version = 0;
    float strength = 0, spread = 0;
    Vector<3> light;
    unsigned red = 0, green = 0, blue = 0;
    // Scans into locals, because swscanf may fill some of them before it fails, and d must then
    // stay whole.
    if (std::swscanf(text.c_str(), L"%d %f %lf/%lf/%lf %f %u/%u/%u", &version, &strength, &light.x, &light.y,
                     &light.z, &spread, &red, &green, &blue) != 9 ||
        version != CutoutLightVersion || !std::isfinite(strength) || !std::isfinite(spread) ||
        !std::isfinite(light.x + light.y + light.z))
        return;
    // A zero vector has no direction. The former one stays then, though strength, spread and
    // colour are still taken.
    if (light.length() > 0) d.lightDirection = LightDirectionAsKept(light);
    d.shadowStrength = shareOf(strength);
    d.lightSpread = shareOf(spread);
    d.shadowColour = {channelOf(red), channelOf(green), channelOf(blue)};
}

}  // namespace

void ReadCutoutDefaults(const Platform::PropertyDictionary* library, CutoutDefaults& d) {
    std::wstring shadows, blending;
    ReadStyleString(library, Shadows, shadows);
    readShadows(shadows, d);
    ReadStyleString(library, Blending, blending);
    // Silence leaves d alone only beside a list of categories. Otherwise the empty text goes on,
    // fails to scan and sets type 0 at opacity 1.
    if (blending.empty() && library && library->array(CutoutCategories)) return;
    int type = 0;
    float opacity = 1;
    const bool isSound = std::swscanf(blending.c_str(), L"%d %f", &type, &opacity) == 2 && type >= 0 &&
                         type < BlendTypeCount && std::isfinite(opacity);
    d.blendType = isSound ? type : 0;
    d.blendOpacity = isSound ? shareOf(opacity) : 1;
}

void WriteCutoutDefaults(const CutoutDefaults& d, StyleLib& library) {
    library.setShadows(shadowsText(d));
    library.setString(Blending, blendingText(d));
}

void WriteCutoutDefaults(const CutoutDefaults& d, Platform::PropertyDictionary& library) {
    library.set(Shadows, shadowsText(d));
    library.set(Blending, blendingText(d));
}

void TakeStoredCutoutDefaults(VumoDocument& document) {
    ReadCutoutDefaults(document.storedCutouts.get(), document.cutoutDefaults);
}

void KeepCutoutDefaults(VumoDocument& document) {
    if (!document.storedCutouts) document.storedCutouts = std::make_shared<Platform::PropertyDictionary>();
}

void StoreCutoutDefaults(const VumoDocument& document, Platform::PropertyDictionary& stored) {
    CutoutDefaults known = CurrentCutoutDefaults();  // which hold where the file is silent
    // After this, known is what the dictionary yields on top of the program's defaults. Values are
    // compared rather than texts, so entries that already yield the document's values aren't
    // rewritten.
    ReadCutoutDefaults(&stored, known);
    if (!(known == document.cutoutDefaults)) WriteCutoutDefaults(document.cutoutDefaults, stored);
}

void WriteCutoutLight(const SettingsStore& store, const CutoutLight& light) {
    const RgbPixel& c = light.ownShadowColour;
    // The nine fields must keep the order in which ReadCutoutLight scans them.
    store.putString(CutoutRecord, L"Light",
                    FormatWideString(L"%d %f/%f/%f %f %f %u/%u/%u", int(light.castsShadows),
                                     light.direction.x, light.direction.y, light.direction.z, light.spread,
                                     light.ownShadowStrength, c.red, c.green, c.blue));
}

std::optional<CutoutLight> ReadCutoutLight(const SettingsStore& store) {
    int casts = 0;
    CutoutLight light;
    Vector<3>& way = light.direction;
    unsigned red = 0, green = 0, blue = 0;
    // An empty text fails the count of nine. One isfinite on the sum is enough, since a NaN or an
    // infinity in any part makes the sum not finite. Unlike in readShadows, a zero direction
    // refuses the whole record: there is no former one to keep.
    if (std::swscanf(store.getString(CutoutRecord, L"Light", L"").c_str(), L"%d %lf/%lf/%lf %f %f %u/%u/%u",
                     &casts, &way.x, &way.y, &way.z, &light.spread, &light.ownShadowStrength, &red, &green,
                     &blue) != 9 ||
        !std::isfinite(way.length() + light.spread + light.ownShadowStrength) || way.length() == 0)
        return {};
    way = LightDirectionAsKept(way);
    light.castsShadows = casts != 0;
    light.spread = shareOf(light.spread);
    light.ownShadowStrength = shareOf(light.ownShadowStrength);
    light.ownShadowColour = {channelOf(red), channelOf(green), channelOf(blue)};
    return light;
}

#pragma once

#include <map>
#include <set>
#include <string>

#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/styles/stylelib.h"
#include "zuvvumo/pixel.h"

class FloatingCutoutDataImp;
class SettingsStore;
class VumoDocument;

// The materials of cutouts in files.

// As they are now, and where clicks on them lead, by the names under which the cutout makes them: the
// document's file stores other materials only.
void WriteCutoutMaterials(TsvStyle& style, const FloatingCutoutDataImp& data);

// Gives the materials that cutouts bring into a document the names, colours and links that they had.
class CutoutMaterialsReader {
public:
    explicit CutoutMaterialsReader(VumoDocument& document);
    // After the style's cutout was placed. In the document's own file, layers may have its materials, too.
    void take(TsvStyle& style, const Zuv::Handle<CFloatingCutoutItem>& cutout, bool fromOwnFile);
    // When all cutouts stand: models find the materials that they share by the names in their files.
    void finish();

private:
    struct Look {
        std::wstring name;
        RgbPixel colour;
    };
    void noteLooks(const SettingsStore& store, const Platform::PropertyDictionary& style,
                   const FloatingCutoutData& data);

    VumoDocument& document;
    std::set<std::uint16_t> present;  // before the first cutout came
    std::map<std::uint16_t, Look> looks;
};

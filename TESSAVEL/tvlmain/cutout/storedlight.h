#pragma once

#include <optional>

#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylelib.h"

class VumoDocument;

// The light of cutouts, and how they and their shadows meet the picture, as files hold them.

void WriteCutoutDefaults(const CutoutDefaults& defaults, StyleLib& library);
void WriteCutoutDefaults(const CutoutDefaults& defaults, Platform::PropertyDictionary& library);
// What the library doesn't tell stays. One without cutouts that is silent on blending means none, though.
void ReadCutoutDefaults(const Platform::PropertyDictionary* library, CutoutDefaults& defaults);

// Those of a document, as its file tells. They hold from the start: before the first cutout is placed.
void TakeStoredCutoutDefaults(VumoDocument& document);
// After a change of them: the file is to tell them even while there are no cutouts.
void KeepCutoutDefaults(VumoDocument& document);
// Into cutouts that are stored again as they were, where those tell otherwise.
void StoreCutoutDefaults(const VumoDocument& document, Platform::PropertyDictionary& stored);

// That of one cutout, in its style. None when it was stored without it, or it is damaged.
void WriteCutoutLight(const SettingsStore& store, const CutoutLight& light);
std::optional<CutoutLight> ReadCutoutLight(const SettingsStore& store);

/*
 * Checks that the last value of each enumerated setting listed here survives being saved to a
 * style and loaded again, which fails when a loader's limit falls behind its enumeration. The
 * overloads of save and load give the records one pair of names. expectBack drives them: it saves
 * a record with the last value to a fresh style and loads that into a record with another value.
 */
#include <gtest/gtest.h>

#include "tvlmain/brush/brushstorage.h"
#include "tvlmain/cutout/cutouthook.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/cutout/modelstages.h"
#include "tvlmain/grain/grainsettings.h"
#include "tvlmain/light/lightparameters.h"
#include "tvlmain/multicutout/multicutoutsettings.h"
#include "tvlmain/painter/painterstorage.h"
#include "tvlmain/testing/teststyle.h"
#include "tvlmain/texture/texturesettings.h"

namespace {

// These stand above the fixture because its template looks them up from where it is written; an
// overload added below it would not be found. Both halves of a pair pass the same section name,
// since the loader finds what was saved under it.
void save(const SettingsStore& store, const BrushSettings& s) { SaveBrushSettings(store, L"Brush", s); }
void load(const SettingsStore& store, BrushSettings& s) { LoadBrushSettings(store, L"Brush", s); }
void save(const SettingsStore& store, const PainterSettings& s) { SavePainterSettings(store, L"Painter", s); }
void load(const SettingsStore& store, PainterSettings& s) { LoadPainterSettings(store, L"Painter", s); }
void save(const SettingsStore& store, const CutoutSettings& s) { SaveCutoutSettings(store, s, false); }
void load(const SettingsStore& store, CutoutSettings& s) { LoadCutoutSettings(store, s, false); }
void save(const SettingsStore& store, const MultiCutoutSettings& s) { SaveMultiCutoutSettings(store, s); }
void load(const SettingsStore& store, MultiCutoutSettings& s) { LoadMultiCutoutSettings(store, s); }
void save(const SettingsStore& store, const TextureSettings& s) { SaveTextureSettings(store, s); }
void load(const SettingsStore& store, TextureSettings& s) { LoadTextureSettings(store, s); }
void save(const SettingsStore& store, const GrainSettings& s) { SaveGrainSettings(store, s); }
void load(const SettingsStore& store, GrainSettings& s) { LoadGrainSettings(store, s); }
void save(const SettingsStore& store, const LightParameters& s) { SaveLightParameters(store, s); }
void load(const SettingsStore& store, LightParameters& s) { LoadLightParameters(store, s); }

struct LastStoredValues : testing::Test, TestStyle {
    // Of the setting's values there are count. before: a record whose style holds the setting.
    template <class Record>
    void expectBack(const char* what, auto member, int count, Record before = {}) {
        // The counter gives a new category name for each call, as addCategory answers null for a
        // name that is taken. The style starts empty, so nothing saved by an earlier call can pass
        // for this value.
        const SettingsStore store(library->addCategory(nullptr, std::to_wstring(++styles))->addStyle(L"S"));
        Record changed = before;
        changed.*member = count - 1;
        // If the record had the last value from the start, a loader that does nothing would pass.
        // A failure here leaves this call of the helper; the settings after it are still tried.
        ASSERT_NE(changed.*member, before.*member) << what;
        save(store, changed);
        load(store, before);
        EXPECT_EQ(before.*member, count - 1) << what;
    }
    int styles = 0;
};

TEST_F(LastStoredValues, ComeBackFromAStyle) {
    using Brush = BrushSettings;
    // Record must be named where before is left out, as nothing else lets the compiler deduce it.
    expectBack<Brush>("profile", &Brush::profileType, Brush::ProfileCount);
    expectBack<Brush>("varied colours", &Brush::colourSpreadType, int(JitterMode::Count));
    expectBack<Brush>("fade", &Brush::fadeType, Brush::FadeTypeCount);

    using Painter = PainterSettings;
    expectBack<Painter>("pen", &Painter::shape, Painter::ShapeCount);
    expectBack<Painter>("frame", &Painter::markFrame, Painter::FrameCount);

    using Cutout = CutoutSettings;
    expectBack<Cutout>("measure", &Cutout::measure, Cutout::MeasureCount);
    expectBack<Cutout>("materials", &Cutout::materials, Cutout3dEffect::MaterialsCount);
    expectBack<Cutout>("style", &Cutout::cutoutStyle, Cutout::StyleCount);
    expectBack<Cutout>("hook", &Cutout::hookType, HookTypeCount);

    using Many = MultiCutoutSettings;
    expectBack<Many>("source", &Many::source, Many::SourceCount);
    expectBack<Many>("of those placed", &Many::managerType, Many::ManagerTypeCount);
    expectBack<Many>("mode", &Many::mode, Many::ModeCount);

    using Texture = TextureSettings;
    Texture image;
    // expectBack alters a single member, so this type goes into the style together with the mode
    // or measure under test.
    image.type = Texture::Image;
    expectBack<Texture>("texture", &Texture::type, Texture::TypeCount);
    expectBack("mode of a texture", &Texture::mode, Texture::ModeCount, image);
    expectBack("measure of a texture", &Texture::measure, Texture::MeasureCount, image);

    GrainSettings raster;
    raster.type = GrainSettings::Raster;
    expectBack<GrainSettings>("grain", &GrainSettings::type, GrainSettings::TypeCount);
    expectBack("mode of a grain", &GrainSettings::mode, GrainSettings::ModeCount, raster);

    expectBack<LightParameters>("light", &LightParameters::dirMode, LightParameters::KindCount);
}

}  // namespace

/*
 * Makes one style from one file by way of the tools' own panels. A maker resets its panel, writes
 * the few settings that name the file into the style, and has the tools load them; whether the
 * panel then holds a picture tells if the file could be read. Only after that is the tools' whole
 * state saved back into the style, so a maker changes the tools as well as the style.
 */
#include "tessavel/librarybuilder/stylemakers.h"

#include <iterator>

#include "tessavel/tools/brush/setbrush.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/grain/setgrain.h"
#include "tessavel/tools/texture/settexture.h"
#include "tvlmain/cutout/cutouthook.h"
#include "tvlmain/styles/settingsstore.h"

namespace {

// The fields are kept both in the object and under its stored keys; both are set here so that they
// agree.
void setFields(TsvStyle& style, std::uint32_t fields) {
    style.availableFields = style.activeFields = fields;
    style.setInt(L"FldAvail", std::int32_t(fields));
    style.setInt(L"FldActive", std::int32_t(fields));
}

// Has the tools take on the few settings that the function writes.
template <class Write>
void loadMinimal(TsvStyle& style, CToolUI& panel, std::uint32_t fields, const wchar_t* toolState,
                 Write write) {
    // The reset comes first, so that settings which aren't written below don't stay from the style
    // made before.
    panel.reset(false);
    setFields(style, fields);
    SettingsStore store(&style);
    store.putString(L"Toolbox", L"ToolState", toolState);
    write(store);
    store.loadTools();
}

// All that the tools hold now, and the pictures that show it.
void saveWhole(TsvStyle& style, std::uint32_t fields) {
    // Skipped when the style was loaded with the same fields, as cutouts and brushes are.
    if (fields != style.activeFields) setFields(style, fields);
    SettingsStore(&style).saveTools();
    style.readStyleKeys();
}

}  // namespace

bool MakeTextureStyle(TsvStyle& style, const std::wstring& path, int mapping, int measure, double size) {
    static constexpr const wchar_t* mappings[] = {L"TwoD",    L"StretchedTwoD", L"Front",      L"Tangent",
                                                  L"Wrapped", L"Autoplane",     L"Autowrapped"};
    SetTexture* const panel = TexturePanel();
    if (!panel) return false;
    loadMinimal(style, *panel, ToolField | TextureField, L"2001,0,0,1,0,0", [&](const SettingsStore& store) {
        store.putInt(L"Toolbox", L"Tex", 100);
        store.putInt(L"Texture", L"Type", TextureSettings::Image);
        store.putPath(L"Texture", L"Filename", path);
        // A mapping of 2 stores Front; one outside 0 to 6 stores no mode, rather than reading past
        // the list.
        if (mapping >= 0 && mapping < int(std::size(mappings)))
            store.putString(L"Texture", L"Mode", mappings[mapping]);
        store.putInt(L"Texture", L"Measure", measure);
        store.putDouble(L"Texture", L"Size", size);
    });
    // By now the style has its minimal settings even on failure, so the caller has to remove it,
    // as StyleScan::addStyle does.
    if (!panel->image()) return false;
    saveWhole(style, TextureField);
    return true;
}

bool MakeCutoutStyle(TsvStyle& style, const std::wstring& path, const CutoutStyleOptions& options) {
    SetCutout* const panel = CutoutPanel();
    if (!panel) return false;
    const bool facesViewer = options.orientation == CutoutStyleOptions::FacesViewer;
    loadMinimal(style, *panel, ToolField, L"2002,0,0,0,0,0", [&](const SettingsStore& store) {
        store.putInt(L"Toolbox", L"Cutout", 100);
        store.putInt(L"Cutout", L"Type", 0);
        store.putPath(L"Cutout", L"Filename", path);
        store.putInt(L"Cutout", L"Frontal", facesViewer);
        store.putInt(L"Cutout", L"Vertical", options.vertical);
    });
    CSetCutout& settings = panel->settings;
    if (!settings.source()) return false;
    const bool isModel = bool(settings.source().model);
    // It stands on its foot, or hangs by its middle.
    const HookType pictureHook = facesViewer ? HookType::Bottom : HookType::Centre;
    // A model gets BottomFace whichever way it is turned; the orientation only picks the hook of a
    // picture.
    settings.setHookType(isModel ? int(BottomFace) : int(pictureHook));
    // With the default options, a picture of unknown size gets measure 0 and size 1000, a model
    // measure 3 and size 1.
    if (settings.current().sourceInfo.kind == CutoutSourceInfo::Unknown) {
        settings.setMeasure(isModel ? options.modelMeasure : options.pictureMeasure);
        settings.setSize(isModel ? options.modelSize : options.pictureSize);
    } else {
        settings.setMeasure(CutoutSettings::OwnSize);
    }
    // Hook, measure and size were changed after the load, so they are applied before the tools are
    // saved.
    settings.apply();
    saveWhole(style, ToolField);
    return true;
}

bool MakeBrushStyle(TsvStyle& style, const std::wstring& path) {
    SetBrush* const panel = BrushPanel();
    if (!panel) return false;
    loadMinimal(style, *panel, ToolField, L"2001,0,0,0,0,0", [&](const SettingsStore& store) {
        constexpr int imageType = 2;  // as brushes are stored
        store.putInt(L"Brush", L"Type", imageType);
        store.putPath(L"Brush", L"Filename", path);
    });
    if (!panel->settings.brush.image) return false;
    saveWhole(style, ToolField);
    return true;
}

bool MakeGrainStyle(TsvStyle& style, const std::wstring& path) {
    SetGrain* const panel = GrainPanel();
    if (!panel) return false;
    loadMinimal(style, *panel, ToolField | GrainField, L"2001,0,0,0,1,0", [&](const SettingsStore& store) {
        store.putInt(L"Grain", L"Type", GrainSettings::Raster);
        store.putPath(L"Grain", L"Filename", path);
    });
    if (!panel->image()) return false;
    // ToolField served to load the Toolbox state above; the finished style has GrainField alone.
    saveWhole(style, GrainField);
    return true;
}

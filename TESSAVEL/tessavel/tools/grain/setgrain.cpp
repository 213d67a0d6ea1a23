/*
 * Keeps the grain settings with the pictures and styles they name, and runs the panel that edits
 * them. The settings store only paths and names; pictures are read when images is first asked for
 * them and then kept with the path they came from. A change in the panel ends in apply, which
 * makes a grain tool from the settings, sets it as the current one and refreshes the controls.
 * Code that changes a path or a loaded picture has to keep the two in step, since the remembered
 * path decides whether a file is read again.
 */
#include "tessavel/tools/grain/setgrain.h"

#include "platform/files.h"
#include "platform/interfacefile.h"
#include "tessavel/controls/libcatlist.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/grain/grainthumb.h"
#include "tessavel/tools/recordrows.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/alerts.h"
#include "toolkit/filenameview.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/grain/graintable.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/styles/stylelib.h"
#include "tvlmain/styles/stylepath.h"
#include "zuvcore/messages.h"
#include "zuvcore/rounding.h"

using namespace Platform;

using Grain = GrainSettings;

// ---- The settings

CSetGrain::CSetGrain() : CToolStyle(L"Grain") {}
// Each settings object writes itself to the store when it goes.
CSetGrain::~CSetGrain() { save(); }

void CSetGrain::apply() {
    // Without an active grain panel nothing is made or set; the changed values just wait in the
    // settings.
    if (!IsToolPanelActive(PanelIndex::Grain)) return;
    SetCurrentGrainTool(makeGrain());
    NotifyToolboxWatchers();  // one shows it
}

void CSetGrain::reset(bool all) {
    // Set aside because the next line puts the whole record back to its defaults, the type
    // included.
    const int type = grain.type;
    grain = {};
    if (!all) grain.type = type;
    // The remembered paths are cleared along with the pictures. If they stayed, images would take
    // the same file for already read when it is chosen again and return nothing for it.
    loaded = {};
    rasterFile.clear();
    cubeFile.clear();
    readStylesAgain();
    RestartStyleGrainTurn();
}

void CSetGrain::load() {
    // Brings in values and names only. A picture with a new path is read later, when images is
    // called.
    LoadGrainSettings(GlobalSettingsStore(), grain);
    // A style may come from somebody who had the picture elsewhere.
    reportsFailures = !GlobalSettingsStore().hasStyle() && !TheApp().quiet;
    // What couldn't be read before may be there now.
    if (!loaded.raster) rasterFile.clear();
    if (!loaded.cube) cubeFile.clear();
    // Covers files that changed on disk under the same path. A path that has just changed is left
    // to images.
    readImagesAgain();
}

void CSetGrain::save() const { SaveGrainSettings(GlobalSettingsStore(), grain); }

std::function<void()> CSetGrain::copy() {
    // Copies the loaded pictures and the style grain together with the paths and names that they
    // belong to, so that the two still match.
    return CopyOf(grain, loaded, rasterFile, cubeFile, styleGrain, grainLibrary, grainCategory);
}

bool CSetGrain::readImagesAgain() {
    // Compares the paths first: if they differ, the picture held belongs to another file and isn't
    // worth renewing.
    const bool image = grain.filename == rasterFile &&
                       ReadAgainIfNewer(loaded.raster, rasterFile, ImportPurpose::Grain, GrainRasterOf);
    const bool cube = grain.cubeFilename == cubeFile &&
                      ReadAgainIfNewer(loaded.cube, cubeFile, ImportPurpose::CubeGrain, GrainCubeOf);
    // All three are worked out before they are joined, so a renewed picture doesn't keep the
    // others from being looked at.
    const bool styles = styleGrain && styleGrain->readImagesAgain();
    return image || cube || styles;
}

const GrainImages& CSetGrain::images() {
    // Reads a file once for each change of its path and puts what imageOf makes of it into the
    // image.
    const auto read = [&](const std::wstring& path, std::wstring& lastPath, auto& image, auto imageOf) {
        if (path == lastPath) return;
        // Remembered before the reading, so a file that fails isn't tried again at each call.
        // Until the path changes or is cleared, the image stays empty.
        lastPath = path;
        image = {};
        if (path.empty()) return;
        RasterImport import(purpose(), reportsFailures || takesCube());
        if (import.load(path)) image = imageOf(import);
    };
    // Only the picture of the current type is read. The other keeps its path and is read once its
    // type is chosen.
    if (grain.type == Grain::Raster) read(grain.filename, rasterFile, loaded.raster, GrainRasterOf);
    if (grain.type == Grain::Cube) read(grain.cubeFilename, cubeFile, loaded.cube, GrainCubeOf);
    return loaded;
}

void CSetGrain::takeImage(RasterImport& import) {
    // The type decides where the import goes: the cube has its own path and image, so each type
    // keeps its picture while the other is in use.
    if (takesCube()) {
        // An import without a picture leaves the cube settings as they were.
        if (!import.raster()) return;
        grain.cubeFilename = cubeFile = import.path();
        loaded.cube = GrainCubeOf(import);
    } else {
        // The remembered path is set too, so images doesn't read again what has just been
        // imported.
        grain.filename = rasterFile = import.path();
        loaded.raster = GrainRasterOf(import);
        // The old hook was a point in the picture before this one.
        grain.hookX = grain.hookY = 0;
    }
}

Zuv::Handle<GrainTool> CSetGrain::makeGrain() {
    if (grain.type != Grain::Style) return MakeGrain(grain, images());
    // The same style grain is handed out again while the library and category stay the same. It
    // also has to be empty just when no library is named, so one that came out empty for a named
    // library is made anew at the next call.
    const bool isCurrent = styleGrain && grain.library == grainLibrary && grain.category == grainCategory &&
                           styleGrain->isEmpty() == grain.library.empty();
    if (!isCurrent) {
        styleGrain = Zuv::MakeHandle<StyleGrain>(grain.library, grain.category);
        grainLibrary = grain.library;
        grainCategory = grain.category;
    }
    return styleGrain;
}

const StyleItem* CSetGrain::styles() const {
    const StyleLib* library = FindStyleLibraryByName(grain.library);
    // Gives the library itself if no category is named, and null if the library isn't found. A
    // category that is missing gives null as well, which reportMissingStyles tells apart by
    // looking for the library first.
    if (!library || grain.category.empty()) return library;
    return library->findCategory(grain.category);
}

void CSetGrain::setStyles(const StyleItem* item) {
    // No item clears both names. The library itself as the item clears only the category, which
    // then stands for the whole library.
    const StyleLib* library = item ? item->library() : nullptr;
    grain.library = library ? library->name() : std::wstring();
    grain.category = library && item != library ? item->fullPath() : std::wstring();
    // Applied before the report, so an alert comes up when the choice has already taken effect.
    apply();
    reportMissingStyles();
}

void CSetGrain::reportMissingStyles() {
    // The last check below reads styleGrain, which makeGrain fills in only for this type, so the
    // other types have to leave here.
    if (grain.type != Grain::Style || grain.library.empty() || TheApp().quiet) return;
    constexpr std::uint32_t noLibrary = 10519, noCategory = 10520, noGrains = 10521;
    // Checks from the outside in, so at most one alert appears: the library, then the category,
    // then whether there are any grains in it.
    if (!FindStyleLibraryByName(grain.library)) {
        AlertText(Zuv::FormatWideString(Zuv::MessageText(noLibrary), grain.library), {}, AlertKind::Caution);
        return;
    }
    const std::wstring place = StylePathLines(grain.library, grain.category);
    if (!styles())
        AlertText(Zuv::FormatWideString(Zuv::MessageText(noCategory), StylePathLeaf(grain.category)), place,
                  AlertKind::Caution);
    else if (makeGrain(); styleGrain->isEmpty())  // apply makes none for tools that only look
        AlertText(Zuv::MessageText(noGrains), place, AlertKind::Caution);
}

// ---- The panel

namespace {

using Row = ControlRow<SetGrain>;
using Rows = RecordRows<SetGrain>;

template <int... types>
bool isOneOf(SetGrain& panel) {
    // True if the type is any of those listed. Each list of types makes a function of its own,
    // which the rows below take as their condition.
    return ((panel.settings.grain.type == types) || ...);
}
constexpr auto hasBias = isOneOf<Grain::Noise, Grain::Raster, Grain::Cube, Grain::Rgb>;

// The types in the order of their list.
constexpr int types[] = {Grain::Raster, Grain::Noise, Grain::Cube, Grain::Rgb, Grain::Style};

int typeItem(SetGrain& panel) {
    // Items count from 1. Noise is second in the list, so it gives 2, and choosing item 2 takes
    // the entry at index 1, Noise again.
    return int(std::ranges::find(types, panel.settings.grain.type) - std::begin(types)) + 1;
}
void chooseType(SetGrain& panel, int item) { change<&Grain::type>(panel, types[item - 1]); }

// Noise finer than a pixel can't be told apart: its slider begins there.
struct Scale {
    double value;
    bool isNoise;
};
void showScale(DoubleControl& field, const Scale& scale) {
    // Only the slider's range depends on the type. The limits of the field itself come from the
    // table and are set when it is made.
    field.setSliderRange(scale.isNoise ? 1 : 0.01, 100, 2);
    field.setValue(scale.value);
}

std::wstring shownFile(SetGrain& panel) {
    // Shows the path of the kind of picture that an import would replace.
    const Grain& grain = panel.settings.grain;
    return panel.settings.takesCube() ? grain.cubeFilename : grain.filename;
}

}  // namespace

std::span<const Row> SetGrain::controlRows() {
    // Built once and used for every panel, so conditions and getters take the panel as an argument
    // and hold no state. Some controls, such as 101, have no condition of their own and follow a
    // plain row that has one.
    static const Row rows[] = {
        Row::preview(1, &SetGrain::apply).shownWhen(isOneOf<Grain::Noise, Grain::Raster, Grain::Cube>),
        Row::list(2, typeItem, chooseType),
        Rows::decimal<&Grain::bias>(3, {GrainTable, 0, 1, SliderScale::Linear, 2, 2}).shownWhen(hasBias),
        Row::plain(6).shownWhen(hasBias),
        Rows::check<&Grain::invert>(4).shownWhen(hasBias),
        Rows::check<&Grain::restore>(5).shownWhen(isOneOf<Grain::Rgb>),

        Row::plain(100).shownWhen(isOneOf<Grain::Noise>),
        Rows::decimal<&Grain::fractality>(101, {GrainTable, 0, 2, SliderScale::Linear, 2, 2}),

        Row::plain(400).shownWhen(isOneOf<Grain::Noise, Grain::Raster>),
        Row::make<DoubleControl, Scale>(
            401,
            [] {
                constexpr FieldRange limits = LimitsOf<&Grain::scale>(GrainTable);
                auto field = std::make_unique<DoubleControl>(SliderScale::Logarithmic, limits.minimum,
                                                             limits.maximum, 0.01, 100, 2);
                field->setDecimals(2);
                return field;
            },
            showScale,
            [](DoubleControl& field) {
                // The control doesn't know the type, and the setter uses only the value, so the
                // flag is a mere filler here.
                return Scale{field.getValue(), false};
            },
            [](SetGrain& p) {
                // The type goes along with the value, so the slider's range is set anew whenever
                // the field is shown.
                return Scale{valueOf<&Grain::scale>(p), isOneOf<Grain::Noise>(p)};
            },
            [](SetGrain& p, const Scale& scale) { change<&Grain::scale>(p, scale.value); }),

        Row::plain(300).shownWhen(isOneOf<Grain::Raster, Grain::Cube>),
        Row::fileName(301, shownFile),

        Row::plain(200).shownWhen(isOneOf<Grain::Raster>),
        Rows::list<&Grain::mode>(201),
        Row::make<Point2Control, Zuv::Point<2>>(
            202, [] { return std::make_unique<Point2Control>(); }, &Point2Control::setValue,
            &Point2Control::getValue,
            [](SetGrain& p) {
                return Zuv::Point<2>{valueOf<&Grain::hookX>(p), valueOf<&Grain::hookY>(p)};
            },
            [](SetGrain& p, const Zuv::Point<2>& hook) {
                // Written directly, so that both coordinates are in place when the change of the
                // second is passed on. Each is first brought to the nearest value its table row
                // accepts.
                p.settings.grain.hookX = float(RowOf<&Grain::hookX>(GrainTable).nearest(hook.x));
                change<&Grain::hookY>(p, RowOf<&Grain::hookY>(GrainTable).nearest(hook.y));
            }),
        Rows::degrees<&Grain::angle>(203, Turning()),
        Rows::check<&Grain::hookFloat>(204),
        Rows::check<&Grain::repeatX>(205),
        Rows::check<&Grain::repeatY>(206),

        Row::plain(500).shownWhen(isOneOf<Grain::Style>),
        Row::make<LibCatList, const StyleItem*>(
            501, [] { return std::make_unique<LibCatList>(LibCatList::LibrariesAndCategories, true, true); },
            &LibCatList::select, [](LibCatList& list) -> const StyleItem* { return list.selectedItem(); },
            [](SetGrain& p) { return p.settings.styles(); },
            [](SetGrain& p, const StyleItem* item) { p.settings.setStyles(item); }),
        Row::plain(502).enabledWhen([](SetGrain& p) { return !p.settings.grain.library.empty(); }),
    };
    return rows;
}

SetGrain::SetGrain() : ImagePanel(L"Grain", PanelKind::Grain) {}
SetGrain::~SetGrain() { window.dispose(); }

void SetGrain::apply() {
    // The settings come first, so the controls then show what applying them led to.
    settings.apply();
    updateControls();
}

Zuv::Handle<RasterTexture> SetGrain::image() {
    // Null for the other types, even while a raster picture is still loaded.
    return settings.grain.type == Grain::Raster ? settings.images().raster : Zuv::Handle<RasterTexture>();
}

void SetGrain::showSettings() {
    controls.refresh();
    // Indexed by the value of the type, not by its place in the list of types above. A new type
    // fails the assertion until it gets a height here.
    constexpr double heights[] = {142, 230, 146, 114, 68};  // by the type
    static_assert(std::size(heights) == Grain::TypeCount);
    setPaneHeight(heights[settings.grain.type]);
}

Window SetGrain::createWindows() {
    // The class has to be known before the window is created from the interface file, which may
    // hold a view of it.
    ZuvHIObject::registerSubclass<GrainThumb>(GrainThumb::ClassId);
    RegisterFilenameView();
    InterfaceFile file;
    // Both calls give a nonzero status on failure, and the panel then returns an empty window with
    // no controls bound.
    if (InterfaceFile::open("grain", file) || file.createWindow("GrainSettings", window)) return {};
    controls.bind(window, controlRows());
    updateControls();
    return window;
}

Status SetGrain::handleEvent(HandlerCall& call, const Event& event) {
    switch (event.valueOr(Params::Command, {}).id) {
        case "GrBr"_code:
            // The command for choosing differs between cube and raster.
            chooseImage(settings.takesCube() ? "GcRa"_code : "GrRa"_code);
            return NoError;
        case "GrUr"_code:
            fetchImage(shownFile(*this));
            return NoError;
        case "GrRe"_code:
            // Applies again afterwards, so the current grain is made from the styles as they are
            // now.
            settings.readStylesAgain();
            apply();
            return NoError;
    }
    // Other commands, and events without a command, go to the base class.
    return ImagePanel::handleEvent(call, event);
}

void SetGrain::turnToImages() {
    // A panel that already takes a cube stays with it; the other types change to Raster, so that
    // an image has somewhere to go.
    if (!settings.takesCube()) change<&Grain::type>(*this, Grain::Raster);
}

void SetGrain::takeImage(RasterImport& loaded) {
    settings.takeImage(loaded);
    // The import is in the settings by now, so the new grain is made from it without reading the
    // file again.
    apply();
}

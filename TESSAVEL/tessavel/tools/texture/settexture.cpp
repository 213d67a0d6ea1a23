/*
 * Holds the texture tool's settings with the pictures they name, and runs the panel that edits
 * them. Changes go into the settings, and apply then builds the tool from them and from images(),
 * which reads files on demand. Beside each picture stands the path it was loaded from; whoever
 * sets a picture directly sets that path too, or the next images() would replace it. Placement on
 * a document is kept apart from the settings and is turned into a hook when a style is saved.
 */
#include "tessavel/tools/texture/settexture.h"

#include "platform/files.h"
#include "platform/interfacefile.h"
#include "platform/program.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/texture/texturethumb.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/filenameview.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/texture/capturetexture.h"
#include "tvlmain/texture/texturesheet.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/reachable.h"

using namespace Platform;

// ---- The settings

CSetTexture::CSetTexture() : CToolStyle(L"Texture") { install(); }
CSetTexture::~CSetTexture() { save(); }

void CSetTexture::apply() {
    // While another panel is active nothing is built, and so no picture is read.
    if (!IsToolPanelActive(PanelIndex::Texture)) return;
    SetCurrentTextureTool(MakeTextureTool(texture, images()));
    NotifyToolboxWatchers();  // one shows it
}

void CSetTexture::reset(bool all) {
    const int type = texture.type;
    texture = {};
    if (!all) texture.type = type;
    // Drops the last capture along with the pictures. The remembered paths go too, so that
    // images() reads again even if the same file is named later.
    loaded = {};
    rasterFile.clear();
    cubeFile.clear();
    capturePath.clear();
    forgetPlacement();
}

void CSetTexture::load() {
    LoadTextureSettings(GlobalSettingsStore(), texture);
    // A style may come from somebody who had the picture elsewhere.
    reportsFailures = !GlobalSettingsStore().hasStyle() && !TheApp().quiet;
    // What couldn't be read before may be there now.
    if (!loaded.raster) rasterFile.clear();
    // An empty remembered path differs from the one in the settings, which makes images() try the
    // file again.
    if (!loaded.cube) cubeFile.clear();
    // Pictures that did load are kept, unless their files have become newer.
    readImagesAgain();
    forgetPlacement();
}

void CSetTexture::save() const {
    TextureSettings lasting = texture;
    // An id means nothing in the next run, so the file's path is stored if there is one. This is
    // done on a copy: the running settings keep the id.
    lasting.filename = clones.lastingPath(texture.filename);
    // The texture was moved by its handles, which changed the placement and not the hook. A style
    // holds no placement, so the hook is worked out that gives the same position from the first
    // stroke.
    if (isMoved && placedOn && loaded.raster && GlobalSettingsStore().hasStyle()) {
        const StrokePoint first = placedOn->paintingState.firstStrokePoint();
        const Zuv::Point<2> hook =
            HookOfFirstStroke(texture, *loaded.raster, placed, *placedOn, {first.x, first.y});
        lasting.hookX = float(hook.x);
        lasting.hookY = float(hook.y);
    }
    SaveTextureSettings(GlobalSettingsStore(), lasting);
}

std::function<void()> CSetTexture::copy() {
    // The state is copied now and put back when the function is called. The function holds this
    // object, which must outlive it.
    return [this, captured = loaded.captured, path = capturePath,
            putBack = CopyOf(texture, loaded.raster, loaded.cube, rasterFile, cubeFile, placedOn, placed,
                             placedAt, isMoved)] {
        putBack();
        // A capture that exists by then is kept with its path; the old one returns only where
        // there is none.
        if (!loaded.captured.isEmpty()) return;
        loaded.captured = captured;
        capturePath = path;
    };
}

namespace {

Zuv::Handle<RasterTexture> rasterOf(RasterImport& import) { return import.makeTexture(TextureKind::Tiled); }
Zuv::Handle<CubeTexture> cubeOf(RasterImport& import) {
    return import.raster() ? MakeCubeTexture(*import.raster()) : nullptr;
}

}  // namespace

bool CSetTexture::readImagesAgain() {
    // If the settings name another file by now, images() will read that one anyway. Both checks
    // are made before the results are joined, so a newer raster doesn't keep the cube from being
    // read.
    const bool image = texture.filename == rasterFile &&
                       ReadAgainIfNewer(loaded.raster, rasterFile, ImportPurpose::Texture, rasterOf);
    const bool cube = texture.cubeFilename == cubeFile &&
                      ReadAgainIfNewer(loaded.cube, cubeFile, ImportPurpose::CubeTexture, cubeOf);
    return image || cube;
}

const TextureImages& CSetTexture::images() {
    const auto read = [&](const std::wstring& path, std::wstring& lastPath, auto& image, auto imageOf) {
        if (path == lastPath) return;
        // Noted before loading, so that a file that fails isn't tried, and reported, at every
        // call.
        lastPath = path;
        image = {};
        if (path.empty() || CapturedTextures::isId(path)) return;
        RasterImport import(purpose(), reportsFailures);
        if (import.load(path)) image = imageOf(import);
    };
    if (texture.type == TextureSettings::Image) {
        read(texture.filename, rasterFile, loaded.raster, rasterOf);
        // For an id, read leaves the picture empty and it comes from the clones. An ordinary path
        // that failed finds nothing there.
        if (!loaded.raster) loaded.raster = clones.image(texture.filename);
    }
    if (takesCube()) read(texture.cubeFilename, cubeFile, loaded.cube, cubeOf);
    return loaded;
}

void CSetTexture::takeImage(RasterImport& import) {
    if (takesCube()) {
        // A file without a raster can't become a cube; the settings stay as they were.
        if (!import.raster()) return;
        // Both names are set together, so images() takes the picture as already read.
        texture.cubeFilename = cubeFile = import.path();
        loaded.cube = cubeOf(import);
    } else {
        texture.filename = rasterFile = import.path();
        loaded.raster = rasterOf(import);
        // The old hook was a point on the picture before.
        texture.hookX = texture.hookY = 0;
        forgetPlacement();
    }
}

// ---- Taken from the picture

void CSetTexture::capture(VumoDocument& document, PixelPoint mirror) {
    loaded.captured = CaptureTexture(document, mirror, texture);
    // The file belongs to the capture before; with no path, the new one counts as unsaved and
    // useCapture refuses it.
    capturePath.clear();
    apply();
}

void CSetTexture::saveCapture() {
    const TextureCapture& now = captured();
    if (now.isEmpty()) return;
    // A capture holds a cube or a flat image; the cube comes first, as in useCapture.
    ExportTexture& taken = now.cube ? static_cast<ExportTexture&>(*now.cube) : *now.image;
    capturePath = SaveTexture(taken);
    taken.fileStamp = Zuv::StampOf(Zuv::PathFromText(capturePath));
}

// Lies where it was captured.
void CSetTexture::useCapture() {
    if (captured().isEmpty() || !isCaptureSaved()) return;
    if (captured().cube) {
        texture.type = TextureSettings::CubeMap;
        texture.cubeFilename = cubeFile = capturePath;
        loaded.cube = captured().cube;
        // The axis and angle go back to their plain values, so the panorama isn't turned.
        texture.cubeAxis = {0, 1, 0};
        texture.cubeAngle = {};
    } else {
        texture.type = TextureSettings::Image;
        texture.mode = TextureSettings::TwoD;
        texture.filename = rasterFile = capturePath;
        loaded.raster = captured().image;
        // Whatever would turn, repeat, mirror or stretch the picture is undone, and the hook
        // returns to its corner at 0, 0.
        texture.angle = {};
        texture.repeatX = texture.repeatY = texture.reflectX = texture.reflectY = false;
        texture.tiled = texture.hookFloat = false;
        texture.hScale = texture.vScale = 1;
        texture.hookX = texture.hookY = 0;
        forgetPlacement();
    }
    apply();
}

void CSetTexture::cloneTexture(VumoDocument& document, PixelPoint first, PixelPoint second) {
    const auto cut = CloneTexture(document, first, second);
    // Without a cut the settings remain untouched.
    if (!cut) return;
    // The id goes into both names, so images() keeps the picture set on the next line.
    texture.filename = rasterFile = clones.add(cut->image);
    loaded.raster = cut->image;
    texture.measure = TextureSettings::Width;
    texture.size = float(cut->size);
    // The hook is the middle: 150, 100 for a picture of 300 by 200.
    texture.hookX = float(cut->image->width()) / 2;
    texture.hookY = float(cut->image->height()) / 2;
    forgetPlacement();
    apply();
}

bool CSetTexture::saveForStyle() {
    // Other types pass without a question, and so does an image that has an ordinary path.
    return texture.type != TextureSettings::Image || clones.saveForStyle(texture.filename);
}

bool SaveTextureForStyle(std::uint32_t fields) {
    // The user is asked only if the style takes the texture fields and the texture panel is the
    // active one.
    const bool isTaken = (fields & TextureField) && IsToolPanelActive(PanelIndex::Texture);
    return !isTaken || TexturePanel()->settings.saveForStyle();
}

// ---- Changes with consequences

void CSetTexture::setHScale(double scale) {
    // Needs the old hScale, so it comes before the assignment. With scales 2 and 3, setting the
    // first to 4 makes the second 6.
    if (texture.linkScales) texture.vScale = float(texture.vScale * scale / texture.hScale);
    texture.hScale = float(scale);
}
void CSetTexture::setVScale(double scale) {
    if (texture.linkScales) texture.hScale = float(texture.hScale * scale / texture.vScale);
    texture.vScale = float(scale);
}

void CSetTexture::setReflectX(bool on) {
    // Mirroring moves the hooked spot to the other side: at width 256, a hook at 40 becomes 216,
    // and mirroring again brings back 40. Without a picture the hook stays.
    if (const auto& image = images().raster) texture.hookX = float(image->width()) - texture.hookX;
    texture.reflectX = on;
}
void CSetTexture::setReflectY(bool on) {
    if (const auto& image = images().raster) texture.hookY = float(image->height()) - texture.hookY;
    texture.reflectY = on;
}

void CSetTexture::setTiled(bool on) {
    // Size 10 becomes 20 when tiling is turned on, and 10 again when it is turned off.
    texture.size *= on ? 2.0f : 0.5f;
    texture.tiled = on;
}

void CSetTexture::setPlacement(const TexturePlacement& placement, VumoDocument& document, PixelPoint start) {
    placed = placement;
    placedAt = start;
    // Placing again on the same document keeps isMoved, and the panel is refreshed only when the
    // document changes.
    const bool isNew = std::exchange(placedOn, &document) != &document;
    if (isNew) isMoved = false;
    if (SetTexture* panel = TexturePanel(); panel && isNew) panel->updateControls();
}

void CSetTexture::lay(const LaidTexture& as) {
    texture = as.texture;
    placed = as.placement;
    placedOn = as.document;
    placedAt = as.start;
    // Makes save work out the hook from this placement.
    isMoved = true;
    apply();
}

// ---- The panel

SetTexture::SetTexture() : ImagePanel(L"Texture", PanelKind::Texture) {}
SetTexture::~SetTexture() { window.dispose(); }

void SetTexture::apply() {
    settings.apply();
    updateControls();
}

Zuv::Handle<RasterTexture> SetTexture::image() {
    return settings.texture.type == TextureSettings::Image ? settings.images().raster
                                                           : Zuv::Handle<RasterTexture>();
}

void SetTexture::showSettings() {
    controls.refresh();
    // Until the window is created there is nothing to lay out.
    if (!brightnessPane) return;
    constexpr double heights[] = {134, 274, 210, 140, 140};  // by the type; what goes by brightness is below
    // The type is the index, so a new type needs a height of its own.
    static_assert(std::size(heights) == TextureSettings::TypeCount);
    const double height = heights[settings.texture.type];
    Rect frame = brightnessPane.frame();
    frame.y = height;
    brightnessPane.setFrame(frame);
    constexpr double closed = 24, open = 50;
    // Type 1 with a threshold gives 274 + 50 = 324, without one 274 + 24 = 298.
    setPaneHeight(height + (settings.texture.threshold ? open : closed));
}

Window SetTexture::createWindows() {
    ZuvHIObject::registerSubclass<TextureThumb>(TextureThumb::ClassId);
    RegisterFilenameView();
    InterfaceFile file;
    // Either call gives a status other than zero on failure, and the panel then has no window.
    if (InterfaceFile::open("texturesettings", file) || file.createWindow("TextureSettings", window))
        return {};
    controls.bind(window, controlRows());
    brightnessPane = window.findControl({program().signature, 4});
    updateControls();
    return window;
}

bool SetTexture::canPick(Code command) const {
    const TextureSettings& texture = settings.texture;
    switch (command) {
        case "PkPl"_code:
            return texture.type == TextureSettings::PlaneNoise;
        case "PkAx"_code:
            return texture.type == TextureSettings::CubeMap;
        case "PkDk"_code:
        case "PkLt"_code:
            return texture.threshold;
    }
    return false;
}

bool SetTexture::beginPick(Code command) {
    using enum TexturePicks::Sample;
    const bool isHandles = command == "Ttwe"_code;
    // The handles have their own condition, as canPick knows nothing of their command. For the
    // others canPick has already refused unknown commands, so the last choice below can only be
    // PkLt.
    if (!(isHandles ? picks.canShowHandles() : canPick(command))) return false;
    picks.toggle(isHandles                ? Handles
                 : command == "PkPl"_code ? Plane
                 : command == "PkAx"_code ? Axis
                 : command == "PkDk"_code ? Dark
                                          : Light);
    return true;
}

Status SetTexture::handleEvent(HandlerCall& call, const Event& event) {
    if (event.is(KindOf(ProgramEvent::ViewChanged))) {
        updateControls();
        return NoError;
    }
    // An event without a command gets an empty code and goes on to ImagePanel.
    switch (event.valueOr(Params::Command, {}).id) {
        case "Brws"_code:
            chooseImage(settings.takesCube() ? "TcRa"_code : "TeRa"_code);
            return NoError;
        case "TxUr"_code:
            fetchImage(settings.takesCube() ? settings.texture.cubeFilename : settings.texture.filename);
            return NoError;
        case "CpSa"_code:
            settings.saveCapture();
            updateControls();
            return NoError;
        case "CpUs"_code:
            settings.useCapture();
            updateControls();
            return NoError;
        default:
            return ImagePanel::handleEvent(call, event);
    }
}

void SetTexture::turnToImages() {
    // A panorama is made from an image file too, so that type can stay.
    if (settings.takesCube()) return;
    settings.texture.type = TextureSettings::Image;
    apply();
}

void SetTexture::takeImage(RasterImport& loaded) {
    if (isPicking()) EndPointPick(0);  // the outline is that of the picture before it
    settings.takeImage(loaded);
    apply();
}

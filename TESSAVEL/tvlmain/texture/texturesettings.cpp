/*
 * Loads and saves the texture settings and builds from them the tool that lays a texture in
 * strokes. Loading takes the type first, then defaults for older versions, then the table's
 * values, and last the values that need checks of their own. With a style, only what belongs to
 * its texture type is handled beyond the table; without one, everything is. MakeTextureTool then
 * picks an image, cube, captured or noise texture by type, and passes the threshold on with it.
 */
#include "tvlmain/texture/texturesettings.h"

#include <cmath>
#include <cwchar>
#include <iterator>

#include "tvlmain/texture/noisetexture.h"
#include "tvlmain/texture/texturetable.h"
#include "tvlmain/texture/texturetool2d.h"
#include "tvlmain/texture/texturetool3d.h"
#include "tvlmain/texture/texturetoolplane.h"

// ---- Stored

namespace {

using Settings = TextureSettings;
constexpr wchar_t Section[] = L"Texture";

// Indexed by the mode's number and written to the store as text. The assertion checks only the
// count, so a new mode must also be put in the right place, and a changed name would no longer
// match what is stored.
constexpr const wchar_t* modeNames[] = {L"TwoD",    L"StretchedTwoD", L"Tangent",  L"Front",
                                        L"Wrapped", L"Autowrapped",   L"Autoplane"};
static_assert(std::size(modeNames) == Settings::ModeCount);

void loadType(const SettingsStore& store, Settings& settings) {
    settings.type = OneOrFirst(store.getInt(Section, L"Type", settings.type), Settings::TypeCount);
}

// What older styles lack was off then.
void takeOldDefaults(const SettingsStore& store, Settings& settings) {
    // Runs before the table is loaded, so these are only fallbacks: a value that is stored still
    // replaces them. The type must be known already, because it decides what a style holds.
    const int version = store.settingsVersion();
    const bool holdsImage = !store.hasStyle() || IsImageTexture(settings);
    if (holdsImage && version < 3) settings.hookFloat = false;
    if (version != 1) return;
    if (holdsImage) {
        settings.reflectX = settings.reflectY = settings.tiled = false;
        // Version 1 is read with a single scale for both directions, moved to the nearest value
        // that the table allows. One that isn't finite leaves the present scale.
        const auto scaleBefore = [&](float now) {
            const double scale = store.getDouble(Section, L"Scale", now);
            return std::isfinite(scale) ? float(RowOf<&Settings::hScale>(TextureTable).nearest(scale)) : now;
        };
        settings.hScale = scaleBefore(settings.hScale);
        settings.vScale = scaleBefore(settings.vScale);
    }
    if (!store.hasStyle() || IsPlaneNoise(settings)) settings.symmetric = false;
}

void loadPlane(const SettingsStore& store, Settings& settings) {
    float a = 0, b = 0, c = 0, d = 0;
    const std::wstring text = store.getString(Section, L"Plane", L"");
    // Anything but four numbers leaves the plane as it was, as does a normal without a usable
    // length.
    if (std::swscanf(text.c_str(), L"%f/%f/%f/%f", &a, &b, &c, &d) != 4) return;
    const double length = std::hypot(a, b, c);
    if (!std::isfinite(length) || !(length > 0) || !std::isfinite(d)) return;
    // Normal and offset are divided by the same length, so the plane stays the same: 0/0/2/10
    // becomes the normal 0/0/1 with offset 5.
    settings.planeNormal = {a / length, b / length, c / length};
    settings.planeOffset = float(std::clamp(d / length, -FarthestTexturePlane, FarthestTexturePlane));
}

}  // namespace

void LoadTextureSettings(const SettingsStore& store, Settings& settings) {
    loadType(store, settings);
    takeOldDefaults(store, settings);
    LoadSettings(store, Section, TextureTable, settings);
    // Looks at the settings' type, so it is right only after loadType.
    const auto holds = [&](bool (*type)(const Settings&)) { return !store.hasStyle() || type(settings); };
    const auto loadPath = [&](const wchar_t* key, std::wstring& path) {
        // An empty path counts as not stored and keeps the present one.
        if (const std::wstring stored = store.getPath(Section, key, L""); !stored.empty()) path = stored;
    };
    if (holds(IsImageTexture)) {
        const std::wstring mode = store.getString(Section, L"Mode", L"");
        const auto named = std::ranges::find(modeNames, mode);
        // An unknown or absent name keeps the present mode.
        if (named != std::end(modeNames)) settings.mode = int(named - std::begin(modeNames));
        loadPath(L"Filename", settings.filename);
    }
    if (holds(IsTexture<Settings::CubeMap>)) {
        loadPath(L"CubeFilename", settings.cubeFilename);
        const Zuv::Vector<3> axis = store.getVector(Section, L"CubeAxis", settings.cubeAxis);
        // The axis is kept at unit length; a zero or infinite one is ignored.
        if (const double length = axis.length(); std::isfinite(length) && length > 0)
            settings.cubeAxis = axis * (1 / length);
    }
    // In version 1 the bias of an inverted noise counts from the other end, so 0.3 becomes 0.7.
    // This needs both values from the table, hence its place after LoadSettings.
    if (holds(IsNoiseTexture) && store.settingsVersion() == 1 && settings.invert)
        settings.bias = 1 - settings.bias;
    if (holds(IsPlaneNoise)) loadPlane(store, settings);
}

// Uses the same keys and conditions as loading, so a key changed here must be changed there too.
// The mode must be a valid index into modeNames.
void SaveTextureSettings(const SettingsStore& store, const Settings& settings) {
    store.putInt(Section, L"Type", settings.type);
    SaveSettings(store, Section, TextureTable, settings);
    const auto holds = [&](bool (*type)(const Settings&)) { return !store.hasStyle() || type(settings); };
    if (holds(IsImageTexture)) {
        store.putString(Section, L"Mode", modeNames[settings.mode]);
        store.putPath(Section, L"Filename", settings.filename);
    }
    if (holds(IsTexture<Settings::CubeMap>)) {
        store.putPath(Section, L"CubeFilename", settings.cubeFilename);
        store.putVector(Section, L"CubeAxis", settings.cubeAxis);
    }
    if (holds(IsPlaneNoise)) {
        const Zuv::Vector<3>& n = settings.planeNormal;
        // Text of this kind has six decimals, so the normal may lose its exact unit length;
        // loadPlane restores it.
        store.putString(Section, L"Plane",
                        std::to_wstring(n.x) + L'/' + std::to_wstring(n.y) + L'/' + std::to_wstring(n.z) +
                            L'/' + std::to_wstring(settings.planeOffset));
    }
}

// ---- What strokes are laid with

namespace {

// A noise that covers, without a colour of its own.
class NoiseTexture3d final : public Texture3d {
public:
    // Shares the noise through its handle, which keeps it alive as long as this texture.
    explicit NoiseTexture3d(const Zuv::Handle<AlphaNoiseTexture>& itsNoise) : noise(itsNoise) {}
    void sample(RgbPixel&, float& alpha, double x, double y, double z, double footprint) const override {
        alpha = noise->alpha(x, y, z, footprint);
    }
    // Without HasColour, the threshold takes alpha as the strength, and strokes keep the colour
    // they have.
    unsigned channels() const override { return HasCoverage | HasAlpha; }

private:
    Zuv::Handle<AlphaNoiseTexture> noise;
};

// The size of one noise unit. MakeNoiseTexture and MakeTextureTool must both use it, or the plane
// would lie elsewhere than its offset says.
double noiseUnit(const Settings& s) { return 10.0 * s.scale; }

// Translates by name, so the two enumerations may be numbered differently. The flat modes would
// end as Tangent, but layImage has dealt with them before it asks.
int surfaceMode(int mode) {
    switch (mode) {
        case Settings::Front:
            return SurfaceTexture::Front;
        case Settings::Wrapped:
            return SurfaceTexture::Wrapped;
        case Settings::Autowrapped:
            return SurfaceTexture::Autowrapped;
        case Settings::Autoplane:
            return SurfaceTexture::Autoplane;
        default:
            return SurfaceTexture::Tangent;
    }
}

}  // namespace

TexelSize TexelSizeOf(const Settings& s, const RasterTexture& image, int documentWidth, int documentHeight) {
    const double width = image.width(), height = image.height();
    if (!s.isFlat()) {
        // The size is that of the image's chosen side, so texels are square until the two scales
        // differ. The document's size plays no part here.
        const double texel = s.size / (s.measure == Settings::Width ? width : height);
        return {s.hScale * texel, s.vScale * texel};
    }
    // Unless stretched, the height is measured by the widths too, which keeps the proportions. An
    // image of 200 by 100 at scale 1 on a document of 1000 by 800 has texels 5 wide and 5 high, or
    // 8 high when stretched.
    const bool stretched = s.mode == Settings::StretchedTwoD;
    return {s.hScale * documentWidth / width,
            stretched ? s.vScale * documentHeight / height : s.vScale * documentWidth / width};
}

namespace {

Zuv::Handle<TextureTool> layImage(const Settings& s, const Zuv::Handle<RasterTexture>& image) {
    // Changes the shared image itself, not a copy, so other holders of the handle see these
    // settings too.
    PrepareImage(s, *image);
    const Zuv::Point<2> hook{s.hookX, s.hookY};
    // A document of 1 by 1 gives flat texels as fractions of the document: 0.005 for an image 200
    // wide at scale 1.
    const TexelSize texel = TexelSizeOf(s, *image, 1, 1);
    if (s.isFlat())
        return Zuv::MakeHandle<TextureTool2d>(image,
                                              FlatTexture{.horizontalScale = texel.width,
                                                          .verticalScale = texel.height,
                                                          .stretched = s.mode == Settings::StretchedTwoD,
                                                          .angle = s.angle,
                                                          .hook = hook,
                                                          .hookFloats = s.hookFloat},
                                              s.thresholdValues());
    return Zuv::MakeHandle<TextureToolPlane>(image,
                                             SurfaceTexture{.mode = surfaceMode(s.mode),
                                                            .texelWidth = texel.width,
                                                            .texelHeight = texel.height,
                                                            .angle = s.angle,
                                                            .hook = hook,
                                                            .hookFloats = s.hookFloat},
                                             s.thresholdValues());
}

// Exactly where it was captured.
Zuv::Handle<TextureTool> layCapture(const Settings& s, const TextureCapture& captured) {
    // A cube takes precedence over an image. Its axis and angle are fixed, whatever the settings
    // say; only the threshold comes from them.
    if (captured.cube)
        return Zuv::MakeHandle<TextureToolCube>(captured.cube, Zuv::Vector<3>{0, 1, 0}, Zuv::Angle(),
                                                s.thresholdValues());
    if (!captured.image) return nullptr;
    // The image spans the document's width once. The same fraction serves for the height, as it
    // isn't stretched.
    const double texel = 1.0 / captured.image->width();
    return Zuv::MakeHandle<TextureTool2d>(
        captured.image, FlatTexture{.horizontalScale = texel, .verticalScale = texel}, s.thresholdValues());
}

}  // namespace

TextureThreshold Settings::thresholdValues() const {
    // With on and current left false, TexturePaint skips the comparison and requires nothing of
    // the stroke.
    if (!threshold) return {.light = 0};
    return {.on = true, .current = threshCurrent, .dark = dark, .light = light, .softness = thresholdSoft};
}

Zuv::Handle<CubeTexture> MakeCubeTexture(const RasterArray& panorama) {
    const auto cube = Zuv::MakeHandle<CubeTexture>(panorama.colour, panorama.alpha, false, panorama.width,
                                                   panorama.height, panorama.xResolution);
    // The constructor isn't given the stamp, so it is passed on here.
    cube->fileStamp = panorama.fileStamp;
    return cube;
}

Zuv::Handle<Texture3d> MakeNoiseTexture(const Settings& s) {
    // Types other than PlaneNoise get the simple noise, with a fixed 1 where the other takes the
    // amplitude.
    if (s.type != Settings::PlaneNoise)
        return Zuv::MakeHandle<NoiseTexture3d>(
            Zuv::MakeHandle<SimpleNoise>(s.complexity, 1.0f, s.bias, s.invert));
    // The plane's nearest point to the origin lies against the normal for a positive offset, and
    // is counted in noise units. With normal 0/0/1, offset 5 and scale 1 it is 0/0/-0.5.
    const Zuv::Vector<3> toPlane = s.planeNormal * (-s.planeOffset / noiseUnit(s));
    const Zuv::Plane plane(s.planeNormal, {toPlane.x, toPlane.y, toPlane.z});
    return Zuv::MakeHandle<NoiseTexture3d>(Zuv::MakeHandle<::PlaneNoise>(
        s.complexity, s.amplitude, s.bias, s.frequency, plane, s.symmetric, s.invert));
}

// Needed again whenever these settings change, since the image keeps its own copy of them.
void PrepareImage(const Settings& s, RasterTexture& image) {
    image.setMirrorTiling(s.tiled);
    image.setRepeats(s.repeatX, s.repeatY);
    image.reflectX = s.reflectX;
    image.reflectY = s.reflectY;
    image.pictureSpace = s.isFlat();
}

// Gives null when the image, cube or capture that the type needs isn't there, so callers must
// check. The noises need no images and take the default branch.
Zuv::Handle<TextureTool> MakeTextureTool(const Settings& s, const TextureImages& images) {
    switch (s.type) {
        case Settings::Image:
            return images.raster ? layImage(s, images.raster) : nullptr;
        case Settings::CubeMap:
            if (!images.cube) return nullptr;
            return Zuv::MakeHandle<TextureToolCube>(images.cube, s.cubeAxis, s.cubeAngle,
                                                    s.thresholdValues());
        case Settings::Captured:
            return layCapture(s, images.captured);
        default:
            return Zuv::MakeHandle<TextureTool3d>(MakeNoiseTexture(s), noiseUnit(s), s.thresholdValues());
    }
}

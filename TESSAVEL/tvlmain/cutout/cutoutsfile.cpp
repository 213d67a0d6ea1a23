#include "tvlmain/cutout/cutoutsfile.h"

#include <algorithm>
#include <cmath>
#include <cwchar>
#include <optional>
#include <set>
#include <utility>

#include "toolkit/cancellablework.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/cutout/cutouthook.h"
#include "tvlmain/cutout/cutoutloading.h"
#include "tvlmain/cutout/cutoutplacement.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/cutout/frontalmapping.h"
#include "tvlmain/cutout/keptcoverage.h"
#include "tvlmain/cutout/textsource.h"
#include "tvlmain/document/applicatorrun.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/import/webfiles.h"
#include "tvlmain/program.h"
#include "tvlmain/pseudocursor/hiding.h"
#include "tvlmain/stages/blendtype.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/styles/stylevalues.h"
#include "tvlmain/styles/toolskept.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/rounding.h"
#include "zuvcore/widestring.h"
#include "zuvvumo/materialremap.h"
#include "zuvvumo/vumoformat.h"

using Zuv::FormatWideString;
using Zuv::Point;
using Zuv::Vector;

namespace {

constexpr int Version = 2;
const std::wstring Section = L"CM";
constexpr wchar_t Materials[] = L"CM\\Links";  // older files have nothing else of them there

enum Message : std::uint32_t {
    Imported = 10049,
    CantExport = 10077,  // path and reason, as the next
    CantImport = 10081,
    CategoryName = 10257,
    CantStore = 11101,
};

// ---- Light, shadows and blending

constexpr wchar_t Shadows[] = L"Shadows", Blending[] = L"Blending", Categories[] = L"Categories";

std::wstring shadowsText(const CutoutDefaults& d) {
    return FormatWideString(L"%d %f %f/%f/%f %f %u/%u/%u", Version, d.shadowStrength, d.lightDirection.x,
                            d.lightDirection.y, d.lightDirection.z, d.lightSpread, d.shadowColour.red,
                            d.shadowColour.green, d.shadowColour.blue);
}

std::wstring blendingText(const CutoutDefaults& d) {
    return FormatWideString(L"%d %f", d.blendType, d.blendOpacity);
}

std::wstring lightText(const CutoutLight& light) {
    const RgbPixel& c = light.ownShadowColour;
    return FormatWideString(L"%d %f/%f/%f %f %f %u/%u/%u", int(light.castsShadows), light.direction.x,
                            light.direction.y, light.direction.z, light.spread, light.ownShadowStrength,
                            c.red, c.green, c.blue);
}

float shareOf(float value) { return std::clamp(value, 0.0f, 1.0f); }
std::uint8_t channelOf(unsigned value) { return std::uint8_t(std::min(value, 255u)); }

// None when the cutout was stored without it, or it is damaged.
std::optional<CutoutLight> readLight(const SettingsStore& store) {
    int casts = 0;
    CutoutLight light;
    Vector<3>& way = light.direction;
    unsigned red = 0, green = 0, blue = 0;
    if (std::swscanf(store.getString(Section, L"Light", L"").c_str(), L"%d %lf/%lf/%lf %f %f %u/%u/%u",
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

void readShadows(const std::wstring& text, CutoutDefaults& d) {
    int version = 0;
    float strength = 0, spread = 0;
    Vector<3> light;
    unsigned red = 0, green = 0, blue = 0;
    if (std::swscanf(text.c_str(), L"%d %f %lf/%lf/%lf %f %u/%u/%u", &version, &strength, &light.x, &light.y,
                     &light.z, &spread, &red, &green, &blue) != 9 ||
        version != Version || !std::isfinite(strength) || !std::isfinite(spread) ||
        !std::isfinite(light.x + light.y + light.z))
        return;
    if (light.length() > 0) d.lightDirection = LightDirectionAsKept(light);
    d.shadowStrength = shareOf(strength);
    d.lightSpread = shareOf(spread);
    d.shadowColour = {channelOf(red), channelOf(green), channelOf(blue)};
}

// What the library doesn't tell stays. One without cutouts that is silent on blending means none, though.
void readDefaults(const Platform::PropertyDictionary* library, CutoutDefaults& d) {
    std::wstring shadows, blending;
    ReadStyleString(library, Shadows, shadows);
    readShadows(shadows, d);
    ReadStyleString(library, Blending, blending);
    if (blending.empty() && library && library->array(Categories)) return;
    int type = 0;
    float opacity = 1;
    const bool isSound = std::swscanf(blending.c_str(), L"%d %f", &type, &opacity) == 2 && type >= 0 &&
                         type < BlendTypeCount && std::isfinite(opacity);
    d.blendType = isSound ? type : 0;
    d.blendOpacity = isSound ? shareOf(opacity) : 1;
}

void writeDefaults(const CutoutDefaults& d, Platform::PropertyDictionary& library) {
    library.set(Shadows, shadowsText(d));
    library.set(Blending, blendingText(d));
}

// ---- The place of a cutout

// One from a file may be a little longer or shorter than 1. To change that would change its last digit.
Vector<3> unitOrNone(const Vector<3>& v) {
    constexpr double precision = 1e-14;
    const double length = v.length();
    return std::abs(length - 1) < precision ? v : length > 0 ? v.unit() : Vector<3>{};
}

std::wstring axesText(const SurfaceFrame& f) {
    return FormatWideString(L"%.15g/%.15g/%.15g %.15g/%.15g/%.15g %.15g/%.15g/%.15g %.15g %.15g", f.origin.x,
                            f.origin.y, f.origin.z, f.u.x, f.u.y, f.u.z, f.v.x, f.v.y, f.v.z, f.scale.x,
                            f.scale.y);
}

// False when it's damaged; the frame stays as it is then.
bool readAxes(const std::wstring& text, SurfaceFrame& frame) {
    SurfaceFrame f = frame;
    if (std::swscanf(text.c_str(), L"%lf/%lf/%lf %lf/%lf/%lf %lf/%lf/%lf %lf %lf", &f.origin.x, &f.origin.y,
                     &f.origin.z, &f.u.x, &f.u.y, &f.u.z, &f.v.x, &f.v.y, &f.v.z, &f.scale.x,
                     &f.scale.y) != 11)
        return false;
    frame = f;
    return true;
}

// The settings are stored in whole degrees. The axes take in the rest.
SurfaceFrame frameBesideStored(const SettingsStore& store, const CFloatingCutoutItemImp& item) {
    CutoutSettings stored;
    LoadCutoutSettings(store, stored, item.isText);
    const SurfaceFrame& frame = item.data().frame;
    constexpr double same = 1e-12;
    if (stored.angle.nearlyEqual(item.settings.angle, same) &&
        stored.twist.nearlyEqual(item.settings.twist, same))
        return frame;
    const bool isModel = bool(item.source.model);
    Zuv::UniformTransform<3> rest = TurnOfCutout(stored, isModel).inverse();
    rest.postMultiply(TurnOfCutout(item.settings, isModel));
    return TurnCutoutFrame(frame, rest, isModel);
}

int numberOf(RgbPixel colour) { return colour.red | colour.green << 8 | colour.blue << 16; }
RgbPixel colourOf(int number) {
    return {std::uint8_t(number), std::uint8_t(number >> 8), std::uint8_t(number >> 16)};
}

void writePlace(const SettingsStore& store, const CFloatingCutoutItemImp& item) {
    const FloatingCutoutDataImp& data = item.data();
    VumoDocument& document = data.mutableDocument();
    const StrokePoint& start = data.strokePoint;
    const Point<3> world =
        document.pixelToWorld(start.x, start.y, document.compositeDepthAt(start.x, start.y));
    store.putString(Section, L"Start",
                    FormatWideString(L"%.15g/%.15g/%.15g/%d", world.x, world.y, world.z,
                                     Zuv::RoundToPixel(start.pressure * 100.0)));
    const SurfaceFrame f = frameBesideStored(store, item);
    store.putString(Section, L"Axes", axesText(f));
    store.putVector(Section, L"IAxis", f.w);
    store.putDouble(Section, L"IScale", f.scale.z);
    const bool isWhole = f.extent.isEmpty();
    store.putVector(Section, L"ClipLow", isWhole ? Vector<3>{} : ToVector(f.extent.min));
    store.putVector(Section, L"ClipHigh", isWhole ? Vector<3>{1, 1, 1} : ToVector(f.extent.max));
    store.putVector(Section, L"Offset", f.normal);
    store.putDouble(Section, L"WorldUnit", MillimetresPerWorldUnit(document.camera));
    if (data.materials.size() != 1) return;
    const std::uint16_t id = data.materials.front().id;
    store.putString(Section, L"MatName", document.materialNameCopy(id));
    store.putInt(Section, L"MatCol", numberOf(document.materialColour(id)));
    store.putInt(Section, L"MatNumber", id);
}

// Its materials as they are now, and where clicks on them lead, by the names under which it makes them: the
// document's file stores other materials only.
void writeMaterials(Platform::PropertyDictionary& style, const FloatingCutoutDataImp& data) {
    const VumoDocument& document = data.mutableDocument();
    const auto materials = std::make_shared<Platform::PropertyDictionary>();
    for (const CutoutMaterialEntry& material : data.materials) {
        const MaterialLink& link = document.materialLink(material.id);
        const auto record = std::make_shared<Platform::PropertyDictionary>();
        record->set(L"number", std::int64_t(material.id));
        record->set(L"name", document.materialNameCopy(material.id));
        record->set(L"colour", std::int64_t(numberOf(document.materialColour(material.id))));
        record->set(L"address", link.address);
        record->set(L"description", link.description);
        record->set(L"isFile", link.isFile);
        materials->set(material.displayName, record);
    }
    if (!materials->items.empty()) style.set(Materials, materials);
}

// Whether what is kept of the cutout was left of this source. Older files don't tell, nor do they for texts.
bool hasKeptShape(const SettingsStore& store, const CutoutSource& source, const CutoutSettings& settings,
                  bool isText) {
    const int mark = store.getInt(Section, L"Shape", 0);
    return mark == 0 ? !isText || LooksAsOnce(settings) : mark == ShapeMark(source);
}

// Blank ones could be placed once, and stay.
CutoutSource storedText(CutoutSettings& settings) {
    const CutoutSource source = MakeTextSource(settings);
    if (source || settings.text.empty() || settings.thickness != 0) return source;
    return {MakeTextPicture(1, 1, {0}), {}};
}

// The pixel that shows the point where the stroke began, in this document. worldUnit: of the place, in units
// of this document.
StrokePoint readStart(const SettingsStore& store, const VumoDocument& document, double worldUnit,
                      Point<3>& world) {
    int pressure = 0;
    const auto projection = document.projection();
    if (!projection || std::swscanf(store.getString(Section, L"Start", L"").c_str(), L"%lf/%lf/%lf/%d",
                                    &world.x, &world.y, &world.z, &pressure) != 4)
        return {};
    world = ToPoint(ToVector(world) * worldUnit);
    const Point<3> pixel = projection->worldToPixel(world);
    return {std::clamp(Zuv::RoundToPixel(pixel.x), 0, document.width() - 1),
            std::clamp(Zuv::RoundToPixel(pixel.y), 0, document.height() - 1),
            std::clamp(float(pressure) / 100, 0.0f, 1.0f)};
}

SurfaceFrame readFrame(const SettingsStore& store, const CutoutSettings& settings) {
    SurfaceFrame f;
    f.normal = {};
    if (readAxes(store.getString(Section, L"Axes", L""), f)) {
        f.u = unitOrNone(f.u);
        f.v = unitOrNone(f.v);
        f.w = unitOrNone(f.u.cross(f.v));
        f.scale.z = f.scale.x;
        constexpr int axesHeldTheAngle = 3;
        if (store.settingsVersion() <= axesHeldTheAngle && settings.angle.sin() != 0) {
            const auto back = Zuv::UniformTransform<3>::makeRotation(-settings.angle, f.w);
            f.u = back.preMultiply(f.u);
            f.v = back.preMultiply(f.v);
        }
    }
    f.w = unitOrNone(store.getVector(Section, L"IAxis", f.w));
    f.scale.z = store.getDouble(Section, L"IScale", f.scale.z);
    f.extent = {ToPoint(store.getVector(Section, L"ClipLow", {})),
                ToPoint(store.getVector(Section, L"ClipHigh", {1, 1, 1}))};
    if (f.extent == Zuv::Extent<3>{{0, 0, 0}, {1, 1, 1}}) f.extent = {};
    f.normal = store.getVector(Section, L"Offset", {});
    return f;
}

// In the document's own file, layers may hold the material, too: who builds on a cutout can paint with it.
void restoreMaterialNumber(const SettingsStore& store, VumoDocument& document,
                           const Zuv::Handle<CFloatingCutoutItem>& cutout) {
    FloatingCutoutData& data = cutout->data();
    const int stored = store.getInt(Section, L"MatNumber", 0);
    const auto number = std::uint16_t(stored);
    if (data.materials.size() != 1 || data.material() || stored != number || number == 0) return;
    std::uint16_t& id = data.materials.front().id;
    if (id == number) return;
    const std::wstring name = store.getString(Section, L"MatName", L"");
    if (!document.hasMaterial(number))
        document.addMaterial(number, name, document.materialColour(id), true,
                             document.materialDisplayName(id));
    else if (document.materialNameCopy(number) != name)
        return;
    document.retainMaterial(number);
    document.dropMaterialUse(std::exchange(id, number));
    OutdateCutouts(document, {cutout});
}

// The same for a model, which can share materials with the picture by their names. They may have others now.
void joinMaterialsOfDocument(const Platform::PropertyDictionary& style, VumoDocument& document,
                             const Zuv::Handle<CFloatingCutoutItem>& cutout) {
    FloatingCutoutData& data = cutout->data();
    const auto pixels = data.material();
    const auto records = style.dictionary(Materials);
    if (!pixels || !records) return;
    MaterialRemap remap;
    bool joins = false;
    for (CutoutMaterialEntry& material : data.materials) {
        const auto record = records->dictionary(material.displayName);
        std::int32_t stored = 0;
        std::wstring name;
        ReadStyleInt(record.get(), L"number", stored);
        ReadStyleString(record.get(), L"name", name);
        const auto number = std::uint16_t(stored);
        if (stored != number || number == material.id || !document.hasMaterial(number) ||
            document.materialFlag(number) || document.materialNameCopy(number) != name)
            continue;
        remap.set(material.id, number);
        document.retainMaterial(number);
        document.dropMaterialUse(std::exchange(material.id, number));
        joins = true;
    }
    if (!joins) return;
    remap.apply(*pixels, [](int) {});
    OutdateCutouts(document, {cutout});
}

// Gives the materials that cutouts bring in the names and colours that they had.
class MaterialLooks {
public:
    explicit MaterialLooks(VumoDocument& of) : document(of) {
        for (const auto& [id, material] : document.materials) present.insert(id);
    }

    void note(const SettingsStore& store, const Platform::PropertyDictionary& style,
              const FloatingCutoutData& data) {
        const auto records = style.dictionary(Materials);
        for (const CutoutMaterialEntry& material : data.materials) {
            if (present.contains(material.id)) continue;
            Look look{{}, document.materialColour(material.id)};
            const auto record = records ? records->dictionary(material.displayName) : nullptr;
            std::int32_t colour = 0;
            if (ReadStyleInt(record.get(), L"colour", colour)) {
                look.colour = colourOf(colour);
                ReadStyleString(record.get(), L"name", look.name);
            } else if (data.materials.size() == 1) {
                look.name = store.getString(Section, L"MatName", L"");
                if (const int stored = store.getInt(Section, L"MatCol", 0)) look.colour = colourOf(stored);
            }
            looks[material.id] = look;
        }
    }

    // When all cutouts stand: models find the materials that they share by the names in their files.
    void restore() {
        std::set<std::wstring> taken;
        for (const auto& [id, material] : document.materials)
            if (!looks.contains(id)) taken.insert(Zuv::ToLower(material.name));
        const auto take = [&](const std::wstring& name) {
            return !name.empty() && taken.insert(Zuv::ToLower(name)).second;
        };
        for (auto& [id, look] : looks)
            if (!take(look.name)) look.name.clear();
        for (auto& [id, look] : looks) {
            if (look.name.empty() && take(document.materialNameCopy(id)))
                look.name = document.materialNameCopy(id);
            for (int number = 1; look.name.empty(); ++number) {
                const std::wstring name =
                    document.materialDisplayName(id) + L" " + Zuv::IntToWideString(number);
                if (take(name)) look.name = name;
            }
            document.setMaterial(id, look.name, look.colour);
        }
    }

private:
    struct Look {
        std::wstring name;
        RgbPixel colour;
    };
    VumoDocument& document;
    std::set<std::uint16_t> present;  // before the first cutout came
    std::map<std::uint16_t, Look> looks;
};

// Of those that only cutouts have. One that is there already stays.
void restoreLinks(const Platform::PropertyDictionary& style, VumoDocument& document,
                  const FloatingCutoutData& data) {
    const auto materials = style.dictionary(Materials);
    if (!materials) return;
    for (const CutoutMaterialEntry& material : data.materials) {
        const auto record = materials->dictionary(material.displayName);
        if (!record || !document.materialFlag(material.id) ||
            document.materialLink(material.id) != MaterialLink())
            continue;
        MaterialLink link;
        ReadStyleString(record.get(), L"address", link.address);
        ReadStyleString(record.get(), L"description", link.description);
        const bool* const isFile = record->get<bool>(L"isFile");
        link.isFile = isFile && *isFile;
        document.setMaterialTexts(material.id, link);
    }
}

// ---- Reading

class CutoutsReader {
public:
    // The cutouts may come from the document's own file. worldUnit: see ReadCutoutsFile.
    CutoutsReader(VumoDocument& into, VumoViewBase& in, const std::wstring& frontal, bool itsOwn,
                  double itsWorldUnit)
        : document(into),
          view(in),
          placed(*PlacedCutouts(into)),
          mapping(into, frontal),
          looks(into),
          own(itsOwn),
          worldUnit(itsWorldUnit) {}

    // False when the cutout isn't there afterwards.
    bool restore(TsvStyle& style) {
        SettingsStore store(&style);
        if (store.getInt(Section, L"Version", 0) != Version || style.toolMode() != ToolMode::Cutout)
            return false;
        const bool isText = HoldsTextCutout(store);
        const CutoutStyleLoading loading;
        const ProgressRange range(0.2);
        CutoutSettings settings;
        LoadCutoutSettings(store, settings, isText);
        settings.name = store.getString(Section, L"Name", L"");
        const bool wantedShadows = settings.shadows;
        settings.shadows = store.getInt(Section, L"CastShadow", 0) != 0;

        const CutoutSource source = isText ? storedText(settings) : loadPicture(settings);
        if (!source) return false;
        FitCutoutSettings(settings, source, isText);
        if (IsCutoutLoadingStopped() || UserCancelled()) return false;
        const double itsWorldUnit = worldUnitOf(store);
        FollowWorldUnit(settings, itsWorldUnit / store.getDouble(Section, L"WorldUnit", itsWorldUnit));

        store.loadTools();
        Point<3> start;
        const double unit = itsWorldUnit / MillimetresPerWorldUnit(document.camera);
        const StrokePoint first = readStart(store, document, unit, start);
        SurfaceFrame frame = readFrame(store, settings);
        frame.origin = ToPoint(ToVector(frame.origin) * unit);
        if (frame.u.length() == 0 || frame.v.length() == 0) return false;  // damaged
        mapping.apply(frame, settings, start, unit);

        const auto cutout = Cutout::createFor(source, settings, isText);
        SetCurrentApplicator(cutout);
        if (BeginApplicatorRun(document.paintingState, first, view) != 0) return false;
        SetPseudoCursor(nullptr);
        CutoutPlacing placing{.path = store.getString(Section, L"Path", L""),
                              .visible = store.getInt(Section, L"Visible", 1) != 0};
        if (own) placing.light = readLight(store);  // others stand in the light of this document
        const bool isAsKept = own && hasKeptShape(store, source, settings, isText);
        if (isAsKept) placing.coverage = KeptCoverage(*style.dictionary(), KeptPart::Cutout, document);
        const auto item = cutout->place(document, view, frame, placing);
        const bool whole = item && !UserCancelled();
        if (item && !whole) {
            placed.invalidateCutouts({item});
            placed.removeCutout(item, false);
        } else if (item) {
            if (own) {
                restoreMaterialNumber(store, document, item);
                joinMaterialsOfDocument(*style.dictionary(), document, item);
            }
            looks.note(store, *style.dictionary(), item->data());
            restoreLinks(*style.dictionary(), document, item->data());
            auto& restored = *PlacedItem(item.get());
            restored.settings.shadows = wantedShadows;
            restored.setMarked(true);
            lastOrder = restored.order();
            if (isAsKept && restored.castsShadow())
                if (const auto shadow = KeptCoverage(*style.dictionary(), KeptPart::Shadow, document))
                    shadows.emplace_back(&restored, shadow);
        }
        FinishApplicatorStroke(document.paintingState, false);
        return whole;
    }

    // When all stand in their places.
    void restoreMaterialLooks() { looks.restore(); }
    void restoreShadows() {
        if (!shadows.empty()) placed.surfaceChanges().look();
        const Zuv::IntExtent all({0, 0}, {document.width() - 1, document.height() - 1});
        for (const auto& [cutout, shadow] : shadows) {
            FloatingCutoutDataImp& data = cutout->data();
            data.setShadow(shadow);
            data.shadowCast = placed.surfaceChanges().now();
            data.shadowRegion = FaceRects(document).plus(all);
            data.shadowGoesByPicture = true;
        }
        placed.renewShadows();
    }

    // One that isn't there comes back above those that it follows.
    void keepOrder(TsvStyle& left) const { SettingsStore(&left).putInt(Section, L"Order", lastOrder); }

    bool foundElsewhere = false;

private:
    // The millimetres in which its place is told. While its picture was missing, they may have changed from
    // those that its settings were made for.
    double worldUnitOf(const SettingsStore& store) const {
        const double here = MillimetresPerWorldUnit(document.camera);
        if (own) return here;
        const double there = worldUnit > 0 ? worldUnit : store.getDouble(Section, L"WorldUnit", here);
        return there > 0 && std::isfinite(there / here) ? there : here;
    }

    CutoutSource loadPicture(CutoutSettings& settings) {
        const std::wstring stored = settings.fileName;
        if (const auto moved = files.find(stored); moved != files.end()) settings.fileName = moved->second;
        CutoutSource source = LoadCutoutSource(settings, &document, missing.contains(stored));
        if (source) {
            files[stored] = settings.fileName;
            foundElsewhere |= stored != settings.fileName;
        } else {
            missing.insert(stored);
        }
        return source;
    }

    VumoDocument& document;
    VumoViewBase& view;
    CFloatingCutoutImp& placed;
    const FrontalMapping mapping;
    MaterialLooks looks;
    const bool own;
    const double worldUnit;
    std::map<std::wstring, std::wstring> files;  // by the names that the library has for them
    std::set<std::wstring> missing;
    int lastOrder = -1;  // of those that stand
    std::vector<std::pair<Zuv::Handle<CFloatingCutoutItemImp>, Zuv::Handle<AlphaBitmap>>> shadows;
};

using Styles = std::vector<Zuv::Handle<TsvStyle>>;

Styles stylesOf(const StyleLib& library) {
    Styles styles;
    for (const auto& category : library.categories())
        styles.insert(styles.end(), category->styles().begin(), category->styles().end());
    // Of two at the same depth the later one hides the other, and those that were missing stand apart.
    std::ranges::stable_sort(styles, {}, [](const auto& style) {
        return SettingsStore(style.get()).getInt(Section, L"Order", 0);
    });
    return styles;
}

// The first cutouts come with their light. Those that stand in the document already stay as they look. Where
// the document's sun is known, as that of a rendered scene, the shadows of all fall from there.
void takeDefaults(VumoDocument& document, const StyleLib& library) {
    const CutoutDefaults before = document.cutoutDefaults;
    readDefaults(library.dictionary().get(), document.cutoutDefaults);
    if (document.storedCutouts) document.cutoutDefaults.lightDirection = before.lightDirection;
    if (!(document.cutoutDefaults == before)) NoteLastingChange(document);
}

// For the document's own cutouts: whether pictures were found elsewhere.
Styles readCutouts(VumoDocument& document, StyleLib& library, double worldUnit, bool* foundElsewhere) {
    Styles left = stylesOf(library);
    VumoViewBase* const view = FrontDocumentView();
    CFloatingCutoutImp* const placed = PlacedCutouts(document);
    if (!placed || !view || &view->document() != &document) return left;
    if (!foundElsewhere && !left.empty() && placed->isEmpty()) takeDefaults(document, library);
    placed->deselectAll();
    placed->unmarkAll();
    if (left.empty()) return left;
    {
        const PseudoCursorHidden hidden;
        const auto applicator = GetCurrentApplicator();
        const ToolsKept tools;
        const CutoutStyleLoading loading(!foundElsewhere);  // what the user stopped before is over
        CutoutsReader reader(document, *view, library.frontal(), foundElsewhere != nullptr, worldUnit);
        const StyleRecordingPaused unrecorded;
        constexpr double withoutShadows = 0.75;  // of the time
        const CancellableWork work;
        ProgressRange range(0);
        const Styles all = std::move(left);
        left.clear();
        {
            const ShadowsWait untilAllStand;
            for (std::size_t i = 0; i < all.size(); ++i) {
                range.step(withoutShadows * double(i + 1) / double(all.size()));
                const bool goesOn = !UserCancelled() && !IsCutoutLoadingStopped();
                if (goesOn && reader.restore(*all[i])) continue;
                if (foundElsewhere) reader.keepOrder(*all[i]);
                left.push_back(all[i]);
            }
        }
        range.step(1);
        reader.restoreMaterialLooks();
        reader.restoreShadows();
        SetCurrentApplicator(applicator);
        if (foundElsewhere) *foundElsewhere = reader.foundElsewhere;
    }
    ShowCurrentApplicator();
    if (!placed->addedCutouts().empty()) {
        if (const auto undo = document.paintingState.undoBuffer()) undo->record(Imported);
        DocumentChanged(document, Changed::Materials);
    }
    document.paintingState.setPending(false);
    return left;
}

}  // namespace

// By way of the text: rounding with powers of ten gives another last bit for one number in twenty.
SurfaceFrame CutoutFrameAsKept(const SurfaceFrame& frame) {
    SurfaceFrame kept = frame;
    readAxes(axesText(frame), kept);
    return kept;
}

Styles ReadCutoutsFile(VumoDocument& document, StyleLib& library, double worldUnit) {
    const FetchingMany pictures;
    return readCutouts(document, library, worldUnit, nullptr);
}

Zuv::Handle<StyleLib> StoredCutoutsOf(const VumoDocument& document) {
    if (!document.storedCutouts) return {};
    std::string xml;
    writePropertyList(document.storedCutouts, xml);
    const auto library = Zuv::MakeHandle<StyleLib>(L"*");
    return library->readFromData(xml, {}) ? library : nullptr;
}

void TakeStoredCutoutDefaults(VumoDocument& document) {
    readDefaults(document.storedCutouts.get(), document.cutoutDefaults);
}

void KeepCutoutDefaults(VumoDocument& document) {
    if (!document.storedCutouts) document.storedCutouts = std::make_shared<Platform::PropertyDictionary>();
}

void StoreCutoutDefaults(const VumoDocument& document, Platform::PropertyDictionary& stored) {
    CutoutDefaults known = CurrentCutoutDefaults();  // which hold where the file is silent
    readDefaults(&stored, known);
    if (!(known == document.cutoutDefaults)) writeDefaults(document.cutoutDefaults, stored);
}

bool RestoreStoredCutouts(VumoDocument& document) {
    const auto library = StoredCutoutsOf(document);
    if (!library) return false;
    const FetchingMany pictures;
    bool differs = false;
    const Styles left = readCutouts(document, *library, 0, &differs);
    if (CFloatingCutoutImp* placed = PlacedCutouts(document)) placed->deselectAll();
    document.saveOrigin = ToPoint(document.cutoutDefaults.lightDirection);
    const std::size_t count = stylesOf(*library).size();
    const auto* const unread = document.storedCutouts->get<Platform::PropertyData>(UnreadCutouts);
    if (count == 0) {  // only light, shadows and blending
        if (!unread) document.storedCutouts = std::make_shared<Platform::PropertyDictionary>();
        return false;
    }
    differs |= UserCancelled() || IsCutoutLoadingStopped();
    if (left.size() == count) return differs;
    const Platform::PropertyDictionaryRef before =
        std::exchange(document.storedCutouts, std::make_shared<Platform::PropertyDictionary>());
    if (unread) document.storedCutouts->set(UnreadCutouts, *unread);
    if (left.empty()) return differs;
    writeDefaults(document.cutoutDefaults, *document.storedCutouts);
    const auto category = std::make_shared<Platform::PropertyDictionary>();
    category->set(L"Name", Zuv::MessageText(CategoryName));
    for (const auto& style : left) AppendStyleNode(*category, L"Styles", deepCopy(*style->dictionary()));
    AppendStyleNode(*document.storedCutouts, Categories, category);
    return differs;
}

bool LacksStoredCutouts(const VumoDocument& document) {
    const CFloatingCutoutImp* const placed = PlacedCutouts(document);
    return (document.storedCutouts && document.storedCutouts->array(Categories)) ||
           (placed && placed->hasStaleCutouts());
}

// ---- Writing

bool CFloatingCutoutImp::WriteCutoutsFile(StyleLib& library, bool showAlerts, bool selectedOnly) {
    library.setDesc(L"Tessavel Cutouts File");
    library.setShadows(shadowsText(document_.cutoutDefaults));
    library.setString(Blending, blendingText(document_.cutoutDefaults));
    library.setFrontal(FrontalText(document_));
    if (isEmpty()) return true;
    const auto fail = [&] {
        if (showAlerts) UserDialogue::current().alertText(Zuv::MessageText(CantStore), {}, AlertKind::Stop);
        return false;
    };
    StyleCat* const category = library.addCategory(nullptr, Zuv::MessageText(CategoryName));
    if (!category) return fail();
    CutoutSet cutouts;
    const auto add = [&](CFloatingCutoutItem& cutout) { cutouts.insert(&cutout); };
    selectedOnly ? root_->forEachSelected(add) : root_->forEachCutout(add);
    int number = 0;
    std::size_t roomForCoverage = Platform::MaxPropertyListBytes / 2;  // bytes take more as text
    for (const auto& cutout : cutouts) {
        const auto* item = PlacedItem(cutout.get());
        TsvStyle* const style = item ? category->addStyle(Zuv::IntToWideString(number++)) : nullptr;
        if (!style) return fail();
        const TsvStyle& tools = item->style();
        style->setVersion(tools.version());
        SettingsStore store(style);
        store.addStyleFields(tools.availableFields);
        store.copySettings(tools, true, true);
        store.putInt(Section, L"Version", Version);
        writePlace(store, *item);
        store.putInt(Section, L"Order", item->order());
        writeMaterials(*style->dictionary(), item->data());
        store.putInt(Section, L"Visible", item->isVisible());
        store.putInt(Section, L"CastShadow", item->castsShadow());
        store.putString(Section, L"Light", lightText(item->data().light));
        store.putString(Section, L"Name", item->settings.name);
        store.putString(Section, L"Path", item->path());
        const FloatingCutoutDataImp& data = item->data();
        const bool keepsShadow = data.shadowGoesByPicture && data.shadow() && data.shadowLeftUndone == 0;
        if (data.goesByPicture)
            KeepCoverage(*data.coverage(), KeptPart::Cutout, *style->dictionary(), roomForCoverage);
        if (keepsShadow)
            KeepCoverage(*data.shadow(), KeptPart::Shadow, *style->dictionary(), roomForCoverage);
        if (data.goesByPicture || keepsShadow) store.putInt(Section, L"Shape", ShapeMark(item->source));
    }
    return true;
}

namespace {
void alertAboutFile(Message message, const std::filesystem::path& file, int status) {
    UserDialogue::current().alertText(
        FormatWideString(Zuv::MessageText(message), Zuv::TextFromPath(file), Zuv::ErrorText(status)), {},
        AlertKind::Stop);
}
}  // namespace

void CFloatingCutoutImp::importCutoutsFile(const std::filesystem::path& file) {
    const auto library = StyleLibraryAt(file, StyleLib::Lock | StyleLib::Quiet);
    if (library->status() != 0) return alertAboutFile(CantImport, file, library->status());
    ReadCutoutsFile(document_, *library);
}

void CFloatingCutoutImp::exportCutoutsFile(const std::filesystem::path& file, bool selectedOnly) {
    // The old file stays until all of the new one is there.
    if (!WriteCutoutsFile(*Zuv::MakeHandle<StyleLib>(L"*"), true, selectedOnly)) return;
    const auto library = Zuv::MakeHandle<StyleLib>(file, StyleLib::Create | StyleLib::Quiet);
    int status = library->status();
    if (status == 0) {
        WriteCutoutsFile(*library, false, selectedOnly);
        status = library->close();
    }
    if (status != 0) return alertAboutFile(CantExport, file, status);
    StyleBrowser::current().fileReplaced(file);
}

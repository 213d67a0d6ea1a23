/*
 * Ties a placed cutout to what it takes to make it again: its settings, its source, and a small
 * style library that keepTools fills from the toolbox when the item is built. The light stored in
 * its data says how it was last shaded; shadingStatus compares that with the present light, and
 * takePresentLight takes the present one over for the shadow. The last part holds one current item
 * for the whole program, with the options by which its frame was last turned. Until
 * MakeCurrentCutoutItem has set one, RefreshCurrentPlacing does nothing.
 */
#include "tvlmain/cutout/floatingcutoutitem.h"

#include <algorithm>
#include <utility>

#include "platform/files.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/cutout/cutouthook.h"
#include "tvlmain/cutout/cutoutloading.h"
#include "tvlmain/cutout/cutoutplacement.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/cutout/modellight.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/surfacequeries.h"
#include "tvlmain/styles/toolskept.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/format.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/widestring.h"

namespace {

constexpr std::uint32_t StyleFieldsOfCutouts = 235;  // all but effect and texture

int lastOrder = 0;

}  // namespace

Zuv::IntExtent CutoutSource::imageRect() const {
    return image ? Zuv::IntExtent({0, 0}, {image->width(), image->height()}) : Zuv::IntExtent();
}

Zuv::Extent<3> CutoutSource::modelBox() const { return model ? model->extent() : Zuv::Extent<3>(); }

// An image lies in its plane z = 0, so one of 200 by 100 pixels gives (100, 50, 0). A model gives
// the middle of its box.
Zuv::Point<3> CutoutSource::middle() const {
    if (image) return {image->width() / 2.0, image->height() / 2.0, 0};
    const Zuv::Extent<3> box = modelBox();
    return Zuv::Point<3>::midPoint(box.min, box.max);
}

Zuv::NonUniformTransform<3> CutoutSource::placement(const VumoDocument& document, const SurfaceFrame& frame,
                                                    const CutoutSettings& settings) const {
    const double millimetres = MillimetresPerWorldUnit(document.camera);
    return model ? CutoutModelTransform(frame, modelBox(), settings, millimetres)
                 : CutoutImageTransform(frame, imageRect(), settings, millimetres);
}

// The parameters are moved from, so what follows must read the members instead. That works because
// settings and data_ are declared before worldUnit_ and castsShadow_, and members are initialised
// in the order of their declaration.
CFloatingCutoutItemImp::CFloatingCutoutItemImp(Zuv::Handle<FloatingCutoutDataImp> itsData,
                                               CutoutSource itsSource, CutoutSettings itsSettings, bool text)
    : settings(std::move(itsSettings)),
      source(std::move(itsSource)),
      isText(text),
      data_(std::move(itsData)),
      worldUnit_(MillimetresPerWorldUnit(data_->document()->camera)),
      castsShadow_(settings.shadows),
      fade_(float(Toolbox().fade) / 100) {
    // The number must be there before keepTools, which names the library after it.
    setOrder(lastOrder++);
    keepTools();
}

// The copy constructor neither runs keepTools nor takes a number from lastOrder. The settings are
// the copy's own, but both items hold the same data and style, so a change to those shows in both.
Zuv::Handle<CFloatingCutoutItemImp> CFloatingCutoutItemImp::clone() const {
    const Zuv::Handle<CFloatingCutoutItemImp> copy = new CFloatingCutoutItemImp(*this);
    return copy;
}

// The user's name wins, then the text of a text cutout, then the file's name. A text of nothing
// but white space gives an empty name, even if there is a file name.
std::wstring CFloatingCutoutItemImp::displayName() const {
    std::wstring name = Zuv::TrimWhiteSpace(settings.name);
    if (name.empty() && isText) {
        name = Zuv::TrimWhiteSpace(settings.text);
        std::ranges::replace(name, L'\n', L' ');
        std::ranges::replace(name, L'\r', L' ');
    } else if (name.empty() && !settings.fileName.empty()) {
        name = Platform::displayName(Zuv::PathFromText(settings.fileName));
    }
    return name;
}

void CFloatingCutoutItemImp::keepTools() {
    const std::wstring name = displayName();
    library_ = Zuv::MakeHandle<StyleLib>(Zuv::FormatWideString(L"*%u", order()));
    style_ = library_->addCategory(nullptr, L"c")->addStyle(name.empty() ? L"cutout" : name);
    SaveToolsWithoutPictures(*style_);
    style_->availableFields = style_->activeFields = StyleFieldsOfCutouts;
    style_->setInt(L"FldAvail", StyleFieldsOfCutouts);
    style_->setInt(L"FldActive", StyleFieldsOfCutouts);

    // Whatever tool has placed it, the cutout tool does so again.
    const SettingsStore store(style_.get());
    // Only what stands before the first comma is replaced: "3,1,0" keeps its ",1,0" behind the
    // cutout tool's number. Without a comma, the number alone is stored.
    const std::wstring state = store.getString(L"Toolbox", L"ToolState", L"");
    const std::size_t comma = std::min(state.find(L','), state.size());
    store.putString(L"Toolbox", L"ToolState", std::to_wstring(int(ToolMode::Cutout)) + state.substr(comma));
    // Comes after the toolbox has been saved, so that this item's settings stand in the style.
    SaveCutoutSettings(store, settings, isText);
    style_->forgetToolState();
}

void CFloatingCutoutItemImp::followWorldUnit() {
    const double now = MillimetresPerWorldUnit(data_->document()->camera);
    if (now == worldUnit_) return;
    // The factor is new by old: from 10 to 25.4 millimetres it is 2.54. worldUnit_ changes in the
    // same step, so a second call finds nothing to do and can't scale twice.
    FollowWorldUnit(settings, now / std::exchange(worldUnit_, now));
    SaveCutoutSettings(SettingsStore(style_.get()), settings, isText);
}

void CFloatingCutoutItemImp::setCastsShadow(bool casts) {
    // Set first, since takePresentLight asks for the light with this flag. Switching off leaves
    // the stored light alone, so a finished shadow can serve again if the light is still the same.
    castsShadow_ = casts;
    if (casts) takePresentLight();
}

void CFloatingCutoutItemImp::takePresentLight() {
    const CutoutLight now = PresentCutoutLight(*data_->document(), settings, castsShadow_);
    CutoutLight& light = data_->light;
    // Only a shadow that was cast to its end counts.
    const bool isCast = light.castsShadows && data_->shadowCast != 0 && data_->shadowLeftUndone == 0;
    if (!now.castsShadows) {
        // With no shadows at present, a finished shadow stays on record and an unfinished one is
        // given up.
        light.castsShadows = isCast;
        return;
    }
    if (isCast && light.spread == now.spread && (source.model || light.direction == now.direction)) return;
    light.castsShadows = true;
    light.spread = now.spread;
    // A model's direction is the one it was drawn with. If it were overwritten here, shadingStatus
    // would no longer see that the model needs rendering again.
    if (!source.model) light.direction = now.direction;
    // With these at zero the shadow counts as not cast, and shadingStatus asks for it.
    data_->shadowCast = 0;
    data_->shadowLeftUndone = 0;
}

// Rendering again is tested before casting, as the stronger demand. The light's direction is part
// of how a model looks, but for an image it matters only to the cast shadow. The colour of a
// model's own shadows counts only while their strength is above 0.
CFloatingCutoutItem::Shading CFloatingCutoutItemImp::shadingStatus() const {
    if (!isVisible()) return Shading::UpToDate;
    const CutoutLight &then = data_->light,
                      now = PresentCutoutLight(*data_->document(), settings, castsShadow_);
    const bool isOtherDirection = !(then.direction == now.direction);
    if (source.model && (isOtherDirection || then.ownShadowStrength != now.ownShadowStrength ||
                         (now.ownShadowStrength > 0 && !(then.ownShadowColour == now.ownShadowColour))))
        return Shading::RenderAgain;
    if (!castsShadow_ || !CurrentShadowCasting().castsShadowsNow()) return Shading::UpToDate;
    const bool isCast = then.castsShadows && data_->shadowCast != 0 && data_->shadowLeftUndone == 0;
    return isCast && !isOtherDirection && then.spread == now.spread ? Shading::UpToDate : Shading::CastShadow;
}

void CFloatingCutoutItemImp::setName(const std::wstring& name) {
    if (const std::wstring text = Zuv::TrimWhiteSpace(name); !text.empty()) settings.name = text;
}

// ---- The current one

namespace {

// Never destroyed: documents may outlive everything else.
Zuv::Handle<CFloatingCutoutItemImp>& currentItem() {
    static auto& item = *new Zuv::Handle<CFloatingCutoutItemImp>;
    return item;
}

// How the current frame was last turned, to tell whether new settings would make a difference.
struct PlacedAs {
    bool isText = false;
    SurfaceFrameOptions options;
} placedAs;

// Compares only the options that matter in each case. fixedAxes counts only together with
// normalAsV; where both are set, viewFacing and level have no say, so two that differ only in
// level are alike.
bool liesAlike(const SurfaceFrameOptions& a, const SurfaceFrameOptions& b) {
    if (a.normalAsV != b.normalAsV || (a.normalAsV && a.fixedAxes != b.fixedAxes)) return false;
    return (a.normalAsV && a.fixedAxes) || (a.viewFacing == b.viewFacing && a.level == b.level);
}

}  // namespace

// The item must not be null. Frame and placedAs change together with it, or RefreshCurrentPlacing
// would compare with the options of another one.
void MakeCurrentCutoutItem(const Zuv::Handle<CFloatingCutoutItemImp>& item) {
    currentItem() = item;
    SetCurrentCutoutFrame(item->data().frame);
    placedAs = {item->isText, item->settings.frameOptions()};
}

bool IsCurrentCutoutItem(const CFloatingCutoutItemImp& item) { return currentItem().get() == &item; }

// Otherwise RefreshCurrentPlacing would go on reaching into that document through the item.
void ForgetCurrentCutoutItem(const VumoDocument& document) {
    if (currentItem() && currentItem()->data().document() == &document) currentItem() = nullptr;
}

void RefreshCurrentPlacing(const CutoutSettings& settings, bool isText) {
    const auto& item = currentItem();
    const SurfaceFrameOptions options = settings.frameOptions();
    if (!item || (isText == placedAs.isText && liesAlike(options, placedAs.options))) return;
    // On the surface on which it was placed: something else may show there now.
    SurfaceFrame frame = GetCurrentCutoutFrame();
    TurnFrameOnSurface(frame, item->data().mutableDocument(), item->data().startPixel(), options, isText);
    SetCurrentCutoutFrame(frame);
    // Remembered so that the next call with like options returns early. The item's own frame stays
    // as it is; only the current one has turned.
    placedAs = {isText, options};
}

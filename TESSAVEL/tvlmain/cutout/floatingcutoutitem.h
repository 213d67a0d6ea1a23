#pragma once

#include "tvlmain/cutout/cutoutsettings.h"
#include "tvlmain/cutout/floatingcutoutdata.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylelib.h"
#include "zuvcore/transform.h"
#include "zuvtarve/model.h"
#include "zuvvumo/thumb.h"

// What a cutout is made from: one of them, or none when its file is gone.
struct CutoutSource {
    Zuv::Handle<RasterTexture> image;
    Zuv::Handle<Zuv::Model> model;

    explicit operator bool() const { return image || model; }
    Zuv::IntExtent imageRect() const;  // empty without an image, as the next without a model
    Zuv::Extent<3> modelBox() const;

    Zuv::Point<3> middle() const;  // in the coordinates of the image or model

    // Takes it to the world.
    Zuv::NonUniformTransform<3> placement(const VumoDocument& document, const SurfaceFrame& frame,
                                          const CutoutSettings& settings) const;
};

// A placed cutout with all that it takes to make it again: its settings, its source, and the tools as they
// were.
class CFloatingCutoutItemImp final : public CFloatingCutoutItem {
public:
    CFloatingCutoutItemImp(Zuv::Handle<FloatingCutoutDataImp> data, CutoutSource source,
                           CutoutSettings settings, bool isText);
    // Another item with the same planes, source and tools.
    Zuv::Handle<CFloatingCutoutItemImp> clone() const;

    FloatingCutoutDataImp& data() const override { return *data_; }
    bool castsShadow() const override { return castsShadow_; }
    // For both, call renewShadows afterwards.
    void setCastsShadow(bool casts);
    void takePresentLight();  // for its shadow; a model stays as it is drawn, and is shadowed that way
    void followWorldUnit();   // its settings, after the document's unit of length has changed
    float fade() const override { return fade_; }
    Shading shadingStatus() const override;

    std::wstring displayName() const override;
    void setName(const std::wstring& name) override;

    CutoutSettings settings;
    CutoutSource source;
    Zuv::Handle<Thumb> thumbnail;
    const bool isText;

    // The tools with which it was placed.
    TsvStyle& style() const { return *style_; }

private:
    CFloatingCutoutItemImp(const CFloatingCutoutItemImp&) = default;
    void keepTools();

    Zuv::Handle<FloatingCutoutDataImp> data_;
    Zuv::Handle<StyleLib> library_;
    Zuv::Handle<TsvStyle> style_;
    double worldUnit_;  // the millimetres that the settings are made for
    bool castsShadow_ = false;
    float fade_ = 1;
};

// Groups, sets and undo know placed cutouts by their base classes. This gives the whole of one; null for a
// group.
inline CFloatingCutoutItemImp* PlacedItem(CutoutListItem* item) {
    return dynamic_cast<CFloatingCutoutItemImp*>(item);
}
inline const CFloatingCutoutItemImp* PlacedItem(const CutoutListItem* item) {
    return dynamic_cast<const CFloatingCutoutItemImp*>(item);
}

// The cutout that the user has placed or selected last, unlike CurrentCutoutItem (cutout.h), which is still
// being drawn. While the tool's settings change, the next one stands where it did.
void MakeCurrentCutoutItem(const Zuv::Handle<CFloatingCutoutItemImp>& item);
bool IsCurrentCutoutItem(const CFloatingCutoutItemImp& item);
void ForgetCurrentCutoutItem(const VumoDocument& document);
void RefreshCurrentPlacing(const CutoutSettings& settings, bool isText);

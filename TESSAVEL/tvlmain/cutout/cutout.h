#pragma once

#include <optional>
#include <string>

#include "tvlmain/brush/applicator.h"
#include "tvlmain/cutout/floatingcutoutitem.h"

class LitSurfaces;

// How a cutout joins its document.
struct CutoutPlacing {
    std::wstring path;  // of its group
    bool visible = true;
    Zuv::Handle<CFloatingCutoutItem> replaced;  // whose place it takes
    Zuv::Handle<CFloatingCutoutItem> previous;  // whose material it goes on using
    Zuv::Handle<AlphaBitmap> coverage;  // what locks, grain and fog left of it before; else they judge
    std::optional<CutoutLight> light;   // that it was made with before; else as it is set now
};

// The applicator that places pictures and models. While the mouse is down an outline shows where the cutout
// will stand; when it is let go, the cutout is drawn there, in perspective, and joins the document's placed
// cutouts.
class Cutout : public Applicator {
public:
    static Zuv::Handle<Cutout> createForImage(const Zuv::Handle<RasterTexture>& image,
                                              const CutoutSettings& settings, bool isText);
    static Zuv::Handle<Cutout> createForModel(const Zuv::Handle<Zuv::Model>& model,
                                              const CutoutSettings& settings, bool isText);
    static Zuv::Handle<Cutout> createFor(const CutoutSource& source, const CutoutSettings& settings,
                                         bool isText);
    // From a placed one, to draw it again.
    static Zuv::Handle<Cutout> createFor(const CFloatingCutoutItemImp& item);

    virtual const CutoutSettings& settings() const = 0;
    virtual const CutoutSource& source() const = 0;
    virtual bool isText() const = 0;
    virtual void setName(const std::wstring& name) = 0;
    virtual void setTwist(Zuv::Angle twist) = 0;
    virtual bool usesColourStrength() const = 0;  // whether the toolbox's opacity for cutouts changes it

    // beginStroke for one that was placed already: stages that go by the picture find it as it was then, as
    // far as cutouts go.
    virtual void beginAgain(const CFloatingCutoutItemImp& placed, VumoViewBase&, const StrokePoint&) = 0;
    // Between beginStroke and endStroke. When the user cancels, a new cutout stays as far as it was drawn,
    // and one that was to be replaced stays as it was and is what comes back.
    virtual Zuv::Handle<CFloatingCutoutItem> place(VumoDocument&, VumoViewBase&, const SurfaceFrame&,
                                                   const CutoutPlacing& = {}) = 0;
    // Casts the shadow of a placed cutout anew, with the light that it has. False when the user cancelled.
    virtual bool recastShadow(const Zuv::Handle<CFloatingCutoutItemImp>& item, VumoViewBase& view,
                              LitSurfaces& surfaces, const TileChoice& where = {}) = 0;
};

// Draws a placed cutout again with these settings, in this place, and with the tools that it was placed with.
// It takes the old one's place in the history, too. What it was laid on may have moved along, and with it the
// place where its stroke began. Returns what stands there now: the old one when the user cancels.
Zuv::Handle<CFloatingCutoutItem> RenderCutoutAgain(const Zuv::Handle<CFloatingCutoutItemImp>& item,
                                                   const CutoutSettings& settings, const SurfaceFrame& frame,
                                                   VumoViewBase& view, std::optional<PixelPoint> start = {});
// Has it stand elsewhere, which can be undone. Returns what stands there; the old one, where it was, when the
// user cancels.
Zuv::Handle<CFloatingCutoutItem> MoveCutout(const Zuv::Handle<CFloatingCutoutItemImp>& item,
                                            const SurfaceFrame& frame, VumoViewBase& view);
// Only its shadow, with the tools and the light that it was placed with. False when the user cancelled.
bool RecastCutoutShadow(const Zuv::Handle<CFloatingCutoutItemImp>& item, VumoViewBase& view,
                        LitSurfaces& surfaces, const TileChoice& where = {});

// The cutout that is being drawn now, before it has joined its document. Null when there is none. The last
// one that was placed or selected is that of MakeCurrentCutoutItem (floatingcutoutitem.h).
Zuv::Handle<CFloatingCutoutItemImp> CurrentCutoutItem();

// Where a cutout hangs that the user moves, in the units that he sees lengths in; and tells it in the status
// bar.
std::wstring CutoutPositionText(const VumoDocument& document, const SurfaceFrame& frame,
                                const CutoutSettings& settings);
void ShowCutoutPosition(const VumoDocument& document, const SurfaceFrame& frame,
                        const CutoutSettings& settings);

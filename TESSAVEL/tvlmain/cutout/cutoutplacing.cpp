// Draws a cutout into planes of its own.
#include <algorithm>
#include <cmath>

#include "toolkit/cancellablework.h"
#include "toolkit/progress.h"
#include "tvlmain/compositing/compositing.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/cutout/cutoutimp.h"
#include "tvlmain/cutout/cutoutloading.h"
#include "tvlmain/cutout/cutoutplacement.h"
#include "tvlmain/cutout/cutoutshadow.h"
#include "tvlmain/cutout/keptcoverage.h"
#include "tvlmain/cutout/litsurfaces.h"
#include "tvlmain/cutout/modellight.h"
#include "tvlmain/cutout/storedplace.h"
#include "tvlmain/cutout/withoutcutouts.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/toolskept.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/messages.h"

using Zuv::Point;
using Zuv::Vector;
using Placement = Zuv::NonUniformTransform<3>;

namespace {

constexpr std::uint32_t Placing = 10228, MaterialName = 10229;
constexpr double SurfaceTolerance = 0.05;  // in diagonals of a pixel

Zuv::Handle<CFloatingCutoutItemImp>& currentItem() {
    static auto& item = *new Zuv::Handle<CFloatingCutoutItemImp>;  // never destroyed
    return item;
}

// The document shows the cutout while it is drawn.
class BeingDrawn {
public:
    // The earlier item is kept and put back, so that one drawing within another doesn't lose it.
    explicit BeingDrawn(const Zuv::Handle<CFloatingCutoutItemImp>& item)
        : before(std::exchange(currentItem(), item)) {}
    ~BeingDrawn() { currentItem() = before; }
    BeingDrawn(const BeingDrawn&) = delete;
    BeingDrawn& operator=(const BeingDrawn&) = delete;

private:
    const Zuv::Handle<CFloatingCutoutItemImp> before;
};

template <class Stage>
bool doesGoByPicture(const Zuv::Handle<Stage>& stage) {
    return stage && stage->requirements() & GoesByPicture;
}

bool isFinite(const Vector<3>& v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }

}  // namespace

Zuv::Handle<CFloatingCutoutItemImp> CurrentCutoutItem() { return currentItem(); }

// Prepares a flat cutout for drawing: the plane in which it lies and the way from a pixel of the
// picture to one of the image. If there is no projection or the image has shrunk to a point, plane
// and mapping stay empty.
CutoutPicture CutoutImp::pictureAt(const VumoDocument& document, const SurfaceFrame& at,
                                   const Placement& placement) const {
    CutoutPicture picture{source_.image, UsedImageBounds(at.extent, *source_.image), {}, {}};
    const Point<3> origin = placement.preMultiply(Point<3>{});
    const auto [across, down] = ImagePixelAxes(placement);
    const auto projection = document.projection();
    if (!projection || !isFinite(across) || !isFinite(down)) return picture;  // nothing of it shows

    const Point<3> seen = projection->worldToPixel(origin);
    const Vector<3> ray = projection->viewingRay(seen.x, seen.y);
    const Vector<3> normal = across.cross(down).unit();
    // The normal is turned to point along the viewing ray. Whether the image is mirrored or seen
    // from its back therefore makes no difference to the plane.
    picture.plane = Zuv::Plane(dot(normal, ray) > 0 ? normal : -normal, origin);
    const Vector<3> toOrigin = ToVector(origin);
    // The offsets make the image's coordinates count from its corner. With `across` (0.5, 0, 0)
    // and the corner at x = 10, the offset is -5, and a point at x = 14 gives pixel 7 - 5 = 2.
    picture.mapping = PlaneMapping(
        picture.plane, {across, down, {-dot(across, toOrigin), -dot(down, toOrigin)}}, *projection);
    if (settings_.cutoutStyle == CutoutSettings::Blur)
        picture.mapping.setSampleQuad(
            BlurStepsOfCutout(settings_, *projection, placement.preMultiply(source_.middle())),
            settings_.blurDistance);
    return picture;
}

// The parts of the picture that drawing has to visit. They must not be too small, as nothing
// outside them gets drawn.
FaceRects CutoutImp::screenRects(const VumoDocument& document, const Placement& placement) const {
    FaceRects rects(document);
    const auto projection = document.projection();
    if (!projection) return rects;
    const auto seen = [&](const Point<3>& corner) {
        return projection->toProjection().preMultiply(placement.preMultiply(corner));
    };
    const int blur = settings_.cutoutStyle == CutoutSettings::Blur ? settings_.blurDistance : 0;
    // One pixel for the soft edge, and the reach of the blur, which can be longer on another face
    // of a panorama. A blur of 10 gives 11 in a flat picture and 21 in a panorama.
    const double softEdge = 1 + (document.isCubeMap() ? LongestCubeStep : 1) * blur;
    if (source_.model) {
        const Zuv::Extent<3> box = source_.modelBox();
        for (const auto& side : BoxSides)
            rects.addPolygon({seen(box.corner(side[0])), seen(box.corner(side[1])), seen(box.corner(side[2])),
                              seen(box.corner(side[3]))},
                             softEdge);
        return rects;
    }
    const double w = source_.image->width(), h = source_.image->height();
    const ViewPolygon outline{seen({0, 0, 0}), seen({w, 0, 0}), seen({w, h, 0}), seen({0, h, 0})};
    rects.addPolygon(outline, softEdge);
    return rects;
}

std::uint16_t CutoutImp::materialFor(VumoDocument& document, const CFloatingCutoutItem* previous) const {
    const std::wstring name = Zuv::MessageText(MaterialName);
    // A cutout that is drawn again keeps the number of its material, so that whatever refers to
    // the number still holds. Only without such a material is a new one created.
    if (previous)
        for (const CutoutMaterialEntry& material : previous->data().materials)
            if (material.displayName == name && material.id != 0) return material.id;
    RgbPixel colour = Toolbox().recolourColour;
    const RasterTexture& image = *source_.image;
    if (image.channels() & Texture2d::HasColour) {
        float alpha = 1;
        const double w = image.width(), h = image.height();
        // Sampled in the image's middle over a width as large as its longer side, for a colour
        // that stands for the whole. An image without colour gets that of the recolour tool.
        image.sample(colour, alpha, w / 2, h / 2, std::max(w, h));
    }
    return document.createMaterial(name, colour, true, true);
}

// With kept coverage, this stage and the next two are skipped: runEffectFinish puts in the kept
// values, and running the stages as well would be lost work.
void CutoutImp::runMatte(StageRow& row, int first, int end) {
    if (!keptCoverage) Cutout::runMatte(row, first, end);
}
void CutoutImp::runFog(StageRow& row, int first, int end) {
    if (!keptCoverage) Cutout::runFog(row, first, end);
}
void CutoutImp::runGrain(StageRow& row, int first, int end) {
    if (!keptCoverage) Cutout::runGrain(row, first, end);
}

// The coverage is complete.
void CutoutImp::runEffectFinish(StageRow& row, int first, int end) {
    if (keptCoverage) {
        TileHandle tile;
        const float* const kept = keptCoverage->pixelForRead(row.x, row.y, tile);
        // Kept values replace only what the cutout covers now. Pixels that it doesn't reach stay
        // empty.
        for (int i = first; i < end; ++i)
            if (row.coverage[i] > 0) row.coverage[i] = kept[i];
    } else if (cutoutBlender->target && cutoutBlender->target->goesByPicture) {
        // If the stages looked at the picture, their result is brought into the kept form before
        // it is used, as castShadow does for the shadow.
        for (int i = first; i < end; ++i) row.coverage[i] = CoverageAsKept(row.coverage[i]);
    }
    Cutout::runEffectFinish(row, first, end);
}

// Draws a flat cutout face by face and returns false as soon as the user stops it. What was drawn
// by then stays in the cutout's planes, and the caller decides about it.
bool CutoutImp::drawPicture(VumoDocument& document, VumoViewBase& view, const FaceRects& region) {
    document.paintingState.coverageBitmap()->clearAll();  // an earlier cutout of the run doesn't matter
    for (int face = 0; face < region.count(); ++face) {
        const Zuv::IntExtent& area = region[face];
        if (area.isEmpty()) continue;
        // On all cores, where the rows would ask for tile after tile.
        if (looksAtPicture()) FlattenDocumentLayers(document, area);
        FaceRects changed(document);
        for (int y = area.min.y; y <= area.max.y;) {
            // coverRows tells how many rows it has done. The changes are gathered until y stands
            // at a tile's border or past the area, so that the view isn't repainted for every few
            // rows.
            y += coverRows(document, {{area.min.x, y}, area.max}, changed);
            if (y % document.tiles.tileHeight == 0 || y > area.max.y) {
                if (!changed.isEmpty()) view.invalidate(changed, false);
                changed = FaceRects(document);
            }
            // Each face has an equal share: halfway down face 2 of 6, this is (2 + 0.5) / 6, about
            // 0.42.
            if (!SetProgress((face + double(y - area.min.y) / (area.max.y - area.min.y + 1)) /
                             region.count()))
                return false;
        }
    }
    return true;
}

// Casts the shadow of an item into its data and notes how far that got. Fog and grain run on the
// shadow's rows, too, because they thin out what casts it; the matte doesn't. The stages must have
// begun their stroke.
bool CutoutImp::castShadow(CFloatingCutoutItemImp& item, VumoViewBase& view, LitSurfaces& surfaces,
                           const TileChoice& where) {
    FloatingCutoutDataImp& data = item.data();
    const Placement placement = source_.placement(data.mutableDocument(), data.frame, settings_);
    ShadowCaster shadow(data, placement, settings_, source_);
    data.shadowGoesByPicture = doesGoByPicture(fog) || doesGoByPicture(grain);
    const bool finished =
        shadow.cast(view, surfaces, where, looksAtPicture(), [&](StageRow& row, int first, int end) {
            runFog(row, first, end);
            runGrain(row, first, end);
            for (int i = first; data.shadowGoesByPicture && i < end; ++i)
                row.coverage[i] = CoverageAsKept(row.coverage[i]);
        });
    data.matchShadowSeams();
    const std::uint64_t now = PlacedCutouts(data.mutableDocument())->surfaceChanges().now();
    // A finished shadow clears the mark of an unfinished one and notes the present count of
    // changes. A stopped one leaves the earlier shadowCast alone.
    data.shadowLeftUndone = finished ? 0 : now;
    if (finished) data.shadowCast = now;
    return finished;
}

bool CutoutImp::goesByPicture() const { return matte || doesGoByPicture(fog) || doesGoByPicture(grain); }

// Begins the stroke of a placed cutout once more, as it was then. If a stage looks at the picture,
// the cutouts that came since are hidden meanwhile; otherwise the stage would find them there and
// give another result.
void CutoutImp::beginAgain(const CFloatingCutoutItemImp& placed, VumoViewBase& view,
                           const StrokePoint& start) {
    VumoDocument& document = placed.data().mutableDocument();
    std::optional<WithoutCutouts> before;
    if (goesByPicture()) before.emplace(document, CutoutsSinceStrokeOf(placed, {start.x, start.y}));
    EnsureDocumentBuffers(document.paintingState);
    beginStroke(document, view, start);
    if (before) document.paintingState.depthBitmap();  // has all of it composed, before they show again
}

// Draws the source into new data and adds the item to the document, or puts it in place of
// `replaced`. The stroke must have begun. Returns `replaced`, which may be empty, if there is no
// source or no list of cutouts, and also if the user stops while something is to be replaced.
// Without that, a stopped cutout is added as far as it got.
Zuv::Handle<CFloatingCutoutItem> CutoutImp::place(VumoDocument& document, VumoViewBase& view,
                                                  const SurfaceFrame& wanted, const CutoutPlacing& placing) {
    placedInStroke = true;
    // All that follows uses the frame in its kept form, so that what is drawn agrees with what the
    // data holds.
    const SurfaceFrame at = CutoutFrameAsKept(wanted);
    CFloatingCutoutImp* const placed = PlacedCutouts(document);
    if (!source_ || !placed) return placing.replaced;
    const ProgressLevel level(Placing);
    const Placement placement = source_.placement(document, at, settings_);
    const bool isModel = bool(source_.model);
    const CutoutPicture picture = isModel ? CutoutPicture() : pictureAt(document, at, placement);

    const auto data = Zuv::MakeHandle<FloatingCutoutDataImp>(document, at, isModel);
    // recastShadow and startOf begin from this point later.
    data->strokePoint = strokeStart;
    data->goesByPicture = placing.coverage || goesByPicture();
    if (!isModel) data->plane = WorldPlane(picture.plane, document, SurfaceTolerance);
    std::int32_t outlines = FrameCursor;
    GetPrefCutoutCursor(outlines);
    // The outlines will follow the picture, so the image is set aside for showOutlines.
    if (outlines != FrameCursor) data->imageSource = source_.image;
    data->light = placing.light.value_or(PresentCutoutLight(document, settings_, settings_.shadows));
    const auto item = Zuv::MakeHandle<CFloatingCutoutItemImp>(data, source_, settings_, isText_);
    // The new item takes over the place in the order, which findSharedSource goes by.
    if (placing.previous) item->setOrder(placing.previous->order());
    item->setPath(placing.path);
    item->setVisible(placing.visible);
    if (!isModel) data->addMaterial(materialFor(document, placing.previous.get()));

    // What was drawn, and with it a material that nobody uses.
    const auto takeBack = [&] {
        placed->invalidateCutouts({item});
        for (const CutoutMaterialEntry& material : data->materials) {
            document.retainMaterial(material.id);
            document.dropMaterialUse(material.id);
        }
    };
    bool finished;
    try {
        // Ends with the try block, so the item is no longer shown as being drawn when it joins the
        // list below, nor after an exception.
        const BeingDrawn drawn(item);
        if (!isModel) {
            cutoutEffect->plane = data->plane;
            cutoutTexture->setPicture(picture, document);
        }
        // The stages draw into this data from here on. The target is cleared on both ways out, so
        // that later strokes don't go into a cutout that is done or taken back.
        cutoutBlender->target = data;
        keptCoverage = placing.coverage;
        const bool shades =
            item->castsShadow() && data->light.castsShadows && CurrentShadowCasting().shadowDeferral == 0;
        // Drawing fills half of the progress when a shadow follows, and nearly all of it
        // otherwise.
        ProgressRange range(shades ? 0.5 : 0.95);
        const FaceRects region = screenRects(document, placement);
        if (isModel) {
            model3dEffect->begin(data, placing.previous.get());
            finished = drawModel(document, view, at, placement, region, data->light);
            model3dEffect->end();
            model3dTexture->drawn = {};
        } else {
            finished = drawPicture(document, view, region);
        }
        keptCoverage = nullptr;
        data->matchCubeSeams();
        if (finished && shades) {
            range.step(0.95);
            LitSurfaces surfaces(document, data->light.direction);
            finished = castShadow(*item, view, surfaces);
        }
        // Also marks a cutout that was stopped before its shadow began.
        if (!finished) data->shadowLeftUndone = placed->surfaceChanges().now();
        cutoutBlender->target = nullptr;
    } catch (...) {  // mostly there is no memory
        cutoutBlender->target = nullptr;
        takeBack();
        throw;
    }
    // The replaced cutout is still in the list, so it is enough to take back the new one.
    if (!finished && placing.replaced) {
        takeBack();
        return placing.replaced;
    }
    ThumbInfo info;
    info.width = info.height = 32;
    item->thumbnail = makeMark(info);
    if (placing.replaced)
        placed->replaceCutout(item, *placing.replaced);
    else
        placed->addCutout(item);
    if (data->shadowCast || data->shadowLeftUndone) {  // that it has come is nothing new to its shadow
        // Adding the item is itself a change. Once that is noted, the shadow's mark is moved up to
        // the new count; otherwise the shadow would look outdated by its own cutout. Only the mark
        // that is set moves, with a finished shadow first.
        placed->surfaceChanges().look();
        (data->shadowCast ? data->shadowCast : data->shadowLeftUndone) = placed->surfaceChanges().now();
    }
    MakeCurrentCutoutItem(item);
    return item;
}

// Casts only the shadow again and leaves the cutout's own planes alone. An item without a source
// has nothing to cast from and counts as finished.
bool CutoutImp::recastShadow(const Zuv::Handle<CFloatingCutoutItemImp>& item, VumoViewBase& view,
                             LitSurfaces& surfaces, const TileChoice& where) {
    if (!source_) return true;
    const FloatingCutoutDataImp& data = item->data();
    // Calls the base class's version by name, so that an override in a derived class isn't run.
    Applicator::beginStroke(data.mutableDocument(), view, data.strokePoint);
    const bool finished = castShadow(*item, view, surfaces, where);
    // castShadow runs no other stages than these two, so only they have a stroke to end.
    for (PipelineTool* stage :
         {static_cast<PipelineTool*>(fog.get()), static_cast<PipelineTool*>(grain.get())})
        if (stage) stage->endStroke();
    return finished;
}

namespace {

// Out of the picture while another one takes its place: that one's shadow would fall on it.
class OutOfSight {
public:
    OutOfSight(CFloatingCutoutImp& in, const Zuv::Handle<CFloatingCutoutItemImp>& which)
        : wasVisible(which->isVisible()), placed(in), item(which) {
        item->setVisible(false);
        // The visibility alone changes nothing that is already composed; the tiles under the item
        // must be composed without it.
        OutdateCutouts(item->data().mutableDocument(), {item});
    }
    ~OutOfSight() {
        item->setVisible(wasVisible);
        // An item that was removed meanwhile has no parent group, and there is nothing to repaint
        // for it.
        if (item->parentGroup()) placed.invalidateCutouts({item});  // it stays
    }
    OutOfSight(const OutOfSight&) = delete;
    OutOfSight& operator=(const OutOfSight&) = delete;

    const bool wasVisible;

private:
    CFloatingCutoutImp& placed;
    const Zuv::Handle<CFloatingCutoutItemImp> item;
};

// Where its own stroke began, with none of the keys that were held then.
StrokePoint startOf(const CFloatingCutoutItemImp& item) {
    StrokePoint point = item.data().strokePoint;
    point.flags = 0;
    return point;
}

// The cutout's applicator with the stages that it was placed with, for as long as the tools are those.
Zuv::Handle<Cutout> withItsStages(const Zuv::Handle<Cutout>& cutout, CFloatingCutoutItemImp& item) {
    // Makes the item's tools the current ones, which the calls below then fetch. The caller must
    // hold a ToolsKept, or the user would be left with the tools of the cutout.
    LoadToolsOfCutout(item.style());
    cutout->setMatteTool(GetCurrentMattingTool());
    cutout->setFogTool(GetCurrentFogTool());
    cutout->setRecolourTool(GetCurrentRecolourTool());
    cutout->setGrainTool(GetCurrentGrainTool());
    return cutout;
}

}  // namespace

// Gets the tools of a placed cutout with its locks already begun at its own starting point, on the
// picture as it was before the later cutouts. A style without the matte field keeps what
// ToolsOfCutout gave, and one without locks gets none.
CutoutTools ToolsOfPlacedCutout(CFloatingCutoutItemImp& item) {
    CutoutTools tools = ToolsOfCutout(item.style());
    if (!(item.style().activeFields & MatteField)) return tools;
    tools.locks = nullptr;
    if (item.style().toolState().lockMask == 0) return tools;
    const ToolsKept kept;
    LoadToolsOfCutout(item.style());
    tools.locks = GetCurrentMattingTool();
    const PixelPoint start = item.data().startPixel();
    VumoDocument& document = item.data().mutableDocument();
    const WithoutCutouts before(document, CutoutsSinceStrokeOf(item, start));
    // Without an active view, the buffers that beginStroke needs may not be there yet.
    if (!GetActiveView()) EnsureDocumentBuffers(document.paintingState);
    tools.locks->beginStroke(start.x, start.y, document);
    document.paintingState.depthBitmap();  // has all of it composed, before they show again
    // Tells the caller not to begin the locks again, which would happen on the present picture.
    tools.haveLocksBegun = true;
    return tools;
}

namespace {

// Places the new cutout next to the hidden old one and then removes one of the two: the old one if
// the new is complete, the new one if the user stopped. `hidden` must belong to `old`, since it
// knows whether that was visible.
Zuv::Handle<CFloatingCutoutItem> placeInsteadOf(const Zuv::Handle<CFloatingCutoutItemImp>& old,
                                                const OutOfSight& hidden, Cutout& cutout,
                                                const std::wstring& path, const SurfaceFrame& frame,
                                                VumoViewBase& view) {
    VumoDocument& document = old->data().mutableDocument();
    CFloatingCutoutImp& placed = *PlacedCutouts(document);
    // `replaced` is left out on purpose of this order: place() then adds even a stopped cutout,
    // which is removed below. `previous` hands on the order and the material.
    const auto now =
        cutout.place(document, view, frame, {.path = path, .visible = hidden.wasVisible, .previous = old});
    const bool whole = now && !UserCancelled();
    const Zuv::Handle<CFloatingCutoutItem> gone = whole ? old : now;
    if (gone) {
        placed.removeCutout(gone, false);
        placed.invalidateCutouts({gone});
    }
    return whole ? now : Zuv::Handle<CFloatingCutoutItem>(old);
}

}  // namespace

Zuv::Handle<CFloatingCutoutItem> PlaceInstead(Cutout& cutout, const Zuv::Handle<CFloatingCutoutItemImp>& old,
                                              const std::wstring& path, const SurfaceFrame& frame,
                                              VumoViewBase& view) {
    // Lives until the exchange is over. Its destructor shows the old cutout again if that one
    // stays.
    const OutOfSight hidden(*PlacedCutouts(old->data().mutableDocument()), old);
    return placeInsteadOf(old, hidden, cutout, path, frame, view);
}

// Draws the cutout anew at another frame with its own settings and tools. Without a source it
// can't be drawn, and the item comes back unchanged.
Zuv::Handle<CFloatingCutoutItem> MoveCutout(const Zuv::Handle<CFloatingCutoutItemImp>& item,
                                            const SurfaceFrame& frame, VumoViewBase& view) {
    VumoDocument& document = item->data().mutableDocument();
    CFloatingCutoutImp* const placed = PlacedCutouts(document);
    if (!placed || !item->source) return item;
    const ToolsKept tools;
    const auto cutout = withItsStages(Cutout::createFor(*item), *item);
    const CancellableWork work;
    // Must come before beginAgain, so that the stages don't find the cutout itself in the picture.
    // It goes before the tools are put back, as the last one made is the first to end.
    const OutOfSight old(*placed, item);
    cutout->beginAgain(*item, view, startOf(*item));
    const auto result = placeInsteadOf(item, old, *cutout, item->path(), frame, view);
    cutout->endStroke(document, view);
    return result;
}

// Draws a cutout with other settings in its old place in the list. Unlike MoveCutout, it leaves
// the exchange to place(), which swaps the items or, when stopped, takes the new one back and
// returns the old one.
Zuv::Handle<CFloatingCutoutItem> RenderCutoutAgain(const Zuv::Handle<CFloatingCutoutItemImp>& item,
                                                   const CutoutSettings& settings, const SurfaceFrame& frame,
                                                   VumoViewBase& view, std::optional<PixelPoint> movedStart) {
    VumoDocument& document = item->data().mutableDocument();
    CFloatingCutoutImp* const placed = PlacedCutouts(document);
    if (!placed || !item->source) return item;
    Zuv::Handle<CFloatingCutoutItem> result = item;
    {
        const OutOfSight old(*placed, item);
        const ToolsKept tools;
        CutoutSettings now = settings;
        // Whether it casts a shadow is the item's own matter; the value in the given settings is
        // ignored.
        now.shadows = item->castsShadow();
        const auto cutout = withItsStages(Cutout::createFor(item->source, now, item->isText), *item);
        StrokePoint start = startOf(*item);
        if (movedStart) start.x = movedStart->x, start.y = movedStart->y;
        cutout->beginAgain(*item, view, start);
        // The item is given twice: as the previous one, for its order and material, and as the one
        // to replace.
        result = cutout->place(document, view, frame, {item->path(), old.wasVisible, item, item});
        cutout->endStroke(document, view);
    }
    // Stands outside the block, because only there are the user's own tools current again.
    ShowCurrentApplicator();
    return result;
}

bool RecastCutoutShadow(const Zuv::Handle<CFloatingCutoutItemImp>& item, VumoViewBase& view,
                        LitSurfaces& surfaces, const TileChoice& where) {
    const auto cutout = Cutout::createFor(*item);
    const ToolState& tools = item->style().toolState();
    // Only these two stages change a shadow, so without them the cutout can cast it without any
    // tools of its own.
    if (tools.fogMode == 0 && tools.grainMode == 0)  // most have none, and loading takes long
        return cutout->recastShadow(item, view, surfaces, where);
    const ToolsKept kept;
    return withItsStages(cutout, *item)->recastShadow(item, view, surfaces, where);
}

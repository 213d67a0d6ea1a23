// Puts the cutouts of a drag down, one after the other.
#include <algorithm>

#include "toolkit/progress.h"
#include "tvlmain/cutout/commonplane.h"
#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/cutoutloading.h"
#include "tvlmain/cutout/cutoutplacement.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/document/surfacequeries.h"
#include "tvlmain/multicutout/cutoutpositions.h"
#include "tvlmain/multicutout/multicutout.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/toolskept.h"
#include "tvlmain/toolboxstate.h"
#include "tvlmain/tools.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

using Zuv::Vector;
using Placement = Zuv::NonUniformTransform<3>;

namespace {

enum Message : std::uint32_t { PlacingAll = 10308, GoOnPlacing = 10409 };

// Only the axes, without the origin, so it turns and scales around zero.
Placement axesOf(const SurfaceFrame& frame) { return Placement::makeFromRows(frame.u, frame.v, frame.w); }
Zuv::UniformTransform<3> moveBy(const Vector<3>& way) {
    return Zuv::UniformTransform<3>::makeTranslation(way);
}

}  // namespace

// With the tools that belong to each cutout. The user's own come back at the end.
class MultiCutout::Placing {
public:
    // The group is chosen once for the whole drag. Asked again after the first cutout, groupFor
    // could find the new group taken and give the next number.
    Placing(MultiCutout& itsTool, VumoDocument& in, VumoViewBase& itsView)
        : tool(itsTool), document(in), view(itsView), group(tool.groupFor(in)) {}

    // False when the user has had enough.
    bool place(std::size_t source, const SurfaceFrame& frame) {
        const Loaded& loaded = tool.load(tool.drag_->sources, source, document);
        // A cutout without a source is passed over and counts as done, so that the others still
        // get their turn.
        if (!loaded.cutout.source) return true;
        takeTools(loaded, source);
        for (;;) {
            // The locks have begun with the drag. Where that was, one of the others may stand now.
            cutout->setMatteTool(nullptr);
            cutout->beginStroke(document, view, {tool.drag_->start.x, tool.drag_->start.y});
            cutout->setMatteTool(tool.matte);
            const auto item = cutout->place(
                document, view, InPlaneOfCutoutBelow(document, cutout->source(), cutout->settings(), frame),
                {.path = group});
            cutout->endStroke(document, view);
            if (!UserCancelled()) {
                if (item) placed.insert(item);
                return true;
            }
            if (item) PlacedCutouts(document)->removeCutout(item, false);  // is there only in part
            if (!UserDialogue::current().alertMessage(GoOnPlacing, AlertKind::CautionWithCancel))
                return false;
            // Otherwise the next try, which is for the same cutout and frame, would count as
            // cancelled at once.
            ClearUserCancel();
        }
    }

    // Holds only cutouts that were finished; one that was cancelled halfway is removed and never
    // gets in. placeAll returns it.
    CutoutSet placed;

private:
    void takeTools(const Loaded& loaded, std::size_t source) {
        // The same source twice in a row keeps its tools and its Cutout: five copies of one style
        // load them once.
        if (loaded.from == toolsOf) return;
        if (toolsOf) tools.putBack();  // a style may hold only some of them
        const CutoutSources& sources = tool.drag_->sources;
        // The user's own stay. Each cutout remembers the tools as they are now, to be drawn again with them.
        const std::uint32_t own = tool.settings_.overrideColour
                                      ? MatteField | ColourField | GrainField | FogField | BlendField
                                      : MatteField;
        LoadToolsOfCutout(sources.placed.empty() ? *sources.styles[source] : sources.placed[source]->style(),
                          own);
        toolsOf = loaded.from;
        CutoutSettings settings = loaded.cutout.settings;
        // A placed cutout is asked itself whether it casts a shadow, whatever the settings copied
        // from it say; a style's settings stay as they are.
        if (!sources.placed.empty()) settings.shadows = sources.placed[source]->castsShadow();
        cutout = Cutout::createFor(loaded.cutout.source, settings, loaded.cutout.isText);
        if (tool.settings_.overrideColour) {
            // From the copy made before the first cutout's tools were loaded, so it is the user's
            // value and not that of a cutout.
            Toolbox().cutoutOpacity = user.cutoutOpacity;
            cutout->setRecolourTool(tool.recolour);
            cutout->setGrainTool(tool.grain);
            cutout->setFogTool(tool.fog);
        } else {
            // The current tools are those that LoadToolsOfCutout has just set, so this has to come
            // after it.
            cutout->setRecolourTool(GetCurrentRecolourTool());
            cutout->setGrainTool(GetCurrentGrainTool());
            cutout->setFogTool(GetCurrentFogTool());
        }
    }

    MultiCutout& tool;
    VumoDocument& document;
    VumoViewBase& view;
    const std::wstring group;
    // A copy and not a reference, since the toolbox changes with each cutout whose tools are
    // loaded.
    const ToolboxState user = Toolbox();
    const ToolsKept tools;
    // Empty until the first tools are taken; then there is nothing to put back yet.
    Zuv::Handle<Zuv::Handlable> toolsOf;
    Zuv::Handle<Cutout> cutout;
};

std::wstring MultiCutout::groupFor(const VumoDocument& document) const {
    // An empty path means no group.
    if (!settings_.group) return {};
    if (!settings_.newGroup || settings_.mode == MultiCutoutSettings::Single) return settings_.targetGroup;
    // Takes the first free number, gaps included: with "Trees 1" and "Trees 3" there, it gives
    // "Trees 2". A single cutout never comes here, as a number is only for lines and grids.
    for (int number = 1;; ++number) {
        const std::wstring path = settings_.targetGroup + L" " + std::to_wstring(number);
        if (!PlacedCutouts(document)->root().findGroup(path)) return path;
    }
}

// Where a copy of a placed cutout stands: as that does on its surface, but turned as the reference is.
SurfaceFrame MultiCutout::frameFor(const VumoDocument& document, const SurfaceFrame& own, double offset,
                                   const Target& at) const {
    // First the point that lies the offset back along the normal goes to zero: with origin (4, 0,
    // 2), normal (0, 0, 1) and 2 units of offset, that is (4, 0, 0). There its own axes are
    // divided out and those of the reference put in, and only then does it move to the target,
    // likewise set back by the offset. Any other order would turn it around a far point and shift
    // it. For the reference itself the axes cancel out, and it only moves.
    const double raised = offset / MillimetresPerWorldUnit(document.camera);
    Placement move(moveBy(own.normal * raised - ToVector(own.origin)));
    move.postDivide(axesOf(own));
    move.postMultiply(axesOf(drag_->reference));
    move.postMultiply(moveBy(ToVector(at.point) - at.normal * raised));
    return TransformCutoutPlacement(own, move);
}

CutoutSet MultiCutout::placeAll(VumoDocument& document, VumoViewBase& view, const Target& end) {
    static Zuv::QuickRandom chance(0);  // of the whole run
    // A single cutout can come without an anchor; then both ends are the same point.
    const auto positions =
        CutoutPositions(settings_, drag_->anchor.value_or(end).point, end.point, end.normal, &chance);
    const CutoutSources& sources = drag_->sources;
    const WaitCursorShown waiting;
    const ProgressLevel level(PlacingAll);
    ProgressRange range;
    PlacedCutouts(document)->deselectAll();
    Placing placing(*this, document, view);
    const auto placeOne = [&](const Target& at) {
        if (settings_.movesSelection()) {
            // All go the way of the first.
            const CFloatingCutoutItemImp& first = *sources.placed.front();
            const SurfaceFrame &from = first.data().frame,
                               to = frameFor(document, from, first.settings.offset, at);
            // Only the origins are shifted, so the selection keeps its shape. If the first goes
            // from (0, 0, 0) to (5, 0, 0), the one at (2, 1, 0) gets its copy at (7, 1, 0). The
            // frames are read from the selected cutouts and not from the copies, so each position
            // starts from the same arrangement.
            for (std::size_t i = 0; i < sources.count(); ++i) {
                SurfaceFrame frame = sources.placed[i]->data().frame;
                frame.origin += to.origin - from.origin;
                if (!placing.place(i, frame)) return false;
            }
            return true;
        }
        const std::size_t source = nextSource(sources);
        SurfaceFrame frame = drag_->reference;
        if (settings_.usesStyles()) {
            // Each stands as its own style has it.
            const StyledCutout& cutout = load(sources, source, document).cutout;
            // The turn is reckoned where the mouse was pressed, for all of a row alike; the place
            // and the normal are then set for this one.
            TurnFrameOnSurface(frame, document, drag_->start, cutout.settings.frameOptions(), cutout.isText);
            frame.origin = at.point;
            frame.normal = at.normal;
        } else {
            const CFloatingCutoutItemImp& item = *sources.placed[source];
            frame = frameFor(document, item.data().frame, item.settings.offset, at);
        }
        const bool goesOn = placing.place(source, frame);
        // Moves on even if the user stopped. turn outlives the drag, so the next stroke and the
        // preview go on from it. With a single source there is no order to make, and it stays 0.
        turn = sources.count() < 2
                   ? 0
                   : Zuv::ScatteredOrder(std::uint32_t(sources.count()), std::uint32_t(source)).next();
        return goesOn;
    };
    for (std::size_t i = 0; i < positions.size(); ++i) {
        // Gives the share that is reached when this position is done: with 4 positions 0.25, 0.5,
        // 0.75 and 1.
        range.step(double(i + 1) / double(positions.size()));
        // Stopping ends the row, but the cutouts that already stand remain.
        if (!placeOne({positions[i], end.normal})) break;
    }
    if (!settings_.movesSelection()) return placing.placed;
    // The next drag takes the same ones, and not all that stand there now.
    PlacedCutouts(document)->deselectAll();
    for (const auto& cutout : sources.placed) cutout->setSelected(true);
    DocumentChanged(document, Changed::Cutouts);
    return placing.placed;
}

/*
 * Builds the table of the texture panel's controls. A row ties a control id to functions that read
 * its value from the panel's settings and write a new one back, and to conditions for when it
 * shows or can be used. The functions take the panel as an argument, so one table serves without
 * holding any state. Edits that change how an image lies go through lay, layBy or scaleBy, which
 * forget the placement first; other edits leave it alone. Buttons that pick something from the
 * picture get their state from the pickers, not from the settings.
 */
#include <cmath>

#include "tessavel/documentwindow/frontdocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/recordrows.h"
#include "tessavel/tools/texture/settexture.h"
#include "tvlmain/texture/texturetable.h"
#include "zuvcore/rounding.h"
#include "zuvcore/units.h"

namespace {

using Row = ControlRow<SetTexture>;
using Rows = RecordRows<SetTexture>;
using Settings = TextureSettings;

// What changes how an image lies: the next stroke places it anew.
template <auto Member, class Value>
void lay(SetTexture& panel, Value value) {
    // The placement goes first, so that whatever the change sets off no longer finds the old one.
    panel.settings.forgetPlacement();
    change<Member>(panel, value);
}
// For values that are set through a method of the settings instead of a plain field. Here change
// isn't involved, so apply has to be called by hand, after the setter.
template <void (CSetTexture::*Set)(bool)>
void layBy(SetTexture& panel, bool on) {
    panel.settings.forgetPlacement();
    (panel.settings.*Set)(on);
    panel.apply();
}
template <auto Member, void (CSetTexture::*Set)(double)>
void scaleBy(SetTexture& panel, double scale) {
    // The field hands back a number cut to three decimals. A scale of 0.33333 comes back as 0.333,
    // both round to 333, and nothing happens: the exact scale and the placement stay. With 0.334
    // it is 334 against 333, and the new scale is set. Without this test, merely leaving the field
    // could lose both.
    constexpr double shownSteps = 1000;
    if (std::round(scale * shownSteps) == std::round(valueOf<Member>(panel) * shownSteps)) return;
    panel.settings.forgetPlacement();
    (panel.settings.*Set)(scale);
    panel.apply();
}

template <int... types>
bool isOneOf(SetTexture& panel) {
    // Expands to one comparison for each code, joined by "or": with Image and CubeMap it is type
    // == Image || type == CubeMap.
    return ((panel.settings.texture.type == types) || ...);
}
bool isImage(SetTexture& panel) { return isOneOf<Settings::Image>(panel); }
bool liesOnSurfaces(SetTexture& panel) { return !panel.settings.texture.isFlat(); }
// At a captureDist of 0 there are no ripples, so their size has no effect. It is also locked as
// long as something is being picked.
bool hasRipplesToSize(SetTexture& panel) {
    return panel.settings.texture.captureDist > 0 && !panel.isPicking();
}
bool canBeSized(SetTexture& panel) { return liesOnSurfaces(panel) && !panel.isPicking(); }
bool hasThreshold(SetTexture& panel) { return panel.settings.texture.threshold; }

template <auto Member>
int degrees(SetTexture& panel) {
    // Rounded to whole degrees for the integer fields. The setter of the image's angle compares
    // with this same rounded value.
    return Zuv::RoundToPixel(valueOf<Member>(panel).degrees());
}

// In the order of their lists.
constexpr int types[] = {Settings::Image, Settings::Noise, Settings::PlaneNoise, Settings::Captured,
                         Settings::CubeMap};
// The position in the array is the item's number in the list, less one. A new mode has to go in at
// the same place in both.
constexpr int modes[] = {Settings::TwoD,    Settings::StretchedTwoD, Settings::Front,      Settings::Tangent,
                         Settings::Wrapped, Settings::Autoplane,     Settings::Autowrapped};

// A list counts from 1, the array from 0. Front is at index 2 of modes, so it shows as item 3, and
// choosing item 3 stores Codes[2]. A value that isn't in Codes gives one more than the last item.
// The setter does not check the item, which must lie between 1 and the size of Codes. Codes is
// taken by reference, so the array needs static storage.
template <auto Member, const auto& Codes>
Row codes(int id) {
    return Row::list(
        id,
        [](SetTexture& panel) {
            return int(std::ranges::find(Codes, valueOf<Member>(panel)) - std::begin(Codes)) + 1;
        },
        [](SetTexture& panel, int item) { lay<Member>(panel, Codes[item - 1]); });
}

Zuv::Plane shownPlane(SetTexture& panel) {
    const Zuv::Vector<3> normal = valueOf<&Settings::planeNormal>(panel);
    const Zuv::Vector<3> to =
        normal * (valueOf<&Settings::planeOffset>(panel) / Zuv::MillimetresPerUnit(FrontDisplayUnit()));
    return {normal, {to.x, to.y, to.z}};
}
// The way back from shownPlane: an offset of 2 units of 25.4 millimetres is stored as 50.8.
void setPlane(SetTexture& panel, const Zuv::Plane& plane) {
    const Zuv::Vector<3>& normal = plane.normal();
    // A normal without length, or with one that isn't finite, gives no direction. It is turned
    // away before anything is written, so the old plane stays whole.
    if (!std::isfinite(normal.length()) || !(normal.length() > 0)) return;
    // Written straight into the settings, ahead of the offset, so that the one change below comes
    // when both halves of the plane are new.
    panel.settings.texture.planeNormal = normal;
    const double offset = plane.offset() * Zuv::MillimetresPerUnit(FrontDisplayUnit());
    // Kept within the farthest plane on either side, however far off the plane was entered.
    change<&Settings::planeOffset>(panel, std::clamp(offset, -FarthestTexturePlane, FarthestTexturePlane));
}

// A cube's file name shows as it is stored; an image's goes through the clone source, which
// decides what to show for it.
std::wstring shownFile(SetTexture& panel) {
    return panel.settings.takesCube()
               ? valueOf<&Settings::cubeFilename>(panel)
               : panel.settings.cloned().shownPath(valueOf<&Settings::filename>(panel));
}

// The value the control sends is ignored. The picker itself knows whether it runs, and toggle
// turns that round, so the button can't get out of step with it.
template <auto Picker>
Row pickButton(int id) {
    return Row::check(
        id, [](SetTexture& panel) { return (panel.*Picker).isPicking(); },
        [](SetTexture& panel, bool) { (panel.*Picker).toggle(); });
}

// Its slider goes from and to.
template <auto Member>
Row fine(int id, double from, double to, SliderScale scale = SliderScale::Linear) {
    // The limits for typing come from the table of settings, those of the slider from the caller.
    // A slider may therefore cover less than the value can take.
    constexpr FieldRange limits = LimitsOf<Member>(TextureTable);
    return Rows::decimal<Member>(id, FieldRange{limits.minimum, limits.maximum, from, to, scale, 2, 2});
}
// A logarithmic slider from 0.001 to 1000 has 1 at its middle, with three powers of ten to either
// side, so shrinking and enlarging get equal room.
template <auto Member>
consteval FieldRange anyScale() {
    return LimitsOf<Member>(TextureTable, 0.001, 1000, SliderScale::Logarithmic, 3, 3);
}

// While it is picked, the button ends that. Between the two levels of brightness one can change over.
bool canToggle(SetTexture& panel, TexturePicks::Sample what) {
    using enum TexturePicks::Sample;
    // With nothing picked, a pick can begin if a document view is in front. While Dark is picked,
    // the buttons for Dark and Light both work, but those for Plane, Axis and Handles are
    // disabled.
    const TexturePicks& picks = panel.picks;
    if (!panel.isPicking()) return TheApp().frontDocumentView();
    return what == Dark || what == Light ? picks.isPicking(Dark) || picks.isPicking(Light)
                                         : picks.isPicking(what);
}
// The functions hold a copy of what, since they live on in the table long after this call has
// returned.
Row pickButton(int id, TexturePicks::Sample what) {
    return Row::check(
               id, [what](SetTexture& p) { return p.picks.isPicking(what); },
               [what](SetTexture& p, bool) { p.picks.toggle(what); })
        .enabledWhen([what](SetTexture& p) { return canToggle(p, what); });
}

}  // namespace

// The table is made at the first call and kept for good, which is why a span of it can be handed
// out. Nothing in it may refer to one particular panel.
std::span<const Row> SetTexture::controlRows() {
    static const Row rows[] = {
        codes<&Settings::type, types>(1),
        Rows::check<&Settings::threshold>(2),
        Row::preview(3, &SetTexture::apply),

        Row::plain(4),
        Row::plain(700).shownWhen(hasThreshold),
        Row::check(
            701, [](SetTexture& p) { return !valueOf<&Settings::threshCurrent>(p); },
            [](SetTexture& p, bool on) { change<&Settings::threshCurrent>(p, !on); }),
        fine<&Settings::thresholdSoft>(702, 0, 1),
        fine<&Settings::dark>(703, -0.25, 1.25),
        fine<&Settings::light>(704, -0.25, 1.25),

        pickButton(705, TexturePicks::Sample::Dark),
        pickButton(706, TexturePicks::Sample::Light),

        Row::plain(500).shownWhen(isOneOf<Settings::Image, Settings::CubeMap>),
        Row::fileName(501, shownFile),

        pickButton<&SetTexture::clonePicker>(502).enabledWhen(
            [](SetTexture& p) { return TheApp().frontDocumentView() && isImage(p) && liesOnSurfaces(p); }),

        Row::plain(100).shownWhen(isOneOf<Settings::Captured>),
        pickButton<&SetTexture::reflectionPicker>(101).enabledWhen(
            [](SetTexture&) { return bool(TheApp().frontDocumentView()); }),
        fine<&Settings::captureNoise>(102, 1, 10).enabledWhen(hasRipplesToSize),
        Row::plain(103).enabledWhen(hasRipplesToSize),
        fine<&Settings::captureDist>(104, 0, 1),
        Row::plain(105).enabledWhen([](SetTexture& p) { return !p.settings.captured().isEmpty(); }),
        Row::plain(106).enabledWhen([](SetTexture& p) { return p.settings.isCaptureSaved(); }),

        Row::plain(600).shownWhen(isImage),
        codes<&Settings::mode, modes>(601),
        Row::decimal(602, anyScale<&Settings::hScale>(), valueOf<&Settings::hScale>,
                     scaleBy<&Settings::hScale, &CSetTexture::setHScale>),
        Row::decimal(603, anyScale<&Settings::vScale>(), valueOf<&Settings::vScale>,
                     scaleBy<&Settings::vScale, &CSetTexture::setVScale>),
        Row::check(604, valueOf<&Settings::repeatX>, lay<&Settings::repeatX, bool>),
        Row::check(605, valueOf<&Settings::reflectX>, layBy<&CSetTexture::setReflectX>),
        Row::check(608, valueOf<&Settings::repeatY>, lay<&Settings::repeatY, bool>),
        Row::check(609, valueOf<&Settings::reflectY>, layBy<&CSetTexture::setReflectY>),
        Row::check(610, valueOf<&Settings::tiled>, layBy<&CSetTexture::setTiled>),
        Row::check(
            611, [](SetTexture& p) { return p.settings.previewsOutline; },
            [](SetTexture& p, bool on) { p.settings.previewsOutline = on; }),
        Row::make<Point2Control, Zuv::Point<2>>(
            612, [] { return std::make_unique<Point2Control>(); }, &Point2Control::setValue,
            &Point2Control::getValue,
            [](SetTexture& p) {
                return Zuv::Point<2>{valueOf<&Settings::hookX>(p), valueOf<&Settings::hookY>(p)};
            },
            [](SetTexture& p, const Zuv::Point<2>& hook) {
                // Only the second coordinate goes through lay. By then the first is already in
                // place, so moving the point makes one change and not two, the first with a mixed
                // point. Both are brought to the nearest value their table rows allow.
                p.settings.texture.hookX = float(RowOf<&Settings::hookX>(TextureTable).nearest(hook.x));
                lay<&Settings::hookY>(p, RowOf<&Settings::hookY>(TextureTable).nearest(hook.y));
            }),
        Row::integer(613, Turning(), degrees<&Settings::angle>,
                     [](SetTexture& p, int angle) {
                         // At 30.4 degrees the field shows 30. When it sends 30 back, nothing is
                         // set, and the fraction and the placement are kept.
                         if (angle != degrees<&Settings::angle>(p))
                             lay<&Settings::angle>(p, Zuv::Angle::fromDegrees(angle));
                     }),
        Row::check(
            607, [](SetTexture& p) { return p.picks.areShown(); },
            [](SetTexture& p, bool) { p.picks.toggle(TexturePicks::Sample::Handles); })
            .enabledWhen([](SetTexture& p) { return p.picks.canShowHandles(); }),
        Row::plain(614).enabledWhen(canBeSized),
        Row::list(
            615, [](SetTexture& p) { return valueOf<&Settings::measure>(p) + 1; },
            [](SetTexture& p, int item) { lay<&Settings::measure>(p, item - 1); })
            .enabledWhen(canBeSized),
        Row::make<DistanceControl, double>(
            617, [] { return std::make_unique<DistanceControl>(); },
            [](DistanceControl& field, double millimetres) {
                // The unit is set anew with each value, because a document with another unit may
                // have come to the front. The value itself stays in millimetres.
                field.setUnit(FrontDisplayUnit());
                field.setValue(millimetres);
            },
            &DistanceControl::getValue, valueOf<&Settings::size>,
            [](SetTexture& p, double size) {
                lay<&Settings::size>(p, RowOf<&Settings::size>(TextureTable).nearest(size));
            })
            .enabledWhen(canBeSized),
        Row::text(
            618, [](SetTexture&) { return FrontLengthSymbol(); }, [](SetTexture&, const std::wstring&) {}),
        Row::check(619, valueOf<&Settings::linkScales>,
                   [](SetTexture& p, bool on) { p.settings.texture.linkScales = on; }),
        Row::check(620, valueOf<&Settings::hookFloat>, lay<&Settings::hookFloat, bool>),

        Row::plain(400).shownWhen(isOneOf<Settings::CubeMap>),
        Row::vector(401, true, valueOf<&Settings::cubeAxis>,
                    [](SetTexture& p, const Zuv::Vector<3>& axis) {
                        // The axis is stored with length 1: (0, 0, 5) becomes (0, 0, 1). A zero
                        // vector can't be brought to that length, nor can one whose length isn't
                        // finite, so these leave the old axis as it was.
                        const double length = axis.length();
                        if (std::isfinite(length) && length > 0)
                            change<&Settings::cubeAxis>(p, axis * (1 / length));
                    }),
        pickButton(402, TexturePicks::Sample::Axis),
        Row::integer(403, Turning(), degrees<&Settings::cubeAngle>,
                     [](SetTexture& p, int angle) {
                         // Through change and not lay: turning the cube map doesn't touch the
                         // placement of an image.
                         change<&Settings::cubeAngle>(p, Zuv::Angle::fromDegrees(angle));
                     }),

        Row::plain(200).shownWhen(isOneOf<Settings::Noise, Settings::PlaneNoise>),
        Rows::decimal<&Settings::scale>(201, anyScale<&Settings::scale>()),
        fine<&Settings::bias>(202, 0, 1),
        Rows::check<&Settings::invert>(203),
        fine<&Settings::complexity>(204, 0, 2),

        Row::plain(300).shownWhen(isOneOf<Settings::PlaneNoise>),
        Row::make<PlaneControl, Zuv::Plane>(
            301, [] { return std::make_unique<PlaneControl>(); }, &PlaneControl::setValue,
            &PlaneControl::getValue, shownPlane, setPlane),
        pickButton(305, TexturePicks::Sample::Plane),
        fine<&Settings::frequency>(302, 0, 8, SliderScale::SquareRoot),
        fine<&Settings::amplitude>(303, 0, 4, SliderScale::SquareRoot),
        Rows::check<&Settings::symmetric>(304),
    };
    return rows;
}

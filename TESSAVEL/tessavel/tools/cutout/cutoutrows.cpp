/*
 * Builds the tables of control rows through which the toolbar and the pane of the cutout tool show
 * and change its settings. A row ties a control id to a function that reads a value from the panel
 * and, where the value can be changed, one that writes it, plus conditions for showing or enabling
 * it. Writers made with share or call change the settings first and then run the panel's apply(),
 * so that the tool takes them up. The panel is handed to these functions as an argument, never
 * kept in a row, which lets the tables be static. Text still being typed is fetched separately, by
 * takeTextBeingTyped().
 */
#include <algorithm>

#include "tessavel/documentwindow/frontdocument.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/recordrows.h"
#include "tessavel/web/modelwarehouse.h"
#include "tvlmain/cutout/cutouttable.h"
#include "zuvcore/rounding.h"
#include "zuvcore/units.h"

using namespace Platform;

namespace {

using Row = ControlRow<SetCutout>;
using Rows = RecordRows<SetCutout>;
using Settings = CutoutSettings;

// The member is a template argument, so an instance is a plain function that can itself serve as a
// row's writer. Value is spelled out where the function is handed over and deduced where it is
// called.
template <auto Member, class Value>
void share(SetCutout& panel, Value value) {
    panel.settings.setShared(Member, value);
    panel.apply();
}
// Set is a method of CSetCutout. One like setText returns early when nothing changes, but apply()
// runs even then.
template <auto Set, class Value>
void call(SetCutout& panel, Value value) {
    (panel.settings.*Set)(value);
    panel.apply();
}

// ---- What is placed

bool isText(SetCutout& p) { return p.settings.isText; }
bool isFile(SetCutout& p) { return !isText(p); }
// True for some texts as well: setThickness marks a text as 3D as soon as its thickness isn't
// zero.
bool is3D(SetCutout& p) { return p.settings.current().sourceInfo.is3D; }
bool isFlat(SetCutout& p) { return !is3D(p); }
// Leaves out texts with a thickness, which are 3D but come from no file.
bool isModelFile(SetCutout& p) { return is3D(p) && isFile(p); }
// A silhouette has but one material.
bool hasMaterials(SetCutout& p) {
    return isModelFile(p) && p.settings.current().cutoutStyle != CutoutSettings::Outline;
}
bool knowsOwnSize(SetCutout& p) { return p.settings.current().sourceInfo.kind != CutoutSourceInfo::Unknown; }
template <int style>
bool hasStyle(SetCutout& p) {
    return p.settings.current().cutoutStyle == style;
}

// ---- Lengths

Row unit(int id) {
    // The writer is empty because this text merely names the unit of a length.
    return Row::text(
        id, [](SetCutout&) { return FrontLengthSymbol(); }, [](SetCutout&, const std::wstring&) {});
}
// Lengths pass through here in millimetres. The display unit is asked for whenever a value is
// shown, not once when the field is made, so an existing field follows a change of unit.
template <class Set>
Row length(int id, double (*get)(SetCutout&), Set set) {
    return Row::make<DistanceControl, double>(
        id, [] { return std::make_unique<DistanceControl>(); },
        [](DistanceControl& field, double millimetres) {
            field.setUnit(FrontDisplayUnit());
            field.setValue(millimetres);
        },
        &DistanceControl::getValue, get, set);
}

bool hasOwnSize(SetCutout& p) { return p.settings.current().measure == Settings::OwnSize; }
bool hasChosenSize(SetCutout& p) { return !hasOwnSize(p); }

// Lists that leave out Depth and Unit end with the own size all the same.
Row measures(int id, int last, bool (*condition)(SetCutout&)) {
    // List items count from 1 and measures from 0, so measure 0 is item 1. The cap at last serves
    // the short lists: with three items, a measure of 4 gives min(5, 3) and so selects item 3.
    return Row::list(
               id, [last](SetCutout& p) { return std::min(p.settings.current().measure + 1, last); },
               [last](SetCutout& p, int item) {
                   // Lists of three and five items end with the own size; in those of two and four
                   // the last item is an ordinary measure. Item 3 of three therefore stores
                   // OwnSize, but item 3 of four stores measure 2.
                   const bool isOwn = item == last && (last == 3 || last == 5);
                   call<&CSetCutout::setMeasure>(p, isOwn ? int(Settings::OwnSize) : item - 1);
               })
        .shownWhen(condition);
}

// ---- Form

// Smaller and larger ones come from linked scales and from styles.
constexpr FieldRange scaleRange{0.01, 100, 0.01, 100, SliderScale::Logarithmic, 2, 2};

// Goes through setScale because one entry may have to change the two other scales too, when they
// are linked.
template <auto Member>
Row scale(int id) {
    return Row::decimal(id, scaleRange, valueOf<Member>, [](SetCutout& p, double value) {
        p.settings.setScale(Member, value);
        p.apply();
    });
}
// Goes through setReflected because the hook has to be mirrored along with the flag.
template <auto Member>
Row reflection(int id) {
    return Row::check(id, valueOf<Member>, [](SetCutout& p, bool on) {
        p.settings.setReflected(Member, on);
        p.apply();
    });
}
// Shows whole degrees. Reading leaves the stored angle alone, so a fraction in it lasts until a
// new value is entered.
template <auto Member>
int degrees(SetCutout& p) {
    return Zuv::RoundToPixel((p.settings.current().*Member).degrees());
}
template <auto Member>
void turn(SetCutout& p, int value) {
    change<Member>(p, Zuv::Angle::fromDegrees(value));
}

// ---- The hook

constexpr int flatHooks[] = {int(HookType::Top),        int(HookType::Bottom),      int(HookType::Left),
                             int(HookType::Right),      int(HookType::TopLeft),     int(HookType::TopRight),
                             int(HookType::BottomLeft), int(HookType::BottomRight), int(HookType::Centre)};
// The order here is the order of the list's items: TopFace is item 1 and BoxCentre item 7.
constexpr int modelHooks[] = {TopFace, BottomFace, LeftFace, RightFace, FrontFace, BackFace, BoxCentre};

// Serves both lists of places. A hook type that isn't among Places makes find() return the end,
// which becomes the item after the last place. With the nine flat places, Top is item 1, Centre
// item 9, and a free hook of type 0 item 10; choosing item 10 stores 0 again.
template <const auto& Places>
Row hooks(int id) {
    constexpr int free = int(std::size(Places)) + 1;
    return Row::list(
        id,
        [](SetCutout& p) {
            return int(std::ranges::find(Places, p.settings.current().hookType) - std::begin(Places)) + 1;
        },
        [](SetCutout& p, int item) {
            call<&CSetCutout::setHookType>(p, item < free ? Places[item - 1] : 0);
        });
}
bool isHookFree(SetCutout& p) { return p.settings.current().hookType == 0; }

// The length of a model's unit in units of the panel.
double shownModelUnit(SetCutout& p) {
    // Divides millimetres per model unit by millimetres per display unit. If a model unit is 50 mm
    // and the panel shows centimetres, the result is 5, and a hook at 2 model units appears as 10.
    return MillimetresPerModelUnit(p.settings.current(), p.settings.source().modelBox()) /
           Zuv::MillimetresPerUnit(FrontDisplayUnit());
}

// The last function gets the panel but no colour, since the choice is left to pickColour, which is
// told which member to set.
template <auto Member>
Row colour(int id) {
    return Row::colour(id, valueOf<Member>, [](SetCutout& p) { p.pickColour(Member); });
}

// ---- In both windows

constexpr int TextField = 101;

// Both windows use this row with the same id, by which takeTextBeingTyped() finds the field. It
// reads textSettings directly, so it shows the text even while a file is the current source.
Row textField() {
    return Row::make<TextControl, std::wstring>(
        TextField,
        [] {
            auto field = std::make_unique<TextControl>();
            field->setMultiLine();
            return field;
        },
        &TextControl::setText, &TextControl::getText,
        [](SetCutout& p) { return p.settings.textSettings.text; },
        call<&CSetCutout::setText, const std::wstring&>);
}
Row fileName() {
    return Row::fileName(201, [](SetCutout& p) { return p.settings.imageSettings.fileName; });
}

}  // namespace

// Hands over text that is in the focused field but not yet in the settings. The result says
// whether one of the tool's own text fields has the focus, not whether the text was new.
bool SetCutout::takeTextBeingTyped() {
    const View focus = Window::userFocus().focus();
    if (!focus || focus.controlId().id != TextField) return false;
    // The id alone doesn't prove that the field is ours, so the parents are climbed until the
    // toolbar or the pane turns up. If neither does, around ends up empty and the result is false.
    View around = focus;
    while (around && around != shownToolbar && around != shownPane) around = around.parent();
    AnyControl* const field = around ? GetControlObject(focus) : nullptr;
    // Reports a change only if the texts differ, which spares an unchanged text the row's writer
    // and its apply().
    if (field && field->control().text() != settings.textSettings.text) field->notifyChanged(0);
    return field;
}

// The table is built at the first call and the span stays valid afterwards. Of the four lists of
// measures exactly one is shown: two items for texts and for flat files of unknown size, three for
// flat files of known size, four or five for model files. A new condition must keep them from
// overlapping.
std::span<const Row> SetCutout::toolbarRows() {
    static const Row rows[] = {
        Row::preview(3, &SetCutout::apply),
        Row::plain(100).shownWhen(isText),
        textField(),
        Row::plain(200).shownWhen(isFile),
        fileName(),
        Row::list(
            302, [](SetCutout& p) { return valueOf<&Settings::frontal>(p) ? 1 : 2; },
            [](SetCutout& p, int item) { change<&Settings::frontal>(p, item == 1); })
            .shownWhen(isFlat),
        Row::list(
            331,
            [](SetCutout& p) {
                // axisAligned is asked first, so it wins and gives item 3 whatever frontal holds.
                return valueOf<&Settings::axisAligned>(p) ? 3 : valueOf<&Settings::frontal>(p) ? 1 : 2;
            },
            [](SetCutout& p, int item) {
                // Item 1 sets frontal, item 3 sets axisAligned and item 2 clears both, so this
                // list can't leave the two set together.
                p.settings.current().axisAligned = item == 3;
                change<&Settings::frontal>(p, item == 1);
            })
            .shownWhen(is3D),
        Rows::check<&Settings::vertical>(312).enabledWhen(
            [](SetCutout& p) { return !valueOf<&Settings::axisAligned>(p); }),
        measures(309, 2, [](SetCutout& p) { return isText(p) || (isFlat(p) && !knowsOwnSize(p)); }),
        measures(325, 3, [](SetCutout& p) { return isFile(p) && isFlat(p) && knowsOwnSize(p); }),
        measures(326, 4, [](SetCutout& p) { return isModelFile(p) && !knowsOwnSize(p); }),
        measures(327, 5, [](SetCutout& p) { return isModelFile(p) && knowsOwnSize(p); }),
        length(310, valueOf<&Settings::size>, call<&CSetCutout::setSize, double>).shownWhen(hasChosenSize),
        unit(311).shownWhen(hasChosenSize),
        Row::check(317, valueOf<&Settings::shadows>, share<&Settings::shadows, bool>),
    };
    return rows;
}

// The rows for showsFrame and linkScales store their flag without apply(): the frame is drawn by
// the thumb, and linkScales takes effect at the next setScale. The twist is brought into 0 to 359
// for showing, so -90 appears as 270 and 360 as 0.
std::span<const Row> SetCutout::advancedRows() {
    static const Row rows[] = {
        Row::preview(306, &SetCutout::apply),
        Row::check(
            307, [](SetCutout& p) { return p.settings.showsFrame; },
            [](SetCutout& p, bool on) { p.settings.showsFrame = on; })
            .shownWhen(isFlat),

        Row::plain(100).shownWhen(isText),
        textField(),
        length(
            102, [](SetCutout& p) { return p.settings.textSettings.thickness; },
            call<&CSetCutout::setThickness, double>),
        unit(103),

        Row::plain(200).shownWhen(isFile),
        fileName(),
        Row::plain(202).shownWhen(isFlat),
        Row::decimal(
            203, LimitsOf<&Settings::alphaThreshold>(PictureCutoutTable, 0, 1, SliderScale::Linear, 2, 2),
            valueOf<&Settings::alphaThreshold>,
            [](SetCutout& p, double value) { call<&CSetCutout::setAlphaThreshold>(p, float(value)); })
            .shownWhen(isFlat),
        Row::plain(205).enabledWhen([](SetCutout&) { return ModelWarehouse::current().isThere(); }),
        Row::plain(206).shownWhen(hasMaterials),
        Rows::list<&Settings::materials>(207).shownWhen(hasMaterials),
        Rows::check<&Settings::smooth>(208).shownWhen(isModelFile),
        Row::check(
            209, [](SetCutout& p) { return !valueOf<&Settings::white>(p); },
            [](SetCutout& p, bool on) { change<&Settings::white>(p, !on); })
            .shownWhen(isModelFile),

        scale<&Settings::hScale>(303),
        scale<&Settings::vScale>(304),
        scale<&Settings::dScale>(318).enabledWhen(is3D),
        Row::check(305, valueOf<&Settings::linkScales>,
                   [](SetCutout& p, bool on) { p.settings.current().linkScales = on; }),
        Row::integer(308, Turning(), degrees<&Settings::angle>, turn<&Settings::angle>),
        Row::plain(319).shownWhen(is3D),
        Row::integer(
            320, Turning(0, 360), [](SetCutout& p) { return (degrees<&Settings::twist>(p) + 360) % 360; },
            [](SetCutout& p, int value) { change<&Settings::twist>(p, Zuv::Angle::fromDegrees(value)); })
            .shownWhen(is3D),
        reflection<&Settings::reflectX>(313),
        reflection<&Settings::reflectY>(314),

        hooks<flatHooks>(315).shownWhen(isFlat),
        Row::make<Point2Control, Zuv::Point<2>>(
            316, [] { return std::make_unique<Point2Control>(); }, &Point2Control::setValue,
            &Point2Control::getValue,
            [](SetCutout& p) {
                // A flat hook is shown in pixels of the image, just as it is stored, and without
                // its z.
                const Zuv::Point<3> hook = valueOf<&Settings::hookPoint>(p);
                return Zuv::Point<2>{hook.x, hook.y};
            },
            [](SetCutout& p, const Zuv::Point<2>& hook) {
                // setHookPoint also makes the hook type 0, which fits the condition that this
                // field is enabled for free hooks.
                call<&CSetCutout::setHookPoint>(p, Zuv::Point<3>{hook.x, hook.y, 0});
            })
            .shownWhen(isFlat)
            .enabledWhen(isHookFree),
        hooks<modelHooks>(328).shownWhen(is3D),
        Row::make<Point3Control, Zuv::Point<3>>(
            329, [] { return std::make_unique<Point3Control>(); }, &Point3Control::setValue,
            &Point3Control::getValue,
            [](SetCutout& p) {
                const Zuv::Point<3> hook = valueOf<&Settings::hookPoint>(p);
                // Unlike the flat hook, a model's is stored in model units and shown as a length,
                // so it must be converted both ways.
                const double length = shownModelUnit(p);
                return Zuv::Point<3>{hook.x * length, hook.y * length, hook.z * length};
            },
            [](SetCutout& p, const Zuv::Point<3>& hook) {
                // Divides by the factor that the reader multiplies by. With a factor of 5, an
                // entry of 10 is stored as 2 model units.
                const double length = shownModelUnit(p);
                call<&CSetCutout::setHookPoint>(
                    p, Zuv::Point<3>{hook.x / length, hook.y / length, hook.z / length});
            })
            .enabledWhen(isHookFree),
        length(321, valueOf<&Settings::offset>,
               [](SetCutout& p, double offset) {
                   // The offset is moved to the nearest value of its table row before it is
                   // shared, as the field itself sets no limits here.
                   share<&Settings::offset>(p, RowOf<&Settings::offset>(SharedCutoutTable).nearest(offset));
               }),
        unit(322),
        unit(323),

        Row::list(
            210, [](SetCutout& p) { return valueOf<&Settings::cutoutStyle>(p) + 1; },
            [](SetCutout& p, int item) { share<&Settings::cutoutStyle>(p, item - 1); }),
        colour<&Settings::solidColour>(401),
        colour<&Settings::outlineColour>(402),
        Row::integer(403, LimitsOf<&Settings::outlineWidth>(SharedCutoutTable, 1, 10),
                     valueOf<&Settings::outlineWidth>, share<&Settings::outlineWidth, int>),
        Row::integer(
            501, Turning(-90, 90), degrees<&Settings::blurAngle>,
            [](SetCutout& p, int value) { share<&Settings::blurAngle>(p, Zuv::Angle::fromDegrees(value)); }),
        Row::integer(502, LimitsOf<&Settings::blurDistance>(SharedCutoutTable, 1, 10),
                     valueOf<&Settings::blurDistance>, share<&Settings::blurDistance, int>),
    };
    return rows;
}

// The conditions decide which sections apply: 700 in any case, 600 for 3D sources, 400 and 500 by
// the cutout style.
std::span<const PaneSection<SetCutout>> SetCutout::sectionRows() {
    static constexpr PaneSection<SetCutout> rows[] = {
        {600, 24, is3D},
        {700, 52, [](SetCutout&) { return true; }},
        {400, 26, hasStyle<Settings::Outline>},
        {500, 26, hasStyle<Settings::Blur>},
    };
    return rows;
}

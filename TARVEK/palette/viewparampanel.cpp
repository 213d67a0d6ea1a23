/*
 * Runs the palette section that edits the active document's view and the sizes of rendered
 * pictures and panoramas. A table of rows binds each control to a getter and a setter: of() and
 * edit() wrap those that work on the document, while the picture sizes belong to the application.
 * The chosen item of the view list and the pick mode are shared by the whole program, so the
 * functions at the end can change them whether or not the palette exists. While a pick is on, the
 * rows that edit the view are disabled.
 */
#include "tarvek/palette/viewparampanel.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "tarvek/app/tarvekapp.h"
#include "tarvek/app/viewerpreferences.h"
#include "tarvek/document/modelpicture.h"
#include "tarvek/document/tarvekdoc.h"
#include "tarvek/palette/rollupwindow.h"
#include "tarvek/palette/sections.h"
#include "tarvek/palette/settingspalette.h"
#include "tarvek/palette/viewfilecommands.h"
#include "toolkit/controltable.h"
#include "zuvcore/rounding.h"

using namespace Platform;

namespace {

constexpr double degree = std::numbers::pi / 180;
// Lower limit for width, height and panorama size, applied by the setters below and not by the
// application.
constexpr int smallestPicture = 100;

// Items of the view list, counted from 1. The model's named views follow the two fixed ones, so
// item 3 is views[0].
enum ViewChoice { CurrentView = 1, WholeModel = 2, FirstNamedView = 3 };
// One choice for all documents; it is reset to CurrentView when eye, target or lens is edited here
// or the view changes elsewhere.
int viewChoice = CurrentView;
PickMode pickMode = PickMode::None;

// The order here and in panoramaSizes must be that of the lists in the window, since items are
// turned into indices.
constexpr ::PictureSize pictureSizes[] = {{640, 480},  {800, 600},   {1024, 768},
                                          {1152, 864}, {1280, 1024}, {1600, 1200}};
constexpr int panoramaSizes[] = {480, 600, 1024, 1280, 1600, 2000};

// The item of a list that has one more for all else.
template <class Value, std::size_t count>
int itemOf(const Value& value, const Value (&presets)[count]) {
    // When nothing matches, find gives the end and the result is one past the presets: 800 by 600
    // is item 2 of the six picture sizes, 900 by 600 is item 7.
    return int(std::ranges::find(presets, value) - presets) + 1;
}

constexpr int narrowest = 10, widest = 170;  // field of view, in degrees
// The lens is the tangent of half the angle, so a lens of 1 means 90 degrees.
double fieldOfView(const ViewParameters& view) { return 2 * std::atan(view.lens) / degree; }

// The cursors are indexed by PickMode and must keep the order of its values. Going through here
// keeps mode and cursor in step.
void setPickMode(PickMode mode) {
    constexpr CursorId cursors[] = {0, 703, 704};
    pickMode = mode;
    SetNavigationCursor(cursors[int(mode)]);
}

class MacViewParam final : public SettingsSection {
public:
    MacViewParam() : SettingsSection("ViewParameters"), controls(*this) {
        controls.bind(window, controlRows());
    }
    void refresh() override { controls.refresh(); }

private:
    using Row = ControlRow<MacViewParam>;

    static std::span<const Row> controlRows();
    Status handleEvent(HandlerCall&, const Event& event) override {
        const Code command = event.valueOr(Params::Command, {}).id;
        if (command == "PLoa"_code)
            LoadViewParametersCommand();
        else if (command == "PSav"_code)
            SaveViewParametersCommand();
        else
            return EventNotHandled;
        return NoError;
    }

    // ---- When controls are there

    static bool hasModel(MacViewParam&) { return ActiveDocument(); }
    // Does not ask for a document. Rows that stay visible without one use canEditModel instead.
    static bool canEdit(MacViewParam&) { return pickMode == PickMode::None; }
    static bool canEditModel(MacViewParam&) { return ActiveDocument() && pickMode == PickMode::None; }
    static bool isParallel(MacViewParam&) { return ActiveDocument() && ActiveDocument()->view.parallel; }
    static bool isPerspective(MacViewParam&) { return ActiveDocument() && !ActiveDocument()->view.parallel; }

    // ---- Values

    // What a control shows of the active document; nothing when there is none.
    template <class Get>
    static auto of(Get get) {
        return [=](MacViewParam&) {
            // The document is looked up at each reading, since the rows outlive it. The decltype
            // above the return only names the type and does not evaluate get, so a null document
            // does no harm there; a number then shows 0 and a check box is off.
            CTarvekDoc* document = ActiveDocument();
            using Value = decltype(get(*document));
            return document ? get(*document) : Value();
        };
    }
    // Changes the view, which then is one of the user's own. What its fields show rounded stays exact, so
    // that pictures of one view fit on each other, with and without shadows.
    template <class Change>
    static auto edit(Change change) {
        return [=](MacViewParam&, auto value) {
            CTarvekDoc* document = ActiveDocument();
            if (!document) return;
            // A copy to compare with afterwards. Shadows and smoothing may change without the view
            // list losing its choice, as they leave eye, target and lens alone.
            const ViewParameters before = document->view;
            change(*document, value);
            const ViewParameters& now = document->view;
            if (now.eye != before.eye || now.target != before.target || now.lens != before.lens)
                viewChoice = CurrentView;
            document->applySetting();
        };
    }

    static Row number(int id, std::function<double(MacViewParam&)> get,
                      std::function<void(MacViewParam&, double)> set) {
        // Each row makes its own field. Two decimals are shown, while the getter and setter work
        // with the full double.
        const auto create = [] {
            auto field = std::make_unique<DoubleControl>();
            field->setDecimals(2);
            return field;
        };
        return Row::make<DoubleControl, double>(id, create, &DoubleControl::setValue,
                                                &DoubleControl::getValue, get, set);
    }
    // Of eye or target, in the model's unit.
    static Row coordinate(int id, Zuv::Point<3> ViewParameters::*point, int axis) {
        // The view stores normalised points. They are taken to the model's space first and then
        // scaled: with a factor of 1000, a coordinate of 1.5 is shown as 1500.
        return number(id, of([=](const CTarvekDoc& document) {
                          return document.place.toModel(document.view.*point)[axis] *
                                 document.model->units().factor;
                      }),
                      edit([=](CTarvekDoc& document, double value) {
                          // The whole point is converted there and back, because one axis can only
                          // be replaced in the model's space.
                          Zuv::Point<3> moved = document.place.toModel(document.view.*point);
                          moved[axis] = value / document.model->units().factor;
                          // A value that is not finite, as a division by a factor of 0 would give,
                          // leaves the point as it was.
                          if (std::isfinite(moved[axis]))
                              document.view.*point = document.place.toNormalised(moved);
                      }));
    }

    static void setFieldOfView(CTarvekDoc& document, int degrees) {
        // The limits keep the half angle between 5 and 85 degrees, well away from 90, where the
        // tangent has no bound. Dividing by 2.0 keeps half degrees: 35 gives 17.5.
        document.view.lens = std::tan(std::clamp(degrees, narrowest, widest) / 2.0 * degree);
    }
    // What a lens of 1 measures across in a parallel view, in the model's unit. Row 7 multiplies
    // by it to show the size and divides by it to get the lens back.
    static double viewSizeUnit(const CTarvekDoc& document) {
        return ViewParameters::ParallelLens * document.place.size * document.model->units().factor;
    }

    void chooseView(int item);
    void chooseProjection(int item);

    // Each side is raised on its own: 50 by 480 becomes 100 by 480.
    static void setPictureSize(::PictureSize size) {
        TheApp().setRenderSize(
            {std::max(size.width, smallestPicture), std::max(size.height, smallestPicture)});
    }
    static void setPanoramaSize(int size) { TheApp().setPanoramaSize(std::max(size, smallestPicture)); }

    BoundControls<MacViewParam> controls;
};

void MacViewParam::chooseView(int item) {
    CTarvekDoc* document = ActiveDocument();
    if (!document) return;
    const auto& named = document->model->views;
    const std::size_t place = std::size_t(std::max(item - FirstNamedView, 0));
    // Returns at once, since PanelViewWholeModel sets the choice and applies the view itself.
    if (item == WholeModel) return PanelViewWholeModel(*document);
    // The place was held at 0 for the fixed items, so the item is tested too; otherwise
    // CurrentView would take the first named view.
    if (item >= FirstNamedView && place < named.size())
        document->takeNamedView(named[place], Preferences().useAspect);
    viewChoice = item;
    document->applyView();
}

void MacViewParam::chooseProjection(int item) {
    CTarvekDoc* document = ActiveDocument();
    if (!document) return;
    viewChoice = CurrentView;
    document->view.parallel = item == 1;
    // Item 2 is kind 0, item 3 is kind 1; row 3 adds the 2 back when it shows the value. Choosing
    // parallel leaves the kind alone, so it is still there afterwards.
    if (item > 1) document->view.perspectiveKind = item - 2;
    document->applyView();
}

void fillViewMenu(Menu menu) {
    // Keeps the two fixed items and removes the rest before the names are added again: of 5 items,
    // 3 go, starting at the third. The names must be added in the order of the model's views, as
    // chooseView turns the item into an index.
    if (menu.itemCount() >= FirstNamedView)
        menu.removeItems(FirstNamedView, menu.itemCount() - FirstNamedView + 1);
    if (const CTarvekDoc* document = ActiveDocument())
        for (const Zuv::NamedView& view : document->model->views) menu.append(view.name);
}

std::span<const ControlRow<MacViewParam>> MacViewParam::controlRows() {
    using Doc = CTarvekDoc;
    // A pick must be switched off before the other can start: the row works when no pick is on or
    // when the pick is its own.
    constexpr auto pickRow = [](int id, PickMode mode) {
        return Row::check(
                   id, [=](MacViewParam&) { return pickMode == mode; },
                   [=](MacViewParam&, bool on) { setPickMode(on ? mode : PickMode::None); })
            .enabledWhen([=](MacViewParam&) {
                return ActiveDocument() && (pickMode == PickMode::None || pickMode == mode);
            });
    };
    // Built once, at the first call. The functions are therefore given the section as an argument
    // and must not hold on to a document.
    static const Row rows[] = {
        Row::plain(100).shownWhen(hasModel).enabledWhen(canEdit),
        Row::plain(200).shownWhen(hasModel).enabledWhen(canEdit),
        Row::plain(21).shownWhen(hasModel),
        Row::plain(22).shownWhen(hasModel),
        coordinate(101, &ViewParameters::eye, 0).enabledWhen(canEdit),
        coordinate(102, &ViewParameters::eye, 1).enabledWhen(canEdit),
        coordinate(103, &ViewParameters::eye, 2).enabledWhen(canEdit),
        coordinate(201, &ViewParameters::target, 0).enabledWhen(canEdit),
        coordinate(202, &ViewParameters::target, 1).enabledWhen(canEdit),
        coordinate(203, &ViewParameters::target, 2).enabledWhen(canEdit),
        pickRow(19, PickMode::Eye),
        pickRow(20, PickMode::Target),
        Row::make<DropListControl, int>(
            9, [] { return std::make_unique<DropListControl>(fillViewMenu); }, &DropListControl::setValue,
            &DropListControl::getValue, [](MacViewParam&) { return viewChoice; }, &MacViewParam::chooseView)
            .shownWhen(hasModel)
            .enabledWhen(canEdit),
        Row::list(3, of([](const Doc& d) { return d.view.parallel ? 1 : d.view.perspectiveKind + 2; }),
                  &MacViewParam::chooseProjection)
            .shownWhen(hasModel)
            .enabledWhen(canEdit),
        Row::plain(4).shownWhen(isPerspective),
        Row::plain(8).shownWhen(isPerspective),
        Row::plain(5).shownWhen(isParallel),
        Row::integer(6, {narrowest, widest},
                     of([](const Doc& d) { return Zuv::RoundToPixel(fieldOfView(d.view)); }),
                     edit([](Doc& d, int degrees) { setFieldOfView(d, degrees); }))
            .shownWhen(isPerspective)
            .enabledWhen(canEdit),
        number(7, of([](const Doc& d) { return d.view.lens * viewSizeUnit(d); }),
               edit([](Doc& d, double size) {
                   // Zero, negative or unusable sizes are ignored, so the lens stays positive.
                   const double lens = size / viewSizeUnit(d);
                   if (std::isfinite(lens) && lens > 0) d.view.lens = lens;
               }))
            .shownWhen(isParallel)
            .enabledWhen(canEdit),
        Row::check(10, of([](const Doc& d) { return d.view.shadows; }),
                   edit([](Doc& d, bool on) { d.view.shadows = on; }))
            .enabledWhen(canEditModel),
        Row::check(11, of([](const Doc& d) { return d.view.smooth; }),
                   edit([](Doc& d, bool on) { d.view.smooth = on; }))
            .enabledWhen(canEditModel),
        Row::plain(17).enabledWhen(canEditModel),
        Row::plain(18).enabledWhen(canEditModel),

        Row::list(
            12, [](MacViewParam&) { return itemOf(TheApp().renderSize(), pictureSizes); },
            [](MacViewParam&, int item) {
                // The last item, for all other sizes, has no preset behind it and changes nothing;
                // the fields 13 and 14 set such sizes.
                if (item <= int(std::size(pictureSizes))) setPictureSize(pictureSizes[item - 1]);
            }),
        Row::make<IntegerControl, int>(
            13, [] { return std::make_unique<IntegerControl>(); }, &IntegerControl::setValue,
            &IntegerControl::getValue, [](MacViewParam&) { return TheApp().renderSize().width; },
            [](MacViewParam&, int width) {
                // The other side is read from the application at this moment, so that editing one
                // field keeps what the other holds.
                setPictureSize({width, TheApp().renderSize().height});
            }),
        Row::make<IntegerControl, int>(
            14, [] { return std::make_unique<IntegerControl>(); }, &IntegerControl::setValue,
            &IntegerControl::getValue, [](MacViewParam&) { return TheApp().renderSize().height; },
            [](MacViewParam&, int height) {
                setPictureSize({TheApp().renderSize().width, height});
            }),
        Row::list(
            15, [](MacViewParam&) { return itemOf(TheApp().panoramaSize(), panoramaSizes); },
            [](MacViewParam&, int item) {
                if (item <= int(std::size(panoramaSizes))) setPanoramaSize(panoramaSizes[item - 1]);
            }),
        Row::make<IntegerControl, int>(
            16, [] { return std::make_unique<IntegerControl>(); }, &IntegerControl::setValue,
            &IntegerControl::getValue, [](MacViewParam&) { return TheApp().panoramaSize(); },
            [](MacViewParam&, int size) { setPanoramaSize(size); }),
    };
    return rows;
}

}  // namespace

std::unique_ptr<SettingsSection> MakeViewParamsSection() { return std::make_unique<MacViewParam>(); }

void ReloadViewParamPanel() {
    viewChoice = CurrentView;
    // Only when a pick is on, so that the navigation cursor is otherwise left as it is.
    if (pickMode != PickMode::None) setPickMode(PickMode::None);
    RefreshViewParamPanel();
}

void PanelViewWholeModel(CTarvekDoc& document) {
    ViewWholeModel(document.view, TheApp().renderSize());
    ReloadViewParamPanel();
    // Must follow the reload, which puts the choice back to CurrentView. The second refresh then
    // shows item 2 in the list.
    viewChoice = WholeModel;
    RefreshViewParamPanel();
    document.applyView();
}

void RefreshViewParamPanel() {
    // Does not make a palette merely to refresh it. The choice and the pick mode are kept outside
    // the section, so a later refresh finds them.
    if (auto* palette = TheApp().ifMade<RollupWindowImp>()) palette->refresh(PaletteSection::ViewParams);
}

PickMode ViewParamPickMode() { return pickMode; }

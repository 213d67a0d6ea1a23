/*
 * Shows the active document's model in two small pictures, the plan and the elevation, with the
 * controls that steer them. A table of rows ties the controls to functions that read the active
 * document afresh, so the section keeps no setting of its own. Choices in the two lists and the
 * zoom commands go through change(), which alters the document's thumbnails and then refreshes the
 * view sections. While a plan tool is on, the lists and the other tools are disabled.
 */
#include <algorithm>

#include "tarvek/document/tarvekdoc.h"
#include "tarvek/palette/planthumb.h"
#include "tarvek/palette/sections.h"
#include "tarvek/palette/settingspalette.h"
#include "toolkit/controltable.h"
#include "zuvcore/messages.h"

using namespace Platform;

namespace {

// The directions of the elevation's list, and what lies at the edges of the pictures then.
struct Direction {
    // Matches the document's thumbnails.orientationCode. List items are found by their place in
    // the table, so its order must be that of the list.
    int code;
    std::uint32_t up, down, right;  // the plan's, as seen from above
};
constexpr std::uint32_t east = 21353, west = 21354, north = 21355, south = 21356, upwards = 21357;
constexpr Direction directions[] = {
    {5, north, south, east}, {6, south, north, west}, {3, east, west, south}, {4, west, east, north}};

// The model from above and from the side.
class MacThumbImp final : public SettingsSection {
public:
    // Pictures 3 and 7 have no row in the table, so they are looked up here and refresh() handles
    // them itself.
    MacThumbImp() : SettingsSection(windowWithThumbs()), controls(*this) {
        controls.bind(window, controlRows());
        for (const int id : {3, 7}) pictures.push_back(window.findControl({program().signature, id}));
    }
    void refresh() override {
        controls.refresh();
        for (const View& picture : pictures) {
            picture.setVisible(ActiveDocument());
            picture.invalidate();
        }
    }

private:
    using Row = ControlRow<MacThumbImp>;

    // Runs as the argument of the base constructor, so both picture classes are registered before
    // the window's name is handed on.
    static const char* windowWithThumbs() {
        ZuvHIObject::registerSubclass<PlanThumb>(PlanThumb::ClassId);
        ZuvHIObject::registerSubclass<ElevThumb>(ElevThumb::ClassId);
        return "Thumbnails";
    }

    static bool hasModel(MacThumbImp&) { return ActiveDocument(); }
    static bool hasNoTool(MacThumbImp&) { return ActiveDocument() && CurrentPlanTool() == PlanTool::None; }

    // Counts from 1: code 3 is at index 2 and gives item 3. Without a document, or with a code
    // that is not in the table, it gives 1, so directions[directionItem() - 1] stays in range.
    static int directionItem() {
        const CTarvekDoc* document = ActiveDocument();
        const int code = document ? document->thumbnails.orientationCode : 0;
        const auto* found = std::ranges::find(directions, code, &Direction::code);
        return found == std::end(directions) ? 1 : int(found - directions) + 1;
    }
    // From below, up and down change places and right stays: for code 5 the plan's upper edge then
    // reads south, its right edge still east.
    static bool isFromBelow() { return ActiveDocument() && ActiveDocument()->thumbnails.planSense == 2; }

    template <class Change>
    static void change(Change change) {
        CTarvekDoc* document = ActiveDocument();
        if (!document) return;
        change(document->thumbnails);
        RefreshViewSections();
    }

    // One tool has to be switched off before another can be switched on. The tool in use stays
    // enabled even without a document, so that it can be ended.
    static Row tool(int id, PlanTool tool) {
        return Row::check(
                   id, [=](MacThumbImp&) { return CurrentPlanTool() == tool; },
                   [=](MacThumbImp&, bool on) { SetPlanTool(on ? tool : PlanTool::None); })
            .enabledWhen([=](MacThumbImp& self) { return hasNoTool(self) || CurrentPlanTool() == tool; });
    }
    // The text is worked out at each reading, as it depends on the direction and the sense; the
    // empty setter makes the label read-only.
    template <class Text>
    static Row label(int id, Text text) {
        return Row::text(
                   id, [=](MacThumbImp&) { return Zuv::MessageText(text(directions[directionItem() - 1])); },
                   [](MacThumbImp&, const std::wstring&) {})
            .shownWhen(hasModel);
    }
    static std::span<const Row> controlRows() {
        static const Row rows[] = {
            tool(9, PlanTool::Eye),
            tool(10, PlanTool::Target),
            tool(13, PlanTool::Centre),
            Row::plain(11).enabledWhen(hasNoTool),
            Row::plain(12).enabledWhen(hasNoTool),
            Row::list(
                2, [](MacThumbImp&) { return isFromBelow() ? 2 : 1; },
                [](MacThumbImp&, int sense) {
                    change([=](Thumbnails& thumbnails) {
                        thumbnails.planSense = sense;
                        // Turning the plan over makes only the plan's picture out of date; a new
                        // direction, below, calls dropPictures() instead.
                        thumbnails.plan.shown = thumbnails.plan.pending = {};
                    });
                })
                .enabledWhen(hasNoTool),
            Row::list(
                6, [](MacThumbImp&) { return directionItem(); },
                [](MacThumbImp&, int item) {
                    change([=](Thumbnails& thumbnails) {
                        thumbnails.orientationCode = directions[item - 1].code;
                        thumbnails.dropPictures();
                    });
                })
                .enabledWhen(hasNoTool),
            label(1, [](const Direction& d) { return isFromBelow() ? d.down : d.up; }),
            label(4, [](const Direction& d) { return d.right; }),
            label(5, [](const Direction&) { return upwards; }),
            label(8, [](const Direction& d) { return d.right; }),
        };
        return rows;
    }

    Status handleEvent(HandlerCall&, const Event& event) override {
        const Code command = event.valueOr(Params::Command, {}).id;
        // Other commands are passed on as not handled. The two zoom commands count as handled even
        // when change() finds no document.
        if (command != "tZin"_code && command != "tZou"_code) return EventNotHandled;
        change([=](Thumbnails& thumbnails) { thumbnails.zoom(command == "tZin"_code); });
        return NoError;
    }

    BoundControls<MacThumbImp> controls;
    std::vector<View> pictures;
};

}  // namespace

std::unique_ptr<SettingsSection> MakeThumbnailsSection() { return std::make_unique<MacThumbImp>(); }

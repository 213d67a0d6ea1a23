#include "tessavel/navigator/navigator.h"

#include <algorithm>
#include <iterator>

#include "platform/interfacefile.h"
#include "platform/program.h"
#include "platform/workspace.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/palettes.h"
#include "tessavel/tools/companions.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvvumo/channel.h"

using namespace Platform;

namespace {

// In the order of the list; the first is what the view shows.
constexpr int channels[] = {0,          CompositeColour, CompositeDepth, CompositeMaterial,
                            BaseColour, BaseDepth,       BaseMaterial};

using Row = ControlRow<Navigator>;

template <bool (*Can)(const VumoView&)>
bool canZoom(Navigator&) {
    const VumoView* front = TheApp().frontDocumentView();
    return front && Can(*front);
}
bool always(const VumoView&) { return true; }
bool canZoomIn(const VumoView& view) { return IsLarger(view.maxZoom(), view.zoom()); }
bool canZoomOut(const VumoView& view) { return IsLarger(view.zoom(), view.minZoom()); }
bool isScaled(const VumoView& view) { return view.zoom().num != view.zoom().den; }
bool isFlat(const VumoView& view) { return !view.document().isCubeMap(); }

}  // namespace

void ShowNavigator() { TheApp().lasting<Navigator>().show(); }

std::span<const Row> Navigator::controlRows() {
    static const Row rows[] = {
        Row::list(
            2, int(std::size(channels)),
            [](Navigator& n) {
                const int shown = n.overview() ? n.overview()->channel : 0;
                return int(std::find(std::begin(channels), std::end(channels), shown) - channels) + 1;
            },
            [](Navigator& n, int item) {
                if (!n.overview()) return;
                n.overview()->channel = channels[std::clamp(item, 1, int(std::size(channels))) - 1];
                n.invalidate();
            })
            .enabledWhen(canZoom<always>),
        Row::plain(4).enabledWhen(canZoom<canZoomIn>),
        Row::plain(5).enabledWhen(canZoom<canZoomOut>),
        Row::plain(9).enabledWhen(canZoom<isScaled>),
        Row::plain(10).enabledWhen(canZoom<isFlat>),
    };
    return rows;
}

std::vector<int> Navigator::controlIds() {
    std::vector<int> ids = ControlIds(controlRows());
    ids.push_back(1);
    return ids;
}

void Navigator::registerViews() { ZuvHIObject::registerSubclass<OverviewView>(OverviewView::ClassId); }

Navigator::Navigator() {
    registerViews();
    InterfaceFile file;
    Window made;
    if (InterfaceFile::open("navigator", file) || file.createWindow("NavigateAdvanced", made)) return;
    picture = made.findControl({program().signature, 1});
    controls.bind(made, controlRows());
    installHandler(made, {Events::WindowClose, KindOf(ProgramEvent::ViewChanged)});
    setWindow(made);
    setTab(NavigatorTab);
    Zuv::IntPoint size;
    if (GetPrefNavigateSize(size) && size.x >= 232 && size.y >= 100) made.resize(size.x, size.y);
    PlaceAsStored(*this, GetPrefNavigatePosition);
    updateControls();
}

Navigator::~Navigator() {
    removeHandler();
    window().dispose();
}

OverviewView* Navigator::overview() const {
    return picture.exists() ? ZuvHIObject::of<OverviewView>(picture, OverviewView::ClassId) : nullptr;
}

void Navigator::place() {
    setCollapsed(false, false);
    const Bounds usable = Workspace::usableBounds();
    const Bounds frame = window().bounds(WindowPart::Structure);
    window().move(usable.right - frame.width(), usable.bottom - frame.height());
    window().constrain();
}

void Navigator::saveState() {
    if (!window().exists()) return;
    SetPrefNavigateVisible(CountsAsVisible(window()));
    SetPrefNavigatePosition(ContentCorner(window()));
    if (window().isCollapsed()) return;
    const Bounds content = window().bounds(WindowPart::Content);
    SetPrefNavigateSize({content.width(), content.height()});
}

void Navigator::invalidate() {
    if (OverviewView* shown = overview()) shown->changed();
}

void Navigator::updateControls() {
    if (window().exists()) controls.refresh();
}

Status Navigator::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(KindOf(ProgramEvent::ViewChanged))) {
        updateControls();
        invalidate();
        return EventNotHandled;
    }
    if (event.is(Events::WindowClose)) {
        hide();
        return NoError;
    }
    return handleWindowEvent(event);
}

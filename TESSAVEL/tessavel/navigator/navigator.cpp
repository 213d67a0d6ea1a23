/*
 * Puts up the palette and its toolbar and keeps their controls in step with the front document's
 * view. The constructor makes both windows from one interface file and binds the same table of
 * rows to each. A ViewChanged event leads to updateControls(), which refreshes the controls, and
 * to invalidate(), which has the small picture drawn anew. The list of zooms is filled in two
 * ways, switched by listsZooms: one item while it is closed, the whole range when it opens.
 * Without a window the public methods do little or nothing, so a failed construction does no harm
 * to them.
 */
#include "tessavel/navigator/navigator.h"

#include <algorithm>
#include <iterator>

#include "platform/interfacefile.h"
#include "platform/program.h"
#include "platform/workspace.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/palettes.h"
#include "toolkit/tabwindows.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/channel.h"

using namespace Platform;

namespace {

// In the order of the list; the first is what the view shows.
constexpr int channels[] = {0,          CompositeColour, CompositeDepth, CompositeMaterial,
                            BaseColour, BaseDepth,       BaseMaterial};

using Row = ControlRow<Navigator>;

// The predicate is a template argument, so each instance is a plain function of the kind that a
// row takes. Without a front document the answer is false, whichever predicate it is.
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
bool isPanorama(const VumoView& view) { return view.document().isCubeMap(); }
bool canGoBack(const VumoView& view) { return view.zoomHistory().canGoBack(); }
bool canGoForward(const VumoView& view) { return view.zoomHistory().canGoForward(); }

// 16:1, 15:1, …, 2:1, 1:1, 1:2, 1:3, …: the items of the list of zooms, from 1.
constexpr int LargestZoom = 16;
// Item 1 is 16:1, item 16 is 1:1, and from there on the denominator grows: item 17 is 1:2.
ZoomRatio zoomOfItem(int item) {
    return item <= LargestZoom ? ZoomRatio{LargestZoom + 1 - item, 1} : ZoomRatio{1, item - LargestZoom + 1};
}
// The inverse of zoomOfItem(), rounded to a whole ratio: 7:3 is about 2.33, so it gives item 15,
// which is 2:1; 1:3 gives item 18.
int itemNearest(ZoomRatio zoom) {
    return zoom.num >= zoom.den ? LargestZoom + 1 - Zuv::RoundToPixel(double(zoom.num) / zoom.den)
                                : LargestZoom - 1 + Zuv::RoundToPixel(double(zoom.den) / zoom.num);
}

}  // namespace

void ShowNavigator() { TheApp().lasting<Navigator>().show(); }

std::span<const Row> Navigator::controlRows() {
    // Static, since the span that is returned only points to the rows.
    static const Row rows[] = {
        Row::list(
            2,
            [](Navigator& n) {
                const int shown = n.overview() ? n.overview()->channel : 0;
                // Values of the list count from 1, so the third channel, CompositeDepth, gives 3.
                return int(std::find(std::begin(channels), std::end(channels), shown) - channels) + 1;
            },
            [](Navigator& n, int item) {
                if (!n.overview()) return;
                n.overview()->channel = channels[std::clamp(item, 1, int(std::size(channels))) - 1];
                n.invalidate();
            })
            .shownWhen(canZoom<always>),
        Row::plain(4).enabledWhen(canZoom<canZoomIn>),
        Row::plain(5).enabledWhen(canZoom<canZoomOut>),
        Row::plain(9).enabledWhen(canZoom<isScaled>),
        Row::plain(10).enabledWhen(canZoom<isFlat>).shownWhen([](Navigator& n) {
            // Not the same as isFlat: without a front document this is true, so control 10 stays
            // in its place, disabled, while control 8 is hidden.
            return !canZoom<isPanorama>(n);
        }),
        Row::plain(6).enabledWhen(canZoom<canGoBack>),
        Row::plain(7).enabledWhen(canZoom<canGoForward>),
        Row::plain(8).enabledWhen(canZoom<isPanorama>).shownWhen(canZoom<isPanorama>),
    };
    return rows;
}

std::vector<int> Navigator::controlIds() { return {1, 2, 4, 5, 9, 10}; }

void Navigator::registerViews() { ZuvHIObject::registerSubclass<OverviewView>(OverviewView::ClassId); }

Navigator::Navigator() {
    // The class has to be registered before the window is made, as the picture in it is an
    // OverviewView.
    registerViews();
    InterfaceFile file;
    Window made;
    // Either call returns a status other than zero when it fails. Then there is no window, and the
    // other methods find that out with exists().
    if (InterfaceFile::open("navigator", file) || file.createWindow("NavigateAdvanced", made)) return;
    picture = made.findControl({program().signature, 1});
    controls.bind(made, controlRows());
    makeToolbar(file);
    installHandler(made, {Events::WindowClose, KindOf(ProgramEvent::ViewChanged)});
    setWindow(made);
    setTab(NavigatorTab);
    // Measured before the stored size is applied, so that the size in the interface file is the
    // smallest one allowed.
    const Bounds smallest = made.bounds(WindowPart::Content);
    made.setSizeLimits({double(smallest.width()), double(smallest.height())}, {1e5, 1e5});
    if (Zuv::IntPoint size; GetPrefNavigateSize(size)) made.resize(size.x, size.y);
    PlaceAsStored(*this, GetPrefNavigatePosition);
    updateControls();
}

Navigator::~Navigator() {
    // First, so that disposing of the windows sends no more events here.
    removeHandler();
    toolbar.dispose();
    window().dispose();
}

// ---- The toolbar

void Navigator::makeToolbar(const InterfaceFile& file) {
    if (file.createWindow("NavigateToolbar", toolbar)) return;
    // Each window holds only some of the controls: the list of channels is in the palette alone,
    // 6, 7 and 8 in the toolbar alone.
    controls.bind(toolbar, controlRows());
    zooms.attach(toolbar, 11);
    zooms.whenChanged([this](int) { chooseZoom(zooms.getValue()); });
    installSecondHandler(zooms.control(), {Events::MenuEndTracking});
}

void Navigator::fillZooms(Menu menu) const {
    menu.removeItems(1, menu.itemCount());
    const VumoView* front = TheApp().frontDocumentView();
    if (!front) return;
    // While closed, the list shows the exact zoom, which may be one that the full list lacks, such
    // as 3:2.
    if (!listsZooms) {
        menu.append(ZoomText(front->zoom()));
        return;
    }
    const int present = itemNearest(front->zoom());
    // Ends at the last zoom that isn't below the view's smallest: with 1:4 as the smallest, item
    // 19 is the last.
    for (int item = 1; !IsLarger(front->minZoom(), zoomOfItem(item)); ++item)
        menu.append(ZoomText(zoomOfItem(item)));
    zooms.control().setRange(1, menu.itemCount());
    zooms.control().setValue(present);
}

void Navigator::chooseZoom(int item) {
    if (VumoView* front = TheApp().frontDocumentView())
        front->setZoom(zoomOfItem(item), nullptr, false, true);
    updateControls();
}

// ---- In step with the front document

OverviewView* Navigator::overview() const {
    return picture.exists() ? ZuvHIObject::of<OverviewView>(picture, OverviewView::ClassId) : nullptr;
}

void Navigator::place() {
    // Opened first, so that the frame measured below is that of the whole window, which then goes
    // to the lower right corner.
    setCollapsed(false, false);
    const Bounds usable = Workspace::usableBounds();
    const Bounds frame = window().bounds(WindowPart::Structure);
    window().setBounds(WindowPart::Structure,
                       frame.offset(usable.right - frame.right, usable.bottom - frame.bottom));
    window().constrain();
}

void Navigator::saveState() {
    if (!window().exists()) return;
    SetPrefNavigateVisible(CountsAsVisible(window()));
    SetPrefNavigatePosition(ContentCorner(window()));
    // A collapsed window hasn't its real height, so the size stored earlier is kept.
    if (window().isCollapsed()) return;
    SetPrefNavigateSize({TabWindows::ownWidth(window()), window().bounds(WindowPart::Content).height()});
}

void Navigator::invalidate() {
    if (OverviewView* shown = overview()) shown->changed();
}

void Navigator::updateControls() {
    if (!window().exists()) return;
    controls.refresh();
    // The flag is down only while the menu is rebuilt here, which leaves the single item for the
    // closed list. It must be up again afterwards, or opening the list would offer just that one.
    listsZooms = false;
    zooms.rebuildMenu();
    zooms.setValue(1);
    listsZooms = true;
    zooms.setEnabled(TheApp().frontDocumentView());
}

Status Navigator::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(KindOf(ProgramEvent::ViewChanged))) {
        updateControls();
        invalidate();
        return EventNotHandled;
    }
    if (event.is(Events::MenuEndTracking)) {
        constexpr int chosen = 1;
        // Closed without a choice, the list goes back to its single item. After a choice
        // chooseZoom() sees to that; resetting here as well could put 1, which is 16:1, in place
        // of the value that it reads.
        if (event.valueOr(Params::MenuDismissed, 0) != chosen) updateControls();
        return EventNotHandled;
    }
    if (event.is(Events::WindowClose)) {
        // The window is only hidden; it lives until the destructor disposes of it.
        hide();
        return NoError;
    }
    return handleWindowEvent(event);
}

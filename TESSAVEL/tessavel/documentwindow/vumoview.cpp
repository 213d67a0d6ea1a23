/*
 * Makes the window of a document and looks after its title, place, zoom steps and screen mode.
 * CreateDocumentView loads the window, chooses the kind of view by the projection and ties the two
 * together with a window property, through which GetWindowView finds the view again. Zoom steps
 * and the way through the history end in the virtual setZoom. SetViewScreenMode sets up the
 * workspace and the menu bar first, then has setScreenMode fit the window to them.
 */
#include "tessavel/documentwindow/vumoview.h"
#include "toolkit/draggablewindow.h"

#include <algorithm>
#include <cmath>

#include "platform/files.h"
#include "platform/interfacefile.h"
#include "platform/workspace.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/maccubicview.h"
#include "tessavel/documentwindow/macnormalview.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/viewtools.h"
#include "tessavel/panels.h"
#include "tessavel/tessavelapp.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/channel.h"

using namespace Platform;

namespace {

constexpr Code signature = "TSVL"_code, viewTag = "VmVw"_code;

// Four squares of 8 by 8, white where x and y lie in the same half: 0, 0 and 8, 8 are white, 8, 0
// is grey.
Image makeCheckerboard() {
    constexpr int side = 16;
    std::vector<std::uint8_t> pixels(side * side * 3);
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x)
            std::fill_n(&pixels[std::size_t(y * side + x) * 3], 3, (x < 8) == (y < 8) ? 255 : 191);
    return Image::owning(std::move(pixels), {side, side, PixelForm::Rgb});
}

}  // namespace

VumoView* GetWindowView(Window window) {
    VumoView* view = nullptr;
    window.getProperty(signature, viewTag, view);
    return view;
}

Zuv::Handle<VumoView> CreateDocumentView(MacVumoDocument& document) {
    InterfaceFile file;
    Window window;
    // Both calls return something other than zero when they fail, and the window is tried only
    // once the file is open.
    if (InterfaceFile::open("tessavel", file) || file.createWindow("VumoWindow", window)) return {};
    const auto projection = document.projection();
    const Zuv::Handle<VumoView> view =
        projection && projection->isCubeMap()
            ? Zuv::Handle<VumoView>(Zuv::MakeHandle<MacCubicView>(document, window))
            : Zuv::Handle<VumoView>(Zuv::MakeHandle<MacNormalView>(document, window));
    // A plain pointer, which doesn't keep the view alive. The destructor takes it away through
    // forgetWindow.
    window.setProperty(signature, viewTag, view.get());
    window.setProperty(signature, PalettesSnapToIt, true);
    // Has to wait until the derived class is built and the window knows its view.
    view->start();
    return view;
}

VumoView::VumoView(MacVumoDocument& document, Window window)
    : checkerboard(makeCheckerboard()), shownDocument(&document), ownWindow(window) {
    View::create(PlainViewClass, content);
    ownWindow.contentView().addSubview(content);
    content.setVisible(true);
    // In the order of controlIds, which has no 7: the seventh here, materialArrow, gets 8. A new
    // control needs its place in both lists.
    Control* const controls[] = {&horizontalBar, &verticalBar, &positionField, &channelField,
                                 &channelArrow,  &zoomField,   &materialArrow, &materialField};
    for (std::size_t i = 0; i < std::size(controlIds); ++i)
        *controls[i] = Control(ownWindow.findControl({signature, controlIds[i]}));
}

VumoView::~VumoView() {
    // The handler goes first, so that no event reaches a view that is half gone. The window goes
    // last, as forgetWindow still needs it.
    removeHandler();
    Views().forget(*this);
    forgetWindow();
    ownWindow.dispose();
}

void VumoView::forgetWindow() { ownWindow.removeProperty(signature, viewTag); }

VumoDocument& VumoView::document() const { return *shownDocument; }

void VumoView::showTitle() {
    if (document().filePath.empty()) {
        // The first untitled document has a title without a number, the others show theirs.
        const int number = macDocument().untitledNumber();
        ownWindow.setTitle(number == 1 ? Zuv::MessageText(10497)
                                       : Zuv::FormatWideString(Zuv::MessageText(10498), number));
    } else {
        const std::filesystem::path file = Zuv::PathFromText(document().filePath);
        ownWindow.setTitle(displayName(file));
        ownWindow.setProxyFile(file);
    }
}

// ---- Zoom and channel

void VumoView::zoomIn(bool twice, const Zuv::Point<2>* centre) {
    setZoom(ZoomedIn(currentZoom, twice), centre, false, true);
}

void VumoView::zoomOut(bool halve, const Zuv::Point<2>* centre) {
    setZoom(ZoomedOut(currentZoom, halve), centre, false, true);
}

void VumoView::zoomBack() {
    if (const ZoomHistory::Entry* entry = history.back()) {
        // Not recorded, since going back would otherwise add to the history that it walks through.
        setZoom(entry->zoom, &entry->centre, false, false);
        UpdateNavigatorControls();
    }
}

void VumoView::zoomForward() {
    if (const ZoomHistory::Entry* entry = history.forward()) {
        setZoom(entry->zoom, &entry->centre, false, false);
        UpdateNavigatorControls();
    }
}

void VumoView::recordZoom(const ZoomHistory::Entry& entry) {
    history.record(entry);
    UpdateNavigatorControls();
}

void VumoView::recordCurrentZoom() {
    // Halves are kept: a view 801 wide has its middle at 400.5.
    const Zuv::IntExtent bounds = contentBounds();
    recordZoom({currentZoom, viewToPixel({(double(bounds.min.x) + bounds.max.x) / 2,
                                          (double(bounds.min.y) + bounds.max.y) / 2})});
}

// ---- Redrawing

void VumoView::invalidateAll() {
    const int width = document().width(), height = document().height();
    // The corners are both included, so a width of 100 ends at 99. An empty document has nothing
    // to mark.
    if (width > 0 && height > 0)
        invalidate(FaceRects(document()).plus({{0, 0}, {width - 1, height - 1}}), false);
}

void VumoView::invalidateForChange(int channels) {
    // If no channel is named, the change counts for whichever one is shown.
    if (!(channels & AllChannels) || channels & channel) invalidateAll();
    findLocksAtRest();
}

void VumoView::redrawContent() { content.invalidate(); }

Zuv::IntExtent VumoView::contentBounds() const {
    const Rect bounds = content.bounds();
    // Rounded up, so that a pixel covered in part belongs to it: 300.2 gives 301.
    return {{0, 0}, {Zuv::ToPixel(std::ceil(bounds.width)), Zuv::ToPixel(std::ceil(bounds.height))}};
}

PixelPoint VumoView::pixelAt(Point where) const {
    // Whole numbers are the pixels' centres. The mouse is often right on the edge between two: the second has
    // it, so that the first column and row can be reached.
    const Zuv::Point<2> pixel = viewToPixel(where);
    // 2.4 gives 2, 2.5 gives 3, and -0.5 still gives 0. floor also rounds negative values
    // downwards, so that places left of the picture don't fall into column 0.
    return {Zuv::ToPixel(std::floor(pixel.x + 0.5)), Zuv::ToPixel(std::floor(pixel.y + 0.5))};
}

bool VumoView::isInPicture(PixelPoint p) const {
    return p.x >= 0 && p.y >= 0 && p.x < document().width() && p.y < document().height();
}

// ---- The window's place

namespace {

// Of the next new window, from the corner of the free room. Each stands a little off the last one.
int stagger = 0;
constexpr int StaggerStep = 20;

bool isAlone(const VumoView& view) {
    // Windows that don't show a document have no view and don't count.
    for (Window window = Window::first(); window; window = window.next())
        if (const VumoView* other = GetWindowView(window); other && other != &view) return false;
    return true;
}

}  // namespace

void VumoView::placeNewWindow(int wantedWidth, int wantedHeight) {
    constexpr int least = 300, margin = 5;
    const Bounds room = Workspace::roomBesidePalettes(ownWindow);
    if (isAlone(*this)) stagger = 0;
    const auto place = [&] {
        const int left = room.left + stagger, top = room.top + stagger;
        const auto size = [&](int from, int end, int at, int wanted) {
            // The stagger comes off the size, so the far edge stays in place. With room from 0 to
            // 1000 and a stagger of 20, at most 975 is left, also for a wanted 0. In narrow room
            // the 300 wins, and the window may stick out.
            const int most = std::max(from + least, end - margin) - at;
            return wanted > 0 ? std::min(wanted, most) : most;
        };
        ownWindow.setBounds(WindowPart::Structure,
                            {left, top, left + size(room.left, room.right, left, wantedWidth),
                             top + size(room.top, room.bottom, top, wantedHeight)});
    };
    place();
    zoomToFit(true);
    refreshZoomStatus();
    // Read only now, because zoomToFit may have changed the window's size.
    const Bounds shown = ownWindow.bounds(WindowPart::Content);
    if (stagger && (shown.right > room.right || shown.bottom > room.bottom)) {
        // The window goes back to the corner at the size it has, and the next one starts the row
        // again from there, at 20.
        stagger = 0;
        ownWindow.setBounds(WindowPart::Structure,
                            ownWindow.bounds(WindowPart::Structure)
                                .offset(room.left - ownWindow.bounds(WindowPart::Structure).left,
                                        room.top - ownWindow.bounds(WindowPart::Structure).top));
    }
    stagger += StaggerStep;
}

void VumoView::setScreenMode(ScreenMode wanted, bool force) {
    if (wanted == mode && !force) return;
    const ScreenMode before = std::exchange(mode, wanted);
    // Between Normal and Maximised the backing store is kept.
    if ((before == FullScreen) != (mode == FullScreen)) discardBackingStore();
    if (mode == Normal) {
        // Empty as long as the window hasn't left the normal mode, for instance when Normal is
        // forced at the start.
        if (!normalBounds.empty()) ownWindow.setBounds(WindowPart::Structure, normalBounds);
        layoutControls();
        ownWindow.constrain(Window::Fit::Partial);
    } else {
        // Going from Maximised to FullScreen mustn't overwrite them, or the way back to Normal
        // would end at the maximised size.
        if (before == Normal) normalBounds = ownWindow.bounds(WindowPart::Structure);
        ownWindow.setBounds(WindowPart::Content,
                            mode == FullScreen ? Workspace::bounds() : Workspace::usableBounds());
        layoutControls();
    }
    macDocument().updateViews(nullptr, false, false);
}

// Goes from normal to maximised, to full screen and back to normal.
void VumoView::cycleScreenMode() { SetViewScreenMode(this, (mode + 1) % 3); }

void SetViewScreenMode(VumoView* view, int mode) {
    // Without a view, or with one whose window is hidden or collapsed, this is false, so the
    // workspace leaves full screen and the menu bar comes back.
    const bool fills =
        view && mode == VumoView::FullScreen && view->window().isVisible() && !view->window().isCollapsed();
    // Comes before setScreenMode, which takes its size from the workspace.
    if (Workspace::isFullScreen() != fills) Workspace::setFullScreen(fills);
    // The menu bar should show exactly when nothing fills the screen, so equal values mean that it
    // has to change.
    if (Workspace::isMenuBarVisible() == fills) Workspace::setMenuBarVisible(!fills);
    if (view) view->setScreenMode(VumoView::ScreenMode(mode));
}

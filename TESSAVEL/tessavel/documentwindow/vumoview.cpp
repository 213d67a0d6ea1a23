#include "tessavel/documentwindow/vumoview.h"

#include <algorithm>
#include <cmath>

#include "platform/files.h"
#include "platform/interfacefile.h"
#include "platform/workspace.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/neighbours.h"
#include "tessavel/documentwindow/simpleview.h"
#include "tessavel/tessavelapp.h"
#include "tvlmain/document/channel.h"
#include "zuvcore/messages.h"
#include "zuvcore/rounding.h"

using namespace Platform;

namespace {

constexpr Code signature = "TSVL"_code, viewTag = "VmVw"_code;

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
    if (InterfaceFile::open("tessavel", file) || file.createWindow("VumoWindow", window)) return {};
    const Zuv::Handle<VumoView> view = Zuv::MakeHandle<SimpleView>(document, window);
    window.setProperty(signature, viewTag, view.get());
    view->start();
    return view;
}

VumoView::VumoView(MacVumoDocument& document, Window window)
    : checkerboard(makeCheckerboard()), shownDocument(&document), ownWindow(window) {
    View::create(PlainViewClass, content);
    ownWindow.contentView().addSubview(content);
    content.setVisible(true);
    const auto control = [&](int id) { return Control(ownWindow.findControl({signature, id})); };
    horizontalBar = control(1);
    verticalBar = control(2);
    positionText = control(3);
    channelText = control(4);
    channelArrow = control(5);
    zoomText = control(6);
    materialArrow = control(8);
    materialText = control(9);
}

VumoView::~VumoView() {
    removeHandler();
    ownWindow.removeProperty(signature, viewTag);
    ownWindow.dispose();
}

void VumoView::start() {
    overlay = Window::createOverlay(ownWindow);
    Handler::install(content, {Events::ControlDraw}, [this](HandlerCall&, const Event& event) {
        if (Context* context = event.valueOr(Params::DrawContext, nullptr))
            drawContent(*context, event.valueOr(Params::DrawArea, {}));
        return NoError;
    });
    installHandler(ownWindow, {Events::WindowClose, Events::WindowClosed, Events::WindowBoundsChanged});
    showTitle();
    layoutControls();
    placeWindow();
    ownWindow.show();
    ownWindow.select();
    overlay.show();
}

VumoDocument& VumoView::document() const { return *shownDocument; }

void VumoView::showTitle() {
    if (document().filePath.empty()) {
        const int number = macDocument().untitledNumber();
        ownWindow.setTitle(number == 1 ? Zuv::MessageText(10497)
                                       : Zuv::FormatWideString(Zuv::MessageText(10498), number));
    } else {
        const std::filesystem::path file = pathFromText(document().filePath);
        ownWindow.setTitle(displayName(file));
        ownWindow.setProxyFile(file.string());
    }
    ownWindow.setModified(macDocument().isModified());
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
    const Zuv::IntExtent bounds = contentBounds();
    recordZoom({currentZoom, viewToPixel({(double(bounds.min.x) + bounds.max.x) / 2,
                                          (double(bounds.min.y) + bounds.max.y) / 2})});
}

// ---- Redrawing

void VumoView::invalidateAll() {
    const int width = document().width(), height = document().height();
    if (width > 0 && height > 0)
        invalidate(FaceRects(document()).plus({{0, 0}, {width - 1, height - 1}}), false);
}

void VumoView::invalidateForChange(int channels) {
    if (!(channels & AllChannels) || channels & channel) invalidateAll();
}

void VumoView::redrawContent() { content.invalidate(); }

// ---- The window

void VumoView::layoutControls() {
    constexpr double thick = 15, status = 15;
    const Rect all = ownWindow.contentView().bounds();
    const double right = all.width - thick, bottom = all.height - thick - status;
    horizontalBar.setFrame({0, bottom, right, thick});
    verticalBar.setFrame({right, 0, thick, bottom});
    content.setFrame({0, 0, right, bottom});
}

Zuv::IntExtent VumoView::contentBounds() const {
    const Rect bounds = content.bounds();
    return {{0, 0}, {Zuv::ToPixel(std::ceil(bounds.width)), Zuv::ToPixel(std::ceil(bounds.height))}};
}

void VumoView::placeNewWindow(int, int) {
    const Bounds room = Workspace::usableBounds();
    ownWindow.setBounds(WindowPart::Structure,
                        {room.left + 5, room.top + 5, room.right - 5, room.bottom - 5});
    zoomToFit(true);
}

Status VumoView::handleEvent(HandlerCall&, const Event& event) {
    const Zuv::Handle<VumoView> alive(this);
    if (event.is(Events::WindowClose)) return macDocument().canCloseWindow() ? EventNotHandled : NoError;
    if (event.is(Events::WindowClosed)) macDocument().removeView(*this);
    if (event.is(Events::WindowBoundsChanged)) layoutControls();
    return EventNotHandled;
}

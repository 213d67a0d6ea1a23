/*
 * Shows a picture of the document's model while its rows arrive, and turns mouse actions into
 * changes of the view. A call to render starts a new image and posts it to the render queue; the
 * window then gets events about rows, which handleRows counts and marks for redrawing, and draw
 * puts them over the previous picture. Once that image is finished and at rest, a finer one may
 * follow on screens with more pixels than points. Clicks and drags go through press to a wheel, a
 * zoom, a look or a pick, which change the document's view and ask it to show the result.
 */
#include "tarvek/document/modelpicture.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <utility>

#include "platform/clock.h"
#include "platform/devicescale.h"
#include "platform/eventkinds.h"
#include "platform/input.h"
#include "platform/workspace.h"
#include "tarvek/app/tarvekapp.h"
#include "tarvek/app/viewerpreferences.h"
#include "tarvek/palette/settingspalette.h"
#include "tarvek/palette/viewparampanel.h"
#include "tarvek/view/navigation.h"
#include "tarvek/worker/renderitem.h"
#include "toolkit/alerts.h"
#include "toolkit/opendialogs.h"
#include "zuvcore/messages.h"
#include "zuvcore/rounding.h"

using namespace Platform;

namespace {

CursorId navigationCursor;

bool showsWheels() { return Preferences().showThumbwheels; }

// Either direction is enough: a move of 6 across is far, one of 5 across and 5 down is not.
bool isFar(Point a, Point b) { return std::abs(a.x - b.x) > 5 || std::abs(a.y - b.y) > 5; }

// Visible on any ground.
void strokeMarker(Context& context, const std::function<void()>& addPath) {
    // A wide dark line goes first and a thin light one on top of it, so that one of the two stands
    // out from what lies beneath.
    const struct { double width, level; } strokes[] = {{3, 0}, {1, 1}};
    for (const auto& [width, level] : strokes) {
        addPath();
        context.setLineWidth(width);
        context.setStrokeColour(Colour(level, level, level, 0.75));
        context.strokePath();
    }
}

}  // namespace

void SetNavigationCursor(CursorId cursor) {
    navigationCursor = cursor;
    // The cursor changes at once if the mouse is over a document's window. Otherwise it is loaded
    // when the mouse next enters a picture.
    if (TheApp().documentOf(Window::at(mouseLocation()))) LoadCursorTable(cursor);
}

ModelPicture::ModelPicture(CTarvekDoc& itsDocument) : document(itsDocument) {
    View::create(PlainViewClass, view);
    document.window.contentView().addSubview(view);
    view.setVisible(true);
    view.addTrackingArea();
    viewHandler = Handler::install(view,
                                   {Events::ControlDraw, Events::ControlClick,
                                    Events::ControlTrackingAreaEntered, Events::ControlTrackingAreaExited},
                                   [this](HandlerCall&, const Event& event) { return handleEvent(event); });
    // The image buffers are made with the window as their target, so news of their rows comes to
    // the window and not to the view.
    windowHandler = Handler::install(document.window, {ImageRows::kind()},
                                     [this](HandlerCall&, const Event& event) { return handleRows(event); });
    layout();
}

ModelPicture::~ModelPicture() {
    viewHandler.remove();
    windowHandler.remove();
}

void ModelPicture::layout() {
    constexpr double smallest = 100;
    const Rect room = document.window.contentView().bounds();
    const ::PictureSize shape = TheApp().renderSize();
    Rect frame = room;
    // The side that limits the picture is found by cross multiplication. A room of 800 by 600 and
    // a shape of 400 by 200 compare 240000 with 160000, so the full width is used, with a height
    // of 400 at y 100.
    if (room.height * shape.width >= room.width * shape.height) {
        frame.height = std::max(std::round(room.width * shape.height / shape.width), smallest);
        frame.y = std::trunc((room.height - frame.height) / 2);
    } else {
        frame.width = std::max(std::round(room.height * shape.width / shape.height), smallest);
        frame.x = std::trunc((room.width - frame.width) / 2);
    }
    // The smallest side of 100 may be more than the window has; the intersection cuts off what
    // does not fit.
    view.setFrame(frame.intersected(room));
    view.invalidate();
}

Rect ModelPicture::pictureRect() const {
    Rect rect = view.bounds();
    if (showsWheels()) {
        // Both strips are taken off, at the right and at the bottom, so mouse places and drawing
        // must use this rectangle and not the bounds of the view.
        rect.width -= Thumbwheel::thickness;
        rect.height -= Thumbwheel::thickness;
    }
    return rect;
}

// ---- Drawing

void ModelPicture::post(const Zuv::Handle<ImageBuffer>& buffer, const Zuv::Handle<Zuv::Camera>& camera,
                        bool yields) {
    const ViewParameters& settings = document.view;
    const auto item = Zuv::MakeHandle<RenderItem>(
        Zuv::MessageText(21308), document.model, camera, LightsForView(settings), buffer,
        Zuv::RenderOptions{settings.shadows, settings.smooth, Preferences().renderWhite, {}, {}});
    item->yields = yields;
    TheApp().renderQueue().post(document.window.id(), item);
}

void ModelPicture::render() {
    const Rect rect = pictureRect();
    const int width = Zuv::RoundToPixel(rect.width), height = Zuv::RoundToPixel(rect.height);
    // Work on the older picture stops first, since its rows would no longer be of use.
    TheApp().renderQueue().cancelFor(document.window.id());
    if (width < 1 || height < 1) return;
    Zuv::Handle<ImageBuffer> next;
    try {
        // Taken while the old image, its row count and the fine one are still in place, as
        // shownImage reads them all. The new buffer gets its own name until it exists, so that a
        // failure leaves the old image usable.
        before = shownImage();
        next = Zuv::MakeHandle<ImageBuffer>(width, height, document.window, true);
    } catch (const std::bad_alloc&) {
        return;  // the last picture stays
    }
    dropFine();
    image = next;
    // Made for the size of this very image and kept with it: findPoint and zoomOrLook use it to
    // get from pixels back to places in the model.
    itsCamera = CameraForView(document.place, document.view, TheApp().renderSize(), {width, height});
    shownRows = 0;
    finished = false;
    lastUpdate = eventTime();
    post(image, itsCamera, false);
}

void ModelPicture::resume() {
    // A picture that was cut short starts again from its first row. If just the fine one was,
    // dropping it is enough, because the redrawing that follows sets the timer again.
    if (!finished) return render();
    if (fine && fineRows < fine->height) dropFine();
}

void ModelPicture::sharpen() {
    const Rect rect = pictureRect();
    // Points become pixels here: 600 by 400 points at a scale of 2 make an image of 1200 by 800.
    const ::PictureSize size{Zuv::RoundToPixel(rect.width * screenScale),
                             Zuv::RoundToPixel(rect.height * screenScale)};
    // The view may have changed since the timer was set, and an unfinished image must come first.
    if (!finished || size.width < 1 || size.height < 1) return;
    try {
        fine = Zuv::MakeHandle<ImageBuffer>(size.width, size.height, document.window, false);
    } catch (const std::bad_alloc&) {
        return;
    }
    fineRows = 0;
    post(fine, CameraForView(document.place, document.view, TheApp().renderSize(), size), true);
}

// The next drawing of the view has it made again.
void ModelPicture::dropFine() {
    // Stopped even when there is no fine image yet, as one may be about to begin for a view that
    // is no longer shown.
    sharpenTimer.stop();
    if (!fine) return;
    fine = {};
    fineRows = 0;
    view.invalidate();
}

// Gives the best whole picture there is: the fine one if complete, else the coarse one if
// complete, else the earlier one with the new rows over it. Without new rows it is the earlier
// picture alone.
Image ModelPicture::shownImage() const {
    if (fine && fineRows == fine->height) return fine->image(fineRows);
    if (!image || shownRows == 0) return before;
    if (shownRows == image->height) return image->image(shownRows);
    // With 120 of 300 rows done, the earlier picture fills the whole and the new rows cover its
    // top 120. So a view that changes quickly still starts from a full picture.
    BitmapContext both(image->width, image->height, PixelForm::Rgbx);
    if (before) both.drawImage({0, 0, double(image->width), double(image->height)}, before);
    both.drawImage({0, 0, double(image->width), double(shownRows)}, image->image(shownRows));
    return both.image();
}

void ModelPicture::showRows(const ImageBuffer& buffer, int& shown, int last) {
    const Rect rect = pictureRect();
    // The strip reaches one point beyond the new rows at both ends, against seams from rounding.
    // With 400 rows on 400 points, 100 shown and a last row of 119, it runs from 99 to 121.
    const double rowHeight = rect.height / buffer.height, top = std::floor(rect.y + shown * rowHeight) - 1;
    // Rows count from 0, so the number shown is one more than the last.
    shown = last + 1;
    view.invalidate({rect.x, top, rect.width, std::ceil(rect.y + shown * rowHeight) + 1 - top});
    lastUpdate = eventTime();
}

Status ModelPicture::handleRows(const Event& event) {
    constexpr double secondsBetweenUpdates = 0.02;
    const auto buffer = event.valueOr(ImageRows::Buffer, {});
    const bool isFine = fine && buffer == fine.get();
    // The buffer is compared with the two held here before it is used, so a late event of a
    // replaced image is not followed.
    if (!isFine && buffer != image.get()) return EventNotHandled;  // of an older picture
    const bool isEnd = event.valueOr(ImageRows::Ended, false),
               isWhole = event.valueOr(ImageRows::Finished, false);
    if (!isFine) finished = isWhole;
    // Work that ended early leaves the coarse image with the rows it has, for resume to begin
    // again. A partial fine image is dropped instead.
    if (isEnd && !isWhole) {
        if (isFine) dropFine();
        return NoError;
    }
    // Rows that come too soon after the last update wait for a later event, and lose nothing,
    // since showRows begins where the last strip ended. The end is let through at once, or the
    // last rows might stay unseen.
    if (!isEnd && eventTime() - lastUpdate < secondsBetweenUpdates) return NoError;
    showRows(*buffer, isFine ? fineRows : shownRows, event.valueOr(ImageRows::LastRow, 0));
    return NoError;
}

void ModelPicture::draw(Context& context) {
    constexpr double rest = 0.3;  // seconds
    const Rect rect = pictureRect();
    // The scale is known only while drawing. When the window moves to a screen with another one,
    // the fine image has the wrong number of pixels.
    if (const double scale = deviceScale(context); scale != std::exchange(screenScale, scale)) dropFine();
    if (finished && !fine && screenScale > 1) sharpenTimer.fireIn(rest);
    const auto drawRows = [&](const ImageBuffer& buffer, int rows) {
        // The height is the share of rows that are there: 200 of 400 rows fill the upper half.
        context.drawImage({rect.x, rect.y, rect.width, rect.height * rows / buffer.height},
                          buffer.image(rows));
    };
    context.save();
    context.clip(rect);
    // Until the image is whole, the earlier picture is stretched into the present frame beneath
    // it, on a plain ground in case there is none.
    if (!image || shownRows < image->height) {
        context.setFillColour(Colour());
        context.fillRect(rect);
        if (before) context.drawImage(rect, before);
    }
    // A complete fine image covers the coarse one, which then need not be drawn.
    if (image && shownRows > 0 && !(fine && fineRows == fine->height)) drawRows(*image, shownRows);
    if (fine && fineRows > 0) drawRows(*fine, fineRows);
    context.restore();
    if (!showsWheels()) return;
    for (const Thumbwheel* wheel : {&horizontal, &vertical}) wheel->draw(context, view.bounds());
}

void ModelPicture::turnWheels() {
    const ViewParameters::Orbit orbit = document.view.orbitAngles();
    // The same sum leads both ways, so turn uses it too: an azimuth of -135 sets the wheel to 45,
    // and 45 on the wheel gives -135 again.
    horizontal.value = -90 - orbit.azimuth;
    vertical.value = -orbit.elevation;
    // The values are set even while the wheels are hidden, so that they are right when they
    // appear.
    if (!showsWheels()) return;
    for (const Thumbwheel* wheel : {&horizontal, &vertical}) view.invalidate(wheel->rect(view.bounds()));
}

// ---- The mouse

Status ModelPicture::handleEvent(const Event& event) {
    if (event.is(Events::ControlDraw)) {
        if (Context* context = event.valueOr(Params::DrawContext, nullptr)) draw(*context);
        return NoError;
    }
    if (event.is(Events::ControlClick)) {
        const bool isPlain = event.valueOr(Params::MouseButton, 1) == 1 &&
                             !(event.valueOr(Params::KeyModifiers, 0) & (ControlKey | RightControlKey));
        const Zuv::Handle<CTarvekDoc> alive(&document);  // the window may close meanwhile
        if (isPlain) press(event.valueOr(Params::ViewPoint, {}));
        return NoError;
    }
    if (event.is(Events::ControlTrackingAreaEntered)) {
        ClearPaletteFocus();
        LoadCursorTable(navigationCursor);
        // Returns the front to this window when something other than a dialog, such as a palette,
        // holds it, provided that this is still the active document.
        if (Window::activeDocument() == document.window && !document.window.isActive() && !DialogIsOpen())
            document.window.select();
    } else {
        LoadCursorTable({});
    }
    return EventNotHandled;
}

void ModelPicture::press(Point where) {
    const Rect rect = pictureRect();
    const bool isRight = where.x >= rect.right(), isBelow = where.y >= rect.bottom();
    // The corner where the two strips meet belongs to neither wheel.
    if (isRight && isBelow) return;
    if (isRight)
        turn(vertical, where);
    else if (isBelow)
        turn(horizontal, where);
    else if (ViewParamPickMode() == PickMode::None)
        zoomOrLook(where);
    else
        pick(where);
}

// Runs its own loop until the button is up. The step is also called for the release itself, so the
// place left in the argument is the last one the step has seen.
bool ModelPicture::follow(Point& where, const Step& step) {
    for (;;) {
        const TrackedMouse mouse = trackMouse();
        // Asked before the conversion, which needs the view; the window can close during the loop.
        if (mouse.step == MouseStep::Cancelled || !view.exists()) return false;
        where = View::convert(mouse.where, {}, view);
        step(where);
        if (mouse.step == MouseStep::Up) return true;
    }
}

bool ModelPicture::followDrawing(Point& where, const Drawing& drawing, bool& hasMoved) {
    const Point start = where;
    Point current = where;
    Window overlay;
    hasMoved = false;
    const bool wasReleased = follow(where, [&](Point now) {
        current = now;
        if (!hasMoved) {
            // A small tremble of the hand remains a click. Once the mouse has been far enough
            // away, the drag stays one even if it comes back.
            if (!isFar(start, now)) return;
            hasMoved = true;
            overlay = Window::createOverlay(document.window);
            Handler::install(overlay.contentView(), {Events::ControlDraw},
                             [&](HandlerCall&, const Event& event) {
                                 Context* context = event.valueOr(Params::DrawContext, nullptr);
                                 if (!context) return NoError;
                                 // The overlay is cleared each time, or the frames and lines of
                                 // earlier steps would remain.
                                 context->clearRect(overlay.contentView().bounds());
                                 const Rect frame = view.frame();
                                 context->save();
                                 // Moves the origin to that of the view, so that drawings can use
                                 // the same coordinates as the mouse.
                                 context->translate(frame.x, frame.y);
                                 context->clip(pictureRect());
                                 drawing(*context, current);
                                 context->restore();
                                 return NoError;
                             });
            overlay.show();
        }
        overlay.contentView().invalidate();
    });
    // Disposed before returning, however the drag ended: its handler refers to variables of this
    // call.
    overlay.dispose();
    return wasReleased;
}

void ModelPicture::turn(Thumbwheel& wheel, Point where) {
    const Rect around = view.bounds();
    wheel.press(where, around);
    // During the drag just the wheel moves; the view follows after the release, and a cancelled
    // drag leaves it as it was.
    const bool wasReleased = follow(where, [&](Point now) {
        if (wheel.drag(now, around)) view.invalidate(wheel.rect(around));
    });
    if (!wasReleased) {
        wheel.letGo();
        view.invalidate(wheel.rect(around));
        return;
    }
    const double angle = wheel.release(where, around);
    ViewParameters::Orbit orbit = document.view.orbitAngles();
    if (wheel.edge == Thumbwheel::Edge::Right)
        orbit.elevation = -angle;
    else
        orbit.azimuth = -90 - angle;
    document.view.orbitTo(orbit);
    document.showNewView();
}

void ModelPicture::zoomOrLook(Point where) {
    const Point start = where;
    const Rect rect = pictureRect();
    // How much of the picture's size the frame through that point has.
    const auto part = [&](Point corner) {
        // The larger of the two shares counts, which keeps the frame in the picture's shape. In
        // 400 by 300, the point 300, 150 is 100 of 200 across and 0 of 150 down, so the part is
        // 0.5 and the frame 200 by 150.
        return std::max(std::abs(corner.x - rect.width / 2) / (rect.width / 2),
                        std::abs(corner.y - rect.height / 2) / (rect.height / 2));
    };
    bool hasMoved;
    const bool wasReleased = followDrawing(
        where,
        [&](Context& context, Point corner) {
            const double width = rect.width * part(corner), height = rect.height * part(corner);
            strokeMarker(context, [&] {
                context.addRect({std::floor((rect.width - width) / 2) + 0.5,
                                 std::floor((rect.height - height) / 2) + 0.5, std::round(width),
                                 std::round(height)});
            });
        },
        hasMoved);
    if (!wasReleased) return;
    if (hasMoved) {
        ZoomBy(document.view, part(where), document.place, TheApp().renderSize());
    } else {
        // The image is set just before its camera, so this also makes sure that toPixel has an
        // image to measure.
        if (!itsCamera) return;
        const Point pixel = toPixel(start);
        LookAt(document.view, document.place.toNormalised(itsCamera->toWorld({pixel.x, pixel.y, -15})));
        // Steps and turns go by how far away the target is.
        if (!document.view.parallel) findPoint(start, SnapBuffer::Face, 0, document.view.target);
    }
    document.showNewView();
}

Point ModelPicture::toPixel(Point inView) const {
    const Rect rect = pictureRect();  // the image may still have the size of an earlier one
    // Parallel views lie exactly: whole numbers are their pixels' middles.
    const double middle = document.view.parallel ? 0.5 : 0;
    // Scales from points in the view to pixels of the image: at x 100 of 400, an image 800 wide
    // gives 200, or 199.5 in a parallel view.
    return {inView.x * image->width / rect.width - middle, inView.y * image->height / rect.height - middle};
}

bool ModelPicture::findPoint(Point where, int kinds, int radius, Zuv::Point<3>& normalised) const {
    SnapBuffer::Snap snap;
    // The image must be finished, as its snap buffer is searched around the pixel, not just at it.
    // The result is written after a hit alone, so callers may pass the value they want to keep
    // otherwise.
    if (!finished || !image->snapBuffer->snap(toPixel(where), *itsCamera, kinds, radius, snap)) return false;
    normalised = document.place.toNormalised(snap.point);
    return true;
}

void ModelPicture::pick(Point where) {
    // Read once, before the drag, so that one pick has the same meaning from start to end.
    const bool picksEye = ViewParamPickMode() == PickMode::Eye;
    constexpr int radius = 6;
    Zuv::Point<3> first, second;
    if (!finished) {
        AlertMessage(21101, AlertKind::Caution);
        return;
    }
    // The first point is sought before the drag, so that no line starts from where the model has
    // nothing.
    if (!findPoint(where, SnapBuffer::Any, radius, first)) {
        AlertMessage(21100, AlertKind::Note);
        return;
    }
    const Point start = where;
    bool hasMoved;
    const bool wasReleased = followDrawing(
        where,
        [&](Context& context, Point end) {
            strokeMarker(context, [&] {
                context.moveTo(start);
                context.lineTo(end);
            });
        },
        hasMoved);
    // Until here the point found is held aside, and a cancelled drag changes nothing in the view.
    if (!wasReleased) return;

    ViewParameters& settings = document.view;
    (picksEye ? settings.eye : settings.target) = first;
    const bool isLine = std::abs(where.x - start.x) > 5 && std::abs(where.y - start.y) > 5;
    if (isLine && findPoint(where, SnapBuffer::Any, radius, second))
        (picksEye ? settings.target : settings.eye) = second;
    document.showNewView();
}

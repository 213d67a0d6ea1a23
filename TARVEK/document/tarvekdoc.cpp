/*
 * Holds one open model with its view, window, picture, history, ground and thumbnails, and keeps
 * them in step. The constructor reads the file, measures the model, chooses a view and lights,
 * makes the window and then draws; a document without a model is one that failed to open. Changes
 * of the view go through applyView, which refreshes the panels, records the view if asked and has
 * the picture rendered. Changes of the model go through changeModel, which holds the worker off
 * meanwhile and discards the thumbnails. The window's events come back to handleEvent, and its
 * closing removes the document.
 */
#include "tarvek/document/tarvekdoc.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <set>
#include <tuple>

#include "platform/files.h"
#include "platform/input.h"
#include "platform/interfacefile.h"
#include "platform/workspace.h"
#include "tarvek/app/tarvekapp.h"
#include "tarvek/app/viewerpreferences.h"
#include "tarvek/document/modelpicture.h"
#include "tarvek/document/openmodel.h"
#include "tarvek/document/toolbar.h"
#include "tarvek/palette/settingspalette.h"
#include "tarvek/palette/viewparampanel.h"
#include "tarvek/worker/renderitem.h"
#include "toolkit/alerts.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/reachable.h"
#include "zuvtarve/imagetexture.h"

using namespace Platform;

CTarvekDoc::CTarvekDoc(const std::filesystem::path& itsFile, bool withWindow)
    : file(itsFile),
      baseName(Zuv::TextFromPath(itsFile.stem())),
      stamp(Zuv::StampOf(itsFile)),
      model(OpenModelFile(itsFile)),
      unitsOfFile(model ? model->units() : Zuv::ModelUnits()) {
    if (!model) return;
    // A model without triangles has nothing to show, and is given up in the same way as one that
    // could not be read.
    if (model->statistics().triangles == 0) {
        AlertText(Zuv::FormatWideString(Zuv::MessageText(21315), displayName(file)), {}, AlertKind::Caution);
        model = {};
        return;
    }
    model->boundingSphere(place.centre, place.size);
    // Written so that a size that is not a number is caught as well. Other code divides by the
    // size, so it must be above 0.
    if (!(place.size > 0)) place.size = 1;
    place.sceneSize = place.size;
    // Needs the place set above, because a named view is converted with its centre and size. The
    // window comes after the view and lights, and the last call draws into it.
    chooseFirstView();
    takeModelLights();
    if (withWindow) makeWindow();
    applyView();
}

CTarvekDoc::~CTarvekDoc() {
    // The window's number is the key to its work in the queue, so this comes while the window
    // still exists.
    if (window) TheApp().renderQueue().cancelFor(window.id());
    if (ActiveDocument() == this) SetActiveDocument(nullptr);
    // Removed before the window is disposed of, so that its closing does not call back into a
    // document already being destroyed.
    removeHandler();
    picture = {};
    if (toolbar) toolbar->hiObject().dispose();
    window.dispose();
}

bool CTarvekDoc::isOutdated() const {
    return Zuv::IsOutdated(stamp, file, Zuv::WhileAMenuOpens) || (model && Zuv::HasOutdatedPictures(*model));
}

void CTarvekDoc::takePlaceOf(const CTarvekDoc& older) {
    window.setBounds(WindowPart::Structure, older.window.bounds(WindowPart::Structure));
    changeModel([&](Zuv::SmoothModel& changed) {
        // Materials are matched by name. One that is new in this file keeps its own state.
        for (const auto& [name, entry] : changed.materials())
            if (const auto known = older.model->materials().find(name);
                known != older.model->materials().end())
                entry.material->hidden = known->second.material->hidden;
        // Units are carried over only if the user changed them; otherwise those of the newly read
        // file hold.
        if (older.model->units() != older.unitsOfFile) changed.setUnits(older.model->units());
    });
    RefreshInfoSection();
    const auto seenFromTheSameSpot = [&](ViewParameters& seen) {
        // Normalised places depend on the model's centre and size, which may differ now, so they
        // go through model coordinates.
        for (Zuv::Point<3>* const point : {&seen.eye, &seen.target})
            *point = place.toNormalised(older.place.toModel(*point));
        // The lens of a parallel view goes by the model's size too: from size 10 to 20 it is
        // halved, and shows the same stretch of the model.
        if (seen.parallel) seen.lens *= older.place.size / place.size;
    };
    view = older.view;
    seenFromTheSameSpot(view);
    history = older.history;
    // Earlier views need the same conversion, or going back would lead to other places than
    // before.
    history.changeAll(seenFromTheSameSpot);
    // The ground is kept in lengths of the model and needs no conversion.
    if (older.ground) addGround(*older.ground);
    showNewView();
}

void CTarvekDoc::chooseFirstView() {
    if (Preferences().viewWholeModel || model->views.empty())
        ViewWholeModel(view, TheApp().renderSize());
    else
        takeNamedView(model->views.front(), Preferences().useAspect);
}

void CTarvekDoc::takeModelLights() {
    const auto level = [](const Zuv::Rgb& c, double intensity) {
        // The root of the mean square, times the intensity: white at 0.8 gives 0.8, pure red at 1
        // about 0.58.
        return std::sqrt((c.red * c.red + c.green * c.green + c.blue * c.blue) / 3) * intensity;
    };
    constexpr int fromAllAround = 0, farAway = 1;
    std::vector<ViewLight> suns;
    for (const Zuv::ModelLight& light : model->lights) {
        if (light.kind == fromAllAround) {
            // For this kind of light the position holds the colour that comes from below.
            const Zuv::Point<3>& below = light.position;
            view.ambientUp = level(light.colour, light.intensity);
            view.ambientDown = level({below.x, below.y, below.z}, light.intensity);
        }
        if (light.kind != farAway) continue;
        double azimuth = -light.azimuth.degrees();
        // A direction without a usable azimuth would upset the comparing and sorting below.
        if (!std::isfinite(azimuth)) azimuth = 0;
        // Both angles change sign, and the azimuth is brought above 0: 30 becomes -30 and then
        // 330. A light that is off keeps its direction with an intensity of 0.
        const ViewLight sun{azimuth < 0 ? azimuth + 360 : azimuth, -light.elevation.degrees(),
                            light.on ? level(light.colour, light.intensity) : 0, light.castsShadows};
        if (!std::ranges::count(suns, sun)) suns.push_back(sun);
    }
    std::ranges::sort(suns, {}, [](const ViewLight& l) {
        // Brightest first, and among equals those that cast shadows. The angles settle the rest,
        // so the order does not depend on that in the file.
        return std::tuple(-l.intensity, !l.castsShadows, l.azimuth, l.elevation);
    });
    // Where none shines, the view's own one shows the model's shape.
    const double brightest = suns.empty() ? 0 : suns.front().intensity;
    if (!(brightest > 0)) return;
    // The brightest becomes 1 and the others keep their ratio to it: 2 and 0.5 turn into 1 and
    // 0.25.
    for (ViewLight& sun : suns) sun.intensity /= brightest;
    // The view's own lights come after those of the model, and are off.
    const std::size_t places = view.lights.size();
    for (ViewLight own : view.lights) {
        own.intensity = 0;
        suns.push_back(own);
    }
    // The number of places stays as it was. With 8 places and 3 suns, 5 of the view's own lights
    // remain; with more suns than places, those at the end of the order are dropped.
    suns.resize(places);
    view.lights = suns;
}

// A bit below and beside the last one, so that all title bars can be reached. The first one stands in the
// middle of what the palette leaves free, and is larger where there is much room.
void CTarvekDoc::placeWindow() const {
    constexpr int step = 24;
    if (const Window last = Window::activeDocument()) {
        const Bounds beside = last.bounds(WindowPart::Content);
        window.move(beside.left + step, beside.top + step);
        const Bounds frame = window.bounds(WindowPart::Structure), room = Workspace::usableBounds();
        if (frame.right > room.right || frame.bottom > room.bottom) {  // the next ones begin at the top left
            const Bounds content = window.bounds(WindowPart::Content);
            // The move takes the corner of the content, so the width of the frame's edges is added
            // to bring the frame itself to the corner of the room.
            window.move(room.left + content.left - frame.left, room.top + content.top - frame.top);
        }
        window.constrain(Window::Fit::Partial);
        return;
    }
    Bounds room = Workspace::usableBounds();
    const Bounds frame = window.bounds(WindowPart::Structure);
    if (const Window palette = Window::firstOfClass(WindowClass::Floating); palette.isVisible())
        if (const int left = palette.bounds(WindowPart::Structure).left; left - room.left >= frame.width())
            room.right = std::min(room.right, left);
    // Aims at 0.8 of the tighter direction, between the given size and twice that. In a room of
    // 1600 by 1000, a frame of 800 by 600 is limited by its height: 0.8 times 1.67 is about 1.33.
    const double scale = std::clamp(
        0.8 * std::min(double(room.width()) / frame.width(), double(room.height()) / frame.height()), 1.0,
        2.0);
    // With the scale held to at least 1, a frame larger than the room must still be cut down to
    // it.
    const int width = std::min(int(frame.width() * scale), room.width()),
              height = std::min(int(frame.height() * scale), room.height());
    const int left = room.left + (room.width() - width) / 2, top = room.top + (room.height() - height) / 2;
    window.setBounds(WindowPart::Structure, {left, top, left + width, top + height});
}

void CTarvekDoc::makeWindow() {
    InterfaceFile interface;
    // Both calls answer with a status, where anything but 0 is a failure. The document then goes
    // on without a window, which is why the picture is tested before each use.
    if (InterfaceFile::open("tarvek", interface) || interface.createWindow("ModelWindow", window)) {
        window = {};
        return;
    }
    window.setTitle(displayName(file));
    window.setProxyFile(file);
    toolbar = CommandToolbar::create<ModelToolbar>(window);
    if (toolbar) toolbar->toolbar().setVisible(Preferences().showToolbar);
    placeWindow();
    // Made after the window has its place, since the picture lays itself out by the size of the
    // content.
    picture = std::make_unique<ModelPicture>(*this);
    installHandler(window,
                   {Events::WindowBoundsChanged, Events::WindowClosed, Events::WindowActivated,
                    Events::WindowGetClickActivation, Events::CommandProcess, Events::CommandUpdateStatus});
    window.show();
    window.select();
}

bool CTarvekDoc::showsToolbar() const { return toolbar && toolbar->toolbar().isVisible(); }

void CTarvekDoc::toggleToolbar() {
    if (!toolbar) return;
    toolbar->toolbar().setVisible(!showsToolbar());
    Preferences().showToolbar = showsToolbar();
}

Status CTarvekDoc::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::CommandProcess)) return processCommand(event);
    if (event.is(Events::CommandUpdateStatus)) return updateCommand(event);
    if (event.is(Events::WindowGetClickActivation)) {
        // A click on the picture of a model behind another one only brings it to the front.
        const bool isOnPicture = window.bounds(WindowPart::Content).rect().contains(mouseLocation());
        // The active document's own window is left to the usual handling, so a click on its
        // picture still looks, zooms or picks.
        if (!isOnPicture || Window::activeDocument() == window) return EventNotHandled;
        event.set(Params::ClickActivation, ClickActivation::Activate);
    }
    if (event.is(Events::WindowActivated)) SetActiveDocument(this);
    if (event.is(Events::WindowBoundsChanged)) {
        // Moving the window changes nothing in the picture, and so costs no new rendering.
        if (!(event.valueOr(Params::BoundsAttributes, 0) & SizeChanged)) return EventNotHandled;
        layoutPicture();
        renderWindow();
    }
    if (event.is(Events::WindowClosed)) TheApp().removeDocument(*this);  // the last act: it may be gone now
    return NoError;
}

// ---- The view

void CTarvekDoc::applyView(bool record, bool render) {
    if (ActiveDocument() == this) RefreshViewSections();
    if (record) history.record(view);
    // Wheels and rendering both read the view, so it must be complete before this is called.
    if (picture) picture->turnWheels();
    if (render) renderWindow();
    BroadcastUpdateEvent();
}

void CTarvekDoc::showNewView(bool record) {
    if (ActiveDocument() == this) ReloadViewParamPanel();
    applyView(record);
}

void CTarvekDoc::applySetting() {
    isSettling |= isButtonDown();  // a slider's last steps may arrive when it is up again
    // While a slider is held, each step is drawn but not recorded, so that one drag does not fill
    // the history with steps.
    applyView(!isSettling);
    // Started again by each later step that comes while the setting is still settling.
    if (isSettling) whenSettled.fireIn(0.5);
}

void CTarvekDoc::takeNamedView(const Zuv::NamedView& named, bool adoptAspect) {
    const PictureSize before = TheApp().renderSize();
    PictureSize size = before;
    // Worked out in a copy, so that the present view can still be recorded with the size it was
    // seen in.
    ViewParameters next = view;
    next.setFromNamedView(place.centre, place.size, named, size.width, size.height, adoptAspect);
    // The history is still empty when the first view is chosen on opening, and there is no earlier
    // view to return to then.
    if (size != before && !history.isEmpty()) {  // each of the two comes back in its own size
        history.record(view, before);
        history.record(next, size);
    }
    view = next;
    TheApp().setRenderSize(size);
}

void CTarvekDoc::renderWindow() {
    if (picture) picture->render();
}

void CTarvekDoc::resumeRender() {
    if (picture) picture->resume();
}

void CTarvekDoc::layoutPicture() {
    if (picture) picture->layout();
}

Zuv::Handle<Zuv::Camera> CTarvekDoc::renderCamera() const {
    return picture ? picture->camera() : Zuv::Handle<Zuv::Camera>();
}

Zuv::Handle<ImageBuffer> CTarvekDoc::thumbnail(ThumbnailKind kind, PictureSize size, EventTarget target) {
    ThumbnailPicture& thumb = thumbnails.of(kind);
    // A finished picture is handed out again, and one still being drawn is returned as pending, so
    // repeated requests start no further work.
    if (thumb.shown) return thumb.shown;
    if (thumb.pending || !model || size.width < 1 || size.height < 1) return thumb.pending;
    // For these two and the scale below, 0 means not yet chosen; values already set are kept.
    if (thumbnails.planSense == 0) thumbnails.planSense = 1;
    if (thumbnails.orientationCode == 0) thumbnails.orientationCode = 5;  // turns the plan too
    if (thumb.scale == 0) {
        // A thumbnail of 300 by 200 starts with a scale of 100 and its origin at 150, 100.
        thumb.scale = size.width / 3.0;
        thumb.origin = {size.width / 2.0, size.height / 2.0};
    }
    thumb.pending = Zuv::MakeHandle<ImageBuffer>(size.width, size.height, target, false);
    TheApp().renderQueue().cancelFor(target.id());
    TheApp().renderQueue().post(target.id(),
                                Zuv::MakeHandle<RenderItem>(Zuv::MessageText(21309), model,
                                                            ThumbnailCamera(place, thumbnails, kind, size),
                                                            ThumbnailLights(thumbnails, kind), thumb.pending,
                                                            Zuv::RenderOptions{false, false, false, {}, {}}));
    return thumb.pending;
}

Zuv::Handle<ImageBuffer> CTarvekDoc::planPicture(PictureSize size, EventTarget target) {
    return thumbnail(ThumbnailKind::Plan, size, target);
}
Zuv::Handle<ImageBuffer> CTarvekDoc::elevationPicture(PictureSize size, EventTarget target) {
    return thumbnail(ThumbnailKind::Elevation, size, target);
}

// ---- The model

void CTarvekDoc::changeModel(const std::function<void(Zuv::SmoothModel&)>& change) {
    // The items in the queue hold this same model, so the worker must not read it during the
    // change.
    TheApp().whileWorkerRests([&] { change(*model); });
    // The thumbnails show the model as it was; dropped, they are made again at the next request.
    thumbnails.dropPictures();
    // The view itself has not changed, so there is nothing to record.
    applyView(false);
}

void CTarvekDoc::addGroundPlane(double side, double height) {
    addGround({side, height, place.centre.x, place.centre.y});
}

void CTarvekDoc::addGround(const Ground& added) {
    // Asked before anything changes, as it decides whether an old rectangle has to go first.
    const bool replaces = hasGroundPlane();
    ground = added;
    const double half = added.side / 2;
    // The shift grows with the model: at size 10 the ground lies 0.0001 lower than asked.
    const double height = added.height - 1e-5 * place.size;  // under floors that lie there, even a bit askew
    const Zuv::Point<3> corner{added.x - half, added.y - half, height};
    const Zuv::Point<3> opposite{added.x + half, added.y + half, height};
    const Zuv::Point<3>& centre = place.centre;
    // Leads from the model's centre to the farthest corner of the ground. Right below the centre,
    // a side of 40 at a depth of 5 gives 20, 20, -5, a length of about 28.7.
    const Zuv::Vector<3> toFarthest{std::abs(added.x - centre.x) + half, std::abs(added.y - centre.y) + half,
                                    height - centre.z};
    // Set before changeModel, whose rendering already uses this place. It never falls below the
    // model's own size.
    place.sceneSize = std::max(place.size, toFarthest.length());
    changeModel([&](Zuv::SmoothModel& changed) {
        if (replaces) changed.removeGroundRectangle();
        const std::wstring material = Zuv::MessageText(21360);
        changed.findOrAddMaterial(material).hidden = false;  // as it may have been when the last one went
        changed.addGroundRectangle(corner, opposite, material);
    });
}

void CTarvekDoc::removeGroundPlane() {
    if (!hasGroundPlane()) return;
    ground.reset();
    // The scene is as large as the model again, and this too must be known before the change is
    // drawn.
    place.sceneSize = place.size;
    changeModel([](Zuv::SmoothModel& changed) { changed.removeGroundRectangle(); });
}

#pragma once

#include <functional>

#include "platform/image.h"
#include "platform/runloop.h"
#include "platform/view.h"
#include "tarvek/document/tarvekdoc.h"
#include "tarvek/view/imagebuffer.h"
#include "tarvek/view/thumbwheel.h"
#include "toolkit/cursors.h"

// The picture of a model in its window, with the two wheels beside it: shows what the worker draws, and lets
// the user look around in it with the mouse.
class ModelPicture {
public:
    explicit ModelPicture(CTarvekDoc& itsDocument);  // in the document's window
    ~ModelPicture();
    ModelPicture(const ModelPicture&) = delete;
    ModelPicture& operator=(const ModelPicture&) = delete;

    void layout();      // as large as the window allows, in the shape of the output
    void turnWheels();  // to the document's view
    void render();
    void resume();  // what was cut short

    const Zuv::Handle<Zuv::Camera>& camera() const { return itsCamera; }

private:
    Platform::Status handleEvent(const Platform::Event& event);
    Platform::Status handleRows(const Platform::Event& event);
    void draw(Platform::Context& context);
    void post(const Zuv::Handle<ImageBuffer>& buffer, const Zuv::Handle<Zuv::Camera>& camera, bool yields);
    void showRows(const ImageBuffer& buffer, int& shown, int last);
    void sharpen();
    void dropFine();
    Platform::Image shownImage() const;

    Platform::Rect pictureRect() const;  // in the view, without the wheels
    Platform::Point toPixel(Platform::Point inView) const;

    void press(Platform::Point where);
    void turn(Thumbwheel& wheel, Platform::Point where);
    void click(Platform::Point where);
    void zoomOrLook(Platform::Point where);
    void pick(Platform::Point where);
    // Of these kinds, as SnapBuffer::snap. Leaves the point alone when there is none.
    bool findPoint(Platform::Point where, int kinds, int radius, Zuv::Point<3>& normalised) const;

    // Each tells of every step until the button goes up, and answers false when the user has cancelled or the
    // window is gone. With a drawing, that is shown over the picture from where the mouse has left its place.
    using Step = std::function<void(Platform::Point where)>;
    using Drawing = std::function<void(Platform::Context& context, Platform::Point where)>;
    bool follow(Platform::Point& where, const Step& step);
    bool followDrawing(Platform::Point& where, const Drawing& drawing, bool& hasMoved);

    CTarvekDoc& document;
    Platform::View view;
    Platform::Handler viewHandler, windowHandler;

    Zuv::Handle<ImageBuffer> image;
    Zuv::Handle<Zuv::Camera> itsCamera;  // of that image
    int shownRows = 0;                   // of it
    bool finished = false;
    double lastUpdate = 0;
    Platform::Image before;  // shows where the image has no rows yet

    // On screens with more pixels than points: the same with all of them, over the image. It takes longer,
    // and so is drawn once the view rests.
    Zuv::Handle<ImageBuffer> fine;
    int fineRows = 0;
    double screenScale = 1;
    Platform::Timer sharpenTimer{[this] { sharpen(); }};

    Thumbwheel horizontal{Thumbwheel::Edge::Bottom, 45}, vertical{Thumbwheel::Edge::Right, -30};
};

// The cursor over the pictures of models, such as that of a pick.
void SetNavigationCursor(CursorId cursor);

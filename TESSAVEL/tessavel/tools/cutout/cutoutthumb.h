#pragma once

#include <tuple>

#include "platform/image.h"
#include "platform/runloop.h"
#include "toolkit/thumbsettings.h"
#include "tvlmain/cutout/cutoutsettings.h"
#include "tvlmain/texture/rastertexture.h"
#include "zuvtarve/model.h"

// Shows what the cutout tool places. A flat one has a cross at the point by which it is held: it can be
// dragged, by one of its lines in one direction only.
class CutoutThumb final : public ThumbSettings {
public:
    static constexpr const char* ClassId = "tessavel.cutout.thumb";
    explicit CutoutThumb(Platform::Object made) : ThumbSettings(made) {}

    std::function<void()> keepSettings() override;

private:
    void draw(Platform::Context& context) override;
    int hitTest(Platform::Point where) override;
    void beginTracking(Platform::Point where) override;
    bool track(int part, Platform::Point where) override;
    void endTracking(Platform::Point where, bool cancelled) override;
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

    void render(Platform::Rect bounds);
    Platform::Point toView(const Zuv::Point<2>& pixel) const;  // pixels of the image
    Zuv::Point<2> toImage(Platform::Point where) const;

    bool moveHook(Platform::Point where);

    Platform::Point pressed;
    bool hasMoved = false, movesAcross = true, movesDown = true;

    // What the picture shows.
    using Form = std::tuple<int, int, double, double, double, double, double, bool, bool>;
    using Look = std::tuple<int, RgbPixel, RgbPixel, bool, bool, bool, bool, RgbPixel>;
    using Shown = std::tuple<Form, Look, Zuv::Handle<RasterTexture>, Zuv::Handle<Zuv::Model>>;
    Shown shown;
    Platform::Image picture;
    Platform::Timer afterWork{[this] { view().invalidate(); }};
};

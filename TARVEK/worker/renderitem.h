/*
 * Couples the drawing of a model with the notice of its end. run draws and then announces success;
 * when the drawing throws, RenderQueue calls abandoned, which announces the failure. The handles
 * keep what the drawing needs alive until the queue lets the item go.
 */
#pragma once

#include "tarvek/view/imagebuffer.h"
#include "tarvek/worker/renderqueue.h"
#include "zuvtarve/cameras.h"
#include "zuvtarve/lights.h"
#include "zuvtarve/model.h"

// Draws a view of a model into a buffer, which tells how it goes on (ImageRows).
class RenderItem final : public WorkItem {
public:
    RenderItem(std::wstring title, Zuv::Handle<Zuv::Model> itsModel, Zuv::Handle<Zuv::Camera> itsCamera,
               Zuv::Handle<Zuv::Lighting> itsLights, Zuv::Handle<ImageBuffer> itsBuffer,
               Zuv::RenderOptions itsOptions)
        : WorkItem(std::move(title), 21288),
          model(std::move(itsModel)),
          camera(std::move(itsCamera)),
          lights(std::move(itsLights)),
          buffer(std::move(itsBuffer)),
          options(std::move(itsOptions)) {}

    void run(Zuv::Reporter& reporter) override {
        // A throw from here skips the notice below, so a cancelled picture isn't announced as
        // complete.
        model->render(*camera, *lights, *buffer, reporter, options);
        buffer->announceEnd(true);
    }
    void abandoned() override { buffer->announceEnd(false); }

private:
    const Zuv::Handle<Zuv::Model> model;
    const Zuv::Handle<Zuv::Camera> camera;
    const Zuv::Handle<Zuv::Lighting> lights;
    const Zuv::Handle<ImageBuffer> buffer;
    const Zuv::RenderOptions options;
};

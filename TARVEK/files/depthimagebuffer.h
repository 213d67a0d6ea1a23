#pragma once

#include <filesystem>
#include <functional>

#include "zuvtarve/buffer.h"
#include "zuvtarve/cameras.h"
#include "zuvtarve/lights.h"
#include "zuvtarve/model.h"
#include "zuvvumo/vumofile.h"

// Draws a model into a depth image. What the renderer gives goes into the file row by row.
class VumoBuff final : public Zuv::Buffer {
public:
    // Of a panorama the first face's camera tells the depths of all, which come one after another.
    VumoBuff(const std::filesystem::path& path, const VumoFile::Info& info, const Zuv::Camera& itsCamera,
             const Zuv::Lighting& lights);

    void putLine(int row, const Line& line) override;
    bool takesPackedColour() const override { return false; }

    // With the model's materials. Calls the function every now and then, which may throw: then the old file
    // stays.
    void finish(const Zuv::Model& model, const std::function<void()>& stillAtWork);

private:
    VumoFile file;
    const Zuv::Handle<const Zuv::Camera> camera;
};

// What a camera tells of itself, as documents keep it.
ProjectionParams DocumentCamera(const Zuv::CameraViewRecord& record, const Zuv::ModelUnits& units);

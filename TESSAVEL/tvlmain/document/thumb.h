#pragma once

#include "platform/image.h"
#include "zuvcore/handle.h"

// A small picture of a layer, a style or a cutout.
class Thumb : public Zuv::Handlable {
public:
    virtual Platform::Image image() = 0;  // may be none
};

class ImageThumb : public Thumb {
public:
    explicit ImageThumb(Platform::Image image) : image_(std::move(image)) {}
    Platform::Image image() override { return image_; }

private:
    Platform::Image image_;
};

#pragma once

#include "platform/image.h"
#include "platform/view.h"
#include "zuvcore/colour.h"

// A view that shows one image over its whole size. The colour is that of an image that is a mask.
Platform::View CreateImageView(const Platform::Image& image, const Zuv::Colour& colour);

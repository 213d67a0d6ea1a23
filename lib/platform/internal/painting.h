#pragma once

#include <QPainter>
#include <memory>

#include "platform/context.h"

// The layer's own way between its contexts and Qt's painters.
namespace Platform::Internal {

// Draws with the painter as it is now set up. The painter must outlive the context, which leaves its state
// alone.
std::unique_ptr<Context> contextFor(QPainter& painter);

// For drawing a standard look into a context. Save and restore its state around what you change.
QPainter& painterOf(Context& context);

// The image as Qt draws it on the screen, colours converted. Null for no image.
QImage screenImage(const Image& image);
// Takes over Qt's image, whose numbers belong to the space.
Image fromQImage(const QImage& image, const ColourSpace& space = {});

}  // namespace Platform::Internal

#pragma once

#include <memory>

#include "platform/context.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "zuvcore/geometry.h"

class VumoView;

// A small picture of what a view belongs to: all of a flat document, or of a panorama what lies around the
// part that the view shows. It is drawn a few rows at a time, and holds the document only until it is done.
class Overview {
public:
    // As large as fits into the room.
    static std::unique_ptr<Overview> of(const VumoView& view, int channel, int width, int height);
    virtual ~Overview() = default;

    bool drawSome();  // true when the picture is complete
    const Platform::Image& image() const { return picture; }
    int width() const { return shownWidth; }  // at which to show it
    int height() const { return shownHeight; }
    bool shows(const VumoDocument& other) const { return other.serialNumber == serialNumber; }

    // From a point of the overview to a pixel of the document.
    virtual Zuv::Point<2> pixelAt(const Zuv::Point<2>& point) const = 0;
    // And back; for a panorama's pixels that lie behind, the middle.
    virtual Zuv::Point<2> pointOf(const Zuv::Point<2>& pixel) const = 0;
    // Adds the outline of what the view shows to the context's path; nothing when that is everything.
    virtual void addFrame(Platform::Context& context, const VumoView& view) const = 0;

protected:
    Overview(const VumoView& view, int channel);
    virtual bool drawRows() = 0;  // true when these were the last ones
    virtual Platform::Image finish() = 0;

    Zuv::Handle<MacVumoDocument> document;
    const int channel;
    int shownWidth = 0, shownHeight = 0;

private:
    const int serialNumber;
    Platform::Image picture;
};

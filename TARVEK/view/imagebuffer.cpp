/*
 * Stores a picture row by row as it is drawn and posts events about the rows to whoever shows it.
 * A row is copied before it is announced, so the rows that an event names are already there. Each
 * event holds a handle that keeps the buffer alive until it is handled.
 */
#include "tarvek/view/imagebuffer.h"

#include <algorithm>

#include "platform/eventkinds.h"
#include "toolkit/eventhandler.h"

using namespace Platform;

ImageBuffer::ImageBuffer(int itsWidth, int itsHeight, EventTarget shownBy, bool withSnapBuffer)
    : Buffer(itsWidth),
      height(itsHeight),
      target(shownBy),
      snapBuffer(withSnapBuffer ? Zuv::MakeHandle<SnapBuffer>(itsWidth, itsHeight) : nullptr),
      pixels(std::make_unique_for_overwrite<std::uint8_t[]>(std::size_t(itsWidth) * itsHeight * 3)) {}

Image ImageBuffer::image(int rows) const {
    if (rows <= 0) return {};
    // The empty function is there for its handle, which keeps the pixels alive as long as the
    // image holds it.
    return Image::over(pixels.get(), {width, std::min(rows, height), PixelForm::Rgb},
                       [kept = Zuv::Handle<const ImageBuffer>(this)] {});
}

void ImageBuffer::putLine(int row, const Line& line) {
    std::ranges::copy(line.colours, &pixels[std::size_t(row) * width * 3]);
    if (snapBuffer) snapBuffer->setRow(row, line.hits);
    // Of 10 rows, 3 and 7 are announced here and 9 by announceEnd().
    const bool isAnnounced = row % 4 == 3 && row < height - 1;  // the end announces the last
    if (isAnnounced) announce(row, false, false);
}

void ImageBuffer::announceEnd(bool finished) const { announce(height - 1, true, finished); }

void ImageBuffer::announce(int lastRow, bool ended, bool finished) const {
    if (target == EventTarget()) return;
    Event event(ImageRows::kind());
    event.set(Params::PostTarget, target).set(ImageRows::Buffer, Zuv::Handle<const ImageBuffer>(this));
    event.set(ImageRows::LastRow, lastRow).set(ImageRows::Ended, ended).set(ImageRows::Finished, finished);
    post(event, Priority::Low);
}

EventKind ImageRows::kind() { return KindOf(ProgramEvent::UpdateDisplay); }

#pragma once

#include <cstdint>
#include <memory>

#include "platform/event.h"
#include "platform/image.h"
#include "tarvek/view/snapbuffer.h"
#include "zuvtarve/buffer.h"

// A picture that the worker draws while the main thread shows the rows that are done. As they come, events
// tell the view or window that shows it: see ImageRows.
class ImageBuffer final : public Zuv::Buffer {
public:
    // Throws std::bad_alloc when there is no memory for it.
    ImageBuffer(int width, int height, Platform::EventTarget shownBy, bool withSnapBuffer);

    const int height;
    const Platform::EventTarget target;
    const Zuv::Handle<SnapBuffer> snapBuffer;  // or none

    // The topmost rows. Only rows that an event has announced may be asked for.
    Platform::Image image(int rows) const;

    // For the worker.
    void putLine(int row, const Line& line) override;
    bool takesPackedColour() const override { return false; }
    void announceEnd(bool finished) const;  // not finished: the drawing was abandoned, with the rows it had

private:
    void announce(int lastRow, bool ended, bool finished) const;

    const std::unique_ptr<std::uint8_t[]> pixels;  // red, green, blue; only of the rows that have come
};

// The event that announces rows, with its parameters. A view ignores those of a buffer that it no longer
// shows.
namespace ImageRows {
Platform::EventKind kind();
inline constexpr Platform::Param<Zuv::Handle<const ImageBuffer>> Buffer{Platform::operator""_code("IBuf", 4)};
inline constexpr Platform::Param<int> LastRow{Platform::operator""_code("IRow", 4)};    // that is done
inline constexpr Platform::Param<bool> Ended{Platform::operator""_code("Done", 4)};     // nothing follows
inline constexpr Platform::Param<bool> Finished{Platform::operator""_code("bFin", 4)};  // the whole picture
}  // namespace ImageRows

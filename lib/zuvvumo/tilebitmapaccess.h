#pragma once

#include <cstddef>
#include <span>
#include <stdexcept>
#include <utility>

#include "zuvvumo/tilebitmap.h"

// A cursor over the pixels of a plane of T. It keeps the tile that it last touched, so that neighbouring
// pixels cost a comparison. Outside the image it reads T() and writes nothing. Two cursors must not write to
// one tile in turn, nor must one go on writing after the plane was copied: attach it again.
template <class T>
class TileBitmapAccess {
public:
    TileBitmapAccess() = default;
    explicit TileBitmapAccess(Zuv::Handle<TileBitmap> bitmap) { attach(std::move(bitmap)); }

    void attach(Zuv::Handle<TileBitmap> bitmap);  // null for none
    const Zuv::Handle<TileBitmap>& bitmap() const { return bitmap_; }

    T read(int x, int y) { return holds(x, y) || open(x, y) ? data_[index(x, y)] : T(); }
    void write(int x, int y, T value) {
        if ((holds(x, y) && writable_) || openForWrite(x, y)) data_[index(x, y)] = value;
    }

    // The pixels from (x, y) to the end of the tile's row; none outside the image.
    std::span<const T> run(int x, int y);
    std::span<T> runForWrite(int x, int y);

private:
    bool holds(int x, int y) const {
        return unsigned(x) - unsigned(area_.x) < unsigned(area_.width) &&
               unsigned(y) - unsigned(area_.y) < unsigned(area_.height);
    }
    std::size_t index(int x, int y) const {
        return std::size_t(y - area_.y) * std::size_t(area_.width) + std::size_t(x - area_.x);
    }
    void close();
    bool open(int x, int y);
    bool openForWrite(int x, int y);

    Zuv::Handle<TileBitmap> bitmap_;
    TileHandle tile_;
    T* data_ = nullptr;  // written through only when writable_
    TileArea area_;      // empty while no tile is open
    bool writable_ = false;
};

template <class T>
void TileBitmapAccess<T>::attach(Zuv::Handle<TileBitmap> bitmap) {
    if (bitmap && bitmap->bytesPerPixel() != sizeof(T)) throw std::logic_error("the plane has other pixels");
    bitmap_ = std::move(bitmap);
    close();
}

template <class T>
void TileBitmapAccess<T>::close() {
    tile_ = nullptr;
    data_ = nullptr;
    area_ = {};
    writable_ = false;
}

template <class T>
bool TileBitmapAccess<T>::open(int x, int y) {
    const int slot = bitmap_ ? bitmap_->geometry().tileAt(x, y) : -1;
    if (slot < 0) return false;
    tile_ = bitmap_->tileAt(slot);
    data_ = reinterpret_cast<T*>(tile_->data());
    area_ = bitmap_->geometry().areaAt(x, y);
    writable_ = false;
    return true;
}

template <class T>
bool TileBitmapAccess<T>::openForWrite(int x, int y) {
    const int slot = bitmap_ ? bitmap_->geometry().tileAt(x, y) : -1;
    if (slot < 0) return false;
    close();  // also when the next line throws
    data_ = static_cast<T*>(bitmap_->tileForWrite(slot, tile_));
    area_ = bitmap_->geometry().areaAt(x, y);
    writable_ = true;
    return true;
}

template <class T>
std::span<const T> TileBitmapAccess<T>::run(int x, int y) {
    if (!holds(x, y) && !open(x, y)) return {};
    return {data_ + index(x, y), std::size_t(area_.x + area_.width - x)};
}

template <class T>
std::span<T> TileBitmapAccess<T>::runForWrite(int x, int y) {
    if (!(holds(x, y) && writable_) && !openForWrite(x, y)) return {};
    return {data_ + index(x, y), std::size_t(area_.x + area_.width - x)};
}

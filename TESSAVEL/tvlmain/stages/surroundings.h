#pragma once

#include <algorithm>
#include <span>

#include "zuvcore/extent.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/documentframe.h"
#include "zuvvumo/pixelkinds.h"
#include "zuvvumo/tilebitmapaccess.h"

// The pixels of a plane in the neighbourhood of some others, for stages that look around. In a cube map the
// way goes straight on over a face's edges, to the pixels beyond those that both faces show.
template <class T>
class Surroundings {
public:
    void attach(const Zuv::Handle<PixelBitmap<T>>& plane, const DocumentFrame& document) {
        plane_ = plane;
        pixels_.attach(plane);
        const auto projection = document.projection();
        faceSize_ = projection && projection->isCubeMap() ? projection->faceSize() : 0;
    }
    void detach() {
        pixels_.attach(nullptr);
        plane_ = nullptr;
    }

    int width() const { return plane_->width(); }
    int height() const { return plane_->height(); }
    int faceSize() const { return faceSize_; }  // 0: not a cube map
    bool contains(int x, int y) const { return plane_->geometry().contains(x, y); }
    T at(int x, int y) { return pixels_.read(x, y); }

    // The cube map's face that holds the column, or the whole picture.
    Zuv::IntExtent faceAt(int x) const {
        if (faceSize_ == 0) return {{0, 0}, {width() - 1, height() - 1}};
        const int left = x / faceSize_ * faceSize_;
        return {{left, 0}, {left + faceSize_ - 1, faceSize_ - 1}};
    }

    // An area around pixels of one face, row by row. Beyond the border of a flat picture that is repeated.
    void read(const Zuv::IntExtent& area, std::span<T> to) {
        const Zuv::IntExtent face = faceAt(std::clamp((area.min.x + area.max.x) / 2, 0, width() - 1));
        const int width = area.max.x - area.min.x + 1;
        for (int y = area.min.y; y <= area.max.y; ++y) {
            const std::span row = to.subspan(std::size_t(y - area.min.y) * width, width);
            const int nearest = std::clamp(y, face.min.y, face.max.y);
            const int left = std::clamp(face.min.x, area.min.x, area.max.x + 1);
            const int right = std::clamp(face.max.x + 1, left, area.max.x + 1);
            const auto readBeyond = [&](int from, int end) {
                for (int x = from; x < end; ++x) {
                    PixelPoint p{std::clamp(x, face.min.x, face.max.x), nearest};
                    if (faceSize_ != 0) StepCubePixel(faceSize_, p.x, p.y, x - p.x, y - p.y);
                    row[x - area.min.x] = at(p.x, p.y);
                }
            };
            readBeyond(area.min.x, left);
            if (y == nearest || faceSize_ == 0)
                plane_->readRow(left, nearest, row.subspan(left - area.min.x, right - left));
            else
                readBeyond(left, right);
            readBeyond(right, area.max.x + 1);
        }
    }

private:
    Zuv::Handle<PixelBitmap<T>> plane_;
    TileBitmapAccess<T> pixels_;
    int faceSize_ = 0;
};

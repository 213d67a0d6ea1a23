#pragma once

#include <array>
#include <map>

#include "tvlmain/painter/painter.h"
#include "tvlmain/penmask/penmask2d.h"

// The masks of a painter's dabs. They come in few sizes and directions, so most are used many times.
class DabMasks {
public:
    explicit DabMasks(const PainterSettings& settings) : settings_(settings) {}

    // For a line that is as wide as that where it is widest: soft ones get fainter as they get thinner.
    Zuv::Handle<PenMask2d> ofPen(int size, int widest, Zuv::Angle angle);
    Zuv::Handle<PenMask2d> ofImage(std::size_t index, double size, Zuv::Angle angle);

private:
    Zuv::Handle<PenMask2d> makePen(int size, int widest, int degrees) const;
    Zuv::Handle<PenMask2d> makeImage(const MultiMarkSettings& mark, int size, int degrees) const;

    using Key = std::array<int, 4>;
    template <class Make>
    Zuv::Handle<PenMask2d> find(const Key& key, double size, Make make);

    const PainterSettings& settings_;
    std::map<Key, Zuv::Handle<PenMask2d>> masks_;
    double cells_ = 0;  // of all of them, about
};

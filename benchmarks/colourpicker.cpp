// A new hue in the colour picker's triangle, against a loop that turns as many colours from hue, lightness
// and saturation into red, green and blue.
#include <vector>

#include "ratio.h"
#include "tessavel/colourpicker/hueimage.h"
#include "tvlmain/colour/colourex.h"

namespace {

void NewHue(benchmark::State& state) {
    const int size = int(state.range(0));
    const auto picture = Zuv::MakeHandle<ColourPickerImage>(size, Zuv::Angle::fromDegrees(0));
    std::vector<TriangleHit> inside;
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            if (const TriangleHit hit = TriangleHitAt(Zuv::Point<2>(x, y), size); hit.isInside)
                inside.push_back(hit);
    std::vector<RgbPixel> plain(inside.size());
    int degrees = 0;
    CompareWithPlain(
        state,
        [&] {
            picture->setHue(Zuv::Angle::fromDegrees(degrees));
            benchmark::ClobberMemory();
        },
        [&] {
            const Zuv::Angle hue = Zuv::Angle::fromDegrees(degrees);
            for (std::size_t i = 0; i < inside.size(); ++i)
                plain[i] = ColourEx::toRgbBytes(
                    Zuv::Colour::fromHLS(hue, inside[i].lightness, inside[i].saturation));
            benchmark::ClobberMemory();
        },
        [&] { degrees = (degrees + 7) % 360; });
}
BENCHMARK(NewHue)->Arg(170)->UseManualTime();

}  // namespace

// Filters over a whole picture of 4000 × 3000 pixels, against OpenCV on one thread.
#include <cmath>
#include <numbers>
#include <opencv2/imgproc.hpp>

#include "ratio.h"
#include "tvlmain/document/document.h"
#include "tvlmain/filters/filters.h"
#include "tvlmain/testing/testdocument.h"
#include "zuvvumo/paintspan.h"
#include "zuvvumo/tilebitmapaccess.h"

namespace {

// Times filters by handing them spans of pixels directly, with no brush or stroke between, against
// OpenCV calls on equal colours. Rows builds one synthetic picture in two forms, a document and a
// cv::Mat, in a single loop, and its filter method walks the document span by span. The benchmarks
// prepare settings, tables and kernels outside the timed lambdas, run the filter once untimed,
// then pass both sides to CompareWithPlain.
constexpr int Width = 4000, Height = 3000;

class Rows {
public:
    Rows() : plain(Height, Width, CV_8UC3), filtered(Height, Width, CV_8UC3) {
        cv::setNumThreads(1);
        document.createNew(BlankParams(Width, Height));
        TileBitmapAccess<RgbaPixel> colours(document.baseColour);
        for (int y = 0; y < Height; ++y)
            for (int x = 0; x < Width; ++x) {
                // The sine stays within -1 to 1, so the sum stays within 0 to 255 and the cast
                // cannot overflow; at x = y = 0 every wave gives 127.
                const auto wave = [&](double a, double b) {
                    return std::uint8_t(127.5 + 127.5 * std::sin(x * a + y * b));
                };
                const RgbaPixel p{wave(0.01, 0.02), wave(0.03, -0.01), wave(-0.02, 0.05), 255};
                colours.write(x, y, p);
                // OpenCV takes the row first and blue before red, which COLOR_BGR2HSV relies on
                // later.
                plain.at<cv::Vec3b>(y, x) = {p.blue, p.green, p.red};
            }
        document.flattenAll();
        EnsureDocumentBuffers(document.paintingState);
        document.paintingState.setCoverageBitmap(Zuv::MakeHandle<AlphaBitmap>(document));
    }

    // Takes a copy, so setting restore does not reach the caller. Making the effect and beginning
    // its stroke happen in here, so they count in the measured time.
    void filter(FilterSettings settings) {
        settings.restore = true;
        const auto effect = MakeFilter(settings);
        effect->beginStroke(0, 0, document);
        std::array<RgbPixel, 256> colours;
        std::array<float, 256> coverage;
        std::array<std::uint32_t, 256> depths;
        PaintSpan span;
        StageRow row;
        row.document = &document;
        row.colour = colours.data(), row.coverage = coverage.data(), row.depthRow = depths.data();
        // The step in x is the count that paintSpanPointers returns for this span. It must be at
        // least 1, or the loop would not advance, and at most 256, the length of the row buffers.
        for (row.y = 0; row.y < Height; ++row.y)
            for (row.x = 0; row.x < Width; row.x += row.count) {
                row.count = document.paintSpanPointers(row.x, row.y, span, false);
                row.base = span.base, row.composite = span.composite, row.layer = span.layer;
                row.depth = span.depth;
                coverage.fill(1);
                effect->processRow(row, 0, row.count);
                benchmark::DoNotOptimize(colours.data());
            }
        effect->endStroke();
    }

    TestDocument document;
    cv::Mat plain, filtered;
};

void Brightness(benchmark::State& state) {
    Rows rows;
    FilterSettings settings;
    settings.kind = FilterSettings::Brightness;
    settings.contrast = 30;
    cv::Mat hsv, table(1, 256, CV_8UC3);
    // Hue and saturation map to themselves; value grows by half up to a cap: 100 becomes 150, 170
    // becomes 255, and 200 would be 300 but stays at 255.
    for (int i = 0; i < 256; ++i)
        table.at<cv::Vec3b>(i) = {std::uint8_t(i), std::uint8_t(i), std::uint8_t(std::min(i * 3 / 2, 255))};
    rows.filter(settings);  // makes what later runs share
    CompareWithPlain<ProcessorTime>(
        state, [&] { rows.filter(settings); },
        [&] {
            cv::cvtColor(rows.plain, hsv, cv::COLOR_BGR2HSV);
            cv::LUT(hsv, table, hsv);
            cv::cvtColor(hsv, rows.filtered, cv::COLOR_HSV2BGR);
        });
}
BENCHMARK(Brightness)->UseManualTime()->Unit(benchmark::kMillisecond);

void Sharpen(benchmark::State& state) {
    Rows rows;
    FilterSettings settings;
    settings.kind = FilterSettings::Sharpen;
    settings.sharpness = 3;
    // 25 in the middle less 24 neighbours makes a sum of 1, so an even area keeps its brightness:
    // 25 × 100 - 24 × 100 = 100.
    cv::Mat kernel(5, 5, CV_32F, cv::Scalar(-1));
    kernel.at<float>(2, 2) = 25;
    rows.filter(settings);  // makes what later runs share
    CompareWithPlain<ProcessorTime>(
        state, [&] { rows.filter(settings); },
        [&] {
            cv::filter2D(rows.plain, rows.filtered, -1, kernel, {-1, -1}, 0, cv::BORDER_REPLICATE);
        });
}
BENCHMARK(Sharpen)->UseManualTime()->Unit(benchmark::kMillisecond);

void Smooth(benchmark::State& state) {
    constexpr int Radius = 100;
    Rows rows;
    FilterSettings settings;
    settings.range = Radius;
    cv::Mat kernel(2 * Radius + 1, 2 * Radius + 1, CV_32F);
    // The cosine would reach zero weight at a distance of 150, beyond the kernel's corners at
    // about 141, so no weight is negative: 2 in the middle, 0.5 at a distance of 100.
    for (int y = -Radius; y <= Radius; ++y)
        for (int x = -Radius; x <= Radius; ++x)
            kernel.at<float>(y + Radius, x + Radius) =
                float(std::cos(std::numbers::pi * std::hypot(x, y) / Radius / 1.5) + 1);
    kernel /= cv::sum(kernel)[0];
    rows.filter(settings);  // makes what later runs share
    CompareWithPlain<ProcessorTime>(
        state, [&] { rows.filter(settings); },
        [&] {
            cv::filter2D(rows.plain, rows.filtered, -1, kernel, {-1, -1}, 0, cv::BORDER_REPLICATE);
        });
}
BENCHMARK(Smooth)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace

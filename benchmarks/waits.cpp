// What works on the whole of a large picture, and how long the user waits for it. Each line tells the seconds
// of the quickest run, the limit, and how many cores were at work on average. Others on the machine spoil all
// but the processor's own time: compare cpu_s then.
//
// livecutouts.cpp and layeropacity.cpp time what must keep up with the mouse.
#include <benchmark/benchmark.h>

#include <cmath>
#include <functional>
#include <map>
#include <memory>
#include <string>

#include "ratio.h"
#include "tvlmain/brush/brushapplicator.h"
#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/document/applicatorrun.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/filler/filler.h"
#include "tvlmain/filters/filters.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/light/lightapplicator.h"
#include "tvlmain/painter/painter.h"
#include "tvlmain/segment/regionclassifier.h"
#include "tvlmain/shape/shape.h"
#include "tvlmain/stereo/stereopair.h"
#include "tvlmain/testing/testroom.h"
#include "tvlmain/testing/viewof.h"
#include "tvlmain/texture/capturetexture.h"
#include "zuvvumo/tilememory.h"

namespace {

// A room of which 16 layers each show a quarter, and an empty one on top to paint in. One layer: only that.
struct Size {
    const char* name;
    RoomCamera camera;
    int layers;
};
// Indices into sizes, whose rows have to keep this order.
constexpr int Print = 0, Panorama = 1, LargePanorama = 2, Photo = 3;
constexpr Size sizes[] = {
    {"6000x4000", {CameraKind::Perspective, 6000, 4000}, 17},
    {"panorama", {CameraKind::CubeMap, 0, 1024}, 17},
    {"panorama of 2048", {CameraKind::CubeMap, 0, 2048}, 17},
    {"4000x3000", {CameraKind::Perspective, 4000, 3000}, 1},
};

class Picture final : DocumentWindows {
public:
    // The order matters: the room comes first, then a single layer without colour, and addLayer()
    // puts the others beneath it. So the empty layer ends up last and becomes the current one.
    // With one layer the loop doesn't run at all.
    explicit Picture(int itsSize) : size(itsSize) {
        SetTileFreeListSize(512);  // as the program does
        install();
        MakeRoom(document, sizes[size].camera);
        document.layers.resize(1);
        document.layers[0].colour = nullptr;
        for (int i = 1; i < sizes[size].layers; ++i) addLayer(i);
        document.currentLayer = int(document.layers.size()) - 1;
        document.cutoutLayerPosition = document.currentLayer;
        reset();
    }
    ~Picture() override { ResetToolPipeline(); }

    // As it was before the work.
    void reset() {
        // Work such as merging may leave more layers than there were; those beyond the first count
        // are dropped before the top one is looked up.
        document.layers.resize(std::size_t(sizes[size].layers));
        DocumentLayer& top = document.layers.back();
        // Comes while the layer still has its paint, and ahead of flattenAll(), which puts the
        // picture together again.
        if (top.colour) document.invalidateLayer(top);
        top.colour = nullptr;
        PlacedCutouts(document)->removeAll();
        // After the removal, so that changes which the removal itself leaves pending go as well.
        PlacedCutouts(document)->clearPendingChanges();
        document.flattenAll();
        EnsureDocumentBuffers(document.paintingState);
        ResetToolPipeline();
    }
    // Begin, add and finish have to follow in this order, with the applicator made current before.
    // With from equal to to, it is a stroke on the spot.
    void stroke(const Zuv::Handle<Applicator>& applicator, PixelPoint from, PixelPoint to) {
        SetCurrentApplicator(applicator);
        BeginApplicatorRun(document.paintingState, {from.x, from.y}, view);
        AddStrokePoint(document.paintingState, {to.x, to.y});
        FinishApplicatorStroke(document.paintingState, false);
    }
    void stroke(const Zuv::Handle<Applicator>& applicator, PixelPoint at) { stroke(applicator, at, at); }
    void fill() { stroke(Zuv::MakeHandle<Filler>(false), floor()); }

    // A point low in the picture, where strokes and fills start: {3000, 3600} at 6000 by 4000. In
    // a cube map both numbers follow from the height: {512, 819} at 1024.
    PixelPoint floor() const {
        return document.isCubeMap() ? PixelPoint{document.height() / 2, document.height() * 4 / 5}
                                    : PixelPoint{document.width() / 2, document.height() * 9 / 10};
    }

    // An index into sizes; run() compares it to see whether this picture can serve again.
    const int size;
    TestDocument document;
    // Made from the document, so it has to be declared after it.
    ViewOf view{document};

private:
    VumoViewBase* frontView() override { return &view; }

    void addLayer(int index) {
        DocumentLayer layer;
        layer.colour = Zuv::MakeHandle<RgbaBitmap>(document);
        const int width = document.width() / 2, height = document.height() / 2;
        // Scatters the layers, yet keeps each inside: left stays below half the width, and the
        // layer is half as wide as the picture. At 6000 by 4000, layer 4 starts at 3508 % 3000 =
        // 508 and 2284 % 2000 = 284.
        const int left = index * 877 % width, top = index * 571 % height;
        std::vector<RgbaPixel> row(static_cast<std::size_t>(width));
        for (int y = 0; y < height; ++y) {
            // The bytes wrap round at 256, so alpha runs through all its values again and again,
            // and merging the layers meets every degree of transparency.
            for (int x = 0; x < width; ++x)
                row[std::size_t(x)] = {std::uint8_t(index * 40), std::uint8_t(x / 6), std::uint8_t(y / 4),
                                       std::uint8_t(x + y)};
            layer.colour->writeRow(left, top + y, row);
        }
        // Ahead of the last layer, which has to stay on top.
        document.layers.insert(document.layers.end() - 1, std::move(layer));
    }
};

// ---- Painting

void splatter(Picture& picture) {
    PainterSettings settings;
    settings.splatter = true;
    picture.stroke(Painter::create(settings), picture.floor());
}

// Images in many colours, as if they had just been loaded.
std::vector<MultiMarkSettings> images(int count, int width, int height) {
    static std::map<std::pair<int, int>, Zuv::Handle<MipMap>> pixels;
    // A size not met before gets a null handle here. As this is a reference, the image made below
    // goes straight into the map.
    Zuv::Handle<MipMap>& image = pixels[{width, height}];
    if (!image) {
        std::vector<RgbPixel> colour(std::size_t(width) * height);
        for (std::size_t i = 0; i < colour.size(); ++i)
            colour[i] = {std::uint8_t(i), std::uint8_t(i / width), 90};
        image = Zuv::MakeHandle<MipMap>(std::move(colour), std::vector<std::uint8_t>(), false, width, height,
                                        false);
    }
    std::vector<MultiMarkSettings> marks(static_cast<std::size_t>(count));
    for (MultiMarkSettings& mark : marks) {
        mark.image = Zuv::MakeHandle<RasterTexture>(image);
        mark.hookX = width / 2.0, mark.hookY = height / 2.0;
        mark.size = 100;
        mark.modelSize = 100;
    }
    return marks;
}
void stamp(Picture& picture, const std::vector<MultiMarkSettings>& marks) {
    BrushSettings settings;
    settings.type = MultiImageBrush3d;
    settings.marks = marks;
    settings.spaced = settings.useDynamics = true;
    settings.twist = 180;
    // The stroke goes right by a quarter of the height: from {3000, 3600} to {4000, 3600} at 6000
    // by 4000.
    const PixelPoint from = picture.floor();
    picture.stroke(BrushApplicator::create(settings), from, {from.x + picture.document.height() / 4, from.y});
}
void stampPhotos(Picture& picture) { stamp(picture, images(4, 4000, 3000)); }
void stampTwisted(Picture& picture) { stamp(picture, images(2, 2000, 2000)); }
void splatterTwisted(Picture& picture) {
    PainterSettings settings;
    settings.splatter = settings.useDynamics = true;
    settings.twist = 180;
    settings.shape = PainterSettings::Images;
    settings.multiMarks = images(2, 1000, 1000);
    settings.cellSize = settings.cellSizeY = 30;
    picture.stroke(Painter::create(settings), picture.floor());
}

// Until it shows.
void frame(Picture& picture) {
    ShapeSettings settings;
    settings.threed = settings.filled = false;
    VumoDocument& document = picture.document;
    // Thin as the line is, it runs 50 pixels inside all four edges, and so touches tiles all round
    // the picture.
    picture.stroke(Shape::create(settings), {50, 50}, {document.width() - 50, document.height() - 50});
    // Part of the time here, unlike in most of the others, since the frame is to be seen at the
    // end.
    document.flattenAll();
}

// ---- Other eyes

void stereoPair(Picture& picture) {
    CaptureStereoPair(picture.document, StereoSettings::TwoLayers, Zuv::Angle::fromDegrees(0.5), 1e9);
}
void mirror(Picture& picture) { CaptureTexture(picture.document, picture.floor(), {}); }

// ---- Fills

void filter(Picture& picture, const std::function<void(FilterSettings&)>& widen) {
    FilterSettings settings;
    widen(settings);
    // The tool has to be current before fill() starts its stroke. What widen() leaves alone keeps
    // its default.
    SetCurrentEffectTool(MakeFilter(settings));
    picture.fill();
}
void halftone(Picture& picture) {
    filter(picture, [](FilterSettings& s) {
        s.kind = FilterSettings::Halftone, s.halfType = FilterSettings::LineScreen, s.crosshatch = true;
    });
}
void scatter(Picture& picture) {
    filter(picture,
           [](FilterSettings& s) { s.kind = FilterSettings::Noise, s.noise = 1, s.size = 0, s.dist = 50; });
}
void majority(Picture& picture) {
    filter(picture, [](FilterSettings& s) { s.kind = FilterSettings::Majority, s.kernel = 12; });
}
void regions(Picture& picture) {
    filter(picture, [](FilterSettings& s) { s.kind = FilterSettings::Classify; });
}

void image(Picture& picture) {
    // The first call makes the texture, within the time of that run; the next run finds it ready.
    // It is allocated and not deleted, so no destructor runs for it when the program ends.
    static const auto& raster = *new Zuv::Handle<RasterTexture>([] {  // made beforehand
        constexpr int Side = 2048;
        RasterArray pixels;
        pixels.width = pixels.height = Side;
        for (int i = 0; i < Side * Side; ++i)
            pixels.colour.push_back({std::uint8_t(i), std::uint8_t(i >> 8), 90});
        return MakeTexture(pixels, TextureKind::Tiled);
    }());
    TextureSettings settings;
    settings.type = TextureSettings::Image;
    settings.mode = TextureSettings::Autowrapped;
    PrepareImage(settings, *raster);
    SetCurrentTextureTool(MakeTextureTool(settings, {.raster = raster}));
    picture.fill();
}
void noise(Picture& picture) {
    SetCurrentTextureTool(MakeTextureTool({}, {}));
    picture.fill();
}

void light(Picture& picture) {
    LightParameters lamp;
    lamp.dirMode = LightParameters::Point;
    picture.stroke(LightApplicator::create(lamp), picture.floor());
}

// ---- Cutouts

// In rows over a picture's lower part.
std::vector<PixelPoint> placesFor(int count, int across, int down, const VumoDocument& document) {
    std::vector<PixelPoint> places;
    for (int i = 0; i < count; ++i)
        places.push_back({document.width() / 8 + document.width() * 3 / 4 * (i % across) / (across - 1),
                          document.height() * 6 / 10 + document.height() * 4 / 10 * (i / across) / down});
    return places;
}

// As its file brings them back: each is placed, then all shadows are cast.
void placeCutouts(Picture& picture, const std::vector<PixelPoint>& places, double millimetres, bool shadows) {
    constexpr int Side = 1000;
    std::vector<RgbPixel> colour(std::size_t(Side) * Side);
    for (std::size_t i = 0; i < colour.size(); ++i) colour[i] = {std::uint8_t(i), std::uint8_t(i / Side), 90};
    // All cutouts of a call share this one texture, whose alpha is 255 throughout.
    const auto texture = Zuv::MakeHandle<RasterTexture>(
        Zuv::MakeHandle<MipMap>(std::move(colour), std::vector<std::uint8_t>(std::size_t(Side) * Side, 255),
                                false, Side, Side, false));
    picture.document.cutoutDefaults.lightDirection = Zuv::Vector<3>{-0.4, -1, 1.2}.unit();
    CutoutSettings settings;
    settings.size = millimetres;
    // The middle of the image's last row, so a cutout stands on its place instead of hanging
    // around it.
    settings.hookPoint = {Side / 2.0, Side, 0};
    settings.shadows = shadows;
    VumoDocument& document = picture.document;
    for (const PixelPoint at : places) {
        // Lives for one round of the loop, while its cutout is placed. It needs a name: a
        // temporary would be gone before the next statement.
        const ShadowsWait later;
        const auto cutout = Cutout::createForImage(texture, settings, false);
        cutout->beginStroke(document, picture.view, {at.x, at.y});
        cutout->place(document, picture.view,
                      document.surfaceFrameAt(at, settings.frameOptions(), false, nullptr), {});
        cutout->endStroke(document, picture.view);
    }
    // Once after the loop and not for each cutout, as with hundreds of them the repeated work
    // would add up.
    PlacedCutouts(document)->renewShadows();
}
constexpr double Large = 2000, Small = 500;
// Without flattenAll(), so the time is that of placing and casting shadows, not of showing the
// result.
void openCutouts(Picture& picture) {
    placeCutouts(picture, placesFor(28, 7, 4, picture.document), Large, true);
}
// A template, so that each count is a function of its own, which fits the plain pointers in Wait.
template <int count>
void placeAndShow(Picture& picture) {
    placeCutouts(picture, placesFor(count, 7, 4, picture.document), Large, false);
    picture.document.flattenAll();
}
void placeCrowd(Picture& picture) {
    placeCutouts(picture, placesFor(400, 25, 16, picture.document), Small, true);
    picture.document.flattenAll();
}
void placeOneMore(Picture& picture) { placeCutouts(picture, {picture.floor()}, Small, true); }

template <bool intoLayer>
void mergeCutouts(Picture& picture) {
    // The marks tell the operation which cutouts to merge, so all are marked before it starts.
    PlacedCutouts(picture.document)->root().forEachCutout([](CFloatingCutoutItem& cutout) {
        cutout.setMarked(true);
    });
    DoDocumentOperation(picture.document.paintingState, DocumentOperation::MergeCutouts, intoLayer);
}

// Plain pointers instead of std::function let the table below be constexpr.
struct Wait {
    const char* name;
    void (*work)(Picture&);
    // Places left out are filled with zeros. As 0 is also the index of Print, only seconds above 0
    // tells a real limit from an empty place.
    struct {
        int size;
        double seconds;
    } limits[3];
    void (*prepare)(Picture&) = nullptr;  // isn't timed
};
constexpr Wait waits[] = {
    {"Splatter", splatter, {{Print, 2.5}, {Panorama, 2}, {Photo, 1}}},
    {"Splatter among 4 cutouts", splatter, {{Print, 4}}, placeAndShow<4>},
    {"Splatter of turned images", splatterTwisted, {{Panorama, 2}}},
    {"Stamp of photos", stampPhotos, {{Print, 0.5}, {Panorama, 0.5}}},
    {"Stamp of turned images", stampTwisted, {{Print, 0.3}}},
    {"Frame among 8 cutouts", frame, {{Print, 0.1}}, placeAndShow<8>},
    {"Stereo pair", stereoPair, {{Print, 4}, {Panorama, 3}, {LargePanorama, 12}}},
    {"Mirror", mirror, {{Print, 2.5}, {Panorama, 2.5}, {LargePanorama, 10}}},
    {"Halftone with crossed lines", halftone, {{Print, 1.5}}},
    {"Scatter", scatter, {{Print, 1}}},
    {"Majority", majority, {{Print, 1}}},
    {"Fill with a picture on surfaces", image, {{Print, 1.5}, {Panorama, 0.6}}},
    {"Fill with noise", noise, {{Print, 1.2}, {Panorama, 0.4}}},
    {"Regions", regions, {{Print, 1}, {Panorama, 0.4}}},
    {"Light", light, {{Print, 0.5}, {Panorama, 0.25}}},
    {"28 cutouts with shadows", openCutouts, {{Photo, 3}}},
    {"One more cutout among 400 with shadows", placeOneMore, {{Photo, 0.3}}, placeCrowd},
    {"Merging 28 cutouts", mergeCutouts<false>, {{Photo, 1}}, placeAndShow<28>},
    {"Merging 28 cutouts into a layer", mergeCutouts<true>, {{Photo, 1}}, placeAndShow<28>},
};

void run(benchmark::State& state, const Wait& wait, int size, double limit) {
    // main() registers the lines size by size, so when they run in that order each picture is made
    // once.
    static std::unique_ptr<Picture> picture;  // goes on to the next line when that has the same size
    if (!picture || picture->size != size) {
        // The old picture goes first. Otherwise both would be in memory at once, and the
        // destructor of the old one would reset the tools after the new one had been set up.
        picture = nullptr;
        picture = std::make_unique<Picture>(size);
    }
    double least = INFINITY, processor = 0;
    for (auto _ : state) {
        // In each round and ahead of both clocks, so that the second run starts from the same
        // state as the first.
        picture->reset();
        if (wait.prepare) wait.prepare(*picture);
        const auto start = std::chrono::steady_clock::now();
        const auto startOfProcessor = ProcessorTime::now();
        wait.work(*picture);
        const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - start,
                                            ofProcessor = ProcessorTime::now() - startOfProcessor;
        state.SetIterationTime(seconds.count());
        // Both times are kept from the same run, the quickest. The least processor time of all
        // runs wouldn't do, since it may belong to another one and "cores" divides the two.
        if (seconds.count() >= least) continue;
        least = seconds.count();
        processor = ofProcessor.count();
    }
    state.counters["least_s"] = least;
    // The limit is put beside the result for comparison; nothing fails when it is passed.
    state.counters["limit_s"] = limit;
    state.counters["cpu_s"] = processor;
    // 6 seconds of the processor within 1.5 seconds make 4 cores.
    state.counters["cores"] = processor / least;
}

}  // namespace

int main(int argc, char** argv) {
    // The size is the outer loop, so that run() can keep its picture from line to line. A wait
    // without a limit for a size isn't registered for it.
    for (int size = 0; size < int(std::size(sizes)); ++size)
        for (const Wait& wait : waits)
            for (const auto& limit : wait.limits)
                if (limit.size == size && limit.seconds > 0)
                    benchmark::RegisterBenchmark((std::string(wait.name) + ", " + sizes[size].name).c_str(),
                                                 run, wait, size, limit.seconds)
                        ->Iterations(2)
                        ->UseManualTime()
                        ->Unit(benchmark::kSecond);
    // Takes the library's own options from the arguments, such as a filter to run a few lines
    // alone.
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}

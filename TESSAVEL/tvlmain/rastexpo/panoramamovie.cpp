// Writes panorama movies: the picture data first, then the movie that refers to it.
#include "tvlmain/rastexpo/panoramamovie.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "platform/safefile.h"
#include "toolkit/progress.h"
#include "toolkit/texts.h"
#include "tvlmain/document/document.h"
#include "tvlmain/rastexpo/exportrows.h"
#include "tvlmain/rastexpo/movieatoms.h"
#include "tvlmain/rastexpo/rasterexport.h"
#include "zuvcore/errors.h"
#include "zuvcore/widestring.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/filestatus.h"
#include "zuvvumo/tilebitmapaccess.h"

using namespace Platform;

namespace {

// Each track and the movie last one second: 3600 units of media time or 600 of movie time.
constexpr int Faces = 6, MediaScale = 3600, MovieScale = 600;
constexpr int TrackWidth = 640, TrackHeight = 480;
// A hot spot's number has to fit the one byte it gets per pixel, where 0 means none.
constexpr std::size_t MostHotSpots = 254;

double degrees(double radians) { return radians * 180 / std::numbers::pi; }

// ---- Hot spots

struct HotSpot {
    int id;
    MaterialLink link;
    Zuv::IntExtent extent;  // of its pixels, in the strip of faces
};

// One byte for each pixel of the strip, face after face: the number of its hot spot, or 0.
class HotSpotMap {
public:
    // Numbers the linked materials from 1 in the order the document lists them, then goes over the
    // composite once to fill both the map and each spot's extent. Links beyond the first 254 are
    // dropped and their pixels stay 0. Without links planes stays empty, so face() may be called
    // only when spots has entries.
    HotSpotMap(VumoDocument& document, int size) : faceSize(size) {
        std::vector<std::uint16_t> ids = document.materialIdsWithLinks();
        if (ids.empty()) return;
        if (ids.size() > MostHotSpots) ids.resize(MostHotSpots);
        std::vector<std::uint8_t> numberOf(0x10000);
        for (const std::uint16_t id : ids) {
            spots.push_back({static_cast<int>(spots.size()) + 1, document.materialLink(id), {}});
            numberOf[id] = static_cast<std::uint8_t>(spots.size());
        }
        planes.resize(static_cast<std::size_t>(Faces) * size * size);
        document.flattenAll();
        TileBitmapAccess<std::uint16_t> materials(document.compositeMaterial);
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < Faces * size; ++x)
                if (const std::uint8_t number = numberOf[materials.read(x, y)]) {
                    // Turns the strip, where faces lie side by side, into faces one after the
                    // other. With size 100, the pixel at x = 250, y = 3 is in face 2 and goes to
                    // (2 * 100 + 3) * 100 + 50 = 20350.
                    planes[(static_cast<std::size_t>(x / size) * size + y) * size + x % size] = number;
                    spots[number - 1].extent.include({x, y});
                }
    }

    std::string_view face(int i) const {
        const std::size_t size = static_cast<std::size_t>(faceSize) * faceSize;
        return {reinterpret_cast<const char*>(planes.data()) + i * size, size};
    }

    std::vector<HotSpot> spots;

private:
    const int faceSize;
    std::vector<std::uint8_t> planes;
};

// Where to look to see the middle of the hot spot.
std::pair<double, double> bestView(const HotSpot& spot, int faceSize) {
    const double x = (spot.extent.min.x + spot.extent.max.x) / 2.0,
                 y = (spot.extent.min.y + spot.extent.max.y) / 2.0;
    const int face = std::clamp(static_cast<int>(x / faceSize), 0, Faces - 1);
    if (face == 4) return {0, 90};
    if (face == 5) return {0, -90};
    // Both run from -1 to 1 over the face, across to the right and up to the top. With faceSize
    // 100, a middle at x = 150, y = 50 gives face 1 and 0 for both, hence pan 270 and tilt 0.
    const double across = 2 * (x - face * faceSize) / faceSize - 1, up = 1 - 2 * y / faceSize;
    // Faces follow each other to the right, and pan counts to the left.
    const double pan = 360 - 90 * face - degrees(std::atan(across));
    // fmod turns the 360 of face 0's middle into 0. The hypot allows for the greater distance of
    // points to the side of the face's middle.
    return {std::fmod(pan, 360), degrees(std::atan(up / std::hypot(1, across)))};
}

PanoramaAtom hotSpotAtom(const HotSpot& spot, int faceSize, bool utf8Links) {
    const MaterialLink& link = spot.link;
    const std::string name = Zuv::WideToMultibyte(link.description.empty() ? link.address : link.description);
    PanoramaAtom atom{"hots"_code, spot.id, {}, {}};
    if (!name.empty())
        atom.children.push_back(
            {"vrsg"_code,
             1,
             MovieBytes().put16(1).put16(static_cast<std::int64_t>(name.size())).put(name).bytes,
             {}});
    const auto [pan, tilt] = bestView(spot, faceSize);
    MovieBytes info;
    // The last of these numbers is the id of the vrsg child above, or 0 when there is none.
    info.put16(2)
        .put16(0)
        .put32(link.address.empty() ? "undf"_code : "url "_code)
        .put32(name.empty() ? 0 : 1);
    info.putZeros(4 * 4);  // comment and cursors
    info.putFloat(pan).putFloat(tilt).putFloat(90).putFloat(0).putFloat(0);
    // Top, left, bottom, right. Strip coordinates reach six times the face size, so x can pass the
    // 16-bit limit: with faces of 8000 pixels a right edge of 47999 is stored as 32767.
    for (const int edge : {spot.extent.min.y, spot.extent.min.x, spot.extent.max.y, spot.extent.max.x})
        info.put16(std::clamp<int>(edge, INT16_MIN, INT16_MAX));
    info.putZeros(3 * 4);
    atom.children.push_back({"hsin"_code, 1, info.bytes, {}});
    if (!link.address.empty())
        atom.children.push_back(
            {"url "_code, 1, PercentEncodeUrl(link.address, !link.isFile, utf8Links), {}});
    return atom;
}

// ---- The panorama's description

MovieBytes versioned() { return MovieBytes().put16(2).put16(0); }

// The world has a single node, and its number 1 ties three places together: the default node in
// vrsc, the id of vrni, and the number in the ndhd that nodeContainer writes.
std::string worldContainer() {
    const auto imaging = [](int id, int mode, int quality, int directDraw) {
        return PanoramaAtom{
            "impn"_code,
            id,
            versioned().put32(mode).put32(7).put32(2).put32(quality).put32(directDraw).putZeros(8 * 4).bytes,
            {}};
    };
    return PanoramaAtom::container({
        {"vrsc"_code, 1, versioned().put32(0).put32(1).putZeros(3 * 4).bytes, {}},
        {"imgp"_code, 1, {}, {imaging(1, 2, 256, 1), imaging(2, 1, 768, 0)}},
        {"vrnp"_code,
         1,
         {},
         {{"vrni"_code,
           1,
           {},
           {{"nloc"_code, 1, versioned().put32("pano"_code).putZeros(4 * 4).bytes, {}}}}}},
    });
}

std::string nodeContainer(const HotSpotMap& map, int faceSize, bool utf8Links) {
    PanoramaAtom hotSpots{"hspa"_code, 1, {}, {}};
    // Spots whose material covers no pixel are left out. The others keep their numbers, gaps and
    // all, because the bytes of the hot spot map refer to them.
    for (const HotSpot& spot : map.spots)
        if (!spot.extent.isEmpty()) hotSpots.children.push_back(hotSpotAtom(spot, faceSize, utf8Links));
    return PanoramaAtom::container(
        {{"ndhd"_code, 1, versioned().put32("pano"_code).put32(1).putZeros(4 * 4).bytes, {}}, hotSpots});
}

// Makes two atoms: pdat with the panorama sample, and cuvw with the limits and first view of the
// cube. The sample has 12 bytes, nine floats, two size blocks of 12 and a last 12, together 84,
// the size ReadQtvrCube asks for; showsWholeCube relies on the floats starting at byte 12.
std::string panoramaContainer(int faceSize, bool hasHotSpots, const PanoramaView& view) {
    // These count among the pano track's references of one type, from 1; 0 stands for no hot spot
    // track.
    MovieBytes sample = versioned().put32(1).put32(hasHotSpots ? 1 : 0);
    for (const double limit : {0.0, 360.0, -45.0, 45.0, 5.0, 90.0, 0.0, 0.0, 45.0}) sample.putFloat(limit);
    for (int i = 0; i < 2; ++i) sample.put32(4 * faceSize).put32(faceSize).put16(4).put16(1);
    sample.put32(1).put32("cube"_code).put32(0);

    const Zuv::Vector<3>& d = view.direction;
    // The same sense as in bestView: a direction of {1, 0, 0} gives atan2(-1, 0), or -90 degrees,
    // and so 270.
    double pan = degrees(std::atan2(-d.x, d.z));
    if (pan < 0) pan += 360;
    const double tilt = std::clamp(degrees(std::atan2(d.y, std::hypot(d.x, d.z))), -90.0, 90.0);
    MovieBytes cube;
    // toEdge is half the angle of view, so it is doubled: 45 degrees opens the movie at 90, and
    // the result stays within the 5 to 120 given just before.
    for (const double limit :
         {0.0, 360.0, -90.0, 90.0, 5.0, 120.0, pan, tilt, std::clamp(2 * view.toEdge.degrees(), 5.0, 120.0)})
        cube.putFloat(limit);
    return PanoramaAtom::container({{"pdat"_code, 1, sample.bytes, {}}, {"cuvw"_code, 1, cube.bytes, {}}});
}

// ---- Tracks

struct Track {
    Code media;
    int width, height;
    bool enabled;
    std::string description;                       // of its samples
    std::vector<std::pair<Code, int>> references;  // to other tracks, by their number from 1
    std::vector<std::uint32_t> sampleSizes;        // stored one after the other
    std::uint64_t offset = 0;                      // of the first one
};

std::string pictureDescription(Code codec, int size, int depth) {
    MovieBytes d;
    // The leading 86 is the size in bytes of the whole description and has to change with any
    // field added below.
    d.put32(86).put32(codec).putZeros(6).put16(1).put16(0).put16(0).put32(0).put32(0).put32(512);
    d.put16(size)
        .put16(size)
        .put32(72 << 16)
        .put32(72 << 16)
        .put32(0)
        .put16(1)
        .putZeros(32)
        .put16(depth)
        .put16(-1);
    return d.bytes;
}

std::string atom(Code type, const MovieBytes& contents) {
    return MovieBytes().putAtom(type, contents.bytes).bytes;
}

std::string handler(const char* kind, Code type) {
    // The kind puts the type at byte 8, where findQtvrTrack looks for it; the zeros end with an
    // empty name.
    return atom("hdlr"_code, MovieBytes().put32(0).put(kind).put32(type).putZeros(13));
}

void putMatrix(MovieBytes& to) {
    // Identity: 0x10000 is 1 in 16.16 fixed point, and the last corner has 30 fraction bits, so
    // there 0x40000000 is 1.
    for (const std::uint32_t v : {0x10000u, 0u, 0u, 0u, 0x10000u, 0u, 0u, 0u, 0x40000000u}) to.put32(v);
}

// Needs at least one sample in the track, since its one second is divided by their count: six
// faces get 600 units each, a lone sample 3600.
std::string trackAtom(const Track& track, int id) {
    const int count = static_cast<int>(track.sampleSizes.size());
    MovieBytes head;
    // Only the lowest flag differs: it enables the track. The id lands at byte 12, where
    // referredTrack reads it.
    head.put32(track.enabled ? 15 : 14).put32(0).put32(0).put32(id).put32(0).put32(MovieScale).putZeros(16);
    putMatrix(head);
    head.put32(std::int64_t(track.width) << 16).put32(std::int64_t(track.height) << 16);

    MovieBytes edits;
    edits.put32(0).put32(1).put32(MovieScale).put32(0).put32(0x10000);

    MovieBytes references;
    for (const auto& [type, to] : track.references) references.putAtom(type, MovieBytes().put32(to).bytes);

    MovieBytes table;
    table.putAtom("stsd"_code, MovieBytes().put32(0).put32(1).put(track.description).bytes);
    table.putAtom("stts"_code, MovieBytes().put32(0).put32(1).put32(count).put32(MediaScale / count).bytes);
    // All samples of a track lie in one chunk, which is why the stco below needs a single offset.
    table.putAtom("stsc"_code, MovieBytes().put32(0).put32(1).put32(1).put32(count).put32(1).bytes);
    MovieBytes sizes;
    sizes.put32(0).put32(0).put32(count);
    for (const std::uint32_t size : track.sampleSizes) sizes.put32(size);
    table.putAtom("stsz"_code, sizes.bytes);
    table.putAtom("stco"_code,
                  MovieBytes().put32(0).put32(1).put32(static_cast<std::int64_t>(track.offset)).bytes);

    const bool isVideo = track.media == "vide"_code;
    MovieBytes info;
    if (isVideo)
        info.putAtom("vmhd"_code,
                     MovieBytes().put32(1).put16(0x40).put16(0x8000).put16(0x8000).put16(0x8000).bytes);
    else
        info.putAtom(
            "gmhd"_code,
            atom("gmin"_code,
                 MovieBytes().put32(0).put16(0x40).put16(0x8000).put16(0x8000).put16(0x8000).put16(0).put16(
                     0)));
    info.put(handler("dhlr", "alis"_code));
    info.putAtom("dinf"_code, atom("dref"_code, MovieBytes().put32(0).put32(1).putAtom(
                                                    "alis"_code, MovieBytes().put32(1).bytes)));
    info.putAtom("stbl"_code, table.bytes);

    MovieBytes media;
    media.putAtom("mdhd"_code,
                  MovieBytes().put32(0).put32(0).put32(0).put32(MediaScale).put32(MediaScale).put32(0).bytes);
    media.put(handler("mhlr", track.media)).putAtom("minf"_code, info.bytes);

    MovieBytes all;
    all.putAtom("tkhd"_code, head.bytes).putAtom("edts"_code, atom("elst"_code, edits));
    if (!references.bytes.empty()) all.putAtom("tref"_code, references.bytes);
    return atom("trak"_code, all.putAtom("mdia"_code, media.bytes));
}

std::string movieAtom(const std::vector<Track>& tracks) {
    MovieBytes head;
    head.put32(0)
        .put32(0)
        .put32(0)
        .put32(MovieScale)
        .put32(MovieScale)
        .put32(0x10000)
        .put16(0xFF)
        .putZeros(10);
    putMatrix(head);
    head.putZeros(24).put32(static_cast<std::int64_t>(tracks.size()) + 1);
    MovieBytes movie;
    movie.putAtom("mvhd"_code, head.bytes);
    for (std::size_t i = 0; i < tracks.size(); ++i) movie.put(trackAtom(tracks[i], static_cast<int>(i) + 1));
    movie.putAtom("udta"_code, MovieBytes().putAtom("ctyp"_code, "qtvr").put32(0).bytes);
    return atom("moov"_code, movie);
}

// ---- The faces

// Over white.
Image faceImage(ExportRows& rows, int face, int size) {
    std::vector<std::uint8_t> bytes;
    bytes.reserve(static_cast<std::size_t>(size) * size * 3);
    // A row is used up before the next call to row, which ends its validity. Every face goes over
    // all rows again and takes its own size pixels out of each.
    for (int y = 0; y < size; ++y)
        for (const RgbaPixel& pixel : rows.row(y).subspan(static_cast<std::size_t>(face) * size, size)) {
            const RgbPixel c = OverWhite(pixel);
            bytes.insert(bytes.end(), {c.red, c.green, c.blue});
        }
    return Image::owning(std::move(bytes), {size, size, PixelForm::Rgb});
}

}  // namespace

// Refuses a document or rows that don't form a strip of six faces. Otherwise it writes the samples
// of all tracks into mdat, then moov, which needs the offsets and sizes gathered on the way, and
// last the length at the start. Each early return comes before commit.
int WriteCubicQtvr(const std::filesystem::path& path, const ImageExporter& jpeg, ExportRows& rows,
                   VumoDocument& document, const PanoramaView& view, bool utf8Links) {
    const int size = document.height();
    if (!document.isCubeMap() || rows.width() != Faces * size || rows.height() != size) return NotStorable;
    if (size > INT16_MAX) Zuv::ThrowIntegerOutOfRange();

    const HotSpotMap hotSpots(document, size);
    const bool hasHotSpots = !hotSpots.spots.empty();
    // The position in this list is the track number: 1 refers to 2 as pano, 2 to 3 as imgt and,
    // with hot spots, to 4 as hott.
    std::vector<Track> tracks = {
        {"qtvr"_code, TrackWidth, TrackHeight, true, {}, {{"pano"_code, 2}}, {}},
        {"pano"_code, TrackWidth, TrackHeight, true, {}, {{"imgt"_code, 3}}, {}},
        {"vide"_code, size, size, false, pictureDescription("jpeg"_code, size, 24), {}, {}},
    };
    const std::string world = worldContainer();
    tracks[0].description = MovieBytes()
                                .put32(static_cast<std::int64_t>(16 + world.size()))
                                .put32("qtvr"_code)
                                .putZeros(6)
                                .put16(1)
                                .put(world)
                                .bytes;
    tracks[1].description = MovieBytes().put32(16).put32("pano"_code).putZeros(6).put16(1).bytes;
    if (hasHotSpots) {
        tracks[1].references.push_back({"hott"_code, 4});
        tracks.push_back(
            {"vide"_code, TrackWidth, TrackHeight, false, pictureDescription("raw "_code, size, 8), {}, {}});
    }

    SafeFile file(path);
    file.write(MovieBytes().put32(0).put32("mdat"_code).bytes);  // its length comes last
    const auto add = [&](Track& track, std::string_view sample) {
        // Only the first sample's offset is kept, so a track's samples have to be added in one go,
        // without another track's between them.
        if (track.sampleSizes.empty()) track.offset = file.position();
        track.sampleSizes.push_back(static_cast<std::uint32_t>(sample.size()));
        file.write(sample);
    };
    add(tracks[0], nodeContainer(hotSpots, size, utf8Links));
    add(tracks[1], panoramaContainer(size, hasHotSpots, view));
    for (int face = 0; face < Faces; ++face) {
        std::string picture;
        if (const Status error = jpeg.encode(faceImage(rows, face, size), picture))
            return MacErrorToStatus(error, WriteFailed);
        add(tracks[2], picture);
        if (!SetProgress((face + 1.0) / Faces)) return Cancelled;
    }
    for (int face = 0; hasHotSpots && face < Faces; ++face) add(tracks[3], hotSpots.face(face));

    // Taken before moov is written: mdat runs from byte 0 to here, its own 8-byte header included.
    const std::uint64_t length = file.position();
    file.write(movieAtom(tracks));
    file.seek(0);
    file.write(MovieBytes().put32(static_cast<std::int64_t>(length)).bytes);
    return MacErrorToStatus(file.commit(), WriteFailed);
}

// Reads the faces of panorama movies whose pictures are JPEG or PNG.
#include <algorithm>
#include <cmath>
#include <new>
#include <string>
#include <vector>

#include "platform/files.h"
#include "platform/imagefile.h"
#include "toolkit/progress.h"
#include "tvlmain/program.h"
#include "tvlmain/rastexpo/movieatoms.h"
#include "tvlmain/rastexpo/panoramamovie.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

using namespace Platform;

namespace {

constexpr int Faces = 6, LargestFace = INT16_MAX;
constexpr std::uint32_t MovieError = 10031, NotACube = 10032;

// A step that failed, and the error's number.
void report(const char* step, int error) {
    const std::wstring text = Zuv::FormatWideString(Zuv::MessageText(MovieError), step, error);
    UserDialogue::current().alertText(text, {}, AlertKind::Stop);
}

// The sample tables of one track.
class TrackSamples {
public:
    // Combines three tables: stsc says how many samples each chunk has, stco where it starts, stsz
    // how long each sample is. A missing table leaves samples empty. They are views into ofFile,
    // whose bytes must outlive this object.
    TrackSamples(std::string_view ofFile, std::string_view ofTrack) : file(ofFile) {
        const AtomReader track(ofTrack);
        std::string_view table;
        if (!track.findPath({"mdia"_code, "minf"_code, "stbl"_code}, table)) return;
        const AtomReader tables(table);
        std::string_view sizes, chunks, offsets, descriptions;
        if (!tables.find("stsz"_code, sizes) || !tables.find("stsc"_code, chunks) ||
            !tables.find("stco"_code, offsets) || !tables.find("stsd"_code, descriptions))
            return;
        codec = MovieWordAt(descriptions, 12);
        // A size other than 0 holds for all samples; with 0 the table from byte 12 has one for
        // each.
        const std::uint32_t fixed = MovieWordAt(sizes, 4), count = MovieWordAt(sizes, 8);
        if (count > file.size()) return;  // none can be smaller than a byte

        std::size_t rule = 0;
        const std::size_t rules = std::min<std::size_t>(MovieWordAt(chunks, 4), chunks.size() / 12);
        const std::uint32_t chunkCount = MovieWordAt(offsets, 4);
        // A rule holds from its first chunk until the next rule's. With rules starting at chunks 1
        // and 3, chunks 1 and 2 use the first and chunk 3 moves on to the second.
        for (std::uint32_t chunk = 1; chunk <= chunkCount && samples.size() < count; ++chunk) {
            while (rule + 1 < rules && MovieWordAt(chunks, 8 + 12 * (rule + 1)) <= chunk) ++rule;
            std::uint64_t at = MovieWordAt(offsets, 8 + 4 * (std::size_t(chunk) - 1));
            // Past the table's end the offset above reads as 0, so the walk stops; samples found
            // so far stay, but isWhole remains false.
            if (8 + 4 * std::size_t(chunk) > offsets.size()) return;
            for (std::uint32_t i = MovieWordAt(chunks, 8 + 12 * rule + 4); i > 0 && samples.size() < count;
                 --i) {
                const std::uint32_t size = fixed ? fixed : MovieWordAt(sizes, 12 + 4 * samples.size());
                // Compares with what is left of the file instead of adding; one sample outside it
                // discards them all.
                if (at > file.size() || size > file.size() - at) {
                    samples.clear();
                    return;
                }
                samples.push_back(file.substr(at, size));
                at += size;
            }
        }
        isWhole = samples.size() == count;
    }

    std::vector<std::string_view> samples;
    Code codec = 0;
    bool isWhole = false;

private:
    std::string_view file;
};

// The track that the from-track refers to under the type, counted from 1.
bool referredTrack(const AtomReader& movie, std::string_view from, Code type, std::uint32_t index,
                   std::string_view& found) {
    std::string_view references;
    if (index == 0 || !AtomReader(from).findPath({"tref"_code, type}, references)) return false;
    // The reference holds plain 32-bit track ids, four bytes each, so index 2 is the word at byte
    // 4.
    const std::uint32_t id = MovieWordAt(references, 4 * (std::size_t(index) - 1));
    for (int i = 0; movie.find("trak"_code, found, i); ++i) {
        std::string_view head;
        if (AtomReader(found).find("tkhd"_code, head) && MovieWordAt(head, 12) == id) return true;
    }
    return false;
}

bool findQtvrTrack(const AtomReader& movie, std::string_view& found) {
    for (int i = 0; movie.find("trak"_code, found, i); ++i) {
        std::string_view handler;
        if (AtomReader(found).findPath({"mdia"_code, "hdlr"_code}, handler) &&
            MovieWordAt(handler, 8) == "qtvr"_code)
            return true;
    }
    return false;
}

// All around, up and down, and a quarter turn at once.
bool showsWholeCube(std::string_view panorama, std::string_view sample) {
    std::string_view view;
    const bool isCube = AtomReader::findInContainer(panorama, "cuvw"_code, view);
    const std::size_t first = isCube ? 0 : 12;  // the sample's own limits count when there are no others
    if (!isCube) view = sample;
    const auto limit = [&](std::size_t i) { return MovieFloatAt(view, first + 4 * i); };
    // Two ways to state a full tilt are accepted. What panoramaContainer writes in cuvw, 0 to 360,
    // -90 to 90 and 5 to 120, passes; the -45 to 45 in its pdat wouldn't. Limits missing at the
    // end read as 0, which fails.
    const bool tilts = (limit(2) <= -135 && limit(3) >= 135) || (limit(2) == -90 && limit(3) == 90);
    return limit(1) == limit(0) + 360 && tilts && limit(4) <= 90 && limit(5) >= 90;
}

}  // namespace

// Goes from the qtvr track to its pano track and from there to the pictures, then decodes these
// into one strip. False with userKnows unset means that the movie isn't one it can take, and
// nothing was shown. Only after true is the strip complete, since a later picture can still fail.
bool ReadQtvrCube(const std::filesystem::path& path, CubeFaces& faces) {
    std::string contents;
    if (const Status error = readFile(path, contents)) {
        report(error == FileNotFound ? "File not found" : "OpenMovieFile", error);
        faces.userKnows = true;
        return false;
    }
    std::string_view moov, qtvr, pano, images, sample;
    if (!AtomReader(contents).find("moov"_code, moov)) return false;
    const AtomReader movie(moov);
    if (!findQtvrTrack(movie, qtvr) || !referredTrack(movie, qtvr, "pano"_code, 1, pano)) return false;
    const TrackSamples panorama(contents, pano);
    if (panorama.samples.empty()) return false;
    if (!AtomReader::findInContainer(panorama.samples[0], "pdat"_code, sample) || sample.size() < 84)
        return false;
    if (!referredTrack(movie, pano, "imgt"_code, MovieWordAt(sample, 4), images)) return false;

    // Each face is one picture, or a square of tiles that share their edges.
    const TrackSamples pictures(contents, images);
    const int count = static_cast<int>(pictures.samples.size());
    // 24 pictures give the root of 4, so 2 by 2 tiles a face. Rounding gives an answer for any
    // count, and the next line turns down those that don't fit: 12 rounds to 1 across, which would
    // need 6.
    const int across = static_cast<int>(std::lround(std::sqrt(count / double(Faces))));
    if (!pictures.isWhole || count == 0 || count != Faces * across * across) return false;
    if (!showsWholeCube(panorama.samples[0], sample)) {
        UserDialogue::current().alertText(Zuv::MessageText(NotACube), {}, AlertKind::Stop);
        faces.userKnows = true;
        return false;
    }

    int tile = 0, face = 0;
    for (int i = 0; i < count; ++i) {
        if (!SetProgress(double(i) / count)) {
            faces.userKnows = true;
            return false;
        }
        ImageFile picture;
        const std::string bytes(pictures.samples[i]);
        if (const Status error = readImage(bytes, picture)) {
            report("GetMediaSample", error);
            faces.userKnows = true;
            return false;
        }
        if (i == 0) {
            tile = picture.image.width();
            // Neighbouring tiles have one row or column in common, so 2 across of 257 pixels make
            // 513. The product is formed in 64 bits, ahead of the test against the limit.
            const std::int64_t size = std::int64_t(tile - 1) * across + 1;
            if (size < 2 || size > LargestFace) return false;
            if (!fitsMemory(std::uint64_t(Faces * size), std::uint64_t(size))) throw std::bad_alloc();
            face = static_cast<int>(size);
            faces.size = face;
            faces.strip.assign(static_cast<std::size_t>(Faces) * face * face, RgbPixel());
        }
        // Also turns down a first picture that isn't square.
        if (picture.image.width() != tile || picture.image.height() != tile) return false;
        const std::vector<std::uint8_t> rgb = picture.image.pixels(PixelForm::Rgb);
        // Tiles go left to right, then down, face after face. For i = 7 of 24, with tiles of 257
        // and faces of 513, place is 7 % 4 = 3, left is 1 * 513 + 1 * 256 = 769 and top is 256.
        const int place = i % (across * across);
        const int left = i / (across * across) * face + place % across * (tile - 1),
                  top = place / across * (tile - 1);
        for (int y = 0; y < tile; ++y)
            for (int x = 0; x < tile; ++x) {
                const std::uint8_t* c = &rgb[(static_cast<std::size_t>(y) * tile + x) * 3];
                // On a shared edge the later tile overwrites the earlier one.
                faces.strip[static_cast<std::size_t>(top + y) * Faces * face + left + x] = {c[0], c[1], c[2]};
            }
    }
    return true;
}

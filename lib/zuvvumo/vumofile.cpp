/*
 * Writes a TIFF file of three directories, for colours, depths and materials, each tied by a tag
 * to a block with data of its own. Colour rows go straight into the file, while writeLine() parks
 * the other two in waiting files; finish() then adds camera and depths, material table and
 * materials, and commits. Blocks and directories share one file, so a block is complete before its
 * directory begins. Light and resolution count only if set before the first writeLine(), which
 * calls begin(), and materials only before finish().
 */
#include "zuvvumo/vumofile.h"

#include <cmath>
#include <ctime>
#include <vector>

#include "platform/safefile.h"
#include "platform/tiffstream.h"
#include "zuvcore/format.h"
#include "zuvcore/widestring.h"
#include "zuvvumo/filestatus.h"
#include "zuvvumo/vumoblockstream.h"
#include "zuvvumo/vumoformat.h"

namespace {

struct Material {
    std::uint16_t number;
    RgbPixel colour;
    std::string name;
};

// The planes lie in the file one after another, but their rows come together: depths and materials wait here.
// It is never committed, so nothing of it stays.
struct WaitingRows {
    explicit WaitingRows(const std::filesystem::path& path) : file(path) {}
    Platform::SafeFile file;
};

// Empty texts must not get here, or they would become four spaces; begin() leaves their tags out.
std::string textTag(const std::wstring& text) {
    std::string bytes = Zuv::WideToUtf8(text);
    if (bytes.size() < 4) bytes.resize(4, ' ');  // the format has no shorter ones
    return bytes;
}

// Enough for the text of an element but not for an attribute, as quotes stay.
std::string escaped(const std::string& text) {
    std::string xml;
    for (const char c : text) {
        if (c == '&')
            xml += "&amp;";
        else if (c == '<')
            xml += "&lt;";
        else if (c == '>')
            xml += "&gt;";
        else
            xml += c;
    }
    return xml;
}

// The light as the paint program's cutouts keep it: a style library without styles.
std::string lightSettings(const Zuv::Vector<3>& light, const std::string& name) {
    char direction[100];
    std::snprintf(direction, sizeof direction, "%f/%f/%f", light.x, light.y, light.z);
    return "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
           "<!DOCTYPE plist PUBLIC \"-//Apple//DTD PLIST 1.0//EN\" "
           "\"http://www.apple.com/DTDs/PropertyList-1.0.dtd\">\n"
           "<plist "
           "version=\"1.0\">\n<dict>\n<key>Version</key>\n<integer>4</integer>\n<key>Name</key>\n<string>" +
           escaped(name) + "</string>\n<key>Shadows</key>\n<string>" + std::to_string(CutoutLightVersion) +
           " 0.4 " + direction + " 0.0 0/0/0</string>\n</dict>\n</plist>";
}

}  // namespace

// The state of one file while it is written. Members are built in the order of their declaration
// and destroyed in reverse, and two depend on that: isBig is computed from info, and stream, the
// last, closes while the file it writes to still exists.
struct VumoFile::Parts {
    Parts(const std::filesystem::path& itsPath, const Info& itsInfo)
        : path(itsPath),
          info(itsInfo),
          colours(std::size_t(itsInfo.width)),
          depths(std::size_t(itsInfo.width)),
          materials(std::size_t(itsInfo.width)),
          file(itsPath),
          waitingDepths(itsPath),
          waitingMaterials(itsPath) {}

    TIFF* tiff() const { return stream.get(); }
    void set(bool done) const {
        if (!done) giveUp();
    }
    // With what the disk says, if it is that.
    [[noreturn]] void giveUp() const {
        // The first file with a status of its own decides; a failure of the TIFF library alone
        // gives WriteFailed.
        for (const Platform::SafeFile* each : {&file, &waitingDepths, &waitingMaterials})
            if (each->status()) throw PStatusSet(MacErrorToStatus(each->status(), WriteFailed));
        throw PStatusSet(WriteFailed);
    }

    // Begins the directory of a plane whose info block lies there.
    void beginPlane(int bits, int samples, int predictor, std::uint64_t block) const {
        const auto number = [&](std::uint32_t tag, int value) { set(TIFFSetField(tiff(), tag, value)); };
        number(TIFFTAG_IMAGEWIDTH, info.width);
        number(TIFFTAG_IMAGELENGTH, info.height);
        number(TIFFTAG_BITSPERSAMPLE, bits);
        number(TIFFTAG_SAMPLESPERPIXEL, samples);
        // One row to a strip lets writeRow() use the row as the strip's number.
        number(TIFFTAG_ROWSPERSTRIP, 1);
        number(TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
        number(TIFFTAG_COMPRESSION, info.compress ? COMPRESSION_LZW : COMPRESSION_NONE);
        // The LZW codec brings this tag with it, so the compression must be set first.
        if (info.compress) number(TIFFTAG_PREDICTOR, predictor);
        set(TIFFSetField(
            tiff(), isBig ? std::uint32_t(TessavelSubfileData8) : std::uint32_t(TessavelSubfileData), block));
    }
    void writeRow(int row, void* bytes, std::size_t count) const {
        set(TIFFWriteEncodedStrip(tiff(), std::uint32_t(row), bytes, tmsize_t(count)) == tmsize_t(count));
    }
    // From where they wait.
    template <class Pixel>
    void writePlane(Platform::SafeFile& from, std::vector<Pixel>& line,
                    const std::function<void()>& stillAtWork) const {
        // With 100 rows the function is called seven times, at rows 0, 16 and so on to 96. What it
        // throws passes through finish() before the commit, and so the old file stays.
        constexpr int rowsBetween = 16;
        from.seek(0);
        const std::size_t bytes = line.size() * sizeof(Pixel);
        for (int row = 0; row < info.height; ++row) {
            if (stillAtWork && row % rowsBetween == 0) stillAtWork();
            set(from.read(line.data(), bytes) == bytes);
            // The library may change the line as it compresses; the next read fills it anew.
            writeRow(row, line.data(), bytes);
        }
        set(TIFFWriteDirectory(tiff()));
    }

    void begin();
    std::uint64_t writeMaterialTable() const;

    const std::filesystem::path path;
    const Info info;
    // Offsets of the classic form end at 4 GB. What isn't compressed is the most that there can be.
    const bool isBig = 9.1 * info.width * info.height > 4e9;
    std::vector<RgbPixel> colours;
    std::vector<std::uint32_t> depths;
    std::vector<std::uint16_t> materials;
    std::vector<Material> table;
    Zuv::Vector<3> light;
    double xResolution = 96, yResolution = 96;
    int rows = 0;

    Platform::SafeFile file, waitingDepths, waitingMaterials;
    Platform::Tiff stream{nullptr, TIFFClose};
};

// A size below 1 is refused before Parts exists, so no file is opened for it.
VumoFile::VumoFile(const std::filesystem::path& path, const Info& info)
    : parts((info.width < 1 || info.height < 1) ? throw PStatusSet(NotStorable)
                                                : std::make_unique<Parts>(path, info)) {
    // Must come before the opening, as the library asks for extra tags while it sets up a file.
    InstallVumoTagExtender();
    // "w8" makes a BigTIFF. A picture of 21000 by 21000 pixels gets one, as 9.1 times 441 million
    // is 4.01e9; 20000 by 20000 gives 3.64e9 and stays classic.
    parts->stream = Platform::openTiff(parts->file, parts->isBig ? "w8" : "w");
    parts->set(bool(parts->stream));
}

VumoFile::~VumoFile() = default;

void VumoFile::setLightDirection(const Zuv::Vector<3>& direction) {
    const double length = direction.length();
    // A length of 0, infinity or NaN leaves the default vector, as if no light had been set.
    parts->light = length > 0 && std::isfinite(length) ? direction / length : Zuv::Vector<3>();
}

void VumoFile::setResolution(double x, double y) {
    parts->xResolution = x;
    parts->yResolution = y;
}

// The three spans point into buffers that keep their size, so a caller may hold them from row to
// row. Their contents outlast writeLine(), but finish() reads the waiting rows into those for
// depths and materials.
std::span<RgbPixel> VumoFile::rgbLine() const { return parts->colours; }
std::span<std::uint32_t> VumoFile::zLine() const { return parts->depths; }
std::span<std::uint16_t> VumoFile::matLine() const { return parts->materials; }

void VumoFile::Parts::begin() {
    VumoBlockStream blocks(file, isBig);
    const std::uint64_t block = blocks.beginBlock();
    const bool hasLight = light.length() > 0;
    blocks.writeU32(std::uint32_t(VumoBlock::Document));
    blocks.writeU16(1);
    blocks.writeU16(3);
    blocks.writeU32(COMPRESSION_LZW);  // for later saves
    blocks.writeU16(hasLight);
    blocks.writeU16(0);
    if (hasLight) {
        const std::string settings = lightSettings(light, path.string());
        // Points just past the text, at the zero byte that writeString() adds and the length
        // leaves out. In a classic file with the block at 8, this field lies at 24; 1000 bytes of
        // text fill 32 to 1031, and the offset is 1032.
        blocks.writeOffset(blocks.position() + std::uint64_t(blocks.offsetBytes()) + 4 + settings.size());
        blocks.writeU32(std::uint32_t(settings.size()));
        blocks.writeString(settings);
    }

    beginPlane(8, 3, PREDICTOR_HORIZONTAL, block);
    set(TIFFSetField(tiff(), TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB));
    set(TIFFSetField(tiff(), TIFFTAG_XRESOLUTION, xResolution));
    set(TIFFSetField(tiff(), TIFFTAG_YRESOLUTION, yResolution));
    set(TIFFSetField(tiff(), TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH));
    const std::time_t now = std::time(nullptr);
    char date[20];
    std::strftime(date, sizeof date, "%Y:%m:%d %H:%M:%S", std::gmtime(&now));
    set(TIFFSetField(tiff(), TIFFTAG_DATETIME, date));
    const std::pair<std::uint32_t, const std::wstring&> texts[] = {{TIFFTAG_DOCUMENTNAME, info.documentName},
                                                                   {TIFFTAG_SOFTWARE, info.software},
                                                                   {TIFFTAG_ARTIST, info.artist},
                                                                   {TIFFTAG_COPYRIGHT, info.copyright}};
    for (const auto& [tag, text] : texts)
        if (!text.empty()) set(TIFFSetField(tiff(), tag, textTag(text).c_str()));
}

void VumoFile::writeLine() {
    Parts& p = *parts;
    if (p.rows >= p.info.height) throw PStatusSet(NotStorable);
    // Put off until now so that a light and a resolution set after the constructor still get in.
    if (p.rows == 0) p.begin();
    // The library changes what it compresses.
    std::vector<RgbPixel> row = p.colours;
    p.writeRow(p.rows++, row.data(), row.size() * sizeof(RgbPixel));
    p.set(p.waitingDepths.write(p.depths.data(), p.depths.size() * sizeof p.depths[0]) &&
          p.waitingMaterials.write(p.materials.data(), p.materials.size() * sizeof p.materials[0]));
}

void VumoFile::addMaterial(std::uint16_t number, RgbPixel colour, const std::wstring& name) {
    parts->table.push_back({number, colour, Zuv::WideToUtf8(name)});
}

// A chain, in which each names the one before.
std::uint64_t VumoFile::Parts::writeMaterialTable() const {
    VumoBlockStream blocks(const_cast<Platform::SafeFile&>(file), isBig);
    // 0 ends the chain. In a classic file "Wood" at 1000 takes 14 bytes, so "Steel" begins at 1014
    // and, after its 15 bytes and a filler, the table's block at 1030. That block names 1014, the
    // record there names 1000, and the one at 1000 names 0.
    std::uint64_t last = 0;
    for (const Material& material : table) {
        const std::uint64_t start = blocks.beginBlock();
        blocks.writeOffset(last);
        blocks.writeU16(material.number);
        blocks.writeU8(material.colour.red);
        blocks.writeU8(material.colour.green);
        blocks.writeU8(material.colour.blue);
        blocks.writeString(material.name);
        last = start;
    }
    const std::uint64_t block = blocks.beginBlock();
    blocks.writeU32(std::uint32_t(VumoBlock::Materials));
    blocks.writeU16(1);
    blocks.writeU16(1);
    blocks.writeU32(std::uint32_t(table.size()));
    blocks.writeOffset(last);
    return block;
}

void VumoFile::finish(const std::function<void()>& stillAtWork) {
    Parts& p = *parts;
    if (p.rows != p.info.height) throw PStatusSet(NotStorable);
    // Ends the colour directory; tags set before this would still go into it.
    p.set(TIFFWriteDirectory(p.tiff()));

    VumoBlockStream blocks(p.file, p.isBig);
    const std::uint64_t camera = blocks.beginBlock();
    const bool isPanorama = p.info.camera.kind == CameraKind::CubeMap;
    blocks.writeU32(std::uint32_t(isPanorama ? VumoBlock::Panorama : VumoBlock::Camera));
    blocks.writeU16(1);
    blocks.writeU16(0);
    blocks.writeCamera(p.info.camera);
    p.beginPlane(32, 1, PREDICTOR_HORIZONTAL, camera);
    p.writePlane(p.waitingDepths, p.depths, stillAtWork);

    p.beginPlane(16, 1, PREDICTOR_NONE, p.writeMaterialTable());
    p.writePlane(p.waitingMaterials, p.materials, stillAtWork);

    // The order matters: closing still writes to the file, so it must precede the commit. A write
    // that failed on the way shows only in the file's status, and then commit() isn't called and
    // the old file stays.
    p.stream.reset();  // writes what is left, and has no way to tell when it can't
    p.set(!p.file.status() && !p.file.commit());
}

/*
 * Reads a PSD file either as layers of a document or as the one picture stored behind them.
 * PsdReader moves forward through the bytes: its constructor takes the header, the resources and
 * the layer section, and then stands at the stored picture. takeRecords moves that position into
 * the layers, so the picture's rows have to be read before it. Groups, clipping and masks are
 * worked into each layer's own opacity, blend key and alpha. What can't be read throws a Failure,
 * which readPsd turns into a status.
 */
#include "tvlmain/import/psdreader.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files.h"
#include "toolkit/colourmanagement.h"
#include "toolkit/progress.h"
#include "tvlmain/document/document.h"
#include "tvlmain/import/rasterarray.h"
#include "tvlmain/program.h"
#include "tvlmain/rastexpo/psdfile.h"
#include "zuvcore/format.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/rounding.h"
#include "zuvcore/widestring.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/filestatus.h"

namespace {

struct Failure {
    int status;
};

// Metres in an inch: divided by it, 72 pixels per inch become about 2835 per metre.
constexpr double PerInch = 0.0254;

// Takes the file's bytes one after the other. Numbers are big-endian. What isn't there throws.
class Bytes {
public:
    explicit Bytes(std::string_view bytes) : rest(bytes) {}

    std::string_view take(std::size_t count) {
        // Checked before anything moves, so a length from the file can't lead past the end.
        if (count > rest.size()) throw Failure{UnknownLayout};
        const std::string_view taken = rest.substr(0, count);
        rest.remove_prefix(count);
        return taken;
    }
    std::uint32_t number(std::size_t size) {
        std::uint32_t value = 0;
        // Without the cast a char that counts as negative would set all higher bits. The bytes 1
        // and 2 give 258.
        for (const char c : take(size)) value = value << 8 | std::uint8_t(c);
        return value;
    }
    int take8() { return int(number(1)); }
    // Signed, since channel ids and the number of layers use negative values.
    int take16() { return std::int16_t(number(2)); }
    std::int32_t take32() { return std::int32_t(number(4)); }
    // The outer bytes move past the whole section at once. So whatever reads it may stop early,
    // and can't run into what follows.
    Bytes section() { return Bytes(take(number(4))); }  // behind its length
    // A text behind the byte that tells its length, filled up to a multiple of so many bytes.
    std::string_view text(std::size_t multiple) {
        const std::size_t length = number(1);
        const std::string_view result = take(length);
        // With a multiple of 4, a text of 5 letters and its length byte take 6 bytes, and 2 more
        // are passed over; 3 letters need none. At the very end the filling may be missing.
        take(std::min((multiple - (length + 1) % multiple) % multiple, rest.size()));
        return result;
    }
    std::size_t size() const { return rest.size(); }

private:
    // Just a view. The contents stay in readPsd and have to outlive the records too, whose blend
    // keys and channels point into them.
    std::string_view rest;
};

// One channel's rows, as they are or packed.
class Rows {
public:
    // The lengths of packed rows stand before the first one: of this channel, or of all that follow, too.
    Rows(Bytes& bytes, int compression, int width, int tableRows) : bytes_(bytes), row_(std::size_t(width)) {
        // Plain rows have no table. next() tells the two kinds apart by whether there are lengths.
        if (compression != 1) return;
        Bytes table(bytes.take(std::size_t(tableRows) * 2));
        for (int i = 0; i < tableRows; ++i) lengths_.push_back(table.number(2));
    }

    // The next row; nothing when it is damaged.
    const std::uint8_t* next() {
        if (lengths_.empty()) {
            const std::string_view row = bytes_.take(row_.size());
            std::copy(row.begin(), row.end(), reinterpret_cast<char*>(row_.data()));
            return row_.data();
        }
        // The packed bytes are taken as the table says, whether or not they unpack, so a damaged
        // row doesn't shift those after it.
        return unpack(bytes_.take(lengths_.at(done_++))) ? row_.data() : nullptr;
    }

private:
    bool unpack(std::string_view packed) {
        std::size_t to = 0;
        while (to < row_.size()) {
            if (packed.size() < 2) return false;
            const int head = std::uint8_t(packed[0]);
            // A head below 128 is followed by that many bytes and one more as they are, a higher
            // one by a single byte to repeat: 2 means three bytes, 254 means one byte three times.
            const std::size_t count = head < 128 ? std::size_t(head) + 1 : std::size_t(257 - head);
            // A run that goes beyond the row counts as damage, which keeps the copy within the
            // buffer.
            if (count > row_.size() - to) return false;
            if (head < 128) {
                if (packed.size() <= count) return false;
                std::copy_n(packed.begin() + 1, count, reinterpret_cast<char*>(&row_[to]));
                packed.remove_prefix(count + 1);
            } else {
                std::fill_n(&row_[to], count, std::uint8_t(packed[1]));
                packed.remove_prefix(2);
            }
            to += count;
        }
        return true;
    }

    Bytes& bytes_;
    std::vector<std::uint8_t> row_;
    std::vector<std::uint32_t> lengths_;
    std::size_t done_ = 0;
};

// Before room is made for them: whether so few bytes can hold so many rows.
void checkRoom(std::size_t bytes, std::int64_t rows, std::int64_t width) {
    constexpr int longestRun = 128;
    // Two packed bytes make at most 128 pixels here, so a row of 300 needs three runs or 6 bytes.
    // Plain rows take more than that and pass as well. Without this, a tiny file could ask for an
    // enormous picture.
    if (std::int64_t(bytes) < rows * ((width + longestRun - 1) / longestRun) * 2)
        throw Failure{UnknownLayout};
}

struct Channel {
    enum Id { Mask = -2, Transparency = -1, Red = 0, Green = 1, Blue = 2 };
    int id;
    // Counts the two bytes for the kind of packing, too.
    std::uint32_t length;
    // Empty until takeRecords has read all records, as the channels' data stand behind the last of
    // them.
    std::string_view bytes = {};
};

// A layer or, in a group, what begins or ends it.
struct Record {
    static constexpr int None = -1;

    Zuv::IntExtent area, maskArea;
    std::vector<Channel> channels;
    std::wstring name;
    std::string_view blendKey;
    double opacity = 1;
    bool visible = true;
    bool isClipped = false;  // to what lies below
    bool hasMask = false;
    // The mask's value for pixels beyond its area.
    std::uint8_t outsideMask = 0;

    enum Part { Layer, GroupEnd, GroupStart, GroupEdge } part = Layer;  // an edge is either of the two

    // Their places among the records: the start of the group around it, and the layer or the start of the
    // group that it is clipped to.
    int group = None, base = None;
};

Zuv::IntExtent takeArea(Bytes& bytes) {
    const std::int32_t top = bytes.take32(), left = bytes.take32(), bottom = bytes.take32(),
                       right = bytes.take32();
    // Keeps sides small enough that their differences fit an int with ease.
    constexpr std::int32_t farthest = 1 << 20;
    // Asked before the limit, so a layer without an area passes whatever its numbers are.
    if (left >= right || top >= bottom) return {};
    for (const std::int32_t side : {top, left, bottom, right})
        if (side < -farthest || side > farthest) throw Failure{UnknownLayout};
    // The file's right and bottom lie just outside, the extent's are the last ones within: 0 to 20
    // becomes 0 to 19.
    return {{left, top}, {right - 1, bottom - 1}};
}

// The name in full, and where groups begin and end.
void readFurtherInformation(Bytes extra, Record& record) {
    // A block has at least 12 bytes: a signature, a key and a length of 4 each. A shorter rest is
    // left alone.
    while (extra.size() >= 12) {
        extra.take(4);
        const std::string_view key = extra.take(4);
        const std::size_t length = std::min<std::size_t>(extra.number(4), extra.size());
        Bytes block(extra.take(length));
        if (key == "luni" && length >= 4) {
            std::u16string name;
            for (std::size_t left = std::min<std::size_t>(block.number(4), block.size() / 2); left > 0;
                 --left)
                name += char16_t(block.number(2));
            while (!name.empty() && name.back() == 0) name.pop_back();
            record.name = Zuv::UnicharsToWide(name);
        } else if ((key == "lsct" || key == "lsdk") && length >= 4) {
            // 1 and 2 stand for an open and a closed group, 3 for the end of one. Another type
            // leaves the part as the flags had it.
            const std::uint32_t type = block.number(4);
            if (type == 1 || type == 2) record.part = Record::GroupStart;
            if (type == 3) record.part = Record::GroupEnd;
        }
    }
}

Record takeRecord(Bytes& bytes) {
    enum Flags { Hidden = 2, GroupMarker = 8 | 16 };
    Record record;
    record.area = takeArea(bytes);
    // Unsigned here, unlike the number of layers, which has a meaning in its sign.
    for (int count = std::uint16_t(bytes.take16()); count > 0; --count) {
        const int id = bytes.take16();
        record.channels.push_back({id, bytes.number(4)});
    }
    if (bytes.take(4) != "8BIM") throw Failure{UnknownLayout};
    record.blendKey = bytes.take(4);
    record.opacity = bytes.take8() / 255.0;
    record.isClipped = bytes.take8() != 0;
    const int flags = bytes.take8();
    bytes.take8();
    record.visible = !(flags & Hidden);
    // The flags don't tell which edge it is. A block in the further information may settle it, and
    // so is read later; otherwise findGroupsAndBases decides.
    if ((flags & GroupMarker) == GroupMarker) record.part = Record::GroupEdge;

    Bytes extra = bytes.section();
    Bytes mask = extra.section();
    // The area takes 16 bytes, the value outside it and the flags one each. Less than that means
    // there is no mask.
    if (mask.size() >= 18) {
        constexpr int disabled = 2;
        record.maskArea = takeArea(mask);
        record.outsideMask = std::uint8_t(mask.take8());
        record.hasMask = !(mask.take8() & disabled);
    }
    // Not used, but it has to be passed over to get to the name.
    extra.section();  // blending ranges
    // Stands in for the full name, which replaces it if the file has one.
    record.name = Zuv::MultibyteToWide(extra.text(4));
    readFurtherInformation(extra, record);
    return record;
}

// Records come from the bottom up, a group's start thus behind its layers.
void findGroupsAndBases(std::vector<Record>& records) {
    struct Level {
        int group;
        // Pointers into the records, which therefore may not grow or move while this runs.
        std::vector<Record*> clipped;  // what waits for its base
    };
    std::vector<Level> open = {{Record::None, {}}};
    // From the top down a group's start is met before its layers, and a clipped layer before its
    // base.
    for (int i = int(records.size()) - 1; i >= 0; --i) {
        Record& record = records[i];
        const bool inGroup = open.size() > 1;
        // Within a group an unclear edge is taken as its end, elsewhere as the start of one.
        if (record.part == Record::GroupEdge) record.part = inGroup ? Record::GroupEnd : Record::GroupStart;
        Level& level = open.back();
        // Set before the level is closed, so that an end carries the number of its own group.
        // coverByGroup looks for that.
        record.group = level.group;
        if (record.part == Record::GroupEnd) {
            // An end without a start is passed over, and the outermost level stays open.
            if (inGroup) open.pop_back();
            continue;
        }
        if (record.isClipped)
            level.clipped.push_back(&record);
        else
            for (Record* const above : std::exchange(level.clipped, {})) above->base = i;
        // Comes last: the new level may move the others in memory, and the reference to the
        // current one with them. With records 0 to 2, of which 1 and 2 are clipped, both have got
        // 0 as base by then.
        if (record.part == Record::GroupStart) open.push_back({i, {}});
    }
}

// Layers are all that remains. What groups do to their layers, and a base to what is clipped to it, each of
// them does by itself.
void dissolveGroups(std::vector<Record>& records) {
    findGroupsAndBases(records);
    // From the top down again, so a group is complete before its layers take from it. A layer of
    // 0.8 in a group of 0.5 within another of 0.5 ends at 0.2.
    for (auto record = records.rbegin(); record != records.rend(); ++record) {
        // A group has already what those around it do. A base, which lies below, has only what is its own.
        for (const int other : {record->base, record->group}) {
            if (other == Record::None) continue;
            const Record& its = records[other];
            record->opacity *= its.opacity;
            record->visible = record->visible && its.visible;
            // A key that gives type 0 changes nothing. As the group comes after the base, its key
            // has the last word.
            if (BlendTypeOfPsdKey(its.blendKey) != 0) record->blendKey = its.blendKey;
        }
    }
}

// Gives each pixel of the picture that lies in the channel's area its value there.
template <class Use>
void readChannel(const Channel& channel, const Zuv::IntExtent& area, const RasterArray& picture, Use use) {
    // Too short even for the kind of packing: such a channel is left out and does no harm to the
    // rest.
    if (channel.bytes.size() < 2) return;
    Bytes data(channel.bytes);
    const int compression = data.take16();
    // Rows can take 0, plain, and 1, packed in runs. Other kinds end the reading.
    if (compression < 0 || compression > 1) throw Failure{UnknownColours};
    if (area.isEmpty()) return;

    // Both from the picture's first pixel on.
    const int left = area.min.x - picture.left, top = area.min.y - picture.top;
    // If the layer begins 5 pixels left of the picture, left is -5 and first is 0, and the row is
    // read from its sixth value on.
    const int first = std::clamp(left, 0, picture.width);
    const int end = std::clamp(area.max.x + 1 - picture.left, first, picture.width);
    const int rows = area.max.y - area.min.y + 1;
    // Made for the channel's full area, not just the part in view, as the file holds whole rows.
    Rows reader(data, compression, area.max.x - area.min.x + 1, rows);
    for (int y = top; y < std::min(top + rows, picture.height); ++y) {
        const std::uint8_t* row = reader.next();
        // Rows above the picture must still be taken to reach those below. After a damaged row the
        // pixels keep the values they had.
        if (!row || y < 0) continue;
        for (int x = first; x < end; ++x) use(std::size_t(y) * picture.width + x, row[x - left]);
    }
}

// Multiplies two shares of 255 and rounds. 255 changes nothing and 0 clears: for 200 and 128 it is
// 25727 / 255, that is 100.
void cover(std::uint8_t& alpha, int by) { alpha = std::uint8_t((alpha * by + 127) / 255); }

void coverOutside(const Zuv::IntExtent& area, int by, RasterArray& picture) {
    const Zuv::IntExtent all({picture.left, picture.top},
                             {picture.left + picture.width - 1, picture.top + picture.height - 1});
    // Saves the walk over the pixels where it would change none.
    if (by == 255 || all.isInside(area)) return;
    std::size_t at = 0;
    for (int y = all.min.y; y <= all.max.y; ++y)
        for (int x = all.min.x; x <= all.max.x; ++x, ++at)
            if (x < area.min.x || x > area.max.x || y < area.min.y || y > area.max.y)
                cover(picture.alpha[at], by);
}

void coverByMask(const Record& record, RasterArray& picture) {
    if (!record.hasMask) return;
    for (const Channel& channel : record.channels) {
        if (channel.id != Channel::Mask || channel.length < 2) continue;
        // The area's own pixels are left to the channel, so the two steps don't cover a pixel
        // twice.
        coverOutside(record.maskArea, record.outsideMask, picture);
        readChannel(channel, record.maskArea, picture,
                    [&](std::size_t at, int value) { cover(picture.alpha[at], value); });
    }
}

// By the shape in which a layer shows.
void coverByLayer(const Record& record, RasterArray& picture) {
    // A layer is clear beyond its area. Within it, one without a transparency channel stays
    // opaque.
    coverOutside(record.area, 0, picture);
    for (const Channel& channel : record.channels)
        if (channel.id == Channel::Transparency)
            readChannel(channel, record.area, picture,
                        [&](std::size_t at, int value) { cover(picture.alpha[at], value); });
    coverByMask(record, picture);
}

// By all the shapes in it together.
void coverByGroup(const std::vector<Record>& records, int group, RasterArray& picture) {
    // Holds what still shows through the group. Two layers that cover 128 each leave 127 and then
    // 63, which makes the group cover 192.
    std::vector<std::uint8_t> clear(picture.alpha.size(), 255);
    // A group's layers lie below its start, so this goes down until it meets the end that belongs
    // to the same group.
    for (int i = group - 1; i >= 0; --i) {
        const Record& record = records[i];
        if (record.part == Record::GroupEnd && record.group == group) break;
        // Clipped layers add nothing to the shape, as they don't reach beyond their base.
        if (record.part != Record::Layer || !record.visible || record.isClipped) continue;
        RasterArray layer;
        layer.left = picture.left, layer.top = picture.top;
        layer.width = picture.width, layer.height = picture.height;
        layer.alpha.assign(clear.size(), 255);
        coverByLayer(record, layer);
        // The masks of inner groups on the way up. The group's own is put on once, at the end.
        for (int around = record.group; around != group; around = records[around].group)
            coverByMask(records[around], layer);
        for (std::size_t at = 0; at < clear.size(); ++at) cover(clear[at], 255 - layer.alpha[at]);
    }
    for (std::size_t at = 0; at < clear.size(); ++at) cover(picture.alpha[at], 255 - clear[at]);
    coverByMask(records[group], picture);
}

void readLayer(const std::vector<Record>& records, const Record& record, const Zuv::IntExtent& whole,
               RasterArray& picture) {
    // Only the part within the document is unpacked into memory, however far the layer reaches
    // beyond it.
    const Zuv::IntExtent seen = record.area & whole;
    picture.centred = false;
    std::uint32_t longest = 0;  // of the channels; a layer without any is clear
    for (const Channel& channel : record.channels)
        if (channel.id != Channel::Mask) longest = std::max(longest, channel.length);
    // The picture then stays without pixels, and the layer is added clear.
    if (seen.isEmpty() || longest == 0) return;
    picture.left = seen.min.x;
    picture.top = seen.min.y;
    picture.width = seen.max.x - seen.min.x + 1;
    picture.height = seen.max.y - seen.min.y + 1;
    // By the longest channel, as a damaged or missing one may be short. It has to come before room
    // is made.
    checkRoom(longest, picture.height, picture.width);
    const std::size_t count = std::size_t(picture.width) * picture.height;
    picture.colour.resize(count);
    // Starts opaque, since the shapes and masks that follow can only take away.
    picture.alpha.assign(count, 255);

    std::uint8_t RgbPixel::*const colours[] = {&RgbPixel::red, &RgbPixel::green, &RgbPixel::blue};
    for (const Channel& channel : record.channels)
        if (channel.id >= Channel::Red && channel.id <= Channel::Blue)
            readChannel(channel, record.area, picture, [&](std::size_t at, std::uint8_t value) {
                picture.colour[at].*colours[channel.id] = value;
            });
    coverByLayer(record, picture);
    // Climbs from the layer through the groups around it. On each step the part's mask counts, and
    // the shape of what the part is clipped to. The layer's own mask is already in coverByLayer
    // and would otherwise count twice.
    for (const Record* part = &record;; part = &records[part->group]) {
        if (part != &record) coverByMask(*part, picture);
        if (part->base != Record::None && records[part->base].part == Record::Layer)
            coverByLayer(records[part->base], picture);
        else if (part->base != Record::None)
            coverByGroup(records, part->base, picture);
        if (part->group == Record::None) break;
    }
}

class PsdReader {
public:
    explicit PsdReader(std::string_view file) : bytes(file) { readHeader(); }

    void readLayers(const std::filesystem::path& file, VumoDocument& document);
    void readPicture(RasterArray& picture);

    int width = 0, height = 0;

private:
    void readHeader();
    void readResources();
    std::vector<Record> takeRecords();
    void convertColours(RasterArray& picture) const;
    bool pictureHasAlpha() const;
    bool takeColoursOfOnlyLayer(RasterArray& picture);

    // What hasn't been read yet. After takeRecords this lies within the layer section instead of
    // before the stored picture.
    Bytes bytes;
    int channelCount = 0;
    bool isGrey = false;
    float xResolution = 0, yResolution = 0;
    Platform::ColourSpace space;
    // Optional because Bytes has no default constructor and the section is known only after the
    // header has been read.
    std::optional<Bytes> layerSection;
};

void PsdReader::readHeader() {
    if (bytes.take(4) != "8BPS" || bytes.take16() != 1) throw Failure{UnknownLayout};
    bytes.take(6);
    channelCount = bytes.take16();
    height = bytes.take32();
    width = bytes.take32();
    const int depth = bytes.take16(), mode = bytes.take16();
    constexpr int grey = 1, rgb = 3;
    // Asked first, so that files with more bits get a status of their own and not the one for
    // unknown colours.
    if (depth > 8) throw Failure{TooManyBits};
    isGrey = mode == grey;
    // The number is the length of the colour table, which grey and RGB pictures of 8 bits go
    // without.
    if (depth != 8 || (mode != rgb && !isGrey) || bytes.number(4) != 0) throw Failure{UnknownColours};
    if (width < 1 || height < 1 || width > LargestPsdSide || height > LargestPsdSide)
        throw Failure{UnknownLayout};
    readResources();
    // Leaves the position at the stored picture, where readPicture goes on.
    layerSection = bytes.section();
}

void PsdReader::readResources() {
    constexpr int resolution = 1005, profile = 1039;
    for (Bytes resources = bytes.section(); resources.size() > 0;) {
        resources.take(4);
        const int id = resources.take16();
        resources.text(2);
        const std::size_t length = resources.number(4);
        Bytes block(resources.take(length));
        // Blocks are filled up to an even length, though the last one may lack the extra byte.
        if (length % 2 && resources.size() > 0) resources.take(1);
        if (id == profile) {
            const std::string_view icc = block.take(length);
            const auto named = Platform::ColourSpace::fromProfile(
                {reinterpret_cast<const std::uint8_t*>(icc.data()), length});
            // A profile of another colour model is passed over, since the pixels are handed to the
            // conversion as RGB even when the file is grey.
            if (named && named->model() == Platform::ColourModel::Rgb) space = *named;
        }
        if (id != resolution || length != 16) continue;
        // The file holds pixels per inch in 65536ths: 4718592 is 72.
        const auto perMetre = [&] { return float(block.number(4) / 65536.0 / PerInch); };
        xResolution = perMetre();
        // The units for display lie between the two resolutions.
        block.take(4);
        yResolution = perMetre();
    }
}

std::vector<Record> PsdReader::takeRecords() {
    std::vector<Record> records;
    // A copy, so that the section itself stays whole for another reading.
    Bytes layers = *layerSection;
    bytes = layers.size() >= 4 ? layers.section() : Bytes({});
    // The sign of the count says something about the stored picture's alpha, not about the layers.
    if (bytes.size() >= 2)
        for (int count = std::abs(bytes.take16()); count > 0; --count) records.push_back(takeRecord(bytes));
    // The data of all channels follow the last record, in the records' order, and so can't be
    // taken along with them.
    for (Record& record : records)
        for (Channel& channel : record.channels) channel.bytes = bytes.take(channel.length);
    dissolveGroups(records);
    return records;
}

// From what the file's numbers mean to what the program's do.
void PsdReader::convertColours(RasterArray& picture) const {
    const ColourManagement& colours = ColourManagement::instance();
    const Platform::Image stored = Platform::Image::over(
        picture.colour.data(), {picture.width, picture.height, Platform::PixelForm::Rgb}, {}, space);
    const Platform::Image ours =
        stored.convertedTo(colours.createWorkingColourSpace(), colours.renderingIntent());
    // Without a result, or when nothing had to change, the colours stay as they were read.
    if (!ours || ours == stored) return;
    const std::vector<std::uint8_t> converted = ours.pixels(Platform::PixelForm::Rgb);
    std::memcpy(picture.colour.data(), converted.data(), converted.size());
}

void PsdReader::readLayers(const std::filesystem::path& file, VumoDocument& document) {
    // An empty document takes the file's size. One that has a size keeps it, and the layers are
    // cut to it.
    if (document.width() == 0) document.resizeTileFlags(width, height);
    if (isGrey) return;  // such a file gives its picture
    const std::wstring fileName = Zuv::TextFromPath(file.stem());

    const std::vector<Record> records = takeRecords();
    const Zuv::IntExtent whole({0, 0}, {document.width() - 1, document.height() - 1});

    const auto add = [&](DocumentLayer layer, const RasterArray& picture) {
        {
            // Held just while the list changes and let go before the image is put in, which goes
            // to the current layer set here.
            const Zuv::ExclusiveInterlock changing(document.layerInterlock);
            document.layers.push_back(std::move(layer));
            document.currentLayer = int(document.layers.size()) - 1;
        }
        document.putImageInCurrentLayer(picture);
    };
    int unnamed = 0;
    for (std::size_t i = 0; i < records.size(); ++i) {
        const Record& record = records[i];
        // Layers added before a cancel stay in the document; the caller learns of it by the
        // status.
        if (!SetProgress(double(i) / double(records.size()))) throw Failure{Cancelled};
        // Group edges have already given their part to the layers and become no layers themselves.
        if (record.part != Record::Layer) continue;
        RasterArray picture;
        readLayer(records, record, whole, picture);
        convertColours(picture);
        DocumentLayer layer;
        layer.name =
            record.name.empty() ? Zuv::FormatWideString(L"%ls %d", fileName, ++unnamed) : record.name;
        layer.blendType = BlendTypeOfPsdKey(record.blendKey);
        layer.opacity = float(record.opacity);
        layer.visible = record.visible;
        add(std::move(layer), picture);
    }
}

// Such pictures are stored over white. Some programs store their colours as they are, though: then some are
// darker than the white would be alone.
void takeOutWhite(RasterArray& picture) {
    constexpr int rounding = 2;
    const auto darkest = [](const RgbPixel& p) { return std::min({p.red, p.green, p.blue}); };
    // Over white, no channel can be darker than 255 - alpha. One pixel that is darker by more than
    // rounding explains shows that the colours are plain, and this must be known before the first
    // one is changed.
    for (std::size_t i = 0; i < picture.colour.size(); ++i)
        if (darkest(picture.colour[i]) + rounding < 255 - picture.alpha[i]) return;
    // With alpha 128, a stored 177 has 127 of white in it: (177 - 127) * 255 / 128 gives 100.
    // Clear pixels have no colour to recover and become white.
    for (std::size_t i = 0; i < picture.colour.size(); ++i) {
        const int alpha = picture.alpha[i];
        RgbPixel& colour = picture.colour[i];
        for (std::uint8_t* const value : {&colour.red, &colour.green, &colour.blue})
            *value = alpha == 0 ? 255 : Zuv::RoundToByte((*value - (255 - alpha)) * 255.0 / alpha);
    }
}

// A negative number of layers says that the first channel behind the colours is the picture's alpha.
bool PsdReader::pictureHasAlpha() const {
    Bytes layers = *layerSection;
    if (layers.size() < 4) return false;
    Bytes info = layers.section();
    // take16 keeps the sign, on which this depends. The copy of the section leaves the reader's
    // position alone.
    return info.size() >= 2 && info.take16() < 0;
}

// Whether the stored picture is nothing but this layer, plain or over white. A style would show there.
bool showsOnly(const RasterArray& layer, const RasterArray& picture) {
    constexpr int rounding = 2;
    bool isPlain = true, isOverWhite = true;
    for (std::size_t i = 0; i < picture.colour.size(); ++i) {
        const int alpha = picture.alpha[i];
        // A clear pixel can't tell either way of storing from the other.
        if (alpha == 0) continue;
        for (std::uint8_t RgbPixel::*const channel : {&RgbPixel::red, &RgbPixel::green, &RgbPixel::blue}) {
            const int stored = picture.colour[i].*channel, own = layer.colour[i].*channel;
            isPlain &= std::abs(stored - own) <= rounding;
            // An own value of 100 at alpha 128 is stored as about 178 over white: 178 - 255 + 155
            // * 128 / 255 is 0. One way has to hold for all pixels; a mixture of both fails.
            isOverWhite &= std::abs(stored - 255 + (255 - own) * alpha / 255) <= rounding;
        }
    }
    return isPlain || isOverWhite;
}

// A layer that is all there is of the picture has its colours, and no white among them.
bool PsdReader::takeColoursOfOnlyLayer(RasterArray& picture) try {
    const std::vector<Record> records = takeRecords();
    const Zuv::IntExtent whole({0, 0}, {width - 1, height - 1});
    // The layer has to fill the whole picture, or its colours couldn't replace the stored ones
    // pixel by pixel.
    if (records.size() != 1 || (records[0].area & whole) != whole) return false;
    RasterArray layer;
    readLayer(records, records[0], whole, layer);
    if (layer.colour.size() != picture.colour.size()) return false;
    // A grey layer has a single colour channel, whose id is that of red.
    if (isGrey)
        for (RgbPixel& pixel : layer.colour) pixel.green = pixel.blue = pixel.red;
    if (!showsOnly(layer, picture)) return false;
    picture.colour = std::move(layer.colour);
    return true;
} catch (const Failure&) {
    return false;  // packed in another way
}

void PsdReader::readPicture(RasterArray& picture) {
    const int colours = isGrey ? 1 : 3;
    if (channelCount < colours) throw Failure{UnknownLayout};
    const int compression = bytes.take16();
    if (compression < 0 || compression > 1) throw Failure{UnknownColours};
    // Asked before the colours get their room. The extra channels aren't counted, since they may
    // go unread.
    checkRoom(bytes.size(), std::int64_t(colours) * height, width);
    picture.width = width;
    picture.height = height;
    if (xResolution > 0 && yResolution > 0)
        picture.xResolution = xResolution, picture.yResolution = yResolution;
    picture.colour.resize(std::size_t(width) * height);
    // One table tells the rows of all channels, those behind the colours included, so a single
    // reader serves plane after plane.
    Rows rows(bytes, compression, width, channelCount * height);
    const auto readPlane = [&](auto put) {
        for (int y = 0; y < height; ++y) {
            const std::uint8_t* row = rows.next();
            // Unlike a layer's channel, the stored picture has nothing to fall back on, and a
            // damaged row ends the reading.
            if (!row) throw Failure{UnknownLayout};
            for (int x = 0; x < width; ++x) put(std::size_t(y) * width + x, row[x]);
        }
    };
    picture.greyScale = isGrey;
    if (isGrey)
        readPlane([&](std::size_t at, std::uint8_t value) { picture.colour[at] = {value, value, value}; });
    else
        for (std::uint8_t RgbPixel::*const channel : {&RgbPixel::red, &RgbPixel::green, &RgbPixel::blue})
            readPlane([&](std::size_t at, std::uint8_t value) { picture.colour[at].*channel = value; });

    if (channelCount > colours && pictureHasAlpha()) {
        picture.alpha.resize(picture.colour.size());
        readPlane([&](std::size_t at, std::uint8_t alpha) { picture.alpha[at] = alpha; });
        // Comes after the last plane, as it moves the position that the rows read from. The
        // layer's own colours are better where they can be had, for taking out white loses
        // precision at low alpha.
        if (!takeColoursOfOnlyLayer(picture)) takeOutWhite(picture);
    }
    // Last, because white is taken out, and the layer compared, in the file's own numbers.
    convertColours(picture);
}

template <class Read>
int readPsd(const std::filesystem::path& file, Read read) {
    // Declared outside the try block and before the reader, whose views point into it.
    std::string contents;
    if (const Platform::Status error = Platform::readFile(file, contents))
        return MacErrorToStatus(error, ReadFailed);
    try {
        PsdReader reader(contents);
        read(reader);
        return 0;
    } catch (const Failure& failure) {
        return failure.status;
    }
}

}  // namespace

int ReadPsdFile(const std::filesystem::path& file, VumoDocument& document) {
    const int status = readPsd(file, [&](PsdReader& psd) { psd.readLayers(file, document); });
    // Without layers so far, as with grey files or flat ones, it goes on to the stored picture. An
    // error is handed back before that.
    if (status != 0 || !document.layers.empty()) return status;

    RasterArray picture;
    // Reads the file anew with a reader of its own, since the first one has moved into the layers
    // or left its contents behind.
    if (const int failure = ReadPsdPicture(file, picture)) return failure;
    DocumentLayer layer;
    layer.name = Zuv::TextFromPath(file.stem());
    {
        // As in readLayers, the lock covers the change of the list and not the putting in of the
        // image.
        const Zuv::ExclusiveInterlock changing(document.layerInterlock);
        document.layers.push_back(std::move(layer));
        document.currentLayer = 0;
    }
    document.putImageInCurrentLayer(picture);
    return 0;
}

int ReadPsdPicture(const std::filesystem::path& file, RasterArray& picture) {
    return readPsd(file, [&](PsdReader& psd) { psd.readPicture(picture); });
}

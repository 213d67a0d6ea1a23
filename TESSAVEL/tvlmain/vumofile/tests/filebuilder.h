/*
 * Puts together the bytes of a TIFF in one string. A test appends a block, noting its offset with
 * here(), and then calls image(), which writes the pixels and passes their offsets to directory().
 * That writes the entries and hooks the directory into the chain. link_ is the place of the latest
 * offset to a next directory, which stays zero until another one follows.
 */
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <string>
#include <vector>

// Builds files as other programs write them: in either byte order, classic or BigTIFF, without the TIFF
// library. Everything is appended; a directory comes behind what it refers to.
class FileBuilder {
public:
    FileBuilder(bool bigEndian, bool bigTiff) : bigEndian_(bigEndian), bigTiff_(bigTiff) {
        bytes = bigEndian ? "MM" : "II";
        number<std::uint16_t>(bigTiff ? 43 : 42);
        // BigTIFF states the size of its offsets, 8 bytes, followed by a zero.
        if (bigTiff) number<std::uint16_t>(8), number<std::uint16_t>(0);
        link_ = bytes.size();
        offset(0);
    }

    template <class Number>
    FileBuilder& number(Number value) {
        auto stored = std::bit_cast<std::array<char, sizeof value>>(value);
        // The bytes come in the order of the machine that runs the tests, which is taken to be
        // little-endian.
        if (bigEndian_) std::reverse(stored.begin(), stored.end());
        bytes.append(stored.data(), stored.size());
        return *this;
    }
    FileBuilder& u8(std::uint8_t value) { return number(value); }
    FileBuilder& u16(std::uint16_t value) { return number(value); }
    FileBuilder& u32(std::uint32_t value) { return number(value); }
    FileBuilder& real(double value) { return number(value); }
    FileBuilder& reals(std::initializer_list<double> values) {
        for (const double value : values) real(value);
        return *this;
    }
    FileBuilder& text(const std::string& value) {
        // One more than the size, so that the closing zero goes along.
        bytes.append(value.c_str(), value.size() + 1);
        return *this;
    }
    FileBuilder& offset(std::uint64_t value) {
        return bigTiff_ ? number(value) : u32(static_cast<std::uint32_t>(value));
    }

    // Where the next thing begins.
    std::uint64_t here() {
        // Pads to an even offset, as TIFF wants it. Because of the padding, a structure's offset
        // must be taken before its first byte is written.
        if (bytes.size() % 2 != 0) u8(0);
        return bytes.size();
    }

    struct Tag {
        std::uint16_t tag;
        std::vector<std::uint64_t> values;
    };
    // An image of one sample kind with its block. Pixels are whole tiles, or strips, one after the other.
    struct Image {
        int width, height;
        int bits, samples;
        int tileWidth = 0, tileHeight = 0;  // 0: strips
        int rowsPerStrip = 0;
        std::vector<std::uint32_t> pixels;  // sample by sample
        std::uint64_t block = 0;
        std::vector<Tag> more = {};
    };
    void image(const Image& image) {
        const bool tiled = image.tileWidth > 0;
        // Rounded up: an image 20 wide and 120 high in tiles of 16 × 16 has 2 across and 8 down,
        // so 16 pieces.
        const int across = tiled ? (image.width - 1) / image.tileWidth + 1 : 1;
        const int rows = tiled ? image.tileHeight : image.rowsPerStrip;
        const int count = across * ((image.height - 1) / rows + 1);
        const int perPiece = (tiled ? image.tileWidth : image.width) * rows * image.samples;
        std::vector<std::uint64_t> offsets, sizes;
        for (int piece = 0; piece < count; ++piece) {
            offsets.push_back(here());
            // The last strip may be shorter: 10 × 7 pixels of 3 samples in strips of 4 rows give
            // pieces of 120 and 90 values. Pieces for which there are no pixels come out empty,
            // which lets a test claim a larger image than it stores.
            for (int i = piece * perPiece; i < std::min<int>((piece + 1) * perPiece, image.pixels.size());
                 ++i)
                image.bits == 8    ? u8(image.pixels[i])
                : image.bits == 16 ? u16(image.pixels[i])
                                   : u32(image.pixels[i]);
            sizes.push_back(bytes.size() - offsets.back());
        }
        std::vector<Tag> tags = {
            {256, {std::uint64_t(image.width)}},
            {257, {std::uint64_t(image.height)}},
            {258, std::vector<std::uint64_t>(image.samples, image.bits)},
            {262, {std::uint64_t(image.samples > 1 ? 2 : 1)}},
            {277, {std::uint64_t(image.samples)}},
            {bigTiff_ ? std::uint16_t{34955} : std::uint16_t{34953}, {image.block}},
        };
        if (tiled) {
            tags.insert(tags.end(), {{322, {std::uint64_t(image.tileWidth)}},
                                     {323, {std::uint64_t(image.tileHeight)}},
                                     {324, offsets},
                                     {325, sizes}});
        } else {
            tags.insert(tags.end(), {{273, offsets}, {278, {std::uint64_t(rows)}}, {279, sizes}});
        }
        tags.insert(tags.end(), image.more.begin(), image.more.end());
        directory(std::move(tags));
    }

    void directory(std::vector<Tag> tags) {
        // TIFF wants the entries in rising order of their tags, and a test may add tags of its
        // own.
        std::sort(tags.begin(), tags.end(), [](const Tag& a, const Tag& b) { return a.tag < b.tag; });
        // Only the block's offset is of a kind with 8 bytes; all else fits 4.
        const auto isLong8 = [](const Tag& tag) { return tag.tag == 34955; };
        const std::size_t inside = bigTiff_ ? 8 : 4;
        std::vector<std::uint64_t> outside;
        for (const Tag& tag : tags) {
            // Noted for each tag, even if its values fit the entry, so that the indices of outside
            // and tags agree.
            outside.push_back(here());
            // Three values take 12 bytes and go outside in both forms; two take 8 and fit the
            // entry in BigTIFF but not in a classic file.
            if (tag.values.size() * 4 > inside && !isLong8(tag))
                for (const std::uint64_t value : tag.values) u32(static_cast<std::uint32_t>(value));
        }
        const std::uint64_t start = here();
        bigTiff_ ? number(std::uint64_t{tags.size()}) : u16(static_cast<std::uint16_t>(tags.size()));
        for (std::size_t i = 0; i < tags.size(); ++i) {
            const Tag& tag = tags[i];
            u16(tag.tag).u16(isLong8(tag) ? 16 : 4);
            offset(tag.values.size());
            const std::size_t value = bytes.size();
            if (isLong8(tag))
                number(tag.values[0]);
            else if (tag.values.size() * 4 > inside)
                offset(outside[i]);
            else
                for (const std::uint64_t one : tag.values) u32(static_cast<std::uint32_t>(one));
            // Fills the value field with zeros up to its full width: a single value in BigTIFF
            // leaves 4 of 8 bytes over.
            bytes.resize(value + inside);
        }
        // The directory before, or the header, leads here.
        const std::size_t end = bytes.size();
        // Appended just to get the offset in the right width and byte order, then cut off again
        // and laid over the zero at link_.
        offset(start);
        const std::string stored = bytes.substr(end);
        bytes.resize(end);
        bytes.replace(link_, stored.size(), stored);
        link_ = end;
        // Ends the chain for now; the next directory overwrites it.
        offset(0);
    }

    std::string bytes;

private:
    const bool bigEndian_, bigTiff_;
    std::size_t link_;
};

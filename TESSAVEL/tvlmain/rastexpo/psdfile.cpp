/*
 * Writes the layers of a PSD file: big-endian numbers, and rows of bytes packed in runs. Lengths
 * that stand ahead of their data are left open and filled in later through putAt, which seeks back
 * and then returns to the end. PutPsdLayers first puts a record for each layer, with four channel
 * lengths open, then the pixels of the channels in the same order, setting each length as it goes.
 * Numbers out of range throw.
 */
#include "tvlmain/rastexpo/psdfile.h"

#include <algorithm>
#include <limits>

#include "tvlmain/stages/blendtype.h"
#include "zuvcore/errors.h"
#include "zuvcore/widestring.h"

namespace {

// The keys of the blend types, in their order.
constexpr const char* blendKeys[] = {"norm", "mul ", "norm", "scrn", "diss", "lite", "dark", "diff", "smud",
                                     "hLit", "over", "div ", "idiv", "sLit", "hue ", "lum ", "sat ", "colr"};
static_assert(std::size(blendKeys) == BlendTypeCount);

const char* blendKey(int type) { return type >= 0 && type < BlendTypeCount ? blendKeys[type] : blendKeys[0]; }

constexpr std::size_t LongestRun = 127, ShortestRun = 3;

template <class Number>
Number checked(std::int64_t value) {
    if (!std::in_range<Number>(value)) Zuv::ThrowIntegerOutOfRange();
    return static_cast<Number>(value);
}

std::array<std::uint8_t, 4> bytesOf(std::uint32_t v) {
    return {std::uint8_t(v >> 24), std::uint8_t(v >> 16), std::uint8_t(v >> 8), std::uint8_t(v)};
}

}  // namespace

// Takes the first match, so "norm", which stands for types 0 and 2, reads back as 0. Unknown keys
// give 0 too, and trailing blanks are part of a key.
int BlendTypeOfPsdKey(std::string_view key) {
    const auto found = std::find(std::begin(blendKeys), std::end(blendKeys), key);
    return found != std::end(blendKeys) ? static_cast<int>(found - blendKeys) : 0;
}

// Appends to packed without clearing it. Each piece starts with a signed byte: 1 - n for a byte
// repeated n times, n - 1 ahead of n bytes as they are. The row 5 5 5 5 7 8 becomes 0xFD 5, then 1
// 7 8.
void PackRow(std::span<const std::uint8_t> row, std::vector<std::uint8_t>& packed) {
    const auto runAt = [&](std::size_t i) {
        return i + 2 < row.size() && row[i] == row[i + 1] && row[i] == row[i + 2];
    };
    for (std::size_t i = 0; i < row.size();) {
        std::size_t end = i + 1;
        if (runAt(i)) {
            while (end < row.size() && end - i < LongestRun && row[end] == row[i]) ++end;
            packed.push_back(static_cast<std::uint8_t>(1 - static_cast<int>(end - i)));
            packed.push_back(row[i]);
        } else {
            while (end < row.size() && end - i < LongestRun && !runAt(end)) ++end;
            packed.push_back(static_cast<std::uint8_t>(end - i - 1));
            packed.insert(packed.end(), row.begin() + i, row.begin() + end);
        }
        i = end;
    }
}

void PsdFile::put8(int value) {
    const auto byte = checked<std::uint8_t>(value);
    file.write(&byte, 1);
}

void PsdFile::put16(int value) {
    const auto v = static_cast<std::uint16_t>(checked<std::int16_t>(value));
    const std::uint8_t bytes[] = {std::uint8_t(v >> 8), std::uint8_t(v)};
    file.write(bytes, sizeof bytes);
}

void PsdFile::put32(std::int64_t value) {
    const auto bytes = bytesOf(static_cast<std::uint32_t>(checked<std::int32_t>(value)));
    file.write(bytes.data(), bytes.size());
}

void PsdFile::putAt(std::uint64_t position, std::span<const std::uint8_t> bytes) {
    const std::uint64_t end = file.position();
    file.seek(position);
    file.write(bytes.data(), bytes.size());
    file.seek(end);
}

// Counts from behind the length's own four bytes: one at 100 that ends at 150 gets 46, plus extra.
void PsdFile::Length::end() { set(psd->position() - at - 4 + extra); }

void PsdFile::Length::set(std::uint64_t length) {
    psd->putAt(at,
               bytesOf(static_cast<std::uint32_t>(checked<std::int32_t>(static_cast<std::int64_t>(length)))));
}

// The table of packed lengths precedes the rows but is known only after them. When goesOn refuses,
// even after the last row, this returns with the table still zeros, and the caller has to keep
// track of the refusal itself.
void PsdFile::putRows(int count, const std::function<std::span<const std::uint8_t>(int)>& row,
                      const std::function<bool()>& goesOn) {
    const std::uint64_t table = file.position();
    std::vector<std::uint8_t> lengths(static_cast<std::size_t>(count) * 2);
    file.write(lengths.data(), lengths.size());
    for (int i = 0; i < count; ++i) {
        packed.clear();
        PackRow(row(i), packed);
        const auto length = checked<std::int16_t>(static_cast<std::int64_t>(packed.size()));
        lengths[2 * i] = std::uint8_t(length >> 8);
        lengths[2 * i + 1] = std::uint8_t(length);
        file.write(packed.data(), packed.size());
        if (!goesOn()) return;
    }
    putAt(table, lengths);
}

namespace {

constexpr int Channels[] = {PsdLayer::Transparency, PsdLayer::Red, PsdLayer::Green, PsdLayer::Blue};

void putName(PsdFile& psd, const std::wstring& name) {
    const std::string bytes = Zuv::WideToMultibyte(name).substr(0, 255);
    psd.put8(static_cast<int>(bytes.size()));
    psd.put(bytes);
    // Pads the length byte and the name to a multiple of four: 5 bytes of name need 2 more, 3 need
    // none.
    psd.put(std::string(3 - bytes.size() % 4, '\0'));

    const auto text = Zuv::WideToUnichars(name);
    const int odd = static_cast<int>(text.size() % 2);
    psd.put("8BIMluni");
    // The padding unit counts in the block's length but not in the text's: 3 units give 12 here
    // and 3 below.
    psd.put32(4 + 2 * static_cast<std::int64_t>(text.size()) + 2 * odd);
    psd.put32(static_cast<std::int64_t>(text.size()));
    // The cast lets units from 0x8000 up through put16, with their bits unchanged.
    for (const char16_t unit : text) psd.put16(static_cast<std::int16_t>(unit));
    if (odd) psd.put16(0);
}

// Returns where its channels' lengths stand.
std::array<PsdFile::Length, 4> putRecord(PsdFile& psd, const PsdLayer& layer) {
    const Zuv::IntExtent& a = layer.area;
    const bool empty = a.isEmpty();
    // The area includes its last row and column, while the record wants the edges behind them.
    for (const int edge : {a.min.y, a.min.x, a.max.y + 1, a.max.x + 1}) psd.put32(empty ? 0 : edge);
    psd.put16(4);
    const auto channel = [&](int id) {
        psd.put16(id);
        return PsdFile::Length(psd);
    };
    // Braces evaluate from left to right, so ids and open lengths are written in this order.
    std::array<PsdFile::Length, 4> lengths = {channel(Channels[0]), channel(Channels[1]),
                                              channel(Channels[2]), channel(Channels[3])};
    psd.put("8BIM");
    psd.put(blendKey(layer.blendType));
    psd.put8(layer.opacity);
    psd.put8(0);
    psd.put8((layer.role == PsdLayer::Pixels ? 9 : 25) + (layer.hidden ? 2 : 0));
    psd.put8(0);

    PsdFile::Length extra(psd);
    psd.put32(0);  // no mask
    psd.put32(0);  // no blending ranges
    putName(psd, layer.name);
    psd.put("8BIMlyid");
    psd.put32(4);
    psd.put32(layer.id);
    if (layer.role != PsdLayer::Pixels) {
        const bool folder = layer.role == PsdLayer::Folder;
        psd.put("8BIMlsct");
        // A folder's block holds a signature and blend key as well: 4 + 4 + 4 bytes.
        psd.put32(folder ? 12 : 4);
        psd.put32(folder ? 2 : 3);
        if (folder) {
            psd.put("8BIM");
            psd.put(blendKey(layer.blendType));
        }
    }
    extra.end();
    return lengths;
}

}  // namespace

bool PutPsdLayers(PsdFile& psd, std::span<const PsdLayer> layers, const std::function<bool()>& goesOn) {
    if (layers.empty()) {
        psd.put32(0);
        return true;
    }
    PsdFile::Length section(psd), info(psd, -4);  // four of the closing bytes belong to the first alone
    psd.put16(checked<std::int16_t>(static_cast<std::int64_t>(layers.size())));
    std::vector<std::array<PsdFile::Length, 4>> lengths;
    for (const PsdLayer& layer : layers) lengths.push_back(putRecord(psd, layer));

    bool going = true;
    // Remembers a refusal, which putRows doesn't return, and doesn't ask again after it.
    const auto check = [&] { return going = going && goesOn(); };
    std::vector<std::uint8_t> row;
    for (std::size_t i = 0; i < layers.size(); ++i) {
        const PsdLayer& layer = layers[i];
        for (std::size_t c = 0; c < std::size(Channels); ++c) {
            // A channel's length includes the 16-bit packing mark, so one without pixels gets 2.
            const std::uint64_t start = psd.position();
            psd.put16(layer.read ? 1 : 0);
            if (layer.read) {
                row.resize(layer.area.max.x - layer.area.min.x + 1);
                psd.putRows(
                    layer.area.max.y - layer.area.min.y + 1,
                    [&](int y) {
                        layer.read(Channels[c], layer.area.min.y + y, row);
                        return std::span<const std::uint8_t>(row);
                    },
                    check);
                if (!going) return false;
            }
            lengths[i][c].set(psd.position() - start);
        }
    }
    psd.put32(0);
    psd.put16(0);
    if (psd.position() % 2) psd.put8(0);
    // With section at 100 and info at 104, an end at 1000 makes info 888 and section 896: info,
    // its own length field and the four bytes left out of it.
    info.end();
    section.end();
    return true;
}

/*
 * Reads numbers, texts and directories straight from a TIFF file through the library's file
 * procedures, and turns directories back into bytes. Reads end in readBytes, which moves position_
 * on; numbers then pass through Ordered, which reverses them when the file has the other byte
 * order, and append uses it again on the way out. Texts, data and directories draw on one
 * allowance through claim, so a file can't cause work out of proportion to its length.
 */
#include "tvlmain/vumofile/tiffinput.h"

#include <tiffio.h>

#include <algorithm>
#include <array>
#include <bit>

#include "zuvvumo/vumoformat.h"

namespace {

// Tag and type take 2 bytes each; count and value take 4 each in a classic file and 8 each in a
// BigTIFF one.
std::size_t EntrySize(bool big) { return big ? 20 : 12; }

// Serves reading and writing alike, since reversing twice gives the first bytes again.
template <class Number>
std::array<char, sizeof(Number)> Ordered(Number number, bool swapped) {
    auto bytes = std::bit_cast<std::array<char, sizeof(Number)>>(number);
    if (swapped) std::reverse(bytes.begin(), bytes.end());
    return bytes;
}

}  // namespace

bool TiffDirectory::has(std::uint32_t tag) const {
    return std::any_of(entries.begin(), entries.end(), [&](const Entry& entry) { return entry.tag == tag; });
}

void TiffDirectory::rename(std::uint32_t from, std::uint32_t to) {
    for (Entry& entry : entries)
        if (entry.tag == from) entry.tag = static_cast<std::uint16_t>(to);
    // TIFF wants ascending tags, and the new number may belong elsewhere in the row.
    std::stable_sort(entries.begin(), entries.end(),
                     [](const Entry& a, const Entry& b) { return a.tag < b.tag; });
}

TiffInput::TiffInput(TIFF* file)
    : file_(file),
      swapped_(TIFFIsByteSwapped(file)),
      big_(TIFFIsBigTIFF(file)),
      size_(TIFFGetSizeProc(file)(TIFFClientdata(file))) {}

void TiffInput::seek(std::uint64_t position) {
    // The end itself is allowed; a read from there fails later. As position_ stays within size_,
    // the subtraction in readData can't wrap.
    if (position > size_) throw PStatusSet(Malformed);
    position_ = position;
}

void TiffInput::readBytes(void* to, std::size_t count) {
    const thandle_t handle = TIFFClientdata(file_);
    const auto length = static_cast<tmsize_t>(count);
    // The library moves the same handle, so each read seeks first and relies on position_ alone.
    if (TIFFGetSeekProc(file_)(handle, position_, SEEK_SET) != position_ ||
        TIFFGetReadProc(file_)(handle, to, length) != length)
        throw PStatusSet(ReadFailed);
    position_ += count;
}

template <class Number>
Number TiffInput::read() {
    Number number;
    readBytes(&number, sizeof number);
    return std::bit_cast<Number>(Ordered(number, swapped_));
}
template std::uint8_t TiffInput::read();
template std::uint16_t TiffInput::read();
template std::uint32_t TiffInput::read();
template std::uint64_t TiffInput::read();
template double TiffInput::read();

Zuv::Vector<3> TiffInput::readVector() {
    const double x = readDouble(), y = readDouble(), z = readDouble();
    return {x, y, z};
}
Zuv::Point<3> TiffInput::readPoint() {
    const double x = readDouble(), y = readDouble(), z = readDouble();
    return {x, y, z};
}

void TiffInput::claim(std::uint64_t count) {
    if (count > unclaimed_) throw PStatusSet(Malformed);
    unclaimed_ -= count;
}

std::string TiffInput::readString() {
    // Without a NUL this runs to the end of the file, where readU8 throws.
    std::string text;
    while (const char c = static_cast<char>(readU8())) text += c;
    claim(text.size() + 1);
    return text;
}

std::string TiffInput::readData(std::size_t length) {
    // Comes before the allocation, so that a false length can't ask for more memory than the file
    // has bytes left.
    if (length > size_ - position_) throw PStatusSet(ReadFailed);
    claim(length);
    std::string data(length, '\0');
    readBytes(data.data(), length);
    return data;
}

// ---- Directories

std::uint64_t TiffInput::firstDirectory() {
    seek(big_ ? 8 : 4);
    return readOffset();
}

TiffDirectory TiffInput::readDirectory(std::uint64_t position) {
    TiffDirectory directory;
    directory.position = position;
    seek(position);
    const std::uint64_t count = big_ ? read<std::uint64_t>() : readU16();
    // Keeps the product below from overflowing: a classic file of 1200 bytes passes with 100
    // entries at most.
    if (count > size_ / EntrySize(big_)) throw PStatusSet(Malformed);
    claim(count * EntrySize(big_));
    for (std::uint64_t i = 0; i < count; ++i) {
        TiffDirectory::Entry& entry = directory.entries.emplace_back();
        entry.tag = readU16();
        // 10 or 18 bytes, left in the file's order so that bytesOf can put them back unchanged.
        entry.rest.resize(EntrySize(big_) - sizeof entry.tag);
        readBytes(entry.rest.data(), entry.rest.size());
    }
    directory.next = readOffset();
    return directory;
}

template <class Number>
void TiffInput::append(std::string& bytes, Number number) const {
    const auto ordered = Ordered(number, swapped_);
    bytes.append(ordered.data(), ordered.size());
}

std::string TiffInput::offsetBytes(std::uint64_t offset) const {
    std::string bytes;
    big_ ? append(bytes, offset) : append(bytes, static_cast<std::uint32_t>(offset));
    return bytes;
}

std::string TiffInput::bytesOf(const TiffDirectory& directory) const {
    std::string bytes;
    big_ ? append(bytes, std::uint64_t{directory.entries.size()})
         : append(bytes, static_cast<std::uint16_t>(directory.entries.size()));
    for (const TiffDirectory::Entry& entry : directory.entries) {
        append(bytes, entry.tag);
        bytes += entry.rest;
    }
    return bytes + offsetBytes(directory.next);
}

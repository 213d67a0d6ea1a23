/*
 * Fills a palette from one of five kinds of palette file and writes it out as text of the last
 * kind. ReadPaletteFile picks a reader from the table of formats and hands it a Filler, which puts
 * each colour into the palette as soon as it is read. A reader can therefore fail midway and leave
 * colours behind: its result tells whether the reading went well, Filler::hasFound whether the
 * palette was changed. Binary files go through Records, lines of text through forEachLine and
 * Numbers, and a .pal file may be tried as both.
 */
#include <algorithm>
#include <array>
#include <cstdint>
#include <cwchar>
#include <optional>
#include <span>
#include <string>

#include "platform/safefile.h"
#include "tvlmain/colour/colourpalette.h"
#include "zuvcore/format.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/rawfile.h"
#include "zuvcore/rounding.h"
#include "zuvcore/textfile.h"
#include "zuvcore/widestring.h"

namespace {

// Adds what a reader finds. The palette is cleared only when there is something to take its place.
class Filler {
public:
    Filler(ColourPalette& of, bool keepOld) : palette(of), append(keepOld) {}

    void add(const ColourEx& colour, const std::wstring& name = {}, bool isLab = false) {
        if (!found && !append) palette.clear();
        found = true;
        palette.add(colour, name);
        if (isLab) palette.hasLab = true;
    }
    bool hasFound() const { return found; }
    std::size_t size() const { return palette.entries.size(); }

private:
    ColourPalette& palette;
    const bool append;
    bool found = false;
};

using Bytes = std::span<const unsigned char>;

// A file that is read in records of some size.
class Records {
public:
    explicit Records(const std::wstring& path) : file(Zuv::RawFileReader::open(path)) {}
    // False when there are fewer bytes left.
    template <std::size_t size>
    bool read(std::array<unsigned char, size>& record) {
        return read({reinterpret_cast<char*>(record.data()), size});
    }
    // One read may give fewer bytes than asked for, so this goes on until the record is full.
    // After false, the record may be partly overwritten.
    bool read(std::span<char> record) {
        while (!record.empty()) {
            const std::size_t count = file.read(record);
            if (count == 0) return false;
            record = record.subspan(count);
        }
        return true;
    }

private:
    Zuv::RawFileReader file;
};

// High byte first: 0x13 0x88 gives 19 * 256 + 136 = 5000. The caller ensures that i + 1 lies
// within the bytes.
unsigned wordAt(Bytes bytes, std::size_t i) { return bytes[i] * 256u + bytes[i + 1]; }
int signedAt(Bytes bytes, std::size_t i) { return static_cast<std::int16_t>(wordAt(bytes, i)); }

// Uses the first three bytes only, so that the four-byte entries of a .pal file fit too.
ColourEx ofBytes(Bytes rgb) { return ColourEx::fromRgb(rgb[0] / 255.0, rgb[1] / 255.0, rgb[2] / 255.0); }

// ---- Swatches

constexpr unsigned Rgb = 0, Hsb = 1, Lab = 7, Grey = 8;  // colour spaces, also of the program's own form

std::optional<ColourEx> swatchColour(Bytes record) {
    constexpr double full = 65535;
    const double w = wordAt(record, 2), x = wordAt(record, 4), y = wordAt(record, 6);
    switch (wordAt(record, 0)) {
        case Rgb:
            return ColourEx::fromRgb(w / full, x / full, y / full);
        case Hsb:
            return ColourEx::fromHsv(Zuv::Angle::fromDegrees(w / full * 360), x / full, y / full);
        case Lab:
            // In hundredths. The last two can be negative and are read again with a sign: 0xF830
            // is 63536 in y, but -2000 here and so -20.
            return ColourEx::fromLab(w / 100, signedAt(record, 4) / 100.0, signedAt(record, 6) / 100.0);
        case Grey:
            return ColourEx::fromRgb(w / 10000, w / 10000, w / 10000);
        default:
            return {};
    }
}

std::wstring textOf(Bytes units) {
    std::u16string text;
    for (std::size_t i = 0; i + 1 < units.size(); i += 2) text += static_cast<char16_t>(wordAt(units, i));
    return Zuv::UnicharsToWide(text);
}

// False when the file ends within the name.
bool readName(Records& file, std::wstring& name) {
    std::array<unsigned char, 4> head;
    if (!file.read(head)) return false;
    // The count includes a last unit that is dropped: for "Red" it is 4, so 8 bytes are read and 6
    // make the name. A count of 1 gives an empty name, and one outside 1 to 255 fails like a file
    // that ends too early.
    const int units = signedAt(head, 2);
    if (units < 1 || units > 255) return false;
    std::string bytes(2 * static_cast<std::size_t>(units), '\0');
    if (!file.read(bytes)) return false;
    name = textOf({reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size() - 2});
    return true;
}

bool readAco(const std::wstring& path, Filler& filler) {
    Records file(path);
    std::array<unsigned char, 4> head;
    if (!file.read(head)) return false;
    const bool hasNames = wordAt(head, 0) == 2;
    // With a count of zero or less this returns true without a colour; ReadPaletteFile then fails
    // because nothing was found.
    for (int left = signedAt(head, 2); left > 0; --left) {
        std::array<unsigned char, 10> record;
        if (!file.read(record)) return false;
        const auto colour = swatchColour(record);  // none for inks
        std::wstring name;
        // The name is read even if the colour can't be used, since the next record starts behind
        // it.
        const bool whole = !hasNames || readName(file, name);
        // Comes before the check of the name, so that a colour with a broken name is still kept,
        // only without the name.
        if (colour) filler.add(*colour, name, wordAt(record, 0) == Lab);
        if (!whole) return false;
    }
    return true;
}

bool readAct(const std::wstring& path, Filler& filler) {
    constexpr std::size_t tableSize = 256;
    Records file(path);
    std::array<unsigned char, 3> record;
    while (file.read(record)) {
        filler.add(ofBytes(record));
        if (filler.size() == tableSize) break;
    }
    return filler.hasFound();
}

// ---- Texts

template <class Line>
void forEachLine(const std::wstring& path, Line use) {
    Zuv::TextReader file = Zuv::TextReader::open(path);
    for (std::wstring line; file.readLine(line);) use(line);
}

// Three numbers, each brought into its range, and the rest of the line.
struct Numbers {
    std::array<long, 3> value{};
    std::wstring name;

    // The format may end in %n, which swscanf doesn't count. If the line stops matching before it,
    // end stays 0: three numbers with nothing behind them are accepted, with an empty name.
    bool scan(const std::wstring& line, const wchar_t* format) {
        int end = 0;
        const int count = std::swscanf(line.c_str(), format, &value[0], &value[1], &value[2], &end);
        name = end > 0 && static_cast<std::size_t>(end) <= line.size() ? line.substr(end) : std::wstring();
        return count == 3;
    }
    // Numbers out of range move to the nearest limit instead of being refused: for 0 to 255, 300
    // becomes 255 and -5 becomes 0. The result is a double so that dividing it keeps the fraction.
    double at(int i, long low, long high) const {
        return static_cast<double>(std::clamp(value[i], low, high));
    }
    ColourEx rgb(long full) const {
        return ColourEx::fromRgb(at(0, 0, full) / full, at(1, 0, full) / full, at(2, 0, full) / full);
    }
};

bool readColors(const std::wstring& path, Filler& filler) {
    forEachLine(path, [&](const std::wstring& line) {
        Numbers numbers;
        if (numbers.scan(line, L"R: %ld, G: %ld, B: %ld HV: %*f, SV: %*f, VV: %*f %n"))
            filler.add(numbers.rgb(255), numbers.name);
    });
    return filler.hasFound();
}

bool readPal(const std::wstring& path, Filler& filler) {
    {
        // The block ends this reader's life before the same path is opened again as text.
        Records file(path);
        std::array<unsigned char, 24> head;
        std::array<unsigned char, 4> entry;
        const auto holds = [&](std::size_t at, std::string_view text) {
            return std::equal(text.begin(), text.end(), head.begin() + static_cast<std::ptrdiff_t>(at));
        };
        // Entries are read up to the end of the file; no count is taken from the head.
        if (file.read(head) && holds(0, "RIFF") && holds(8, "PAL "))
            while (file.read(entry)) filler.add(ofBytes(entry));
    }
    if (filler.hasFound()) return true;
    forEachLine(path, [&](const std::wstring& line) {
        Numbers numbers;
        // Heading lines such as "JASC-PAL", "0100" or a count hold fewer than three numbers and so
        // drop out here.
        if (numbers.scan(line, L"%ld %ld %ld")) filler.add(numbers.rgb(255));
    });
    return filler.hasFound();
}

bool readPaletteText(const std::wstring& path, Filler& filler) {
    bool isFirst = true, isOurs = false, isLab = false;
    forEachLine(path, [&](const std::wstring& line) {
        Numbers numbers;
        // The first line decides about all others. "6.0 7" scans as 6, 0 and 7, which means Lab;
        // if it doesn't give three numbers, no later line is used.
        if (std::exchange(isFirst, false)) {
            isOurs = numbers.scan(line, L"%ld.%ld %ld");
            isLab = numbers.value[2] == Lab;
        } else if (isOurs && numbers.scan(line, L"%ld %ld %ld %n")) {
            filler.add(
                isLab ? ColourEx::fromLab(numbers.at(0, 0, 10000) / 100, numbers.at(1, -12800, 12700) / 100,
                                          numbers.at(2, -12800, 12700) / 100)
                      : numbers.rgb(65535),
                numbers.name, isLab);
        }
    });
    return filler.hasFound();
}

// formatOf turns a position here into the enum value and ReadPaletteFile turns it back, so an
// entry in the wrong place would give files to the wrong reader. Extensions must be in lower case,
// as formatOf compares them with a lowered one.
constexpr struct {
    const wchar_t* extension;
    bool (*read)(const std::wstring& path, Filler& filler);
} formats[] = {  // in the order of PaletteFileFormat
    {L".aco", readAco},
    {L".act", readAct},
    {L".colors", readColors},
    {L".pal", readPal},
    {L".palette", readPaletteText}};

}  // namespace

// When the extension is unknown, format keeps its value.
bool ColourPalette::formatOf(const std::wstring& file, PaletteFileFormat& format) {
    const std::wstring extension = Zuv::ToLower(Zuv::TextFromPath(Zuv::PathFromText(file).extension()));
    const auto found =
        std::ranges::find(formats, extension, [](const auto& f) { return std::wstring(f.extension); });
    if (found == std::end(formats)) return false;
    format = static_cast<PaletteFileFormat>(found - formats);
    return true;
}

bool ColourPalette::ReadPaletteFile(const std::wstring& file, PaletteFileFormat format, bool append) {
    const auto code = static_cast<std::size_t>(format);
    // Adding colours can make the palette forget its order, so it is noted first and restored by
    // the sort at the end.
    const PaletteSortOrder before = sortOrder;
    Filler filler(*this, append);
    bool done = false;
    if (code < std::size(formats)) try {
            done = formats[code].read(file, filler);
        } catch (const Zuv::ZuvError&) {
            // Colours added before the error stay, so the steps below are still needed; only the
            // result becomes false.
            done = false;
        }
    // Without a colour nothing was cleared either: entries, path and modified are as they were.
    if (!filler.hasFound()) return false;
    // Colours that replaced the old ones belong to the file. A palette that was added to matches
    // no file, so it counts as modified and has no path.
    modified = append;
    path = append ? std::wstring() : file;
    sort(before);
    return done;
}

// One colour space holds for the whole file: with hasLab set, colours made from RGB are written as
// Lab too. Neither path nor modified changes here.
bool ColourPalette::WritePaletteFile(const std::wstring& file) const {
    // The name is an argument and not part of the format, so a percent sign in it is written as it
    // stands.
    const auto line = [](double a, double b, double c, const std::wstring& name, const wchar_t* format) {
        return Zuv::FormatWideString(format, Zuv::RoundToPixel(a), Zuv::RoundToPixel(b), Zuv::RoundToPixel(c),
                                     name);
    };
    std::wstring text = L"\uFEFF6.0 " + std::to_wstring(hasLab ? Lab : Rgb) + L"\n";
    for (const PaletteEntry& entry : entries) {
        const ColourEx& c = entry.colour;
        text += hasLab
                    ? line(c.labL() * 100, c.labA() * 100, c.labB() * 100, entry.name, L"%5d %6d %6d %ls\n")
                    : line(c.red() * 65535, c.green() * 65535, c.blue() * 65535, entry.name,
                           L"%5d %5d %5d %ls\n");
    }
    return Platform::replaceFile(Zuv::PathFromText(file), Zuv::WideToUtf8(text)) == Platform::NoError;
}

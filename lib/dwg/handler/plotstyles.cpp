/*
 * Loads a table of plot styles from its file; no drawing has to be open for it. The content passes
 * through three steps: unpacked checks the signature and inflates the text, valuesOf flattens the
 * nested text into a map, and loadPlotStyleTable picks the styles out of the map by number. Values
 * that are missing get defaults, whereas a file that can't be unpacked ends in a DrawingError.
 */
#include <zlib.h>

#include <bit>
#include <charconv>
#include <cstring>

#include "dwg/database/dxfgroups.h"
#include "dwg/dwghandler.h"
#include "zuvcore/widestring.h"
#include "zuvtarve/errors.h"
#include "zuvtarve/filecontents.h"

// Plot styles stand in files of their own: packed text, in which braces hold what belongs together.
namespace Zuv {
namespace {

// The number in the file is the place in this table, so the order has to stay: 0 is Solid, 30 the
// last name, and 31 gives an empty one.
constexpr const wchar_t* lineTypes[] = {
    L"Solid",
    L"Dashed",
    L"Dotted",
    L"DashDot",
    L"ShortDash",
    L"MediumDash",
    L"LongDash",
    L"ShortDashX2",
    L"MediumDashX2",
    L"LongDashX2",
    L"MediumLongDash",
    L"MediumDashShortDashShortDash",
    L"LongDashShortDash",
    L"LongDashDotDot",
    L"LongDashDot",
    L"MediumDashDotShortDashDot",
    L"SparseDot",
    L"ISODash",
    L"ISODashSpace",
    L"ISOLongDashDot",
    L"ISOLongDashDoubleDot",
    L"ISOLongDashTripleDot",
    L"ISODot",
    L"ISOLongDashShortDash",
    L"ISOLongDashDoubleShortDash",
    L"ISODashDot",
    L"ISODoubleDashDot",
    L"ISODashDoubleDot",
    L"ISODoubleDashDoubleDot",
    L"ISODashTripleDot",
    L"ISODoubleDashTripleDot",
};
// Fill styles count from here in the file: 66 is place 2, Crosshatch.
constexpr int FirstFill = 64;
constexpr const wchar_t* fillStyles[] = {
    L"Solid",     L"Checkerboard", L"Crosshatch", L"Diamonds",     L"HorizontalBars",
    L"SlantLeft", L"SlantRight",   L"SquareDots", L"VerticalBars",
};

template <std::size_t Count>
std::wstring nameOf(const wchar_t* const (&names)[Count], int index) {
    // Negative places do occur: a style without a fill arrives as 0 - 64 = -64.
    return index >= 0 && std::size_t(index) < Count ? names[index] : L"";  // the rest is up to the object
}

// A signature in text, a checksum, both sizes, and then the packed text.
std::string unpacked(const std::string& file) {
    // The size is whatever the file states, so no more than 64 MiB is set aside for it. A text
    // that needs more room makes uncompress fail.
    constexpr std::size_t sizeAt = 52, packedAt = 60, most = 1 << 26;
    const auto unknown = [] { return DrawingError(L"it holds no plot styles"); };
    // The test of the length also covers the size field, which ends before packedAt.
    if (!file.starts_with("PIAFILEVERSION") || file.size() <= packedAt) throw unknown();
    std::uint32_t size = 0;
    // Copied, as the field needn't be aligned for a direct read; its bytes are taken in the
    // machine's own order.
    std::memcpy(&size, &file[sizeAt], sizeof size);
    std::string text(std::min<std::size_t>(size, most), '\0');
    // Goes in as the room there is and comes back as the bytes written, to which text is then cut.
    uLongf length = uLongf(text.size());
    const auto* packed = reinterpret_cast<const Bytef*>(file.data()) + packedAt;
    if (uncompress(reinterpret_cast<Bytef*>(text.data()), &length, packed, uLong(file.size() - packedAt)) !=
        Z_OK)
        throw unknown();
    text.resize(length);
    return text;
}

using Values = std::map<std::string, std::string, std::less<>>;  // by their place: "plot_style/0/name"

Values valuesOf(std::string_view text) {
    Values values;
    // A stack of prefixes whose last one belongs to the innermost open brace. After "plot_style{"
    // and "0{" it is "plot_style/0/", which goes before each name up to the closing brace.
    std::vector<std::string> place{""};
    while (!text.empty()) {
        // A last line without a line break gives npos, which becomes the end of the text.
        const std::size_t end = std::min(text.find('\n'), text.size());
        const std::string_view line = DxfGroup{0, text.substr(0, end)}.text();
        text.remove_prefix(std::min(end + 1, text.size()));
        const std::size_t equals = line.find('=');
        // Tested before the braces, so that a value ending in a brace doesn't open a new level.
        if (equals != line.npos) {
            std::string_view value = line.substr(equals + 1);
            if (value.starts_with('"')) value.remove_prefix(1);
            values[place.back() + std::string(line.substr(0, equals))] = value;
        } else if (line.ends_with('{')) {
            place.push_back(place.back() + std::string(line.substr(0, line.size() - 1)) + "/");
        } else if (line == "}" && place.size() > 1) {
            place.pop_back();
        }
    }
    return values;
}

double numberAt(const Values& values, const std::string& place, double otherwise) {
    const auto found = values.find(place);
    if (found == values.end()) return otherwise;
    const std::string& text = found->second;
    double number = otherwise;
    // Text that is no number leaves number alone, so otherwise is the answer then too. The decimal
    // sign is a point in any locale.
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

// A byte that tells the kind, and then the place in the table, or red, green and blue.
void setColour(DWGHandler::PlotStyleTable::Info& info, std::uint32_t packed) {
    // Counts on from 0xC0, so Indexed is 0xC3. A packed value of 0xC3000006 is place 6, and
    // 0xC2FF0000 is red, its top byte turned into full alpha. Another kind, as in the default of
    // -1, leaves info as it was.
    enum Kind : std::uint32_t { ByLayer = 0xC0, ByBlock, TrueColour, Indexed };
    switch (packed >> 24) {
        case ByLayer:
            info.colourKind = 0;
            break;
        case ByBlock:
            info.colourKind = 1;
            break;
        case TrueColour:
            info.colour = DrawingColour::fromRGBA(0xFF000000 | packed);
            break;
        case Indexed:
            info.colour = DrawingColour::fromIndex(packed & 0xFF);
            break;
    }
}

}  // namespace

Handle<DWGHandler::PlotStyleTable> DWGHandler::loadPlotStyleTable(const std::filesystem::path& file) {
    if (file.empty()) return {};
    Values values;
    try {
        values = valuesOf(unpacked(FileContents(file)));
    } catch (const OSError& error) {
        throw DrawingError(error.wideWhat());
    }
    const auto table = MakeHandle<PlotStyleTable>();
    table->path = Utf8ToWide(file.string());
    // Styles are numbered from 0 without gaps: the first number that lacks a localized_name ends
    // the table.
    for (int i = 0;; ++i) {
        const std::string place = "plot_style/" + std::to_string(i) + "/";
        const auto name = values.find(place + "localized_name");
        if (name == values.end()) return table;
        const auto integer = [&](const char* what, int otherwise) {
            // Brought into range first, because converting a double that int can't hold is
            // undefined.
            return int(std::clamp(numberAt(values, place + what, otherwise), -2147483648.0, 2147483647.0));
        };
        PlotStyleTable::Info& info = table->styles[Utf8ToWide(name->second)];
        // Of two styles with the same name the later one counts, with nothing left over from the
        // earlier.
        info = {};
        setColour(info, std::uint32_t(integer("color", -1)));
        info.screening = integer("screen", 100);
        info.lineType = nameOf(lineTypes, integer("linetype", -1));
        // Negative numbers are raised to 0 first, so that the subtraction can't overflow.
        info.fillStyle = nameOf(fillStyles, std::max(integer("fill_style", 0), 0) - FirstFill);
        info.grayscale = integer("color_policy", 0) & 2;
        const int weight = integer("lineweight", 0);  // a place in the table; 0 is up to the object
        // A weight of 5 is looked up at "custom_lineweight_table/5"; 0, a negative number or a
        // missing entry gives -1.
        info.lineWeight =
            weight > 0 ? numberAt(values, "custom_lineweight_table/" + std::to_string(weight), -1) : -1;
    }
}

}  // namespace Zuv

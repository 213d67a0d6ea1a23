/*
 * Builds the list of sizes for new pictures from four fixed screens and the lines of a CSV file.
 * Each line is taken apart field by field, the margins are subtracted from the sheet, and what has
 * no area left is dropped.
 */
#include "tvlmain/preferences/papersizes.h"

#include <array>
#include <cmath>
#include <cwchar>
#include <optional>

#include "platform/folders.h"
#include "zuvcore/characters.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/textfile.h"
#include "zuvcore/widestring.h"

namespace {

// Takes the next field off the line. Quotes hold commas; within them two stand for one. Nothing at the line's
// end.
std::optional<std::wstring> NextField(std::wstring_view& line, bool& more) {
    if (!more) return {};
    while (!line.empty() && Zuv::IsSpace(line[0])) line.remove_prefix(1);
    std::wstring field;
    if (line.starts_with(L'"')) {
        for (line.remove_prefix(1); !line.empty(); line.remove_prefix(1)) {
            // A quote followed by another adds one quote to the field; a single one ends it.
            if (line[0] == L'"') {
                line.remove_prefix(1);
                if (!line.starts_with(L'"')) break;
            }
            field += line[0];
        }
    }
    const auto comma = line.find(L',');
    // Also reached after a quoted field, where whatever stands between the closing quote and the
    // comma is skipped.
    if (field.empty()) field = line.substr(0, comma);
    more = comma != line.npos;
    line.remove_prefix(more ? comma + 1 : line.size());
    return field;
}

std::optional<PaperSize> ParseLine(std::wstring_view line) {
    bool more = true;
    const auto name = NextField(line, more), unit = NextField(line, more);
    std::array<double, 6> numbers{};  // width, height, then the margins of each
    for (double& number : numbers) {
        const auto field = NextField(line, more);
        // Name and unit need no test of their own: once a field is missing so are those after it,
        // and a short line fails here.
        if (!field || std::swscanf(field->c_str(), L"%lf", &number) != 1 || !std::isfinite(number)) return {};
    }
    const auto [width, height, left, right, top, bottom] = numbers;
    // A sheet of 210 × 297 with margins of 5 on every side gives 200 × 287. Any unit other than mm
    // counts as inches.
    return PaperSize{*name, float(width - left - right), float(height - top - bottom),
                     Zuv::EqualIgnoringCase(*unit, L"mm") ? PaperSize::Millimetres : PaperSize::Inches};
}

}  // namespace

std::filesystem::path PaperSizesFile() {
    return Platform::folderPath(Platform::Folder::Support) / "Halvorsine/Tessavel/Paper sizes.csv";
}

std::vector<PaperSize> ReadPaperSizes() {
    std::vector<PaperSize> sizes = {{L"800 × 600", 800, 600},
                                    {L"1024 × 768", 1024, 768},
                                    {L"1280 × 1024", 1280, 1024},
                                    {L"1600 × 1200", 1600, 1200}};
    // Opening is inside the block too, so a file that can't be opened leaves the screens.
    try {
        Zuv::TextReader reader = Zuv::TextReader::open(Zuv::TextFromPath(PaperSizesFile()));
        for (std::wstring line; reader.readLine(line);)
            if (auto size = ParseLine(line); size && size->width > 0 && size->height > 0)
                sizes.push_back(std::move(*size));
    } catch (const Zuv::ZuvError&) {
        // What was read until then is all there is.
    }
    return sizes;
}

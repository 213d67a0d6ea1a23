/*
 * Lists the commands of the style browser's toolbar and chooses those it shows at first. The table
 * goes to the base class with the constructor, and the default set is then picked from the rows by
 * index, with separators between the groups.
 */
#include "tessavel/toolbars.h"

using namespace Platform;

namespace {

// A row put in between shifts what the ranges in getDefaultIdentifiers name, so they have to
// change with it. The last row, sThu, is in none of them.
constexpr ToolbarRow browserRows[] = {
    {"tessavel.browser.goto.url", "gUrl"_code, 824},
    {"tessavel.browser.category.previous", "caBk"_code, 831, "baro"_code},
    {"tessavel.browser.category.next", "caNx"_code, 832, "faro"_code},
    {"tessavel.browser.category.new", "caNe"_code, 825},
    {"tessavel.browser.category.delete", "caDe"_code, 826},
    {"tessavel.browser.style.apply", "sApp"_code, 827},
    {"tessavel.browser.style.new", "sAdd"_code, 828},
    {"tessavel.browser.style.delete", "sDel"_code, 829},
    {"tessavel.browser.selection.properties", "lcsP"_code, 830},
    {"tessavel.browser.bitmaps.update", "sThu"_code, 837},
};

}  // namespace

TessavelBrowserToolbar::TessavelBrowserToolbar(Object made) : CommandToolbar(made, ClassId, browserRows) {}

void TessavelBrowserToolbar::getDefaultIdentifiers(std::vector<std::string>& identifiers) const {
    using namespace ToolbarItems;
    const auto add = [&](int from, int to) {
        for (int i = from; i <= to; i++) identifiers.emplace_back(rows[i].identifier);
    };
    add(0, 0);
    identifiers.emplace_back(Separator);
    add(1, 2);
    identifiers.emplace_back(Separator);
    add(3, 4);
    identifiers.emplace_back(Separator);
    add(5, 8);
    for (const char* item : {FlexibleSpace, Customize}) identifiers.emplace_back(item);
}

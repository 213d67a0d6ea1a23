/*
 * Shows mouse cursors by number and loads the pictures for them on demand. LoadCursorTable hands
 * low numbers straight to the platform and looks the others up in a sorted table. A picture is
 * read and registered with the platform the first time it is asked for, and from then on it is
 * shown by its registered name. Two sets of names persist between calls, one of the registered
 * cursors and one of those that failed. UnregisterCursors empties the first of them.
 */
#include "toolkit/cursors.h"

#include <algorithm>
#include <set>
#include <string>

#include "platform/cursor.h"
#include "platform/program.h"

namespace {

constexpr int Side = 32;  // of every picture, in points

struct CursorPicture {
    std::uint32_t number;
    const char* file;  // in cursors/, without .svg
    int x, y;          // the hot spot
};

// Must stay sorted by number, because LoadCursorTable searches it by halves: a new row goes where
// its number belongs, not at the end. Numbers may share a file, as 523 and 530 do. They then share
// one registered cursor too, so their hot spots have to agree.
constexpr CursorPicture Pictures[] = {
    {511, "fillcursor", 7, 22},
    {512, "brushcursor", 8, 23},
    {513, "zoomincursor", 11, 11},
    {514, "zoomoutcursor", 11, 11},
    {515, "handcursor", 16, 15},
    {516, "fognonecursor", 23, 23},
    {517, "fogfullcursor", 23, 23},
    {518, "fogdircursor", 23, 23},
    {519, "pickercursor", 7, 23},
    {520, "pencilcursor", 8, 26},
    {521, "cutoutcursor", 14, 27},
    {522, "lightcursor", 15, 27},
    {523, "fallbackcursor", 15, 15},
    {525, "brushlockcursor", 8, 23},
    {526, "pencillockcursor", 8, 26},
    {527, "filllockcursor", 7, 22},
    {528, "cutoutlockcursor", 14, 27},
    {529, "lightlockcursor", 15, 27},
    {530, "fallbackcursor", 15, 15},
    {531, "stampcursor", 8, 26},
    {532, "stamplockcursor", 8, 26},
    {533, "textcursor", 8, 23},
    {534, "textlockcursor", 8, 23},
    {540, "tabmovecursor", 6, 3},
    {541, "tabdetachcursor", 6, 3},
    {542, "tabattachcursor", 6, 3},
    {703, "eyepickcursor", 16, 16},
    {704, "targetpickcursor", 16, 16},
    {721, "fogplanecursor", 23, 23},
    {723, "fogcentrecursor", 23, 23},
    {724, "fograngecursor", 23, 23},
    {725, "consplanecursor", 23, 23},
    {726, "texplanecursor", 23, 23},
    {727, "texlightcursor", 23, 23},
    {728, "texdarkcursor", 23, 23},
    {729, "shadowdircursor", 23, 23},
    {730, "foginvcentrecursor", 23, 23},
    {731, "foginvrangecursor", 23, 23},
    {732, "capturecursor", 7, 23},
    {733, "tweakrotxcursor", 6, 22},
    {734, "tweakothercursor", 0, 5},
    {735, "tweakmovecursor", 15, 15},
    {736, "tweakrotplanecursor", 15, 15},
    {737, "tweakeastcursor", 16, 15},
    {738, "tweaknorthcursor", 16, 16},
    {739, "tweaknecursor", 15, 16},
    {740, "tweaknwcursor", 15, 15},
    {741, "tweakrotycursor", 6, 22},
    {742, "dragcolourcursor", 0, 0},
    {743, "tweakrotzcursor", 5, 22},
    {750, "painterdircursor", 23, 23},
    {751, "extentcursor", 8, 8},
    {752, "brushdircursor", 23, 23},
    {753, "selectpickeraddcursor", 0, 5},
    {755, "selectpickercursor", 0, 5},
    {757, "tweakhookcursor", 15, 15},
    {759, "selectpickerminuscursor", 0, 5},
    {760, "modelsizecursor", 8, 8},
    {764, "tweakallcursor", 15, 15},
    {765, "tweakshearcursor", 1, 30},
    {768, "fogtweakcentrecursor", 23, 23},
    {769, "fogtweakendcursor", 7, 19},
    {770, "fogtweakmovecursor", 15, 19},
    {771, "fogtweakapexcursor", 23, 7},
    {772, "fogtweakrangecursor", 23, 23},
    {773, "fogtweakanglecursor", 25, 6},
    {774, "fogtweakaxiscursor", 23, 7},
    {780, "classifypickercursor", 0, 5},
    {783, "matpickercursor", 2, 19},
    {784, "tweaksnapxcursor", 6, 22},
    {785, "tweaksnapycursor", 6, 22},
    {786, "tweaksnapzcursor", 6, 22},
};

std::set<std::string>& registered() {
    static std::set<std::string> names;
    return names;
}

// Returns false when the picture can't be shown, and the caller then picks a substitute. The
// registered name is made of the program's identifier and the file, not the number.
bool showPicture(const CursorPicture& picture) {
    static std::set<std::string> failed;  // not tried again
    const std::string name = Platform::program().identifier + ".cursor." + picture.file;
    if (failed.contains(name)) return false;
    if (!registered().contains(name)) {
        const auto file = Platform::resource(std::string("cursors/") + picture.file + ".svg");
        const auto hotSpot = Platform::Point{double(picture.x), double(picture.y)};
        // A failed registration doesn't return here. The name just stays out of registered(), and
        // showCursor below decides the outcome.
        if (Platform::registerCursor(name, Platform::Icon::fromFile(file), Side, hotSpot) ==
            Platform::NoError)
            registered().insert(name);
    }
    if (Platform::showCursor(name) == Platform::NoError) return true;
    // Remembered for the rest of the run, so that a missing file isn't read again each time the
    // cursor is asked for.
    failed.insert(name);
    return false;
}

}  // namespace

void LoadCursorTable(CursorId cursor) {
    constexpr std::uint32_t lastThemeCursor = 128, crossHair = 5;
    if (cursor.number <= lastThemeCursor) {
        Platform::showThemeCursor(static_cast<int>(cursor.number));
        return;
    }
    // Finds the first row whose number isn't smaller. For 524 that is the row of 525, so the
    // numbers have to be compared as well; for 800 it is the end, which must be ruled out before
    // the row is read. Both cases end at the cross-hair.
    const auto* picture = std::ranges::lower_bound(Pictures, cursor.number, {}, &CursorPicture::number);
    if (picture == std::end(Pictures) || picture->number != cursor.number || !showPicture(*picture))
        Platform::showThemeCursor(crossHair);
}

WaitCursor::WaitCursor() { Platform::showWaitCursor(true); }
WaitCursor::~WaitCursor() { Platform::showWaitCursor(false); }

void UnregisterCursors() {
    for (const std::string& name : registered()) Platform::unregisterCursor(name);
    // Without this a later showPicture would take the names for registered and skip loading their
    // files.
    registered().clear();
}

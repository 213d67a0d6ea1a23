// The controls of the tool that places many cutouts.
#include <algorithm>

#include "platform/menu.h"
#include "tessavel/tools/multicutout/setmulticutout.h"
#include "tessavel/tools/recordrows.h"
#include "tvlmain/multicutout/cutoutsources.h"
#include "tvlmain/multicutout/multicutouttable.h"
#include "tvlmain/styles/stylehosts.h"

namespace {

using Row = ControlRow<SetMultiCutout>;
using Rows = RecordRows<SetMultiCutout>;
using S = MultiCutoutSettings;

// Makes the row of a colour button. Its action doesn't store a value itself: it calls pickColour,
// whose callback writes the field once a colour is chosen. As Member is a template argument, the
// lambda needs no capture.
template <auto Member>
Row colour(int id) {
    return Row::colour(id, valueOf<Member>, [](SetMultiCutout& p) { p.pickColour(Member); });
}

// Exact opposites, so the toolbar shows the rows for placed cutouts or those for library styles,
// and not both.
bool usesPlaced(SetMultiCutout& p) { return !p.settings.record.usesStyles(); }
bool usesLibrary(SetMultiCutout& p) { return p.settings.record.usesStyles(); }
// Asks usesPlaced as well, because managerType keeps its value when the source changes. Without
// that, the group's name would stay on show beside the library's controls.
bool usesGroup(SetMultiCutout& p) { return usesPlaced(p) && p.settings.record.managerType == S::OfGroup; }
bool usesCategory(SetMultiCutout& p) { return usesLibrary(p) && !p.settings.record.category.empty(); }
bool placesSeveral(SetMultiCutout& p) { return p.settings.record.mode != S::Single; }
bool placesGrid(SetMultiCutout& p) { return p.settings.record.mode == S::Grid; }
bool makesGroup(SetMultiCutout& p) { return p.settings.record.group; }
bool overridesStyle(SetMultiCutout& p) { return p.settings.record.overrideStyle; }
// cutoutStyle also keeps its value while the override is off, so the override is checked first.
template <int Style>
bool hasStyle(SetMultiCutout& p) {
    return overridesStyle(p) && p.settings.record.cutoutStyle == Style;
}

// A library or one of its categories.
Row libraries() {
    // The record holds names, not pointers, so the item to show is looked up afresh each time. A
    // library that isn't found gives null.
    return Row::make<LibCatList, const StyleItem*>(
               15,
               [] { return std::make_unique<LibCatList>(LibCatList::LibrariesAndCategories, true, true); },
               &LibCatList::select, &LibCatList::selectedItem,
               [](SetMultiCutout& p) -> const StyleItem* {
                   const S& record = p.settings.record;
                   const StyleLib* const library = FindStyleLibraryByName(record.library);
                   // A library without a category stands for itself. The test for null must come
                   // before findCategory is called on it.
                   if (!library || record.category.empty()) return library;
                   return library->findCategory(record.category);
               },
               [](SetMultiCutout& p, const StyleItem* item) {
                   p.settings.selectLibraryItem(item);
                   p.apply();
               })
        .shownWhen(usesLibrary);
}

// The category's styles for cutouts, after a blank item for all of them.
class StyleNames final : public DropListControl {
public:
    StyleNames() : DropListControl([this](Platform::Menu menu) { fill(menu); }) {}
    void show(const std::wstring& style) {
        // While names is empty, as before the first fill, even the blank style isn't found, so the
        // menu is rebuilt for that too.
        if (!std::ranges::count(names, style)) rebuildMenu();
        const auto found = std::ranges::find(names, style);
        // Items count from 1 and names from 0. With names "", "Elm", "Oak", the style "Oak" is
        // found at index 2 and gives the value 3. A style that isn't there falls back to 1, the
        // blank item.
        setValue(found == names.end() ? 1 : int(found - names.begin()) + 1);
    }
    std::wstring chosen() const {
        // The reverse of show: value 3 gives names[2]. A value of 0 wraps round to the largest
        // size_t, fails the test against the size and so gives the blank name.
        const std::size_t index = std::size_t(getValue()) - 1;
        return index < names.size() ? names[index] : L"";
    }

private:
    void fill(Platform::Menu menu) {
        // The menu may still have the items of an earlier fill. It must end up in the same order
        // as names, since show and chosen turn positions in one into positions in the other.
        menu.removeItems(1, menu.itemCount());
        if (const SetMultiCutout* panel = MultiCutoutPanel())
            names = NamesOfCutoutStyles(panel->settings.record.library, panel->settings.record.category);
        // Puts the blank first, which makes it item 1, the one that show falls back to.
        names.insert(names.begin(), L"");
        for (const std::wstring& name : names) menu.append(name);
    }
    std::vector<std::wstring> names;
};

}  // namespace

std::span<const Row> SetMultiCutout::toolbarRows() {
    // Static, because the returned span only refers to the array.
    static const Row rows[] = {
        Rows::list<&S::source>(10),
        Rows::list<&S::mode>(11),
        Row::plain(12).shownWhen(usesPlaced),
        Rows::list<&S::managerType>(13).shownWhen(usesPlaced),
        Row::plain(14).shownWhen(usesLibrary),
        libraries(),
        Row::plain(16).shownWhen(usesGroup),
        Row::text(17, valueOf<&S::groupPath>, change<&S::groupPath>).shownWhen(usesGroup),
        Row::plain(18).shownWhen(usesCategory),
        Row::make<StyleNames, std::wstring>(
            19, [] { return std::make_unique<StyleNames>(); }, &StyleNames::show, &StyleNames::chosen,
            valueOf<&S::style>,
            [](SetMultiCutout& p, const std::wstring& name) {
                // The style goes into the record before apply, which hands the record on as it is
                // then.
                p.settings.selectStyle(name);
                p.apply();
            })
            .shownWhen(usesCategory),
    };
    return rows;
}

std::span<const Row> SetMultiCutout::advancedRows() {
    static const Row rows[] = {
        Rows::check<&S::group>(101),
        Row::text(102, valueOf<&S::targetGroup>,
                  [](SetMultiCutout& p, const std::wstring& name) {
                      // An empty field isn't stored, so the last name that was entered remains the
                      // target group.
                      if (!name.empty()) change<&S::targetGroup>(p, name);
                  })
            .enabledWhen(makesGroup),
        Rows::check<&S::newGroup>(103).enabledWhen(makesGroup),

        Row::plain(201),
        Rows::whole<&S::repeatX>(202, {MultiCutoutTable, 2, 10}),
        Row::plain(203).shownWhen(placesGrid),
        Rows::whole<&S::repeatY>(204, {MultiCutoutTable, 2, 10}).shownWhen(placesGrid),
        Rows::check<&S::random>(205),
        Row::plain(206),
        Rows::degrees<&S::angle>(207, Turning()),

        Rows::check<&S::overrideColour>(301),
        Rows::check<&S::overrideStyle>(302),
        Row::plain(601),
        Rows::list<&S::cutoutStyle>(602),
        colour<&S::solidColour>(401),
        colour<&S::outlineColour>(402),
        Rows::whole<&S::outlineWidth>(403, {MultiCutoutTable, 1, 10}),
        Rows::degrees<&S::blurAngle>(501, Turning(-90, 90)),
        Rows::whole<&S::blurDistance>(502, {MultiCutoutTable, 1, 10}),
    };
    return rows;
}

std::span<const PaneSection<SetMultiCutout>> SetMultiCutout::sectionRows() {
    // Conditions may hold together: a grid isn't Single either, so it shows the sections of
    // placesSeveral as well as its own. The last two both need the style override, and then each
    // compares cutoutStyle with its own constant.
    static constexpr PaneSection<SetMultiCutout> rows[] = {
        {100, 52, [](SetMultiCutout&) { return true; }},
        {103, 26, placesSeveral},
        {200, 52, placesSeveral},
        {210, 28, placesGrid},
        {300, 50, [](SetMultiCutout&) { return true; }},
        {600, 26, overridesStyle},
        {400, 26, hasStyle<CutoutSettings::Outline>},
        {500, 26, hasStyle<CutoutSettings::Blur>},
    };
    return rows;
}

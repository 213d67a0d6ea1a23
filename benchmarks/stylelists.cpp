// A category of 2000 styles with pictures comes into view, as a list and as icons, against sorting their
// names and decoding the pictures that show.
#include <algorithm>
#include <cstdlib>
#include <vector>

#include "platform/application.h"
#include "platform/control.h"
#include "platform/program.h"
#include "platform/testing/driver.h"
#include "ratio.h"
#include "tessavel/stylebrowser/icontable.h"
#include "tessavel/stylebrowser/stylelist.h"
#include "tessavel/testing/session.h"
#include "tvlmain/styles/stylethumb.h"
#include "zuvcore/format.h"
#include "zuvcore/widestring.h"

using namespace Platform;

namespace {

// The program builds one Category, a window with two controls over the same styles, and hands it
// to the benchmarks through a global pointer, since they get nothing but their State. List and
// Icons each hide the other's control and show their own. In each round an untimed step empties
// the control, the timed one shows the category and draws, and sortAndDecode then does the plain
// work for about as many pictures as are in view.
constexpr int Styles = 2000;
constexpr Rect Pane{0, 0, 900, 400};

// Session is a base, so it is set up before the window and the controls, which are members.
struct Category final : StyleListOwner, private ::Testing::Session {
    Category() {
        category = library->addCategory(nullptr, L"All");
        for (int i = 0; i < Styles; i++) add(i);
        for (const int id : {1, 2}) {
            const Control place = Control::create(ControlKind::UserPane, Pane);
            place.setControlId({program().signature, id});
            window.contentView().addSubview(place);
        }
        list.attach(window, 1);
        icons.attach(window, 2);
        window.show();
        Platform::Testing::settle();
    }

    void add(int number) {
        // 7919 and 2000 have no common factor, so the 2000 names all differ but come out of order:
        // 0, 1919, 1838 and so on. That leaves the sorting something to do.
        TsvStyle& style = *category->addStyle(Zuv::FormatWideString(L"Style %d", number * 7919 % Styles));
        style.setString(L"Toolbox\\ToolState", L"2001,0,1,1,1,0");
        style.readStyleKeys();
        VectorThumb<std::uint16_t> thumb(48, 48);
        // The number goes into the factor, so that the styles don't all get the same picture.
        // Larger results wrap round at 65536.
        for (std::size_t i = 0; i < thumb.pixels.size(); i++)
            thumb.pixels[i] = std::uint16_t(i * std::size_t(number + 3) / 5);
        for (const std::uint32_t field : {ToolField, TextureField, GrainField})
            WriteThumbnail(style, field, {}, &thumb);
    }

    bool isItemSelected(const StyleItem&) const override { return false; }
    void selectionChanged(const StyleItems&, StyleItem*) override {}
    void openItem(StyleItem&) override {}

    const Zuv::Handle<StyleLib> library = Zuv::MakeHandle<StyleLib>(L"Library");
    StyleCat* category = nullptr;
    const Window window = Window::create(WindowClass::Document, {}, {50, 50, 960, 460});
    StyleDataBrowserControl list{StyleListMode::Styles, *this};
    StyleCatTableControl icons{StyleListMode::Styles, *this};
};

// Decodes the first styles in the category's own order, not in that of the sorted names. It thus
// matches the view in how many pictures it decodes, not in which. The category must hold at least
// that many styles.
void sortAndDecode(StyleCat& category, int pictures, std::initializer_list<std::uint32_t> fields) {
    std::vector<std::wstring> names;
    for (const auto& style : category.styles()) names.push_back(style->name());
    std::ranges::sort(names, [](const auto& a, const auto& b) { return Zuv::Collate(a, b) < 0; });
    for (int i = 0; i < pictures; i++)
        for (const std::uint32_t field : fields) {
            ThumbInfo info;
            benchmark::DoNotOptimize(
                FieldThumbnail(*category.styles()[std::size_t(i)], field, info, false)->image());
        }
}

Category* shown = nullptr;

void List(benchmark::State& state) {
    Category& all = *shown;
    all.icons.setVisible(false);
    all.list.setVisible(true);
    // The one more stands for a row that shows in part: a height of 400 with rows of 48 gives
    // 8.33, cut to 8, so 9.
    const int rows = int(all.list.listView().bounds().height / all.list.rowRect(1).height) + 1;
    CompareWithPlain(
        state,
        [&] {
            all.list.show(all.category);
            all.list.listView().draw();
        },
        [&] {
            sortAndDecode(*all.category, rows, {ToolField, TextureField, GrainField});
        },
        [&] { all.list.clear(); });
}
void Icons(benchmark::State& state) {
    Category& all = *shown;
    all.list.setVisible(false);
    all.icons.setVisible(true);
    // Counts cells of 100 × 100 in the pane: 9 across and 4 down make 36.
    const int inView = int(Pane.width / 100) * int(Pane.height / 100);
    CompareWithPlain(
        state,
        [&] {
            all.icons.show(all.category);
            all.icons.iconView().draw();
        },
        [&] { sortAndDecode(*all.category, inView, {TextureField}); }, [&] { all.icons.show(nullptr); });
}
}  // namespace

BENCHMARK(List)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(Icons)->UseManualTime()->Unit(benchmark::kMillisecond);

int main(int argc, char** argv) {
    // Qt chooses its platform when the application is made, so this must be set before.
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    const Application application(argc, argv, Starts::Freely);
    benchmark::Initialize(&argc, argv);
    // Made after the application and destroyed before it. It lives until main returns, so the
    // pointer in shown holds for all the runs.
    Category category;
    shown = &category;
    benchmark::RunSpecifiedBenchmarks();
}

// Ten fills of a picture of 4000 by 3000 pixels by the styles of a category, against the same fills by
// themselves.
#include <filesystem>

#include "platform/testing/driver.h"
#include "program.h"
#include "ratio.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/multifill/setmultifill.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/styles/stylelib.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

// Measures one click with the multifill tool against ten clicks with the plain fill tool at the
// same point. Program writes a library of ten styles, opens the picture and hands that library to
// the multifill panel; its constructor also sets the view that every click goes to. The plain run
// leaves the fill tool chosen, so the last callback chooses the multifill tool again.
constexpr int Fills = 10;
// Null until Program's constructor has opened the document; fillHere() must not run before that.
// It doesn't own the view, which lives as long as the document keeps it.
VumoView* view = nullptr;

void fillHere() { click(::Testing::onWorkspace(*view, 1000, 750)); }

void TenFills(benchmark::State& state) {
    CompareWithPlain(
        state, fillHere,
        [] {
            ChooseTool(ToolMode::Fill);
            for (int i = 0; i < Fills; ++i) {
                // The same numbers as in the styles: i = 3 gives 60, 0, 255 here and 0xFF003C
                // there, with 60 in the lowest byte and 255 in the third.
                SetRecolourColour({std::uint8_t(i * 20), 0, 255});
                fillHere();
            }
        },
        [] { ChooseTool(ToolMode::MultiFill); });
}

struct Program : ::Testing::Session {
    Program() {
        SetUpTools();
        const auto made = Zuv::MakeHandle<StyleLib>(file, StyleLib::Create | StyleLib::Quiet);
        made->setName(L"Fills");
        StyleCat* const category = made->addCategory(nullptr, L"Ten");
        for (int i = 0; i < Fills; ++i) {
            TsvStyle* const style = category->addStyle(std::to_wstring(i));
            style->setString(L"Toolbox\\ToolState", L"2003,0,1,0,0,0");
            style->setInt(L"Toolbox\\Col", 0xFF0000 + i * 20);
        }
        // Closed before the same file is opened again by its path below.
        made->close();
        document = ::Testing::openRoom({.width = 4000, .height = 3000});
        view = document->views().front().get();
        MultiFillPanel()->settings.setLibrary(OpenStyleLibrary(file));
        settle();
    }
    ~Program() {
        // The document counts as unchanged by the time its windows close.
        document->setModified(false);
        document->closeWindows();
        std::filesystem::remove(file);
    }
    // Has its value before the constructor's body runs, which needs it to make the library.
    const std::filesystem::path file = std::filesystem::temp_directory_path() / "multifill_benchmark.xml";
    Zuv::Handle<MacVumoDocument> document;
};

}  // namespace

BENCHMARK(TenFills)->Unit(benchmark::kMillisecond)->UseManualTime();

int main(int argc, char** argv) { return RunWithProgram<Program>(argc, argv); }

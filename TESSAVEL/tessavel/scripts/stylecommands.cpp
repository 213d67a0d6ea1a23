#include "tessavel/scripts/stylecommands.h"

#include <cwchar>
#include <map>
#include <set>

#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/scripts/scriptcommands.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/stylerecorder/stylerecorder.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/progress.h"
#include "tvlmain/document/applicatorrun.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/styles/stylelib.h"
#include "tvlmain/styles/stylepath.h"
#include "tvlmain/styles/toolskept.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

namespace {

using Names = std::span<const std::wstring>;

constexpr std::uint32_t NoSuchStyle = 90065, NoStrokes = 90067, ApplyingStyles = 11138;

std::wstring pathOf(Names names) {
    std::wstring path;
    for (const std::wstring& name : names) path += (path.empty() ? L"" : L" › ") + name;
    return path;
}

[[noreturn]] void throwNotFound(Names names) {
    throw LineFailed(Zuv::FormatWideString(Zuv::MessageText(NoSuchStyle), pathOf(names)));
}

StyleCat& findCategory(Names names) {
    StyleLib* const library = FindStyleLibraryByName(names[0]);
    std::wstring path;
    for (const std::wstring& name : names.subspan(1, names.size() - 2)) path = JoinStylePath(path, name);
    if (StyleCat* const category = library ? library->findCategory(path) : nullptr) return *category;
    throwNotFound(names);
}

TsvStyle& findStyle(Names names) {
    if (TsvStyle* const style = findCategory(names).findChild(names.back())) return *style;
    throwNotFound(names);
}

// By name.
StyleItems findStyles(Names names) {
    if (names.back() != L"*") return {Zuv::Handle<StyleItem>(&findStyle(names))};
    std::map<std::wstring, Zuv::Handle<TsvStyle>> byName;
    for (const auto& style : findCategory(names).styles()) byName[style->name()] = style;
    StyleItems found;
    for (const auto& each : byName) found.emplace_back(each.second);
    return found;
}

void addStyles(const std::vector<Zuv::Handle<StyleCat>>& categories, StyleItems& to) {
    for (const auto& category : categories) {
        to.insert(to.end(), category->styles().begin(), category->styles().end());
        addStyles(category->categories(), to);
    }
}

bool fillsPictures(TsvStyle& style) {
    if (style.isCommand() || !(style.activeFields & ToolField)) return false;
    const ToolMode tool = style.toolMode();
    return tool == ToolMode::Fill || tool == ToolMode::MultiFill;
}

// What the user has chosen stays so, and nothing is recorded. Escape ends all, whatever work is under way.
struct ToolsLent {
    const QuietToolbox quiet;
    const ToolsKept tools;
    const StyleRecordingPaused unrecorded;
    const ProgressLevel progress{ApplyingStyles};
};

void paintFromFirstPixel(VumoView& view) {
    PaintingState& state = view.document().paintingState;
    state.setLastRunWasCutout(false);
    ReportReapply(state, {StrokePoint{}}, view);
}

// A copy of the style that keeps to these materials. Locks of its own go.
void lockToMaterials(TsvStyle& style, const std::wstring& materials) {
    const bool isCommand = style.isCommand();
    style.setInt(L"FldAvail", std::int32_t(isCommand ? +MatteField : style.availableFields | MatteField));
    style.setInt(L"FldActive", std::int32_t(isCommand ? +MatteField : style.activeFields | MatteField));
    style.setInt(L"Command", 0);
    style.readStyleKeys();

    const SettingsStore store(&style);
    for (const auto* off : {L"UseRestore", L"Invert", L"IncludeBackground"}) store.putInt(L"Matte", off, 0);
    for (const auto* one : {L"MaterialList", L"MaterialCount"}) store.putInt(L"Matte", one, 1);
    store.putString(L"Matte", L"Material0", materials);
    store.putInt(L"Fill", L"Flood", 0);  // all places with the material, not only the one that is clicked

    // Numbers below 0 leave alone what they stand for.
    int tool = -1, locks = -1, effect = -1, texture = -1, grain = -1, blend = -1;
    std::swscanf(store.getString(L"Toolbox", L"ToolState", L"").c_str(), L"%d,%d,%d,%d,%d,%d", &tool, &locks,
                 &effect, &texture, &grain, &blend);
    store.putString(
        L"Toolbox", L"ToolState",
        Zuv::FormatWideString(L"%d,%d,%d,%d,%d,%d", tool, int(MaterialLock), effect, texture, grain, blend));
    style.forgetToolState();
}

void replay(const StyleItems& styles, const std::wstring& place) {
    if (!CanReapplyStrokes(styles))
        throw LineFailed(Zuv::FormatWideString(Zuv::MessageText(NoStrokes), place));
    ReapplyRecordedStyles(styles);
}

}  // namespace

void ApplyStylesToPicture(VumoView& view, Names names) {
    const StyleItems styles = findStyles(names);
    const Zuv::Handle<MacVumoDocument> document(&view.macDocument());
    const ToolsLent lent;
    for (const auto& item : styles) {
        TsvStyle& style = static_cast<TsvStyle&>(*item);
        if (!fillsPictures(style)) continue;
        ApplyStyle(style);
        if (UserCancelled()) return;  // its pictures may not have been read
        SetCurrentMattingTool(nullptr);
        paintFromFirstPixel(view);
        if (UserCancelled() || TheApp().frontDocumentView() != &view) return;
    }
}

void ReplayStyles(VumoView&, Names names) { replay(findStyles(names), pathOf(names)); }

void ReplayLibrary(const std::filesystem::path& file) {
    const auto library = StyleLibraryAt(file, StyleLib::Lock | StyleLib::Quiet);
    if (library->status() != 0) throw LineFailed(FailedToRead(file, library->status()));
    StyleItems styles;
    addStyles(library->categories(), styles);
    replay(styles, file.filename().wstring());
}

void ApplyStyleToMaterials(VumoView& view, Names names) {
    const std::wstring& materials = names[0];
    std::set<std::uint16_t> there;
    if (!view.document().findMaterialsMatching(there, materials, 0)) return;
    const TsvStyle& style = findStyle(names.subspan(1));

    const auto library = Zuv::MakeHandle<StyleLib>(L"temp");
    TsvStyle& copy = *library->addCategory(nullptr, L"temp")->pasteStyle(*style.dictionary());
    lockToMaterials(copy, materials);
    const ToolsLent lent;
    ApplyStyle(copy);
    if (!UserCancelled()) paintFromFirstPixel(view);
}

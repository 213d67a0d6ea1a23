/*
 * Looks up styles by name, or takes those of a library file, and paints pictures with them: as
 * fills, as recorded strokes, or as a fill locked to materials. Styles work through the tools that
 * are set at the moment, so each way of painting first holds a ToolsLent, then has applyWithImages
 * set the tools and check the images, and paints last. A missing image therefore throws before the
 * style in hand has painted, and the user's tools come back when ToolsLent goes.
 */
#include "tessavel/scripts/stylecommands.h"

#include <cwchar>
#include <map>
#include <optional>
#include <set>

#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/scripts/scriptcommands.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/stylerecorder/stylerecorder.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/fill/setfill.h"
#include "tessavel/tools/grain/setgrain.h"
#include "tessavel/tools/multifill/setmultifill.h"
#include "tessavel/tools/texture/settexture.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/progress.h"
#include "tvlmain/document/applicatorrun.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/multifill/multifillstyles.h"
#include "tvlmain/multifill/runflags.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/styles/stylelib.h"
#include "tvlmain/styles/stylepath.h"
#include "tvlmain/styles/toolskept.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvvumo/tilebitmapaccess.h"

namespace {

using Names = std::span<const std::wstring>;

constexpr std::uint32_t NoSuchStyle = 90065, NoStrokes = 90067, FillsNothing = 90187, TextureMissing = 90188,
                        GrainMissing = 90189, HasNoTool = 90190, ApplyingStyles = 11138;

constexpr std::wstring_view AllStyles = L"*";

std::wstring pathOf(Names names) {
    std::wstring path;
    for (const std::wstring& name : names) path += (path.empty() ? L"" : L" › ") + name;
    return path;
}

[[noreturn]] void throwNotFound(Names names) {
    throw LineFailed(Zuv::FormatWideString(Zuv::MessageText(NoSuchStyle), pathOf(names)));
}

// The first name is the library, the last one the style, and those between make the path of the
// category. From paints, Walls, Plain colours, Red it joins the middle two. An unknown library
// ends in the same error as an unknown category.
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
    if (names.back() != AllStyles) return {Zuv::Handle<StyleItem>(&findStyle(names))};
    // The map sorts the styles, so that "*" paints in the order of their names and the last one
    // ends on top. Of two with the same name only the later one stays.
    std::map<std::wstring, Zuv::Handle<TsvStyle>> byName;
    for (const auto& style : findCategory(names).styles()) byName[style->name()] = style;
    StyleItems found;
    for (const auto& each : byName) found.emplace_back(each.second);
    return found;
}

// A category's own styles come before those of the categories in it, to any depth.
void addStyles(const std::vector<Zuv::Handle<StyleCat>>& categories, StyleItems& to) {
    for (const auto& category : categories) {
        to.insert(to.end(), category->styles().begin(), category->styles().end());
        addStyles(category->categories(), to);
    }
}

bool fills(ToolMode tool) { return tool == ToolMode::Fill || tool == ToolMode::MultiFill; }

// The tool of a style counts only if ToolField is among its active fields; without it, the style
// would go by whatever tool is in use.
bool fillsPictures(TsvStyle& style) {
    return !style.isCommand() && (style.activeFields & ToolField) && fills(style.toolMode());
}

[[noreturn]] void throwFillsNothing(Names names, bool hasTool = true) {
    throw LineFailed(
        Zuv::FormatWideString(Zuv::MessageText(hasTool ? FillsNothing : HasNoTool), pathOf(names)));
}

// What the user has chosen stays so, and nothing is recorded. Escape ends all, whatever work is under way.
struct ToolsLent {
    // Declared first and so destroyed last: the progress is over when the tools come back.
    const ToolsKept tools;
    const ProgressLevel progress{ApplyingStyles};
};

template <class Panel>
std::wstring imageOf(Panel& panel) {
    return panel.settings.takesCube() ? panel.record().cubeFilename : panel.record().filename;
}

// Without the image of its texture or grain, a style would cover everything with plain colour.
void checkImages(const std::wstring& style) {
    // Throws at once, so a style that lacks both images is told for its texture alone.
    const auto missing = [&](std::uint32_t message, const std::wstring& file) {
        throw LineFailed(Zuv::FormatWideString(Zuv::MessageText(message), style) + L' ' + file);
    };
    // A panel that is on but has no tool to give is what counts as a missing image. One that is
    // off isn't looked at, whatever file it names.
    if (IsToolPanelActive(PanelIndex::Texture) && !GetCurrentTextureTool())
        missing(TextureMissing, imageOf(*TexturePanel()));
    if (IsToolPanelActive(PanelIndex::Grain) && !GetCurrentGrainTool())
        missing(GrainMissing, imageOf(*GrainPanel()));
}

// Styles needn't say anything about texture, grain and fade: whatever was in use before, these are off then.
void applyAlone(TsvStyle& style) {
    // The reset has to come first, or it would turn off again what the style itself asks for.
    ResetStages();
    ApplyStyle(style);
}

// False when the user has cancelled: its images may not have been read.
bool applyWithImages(TsvStyle& style) {
    applyAlone(style);
    // Asked before checkImages, so that an image left unread by the cancelling isn't told as
    // missing.
    if (UserCancelled()) return false;
    checkImages(style.name());
    if (Toolbox().toolMode != ToolMode::MultiFill) return true;
    // Each part is applied as if it were to paint, only to see whether its images are there.
    for (const auto& part : MultiFillList(MultiFillPanel()->settings.fill).styles) {
        if (part->isCommand() || !IsAppliedStyle(*part)) continue;
        applyAlone(*part);
        if (UserCancelled()) return false;
        // One part may capture what another one paints with.
        if (TexturePanel()->record().type != TextureSettings::Captured) checkImages(part->name());
    }
    // The parts have left their own settings in the tools, so the multiple fill has to be applied
    // again before anything paints.
    applyAlone(style);
    return !UserCancelled();
}

void paintAt(const StrokePoint& point, VumoView& view) {
    PaintingState& state = view.document().paintingState;
    state.setLastRunWasCutout(false);
    ReportReapply(state, {point}, view);
}

// The middle of the longest row of pixels that have one of the materials: most likely the surface that a user
// would click. None when the picture doesn't show them.
std::optional<StrokePoint> findMaterials(const std::set<std::uint16_t>& materials, VumoDocument& document) {
    document.flattenAll();
    TileBitmapAccess<std::uint16_t> pixels(document.compositeMaterial);
    std::optional<StrokePoint> middle;
    int longest = 0;
    for (int y = 0; y < document.height(); ++y)
        for (int x = 0, begin = 0; x < document.width(); ++x) {
            // A pixel of another material moves begin behind it, so the next run starts with
            // length 0. Since begin is set anew for each row, no run goes on from one row into the
            // next.
            if (!materials.contains(pixels.read(x, y))) {
                begin = x + 1;
            } else if (x + 1 - begin > longest) {
                // Only a longer run replaces the one found, so the topmost of equal rows wins.
                // With a wall over the full width of 80 pixels from row 20 down, begin is 0 and x
                // gets to 79, which gives (39, 20).
                longest = x + 1 - begin;
                middle = StrokePoint{(begin + x) / 2, y};
            }
        }
    return middle;
}

// A copy of the style that keeps to these materials. Locks of its own go.
void lockToMaterials(TsvStyle& style, const std::wstring& materials) {
    // Has to be read before Command is set to 0 below. A command keeps no fields but the matte,
    // and so ends up as a style without a tool.
    const bool isCommand = style.isCommand();
    style.setInt(L"FldAvail", std::int32_t(isCommand ? +MatteField : style.availableFields | MatteField));
    style.setInt(L"FldActive", std::int32_t(isCommand ? +MatteField : style.activeFields | MatteField));
    style.setInt(L"Command", 0);
    style.readStyleKeys();

    const SettingsStore store(&style);
    for (const auto* off : {L"UseRestore", L"Invert", L"IncludeBackground"}) store.putInt(L"Matte", off, 0);
    for (const auto* one : {L"MaterialList", L"MaterialCount"}) store.putInt(L"Matte", one, 1);
    store.putString(L"Matte", L"Material0", materials);

    // Numbers below 0 leave alone what they stand for.
    int tool = -1, locks = -1, effect = -1, texture = -1, grain = -1, blend = -1;
    // What the string lacks stays -1. "2,5,1" is written back with 2, the material lock in place
    // of 5, then 1, -1, -1, -1.
    std::swscanf(store.getString(L"Toolbox", L"ToolState", L"").c_str(), L"%d,%d,%d,%d,%d,%d", &tool, &locks,
                 &effect, &texture, &grain, &blend);
    store.putString(
        L"Toolbox", L"ToolState",
        Zuv::FormatWideString(L"%d,%d,%d,%d,%d,%d", tool, int(MaterialLock), effect, texture, grain, blend));
    style.forgetToolState();
}

// The parts of a multiple fill keep to the same materials.
struct PartsConfined {
    // Takes the matting tool that is current now, so the style has to be applied before one of
    // these is made. The handle keeps the tool as long as the bare pointer is set.
    PartsConfined() { MultiFillConfinement = matting.get(); }
    ~PartsConfined() { MultiFillConfinement = nullptr; }

    const Zuv::Handle<MattingTool> matting = GetCurrentMattingTool();
};

void replay(const StyleItems& styles, const std::wstring& place) {
    if (!CanReapplyStrokes(styles))
        throw LineFailed(Zuv::FormatWideString(Zuv::MessageText(NoStrokes), place));
    const ToolsLent lent;
    // A rehearsal: each style with strokes is applied once without painting, so that a missing
    // image throws before the first stroke of the first style.
    for (const auto& style : styles)
        if (CanReapplyStrokes({style}) && !applyWithImages(static_cast<TsvStyle&>(*style))) return;
    ResetStages();
    ReapplyRecordedStyles(styles);
}

}  // namespace

void ApplyStylesToPicture(VumoView& view, Names names) {
    const StyleItems styles = findStyles(names);
    const Zuv::Handle<MacVumoDocument> document(&view.macDocument());
    const ToolsLent lent;
    for (const auto& item : styles) {
        TsvStyle& style = static_cast<TsvStyle&>(*item);
        if (!fillsPictures(style)) {
            // A style named by itself has to fill; under "*" the others are passed over.
            if (names.back() != AllStyles) throwFillsNothing(names);
            continue;
        }
        if (!applyWithImages(style)) return;
        // A matte that the style brings along would keep the fill from parts of the picture.
        SetCurrentMattingTool(nullptr);
        paintAt({}, view);
        // Only compares the view's address, so it doesn't matter here whether its window is still
        // open.
        if (UserCancelled() || TheApp().frontDocumentView() != &view) return;
    }
}

void ReplayStyles(VumoView&, Names names) { replay(findStyles(names), pathOf(names)); }

void ReplayLibrary(const std::filesystem::path& file) {
    CheckLibrary(file);
    const auto library = StyleLibraryAt(file, StyleLib::Lock | StyleLib::Quiet);
    if (library->status() != 0) throw LineFailed(FailedToRead(file, library->status()));
    StyleItems styles;
    addStyles(library->categories(), styles);
    replay(styles, file.filename().wstring());
}

void ApplyStyleToMaterials(VumoView& view, Names names) {
    const std::wstring& materials = names[0];
    const Names path = names.subspan(1);
    std::set<std::uint16_t> there;
    // A picture without the material is no failure. It returns before the style is looked up, so
    // that a wrong style name isn't told either.
    if (!view.document().findMaterialsMatching(there, materials, 0)) return;
    const TsvStyle& style = findStyle(path);
    const auto place = findMaterials(there, view.document());
    if (!place) return;

    // The lock goes into a copy in a library of its own, so the user's style keeps its keys. The
    // handle has to outlast the copy.
    const auto library = Zuv::MakeHandle<StyleLib>(L"temp");
    TsvStyle& copy = *library->addCategory(nullptr, L"temp")->pasteStyle(*style.dictionary());
    lockToMaterials(copy, materials);
    const ToolsLent lent;
    if (!applyWithImages(copy)) return;
    // Asked only after applying: a style without a tool leaves the current one, which will do if
    // it fills.
    if (!fills(Toolbox().toolMode)) throwFillsNothing(path, copy.activeFields & ToolField);
    FillPanel()->settings.setFlood(false);  // all places with the material, not only the one that is clicked
    const PartsConfined confined;
    paintAt(*place, view);
}

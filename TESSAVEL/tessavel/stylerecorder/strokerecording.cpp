/*
 * Keeps strokes together with the tool settings they were made with, and paints them again on
 * request. record either lengthens the stroke noted in `last`, while the same run goes on, or
 * leaves it to addStroke, which stores the tools in a new style and gives that up when the newest
 * style has the same settings. ReapplyRecordedStyles goes the other way: it applies a style, then
 * sends its live strokes, scaled to the front document, through the engine.
 */
#include "tessavel/stylerecorder/strokerecording.h"

#include <algorithm>
#include <cwchar>

#include "platform/locale.h"
#include "tessavel/stylerecorder/stylerecorder.h"
#include "tessavel/tools/light/setlight.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolboxstages.h"
#include "toolkit/alerts.h"
#include "toolkit/progress.h"
#include "tvlmain/document/applicatorrun.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylethumb.h"
#include "tvlmain/styles/toolskept.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

namespace {

constexpr std::uint32_t BaseName = 10366, RecordedOn = 4770, NoStyleAdded = 10261, PaintingAgain = 90104;

bool isLive(const StrokeRecord& stroke) { return !stroke.undone && !stroke.points.empty(); }

const TsvStyle* asStyle(const Zuv::Handle<StyleItem>& item) {
    return item && item->kind == StyleItem::Style ? static_cast<const TsvStyle*>(item.get()) : nullptr;
}

// False when the rest is to stay undone.
bool paintAgain(TsvStyle& style, VumoViewBase& view) {
    ApplyStyle(style);
    if (UserCancelled()) return false;  // its pictures may not have been read
    // A copy, because addStroke can lengthen the style's own list and so move its elements.
    const std::vector<StrokeRecord> strokes = style.strokes;
    for (const StrokeRecord& stroke : strokes) {
        if (!isLive(stroke)) continue;
        const VumoDocument& document = view.document();
        const int status = ReportReapply(view.document().paintingState,
                                         stroke.pointsIn(document.width(), document.height()), view);
        // Cancelling, or another view coming to the front, ends the work for the remaining styles
        // too. An error status ends just this style, and the next one is still tried.
        if (UserCancelled() || FrontDocumentView() != &view) return false;
        if (status) break;
    }
    // Repeated with the user's own settings, such a light stays where it is.
    if (SetLight* panel = LightPanel();
        panel && Toolbox().toolMode == ToolMode::Light && !panel->settings.light.dynamicPosition)
        panel->noteMoved(view.document().paintingState);
    return true;
}

}  // namespace

// Members are initialised in the order of their declaration, and the category is made by the
// library, so the library must stay declared first.
StrokeRecording::StrokeRecording(std::function<void()> whenChanged)
    : changed(std::move(whenChanged)),
      baseName(Zuv::MessageText(BaseName)),
      library(Zuv::MakeHandle<StyleLib>(L"<<StyleRecordingLibrary>>")),
      category(library->addCategory(nullptr, L"<<StyleRecordingCategory>>")) {
    install();
}

TsvStyle* StrokeRecording::latest(int& number) const {
    TsvStyle* found = nullptr;
    number = 0;
    for (const auto& style : category->styles()) {
        int its = 0;
        const std::wstring name = style->name();
        // The base name must be followed by a space and a number above the highest so far. Numbers
        // 0002, 0010 and 0007 in that order give 10; a style that was renamed isn't counted.
        if (!name.starts_with(baseName + L' ') ||
            std::swscanf(name.c_str() + baseName.size(), L" %d", &its) != 1 || its <= number)
            continue;
        number = its;
        found = style.get();
    }
    return found;
}

void StrokeRecording::record(VumoDocument& document) {
    const PaintingState& state = document.paintingState;
    // Asked before `recording`, so a polygon already begun still gets its later points after
    // recording is switched off. The document's number is compared as well as the run, since both
    // together tell where the stroke was made.
    const bool goesOn = GetActivePaintingState() == &state && last.document == document.serialNumber &&
                        last.run == state.run();
    if (goesOn)
        last.stroke.style->strokes[std::size_t(last.stroke.position)].points = state.strokePoints();
    else if (recording)
        addStroke(document);
}

void StrokeRecording::addStroke(const VumoDocument& document) {
    int number = 0;
    Zuv::Handle<TsvStyle> style(latest(number));
    // Added on trial: the settings need a style to be stored in before they can be compared. If
    // the newest is 0002, this one is 0003, and the number is free again when the style is removed
    // below.
    const Zuv::Handle<TsvStyle> fresh(
        category->addStyle(Zuv::FormatWideString(L"%ls %04d", baseName, number + 1)));
    if (!fresh) {
        AlertMessage(NoStyleAdded, AlertKind::Caution);
        return;
    }
    fresh->setDesc(Zuv::FormatWideString(Zuv::MessageText(RecordedOn), Platform::presentDateText()));
    for (const auto* key : {L"FldAvail", L"FldActive"})
        fresh->setInt(key, std::int32_t(StyleFieldsForCurrentMode()));
    fresh->setInt(L"Command", 0);
    fresh->readStyleKeys();
    const EffectType chosen = Toolbox().effectType;
    // The effect is changed just while the tools are stored, so the style takes paint away when
    // applied, even with the pen the right way round.
    if (TakesPaintAway()) Toolbox().effectType = EffectType::Restore;  // the pen may be turned round
    SaveToolsWithoutPictures(*fresh);
    Toolbox().effectType = chosen;

    // `style` is null when nothing has been recorded yet; the code below relies on the answer
    // being false then, so that the fresh style takes its place.
    if (SettingsStore(fresh.get()).sameSettings(style.get())) {
        category->removeStyle(*fresh);
    } else {
        MakeThumbnails(*fresh);
        style = fresh;
    }
    const PaintingState& state = document.paintingState;
    style->strokes.push_back({state.strokePoints(), document.width(), document.height()});
    // Taken after the push, so the position is that of the new stroke: 0 for the first of a style.
    // record finds the stroke by it later.
    last = {document.serialNumber, state.run(), {style, int(style->strokes.size()) - 1}};
    newStrokes.push_back(last.stroke);
    changed();
}

// ---- Painting again

bool CanReapplyStrokes(const StyleItems& styles) {
    return FrontDocumentView() && std::ranges::any_of(styles, [](const auto& item) {
               const TsvStyle* const style = asStyle(item);
               return style && std::ranges::any_of(style->strokes, isLive);
           });
}

void ReapplyRecordedStyles(const StyleItems& styles) {
    if (!CanReapplyStrokes(styles)) return;
    VumoViewBase& view = *FrontDocumentView();
    const ToolsKept tools;
    view.document().paintingState.setLastRunWasCutout(false);
    const ProgressLevel progress(PaintingAgain);  // Escape ends all, whatever work is under way
    ProgressRange range;
    const StyleItems wanted = styles;  // the list may be one that changes meanwhile
    for (std::size_t i = 0; i < wanted.size(); ++i) {
        range.step(double(i + 1) / double(wanted.size()));
        // Asked again for each style, as the front view may have gone since the last one. It also
        // passes over items that aren't styles, which makes the cast valid.
        if (CanReapplyStrokes({wanted[i]}) && !paintAgain(static_cast<TsvStyle&>(*wanted[i]), view)) return;
    }
}

/*
 * Renews the pictures of styles, stores the current tools in a style, and keeps the background
 * settings of cutout styles. Requests end in updateStyle(), which handles one style at a time
 * inside an UpdateRun; that object holds the busy flag, the wait cursor and the tools for as long
 * as the run lasts. The loops ask mustStop() as they go, so a cancelled run keeps the pictures
 * already made and leaves the others. The style browser is refreshed once, after the run has
 * ended.
 */
#include "tessavel/stylebrowser/stylepictures.h"

#include <algorithm>
#include <cwchar>

#include "platform/interfacefile.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/texture/settexture.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/cancellablework.h"
#include "toolkit/progress.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/pictureupdate.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylethumb.h"
#include "tvlmain/styles/toolskept.h"

using namespace Platform;

namespace {

bool updating = false;

// A flag that is back at its old value on every way out.
class Raised {
public:
    // Remembers the old value instead of assuming false, so these can be nested: an inner one
    // finds true and puts true back, and only the outer one returns the flag to false.
    explicit Raised(bool& itsFlag) : flag(itsFlag), before(std::exchange(itsFlag, true)) {}
    ~Raised() { flag = before; }
    Raised(const Raised&) = delete;
    Raised& operator=(const Raised&) = delete;

private:
    bool& flag;
    const bool before;
};

// What a run of updates needs around it.
class UpdateRun {
public:
    // A stop from an earlier run would otherwise end this one before its first style.
    UpdateRun() { ThumbnailUpdateStopped = false; }
    ~UpdateRun() {
        // Hides the window only if there is one, and does so while the members still stand. They
        // then go in reverse: tools first, with updating still true, and work last.
        if (auto* progress = TheApp().ifMade<UpdateThumbnailsProgressImp>()) progress->hide();
    }

private:
    const CancellableWork work;
    const Raised busy{updating};
    const WaitCursorShown waiting;
    const ToolsKept tools;
};

bool mustStop() { return ThumbnailUpdateStopped || ::UserCancelled(); }

// Removes the pictures that the style can't have, then renews those it can. A command has at most
// the one from its thumbnail file.
void updateStyle(TsvStyle& style) {
    if (style.flags() & StyleItem::NoWrites) return;
    const Zuv::Handle<TsvStyle> kept(&style);
    TheApp().lasting<UpdateThumbnailsProgressImp>().showStyle(style);
    const Raised busy(RenderingStyleThumbnail);
    style.toolState();  // knows which pictures there can be
    const std::uint32_t fields =
        style.isCommand() ? style.thumbnailFields & ThumbnailFileField : style.thumbnailFields;
    RemoveThumbnails(style, AllStyleFields & ~fields);
    bool loaded = false;
    // Each field is a single bit, and the shift goes on to the next. The stop is looked at before
    // every picture, not only before every style.
    for (std::uint32_t field = ToolField; field <= ThumbnailFileField && !mustStop(); field <<= 1) {
        if (!(fields & field)) continue;
        // Tools are loaded once, and only when a first picture is due, so a style without any
        // doesn't touch the current tools.
        if (!std::exchange(loaded, true) && !style.isCommand()) SettingsStore(&style).loadTools();
        RenewThumbnail(style, field);
    }
}

// A category's own styles; only a library goes all the way down.
void updateCategory(const StyleCat& category) {
    // Goes through a copy, so the loop stays valid if the category's list changes while pictures
    // are made.
    for (const auto& style : std::vector(category.styles()))
        if (!mustStop()) updateStyle(*style);
}

// A category's own styles come first, then the categories inside it, to any depth.
void updateAll(const std::vector<Zuv::Handle<StyleCat>>& categories) {
    for (const auto& category : std::vector(categories)) {
        if (mustStop()) return;
        updateCategory(*category);
        updateAll(category->categories());
    }
}

void updateItem(StyleItem& item) {
    if (mustStop()) return;
    if (item.kind == StyleItem::Library) updateAll(static_cast<StyleLib&>(item).categories());
    if (item.kind == StyleItem::Category) updateCategory(static_cast<StyleCat&>(item));
    if (item.kind == StyleItem::Style) updateStyle(static_cast<TsvStyle&>(item));
}

// None where applying the style leaves them alone.
std::pair<ToolMode, EffectType> toolAndEffect(TsvStyle& style) {
    return {style.toolMode(),
            style.activeFields & EffectField ? style.toolState().effectType : EffectType::None};
}

constexpr wchar_t Section[] = L"Cutout";

// The change returns true only when it has written something new; otherwise the picture stays as
// it is. Styles that allow no edits are passed over, and after a stop the remaining ones keep
// their old setting too.
template <class Change>
void changeBackgrounds(const std::vector<TsvStyle*>& cutouts, Change change) {
    {
        const UpdateRun run;
        for (TsvStyle* const style : cutouts) {
            if (mustStop()) break;
            if (!(style->flags() & StyleItem::NoEdits) && change(*style, SettingsStore(style)))
                updateStyle(*style);
        }
    }
    RefreshStyleBrowser();
}

}  // namespace

bool IsUpdatingStyleThumbnails() { return updating; }

void UpdatePictures(const std::vector<StyleItem*>& items) {
    {
        // The inner block ends the run before the refresh, so IsUpdatingStyleThumbnails() has its
        // old value again by then.
        const UpdateRun run;
        for (StyleItem* const item : items) updateItem(*item);
    }
    RefreshStyleBrowser();
}

void SaveToolsInStyle(TsvStyle& style) {
    if (style.isCommand() || (style.flags() & StyleItem::NoEdits)) return;
    // When this returns false, nothing has been written to the style yet.
    if (!SaveTextureForStyle(style.activeFields)) return;
    // Taken before saveTools(), which replaces what is compared here.
    const auto before = toolAndEffect(style);
    SettingsStore store(&style);
    store.saveTools();
    if (toolAndEffect(style) != before) style.removeKey(L"ThumbFile");  // it shows the old one
    // Has to follow the removal of ThumbFile and come before thumbFile is looked at below, which
    // decides what pictures stay.
    style.readStyleKeys();
    // A picture of the old tools says nothing of these.
    const std::uint32_t ownPicture = style.thumbFile.empty() ? 0u : ToolField | ThumbnailFileField;
    // With a picture file of its own, the style keeps the tool and file pictures here; without
    // one, all are removed. UpdatePictures() then renews what the style can have.
    RemoveThumbnails(style, AllStyleFields & ~ownPicture);
    UpdatePictures({&style});
}

// ---- Backgrounds

std::vector<TsvStyle*> CutoutStyles(const std::vector<TsvStyle*>& among) {
    std::vector<TsvStyle*> cutouts;
    std::ranges::copy_if(among, std::back_inserter(cutouts), [](TsvStyle* style) {
        return !style->isCommand() && style->toolState().toolMode == ToolMode::Cutout;
    });
    return cutouts;
}

bool HasPictureBackground(TsvStyle& style) {
    return SettingsStore(&style).getInt(Section, L"UseThumbBg", 0) != 0;
}

RgbPixel PictureBackground(TsvStyle& style) {
    const SettingsStore store(&style);
    const auto part = [&](const wchar_t* key) {
        // A part that isn't stored counts as 255, so a style without any gives white. The clamp
        // comes before the narrowing: 300 becomes 255, where the cast alone would make it 44.
        return std::uint8_t(std::clamp(store.getInt(Section, key, 255), 0, 255));
    };
    return {part(L"ThumbBgRed"), part(L"ThumbBgGreen"), part(L"ThumbBgBlue")};
}

void SetPictureBackground(const std::vector<TsvStyle*>& cutouts, bool on) {
    changeBackgrounds(cutouts, [=](TsvStyle& style, const SettingsStore& store) {
        // A style that already has this setting isn't written, and its picture isn't made again.
        return HasPictureBackground(style) != on && store.putInt(Section, L"UseThumbBg", on);
    });
}

void SetPictureBackground(const std::vector<TsvStyle*>& cutouts, RgbPixel colour) {
    changeBackgrounds(cutouts, [=](TsvStyle& style, const SettingsStore& store) {
        // The same colour with the background off still goes on, because it has to be switched on.
        if (HasPictureBackground(style) && PictureBackground(style) == colour) return false;
        // The first write that fails ends the chain. UseThumbBg is last, so a background isn't
        // switched on with only part of its colour stored.
        return store.putInt(Section, L"ThumbBgRed", colour.red) &&
               store.putInt(Section, L"ThumbBgGreen", colour.green) &&
               store.putInt(Section, L"ThumbBgBlue", colour.blue) && store.putInt(Section, L"UseThumbBg", 1);
    });
}

// ---- The window

UpdateThumbnailsProgressImp::UpdateThumbnailsProgressImp() {
    InterfaceFile file;
    // Either call gives nonzero when it fails; then no texts are attached and no handler is
    // installed.
    if (InterfaceFile::open("stylebrowser", file) || file.createWindow("UpdatingBitmaps", window)) return;
    library.attach(window, 1);
    category.attach(window, 2);
    style.attach(window, 3);
    installHandler(window, {Events::WindowClose, Events::CommandProcess});
}

UpdateThumbnailsProgressImp::~UpdateThumbnailsProgressImp() {
    // Before the window goes, so that its disposal sends no events to this object.
    removeHandler();
    window.dispose();
}

void UpdateThumbnailsProgressImp::showStyle(const TsvStyle& shown) {
    if (shown.library()) library.setText(shown.library()->name());
    if (shown.parentCategory()) category.setText(shown.parentCategory()->name());
    style.setText(shown.name());
    if (!window.isVisible()) {
        window.show();
        window.select();
    }
    // Drawn at once, since the run goes straight on to the pictures without waiting for events.
    window.rootView().draw();
}

void UpdateThumbnailsProgressImp::hide() { window.hide(); }

// Its button and box only tell that there is the Escape key: nothing but that is looked at meanwhile.
Status UpdateThumbnailsProgressImp::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::WindowClose)) {
        // Only hidden, not disposed of: the next style in the run shows the same window again.
        hide();
        return NoError;
    }
    // The cancel command counts as handled but stops nothing by itself; other commands pass on.
    return event.valueOr(Params::Command, {}).id == "not!"_code ? NoError : EventNotHandled;
}

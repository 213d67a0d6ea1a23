/*
 * Holds the settings of the cutout tool and turns them into the applicator that places cutouts.
 * Texts and files have a record of settings and a source each, and isText says which pair is in
 * use. The setters change a record and keep its source, hook and size in step with it, but leave
 * apply() to the caller. load() and save() move both records to and from the preferences, or just
 * the one in use for a style. Values common to both kinds are passed on by shareFrom().
 */
#include "tessavel/tools/cutout/setcutout.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "tessavel/documentwindow/frontdocument.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/cutouthost.h"
#include "tvlmain/cutout/cutoutloading.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/cutout/cutouttable.h"
#include "tvlmain/cutout/textsource.h"
#include "tvlmain/cutoutscene/imagecutoutcursor.h"
#include "tvlmain/document/enginecontext.h"
#include "zuvtarve/smoothmodel.h"

using Platform::FontChoice;

void CSetCutout::apply() {
    // The current applicator belongs to another tool in other modes and must not be replaced.
    if (Toolbox().toolMode != ToolMode::Cutout) return;
    TheApp().lasting<PreparedCutoutCursors>();
    // Fetched before the applicator changes, so that the present cursor can be put back if the
    // host is busy.
    const Zuv::Handle<PseudoCursor> handles = GetPseudoCursor();
    SetCurrentApplicator(Cutout::createFor(source(), current(), isText));
    if (CutoutHost::current().isBusy()) SetPseudoCursor(handles);  // its preview comes after the adjusting
    RefreshCurrentPlacing(current(), isText);
}

void CSetCutout::reset(bool all) {
    if (all) isText = false;
    imageSettings = textSettings = {};
    // Must follow the line above, which resets the whole record.
    textSettings.white = true;
    imageSource = textSource = {};
}

// Lists the settings that texts and files have in common. One that is missing here is not carried
// over when settings are loaded or taken.
void CSetCutout::shareFrom(const CutoutSettings& from) {
    using S = CutoutSettings;
    const auto share = [&](auto... members) { (setShared(members, from.*members), ...); };
    share(&S::offset, &S::shadows, &S::cutoutStyle, &S::outlineWidth, &S::outlineColour, &S::solidColour,
          &S::blurAngle, &S::blurDistance);
}

// ---- Preferences and styles

void CSetCutout::load() {
    if (IsLoadingCutoutStyle()) return;  // a cutout that is drawn again brings its own settings
    constexpr std::uint32_t loadingMessage = 11133;
    const ProgressLevel progress(loadingMessage);
    const SettingsStore& store = GlobalSettingsStore();
    isText = HoldsTextCutout(store, isText);
    // Preferences hold both kinds, a style just one. Without a style the other kind is therefore
    // loaded too, and first.
    if (!store.hasStyle()) {
        loadRecord(!isText);
        (isText ? imageSettings : textSettings).useThumbBg = false;  // that is only kept of one
    }
    loadRecord(isText);
    // Comes after both records are loaded, so that the kind in use decides the common values.
    shareFrom(current());
    RefreshCurrentPlacing(current(), isText);
}

void CSetCutout::loadRecord(bool text) {
    CutoutSettings& settings = text ? textSettings : imageSettings;
    CutoutSource& itsSource = text ? textSource : imageSource;
    const CutoutSettings before = settings;
    LoadCutoutSettings(GlobalSettingsStore(), settings, text);
    // The source can be kept if there is one and neither the file nor the threshold has changed,
    // since the threshold has a part in how the source is loaded. The copy in before is needed
    // because loading overwrites the record.
    const bool isSame =
        itsSource && settings.fileName == before.fileName && settings.alphaThreshold == before.alphaThreshold;
    if (text) {
        itsSource = MakeTextSource(settings);
    } else if (isSame) {
        ReadCutoutSourceAgain(settings, itsSource);
    } else {
        const bool atStart =
            GlobalSettingsStore().isPreferenceMode();  // a file that has gone since is no news
        // Cleared first, so that nothing known about the former file remains if this one can't be
        // loaded.
        settings.sourceInfo = {};
        itsSource = LoadCutoutSource(settings, FrontDocument(), atStart);
    }
    FitCutoutSettings(settings, itsSource, text);
}

// What is written last says which kind it was.
void CSetCutout::save() const {
    const SettingsStore& store = GlobalSettingsStore();
    // Mirrors load(): the kind not in use goes to the preferences but not into a style.
    if (!store.hasStyle()) SaveCutoutSettings(store, isText ? imageSettings : textSettings, !isText);
    SaveCutoutSettings(store, current(), isText);
}

void CSetCutout::takeSettings(const CutoutSettings& settings, bool text, const CutoutSource& itsSource) {
    // Set first, because current() in the next line depends on it.
    isText = text;
    current() = settings;
    (text ? textSource : imageSource) = itsSource;
    shareFrom(settings);
    // A text's source is made anew from its settings, once the common values are in place.
    if (text) RebuildText(textSettings, textSource);
}

// The style is loaded into the panel and the results are copied from there, so the panel's own
// settings are not preserved.
void CSetCutout::settingsFromStyle(StyleItem& style, CutoutSettings& settings, bool& text,
                                   CutoutSource& itsSource) {
    SettingsStore(&style).loadCutoutPanel();
    settings = current();
    text = isText;
    itsSource = source();
}

// ---- Texts

void CSetCutout::setTextMode(bool text) {
    // The two kinds catch up differently: a text is built again, while a file has its hook placed
    // again by its type.
    if (isText == text) return;
    isText = text;
    if (text)
        RebuildText(textSettings, textSource);
    else
        setHookType(imageSettings.hookType);
}

void CSetCutout::setText(const std::wstring& text) {
    if (text == textSettings.text) return;
    textSettings.text = text;
    textSettings.suitsScriptAndSize = true;
    // The name belonged to the former text, so it goes with it.
    textSettings.name.clear();
    RebuildText(textSettings, textSource);
}

FontChoice CSetCutout::font() const {
    const CutoutFont& font = textSettings.font;
    constexpr double standardHeight = 72;
    // A height below 1 counts as not set and is offered as 72. setFont compares with this result,
    // so choosing 72 then is no change and leaves the stored height as it was.
    return {font.face, font.pointHeight < 1 ? standardHeight : font.pointHeight, font.italic, font.bold};
}

void CSetCutout::setFont(const FontChoice& choice) {
    if (choice == font()) return;
    textSettings.font = {.face = choice.name,
                         .pointHeight = int(std::lround(choice.size)),
                         .italic = choice.italic,
                         .bold = choice.bold};
    textSettings.suitsScriptAndSize = true;
    RebuildText(textSettings, textSource);
}

void CSetCutout::setThickness(double millimetres) {
    // Anything smaller than LeastCutout makes the text flat; other values go to the nearest one in
    // the table.
    const double thickness = std::abs(millimetres) < LeastCutout
                                 ? 0
                                 : RowOf<&CutoutSettings::thickness>(TextCutoutTable).nearest(millimetres);
    if (thickness == textSettings.thickness) return;
    textSettings.thickness = thickness;
    // The rows that depend on is3D go by this flag, and axisAligned is offered for 3D sources
    // only, so it is cleared for a flat text.
    textSettings.sourceInfo.is3D = thickness != 0;
    if (thickness == 0) textSettings.axisAligned = false;
    RebuildText(textSettings, textSource);
}

// ---- Pictures and models

void CSetCutout::installSource(const std::wstring& file, const CutoutSource& itsSource,
                               const CutoutSourceInfo& info) {
    // Has to be found out before the new name is stored. The former info and source are kept as
    // well, as a different file takes its size over from them.
    const bool isOther = file != imageSettings.fileName;
    const CutoutSourceInfo infoBefore = std::exchange(imageSettings.sourceInfo, info);
    const CutoutSource before = std::exchange(imageSource, itsSource);
    imageSettings.fileName = file;
    imageSettings.twist = {};
    if (isOther) {
        imageSettings.name.clear();
        CarryCutoutSizeOver(imageSettings, imageSource, infoBefore, before.modelBox());
    }
    if (!info.is3D) imageSettings.axisAligned = false;
    // Comes last, as it needs the new source and settings.
    ConvertHookTypeForSource(imageSettings, imageSource, false);
}

void CSetCutout::setAlphaThreshold(float threshold) {
    constexpr std::uint32_t loadingMessage = 11131;
    if (threshold == imageSettings.alphaThreshold) return;
    // Stored before loading, because LoadCutoutSource gets the threshold from the settings. If
    // nothing can be loaded, the former source stays.
    imageSettings.alphaThreshold = threshold;
    if (imageSettings.fileName.empty()) return;
    const ProgressLevel progress(loadingMessage, imageSettings.fileName);
    const CutoutSource again = LoadCutoutSource(imageSettings, nullptr, false);
    if (!again) return;
    imageSource = again;
    // A hook at a named place is worked out again for the new image; a free one stays where it is.
    if (imageSettings.hookType != 0) SetHookType(imageSettings, imageSource, false, imageSettings.hookType);
}

// ---- Both

void CSetCutout::setSize(double millimetres) {
    // A text with thickness is rebuilt because its shape depends on the ratio of size to
    // thickness.
    current().size = RowOf<&CutoutSettings::size>(PictureCutoutTable).nearest(millimetres);
    if (isText && textSettings.thickness != 0) RebuildText(textSettings, textSource);  // keeps its thickness
}

void CSetCutout::setMeasure(int measure) { SetCutoutMeasure(current(), source(), measure); }

void CSetCutout::setScale(double CutoutSettings::*scale, double value) {
    constexpr const auto& row = RowOf<&CutoutSettings::hScale>(PictureCutoutTable);
    CutoutSettings& settings = current();
    value = row.nearest(value);
    const double before = settings.*scale;
    // Compares in hundredths: 1.004 is shown as 1.00, so entering 1 again doesn't disturb the
    // finer value.
    if (std::round(value * 100) == std::round(before * 100)) return;  // as the panel shows it
    // Linked scales change by the same factor. With scales of 1, 2 and 1, setting the first to 1.5
    // gives 1.5, 3 and 1.5. The factor needs the copy in before, as the loop also overwrites the
    // scale being set.
    if (settings.linkScales)
        for (double CutoutSettings::*linked :
             {&CutoutSettings::hScale, &CutoutSettings::vScale, &CutoutSettings::dScale})
            settings.*linked = row.nearest(settings.*linked * value / before);
    settings.*scale = value;
}

void CSetCutout::setReflected(bool CutoutSettings::*axis, bool on) {
    using enum HookType;
    CutoutSettings& settings = current();
    if (settings.*axis == on) return;
    settings.*axis = on;
    const bool across = axis == &CutoutSettings::reflectX;
    // A free hook is mirrored with the image so that it stays on the same spot of the picture: in
    // an image 200 wide, x = 30 becomes 170.
    if (settings.hookType == 0 && source().image) {
        const RasterTexture& image = *source().image;
        double& at = across ? settings.hookPoint.x : settings.hookPoint.y;
        at = (across ? image.width() : image.height()) - at;
        return;
    }
    // The tables below are indexed by the hook type itself, so their order must follow HookType,
    // and types outside this range must not get that far. Mirrored across, TopLeft becomes
    // TopRight; mirrored down, BottomLeft.
    if (settings.hookType < int(TopLeft) || settings.hookType > int(Right)) return;
    constexpr HookType overAcross[] = {ByHand, TopRight, TopLeft, BottomRight, BottomLeft,
                                       Centre, Top,      Bottom,  Right,       Left};
    constexpr HookType overDown[] = {ByHand, BottomLeft, BottomRight, TopLeft, TopRight,
                                     Centre, Bottom,     Top,         Left,    Right};
    setHookType(int((across ? overAcross : overDown)[settings.hookType]));
}

void CSetCutout::setHookType(int type) { SetHookType(current(), source(), isText, type); }

// Makes the hook free by setting its type to 0, and limits each coordinate to LongestCutout either
// way. Without a model z is 0.
void CSetCutout::setHookPoint(const Zuv::Point<3>& hook) {
    const auto within = [](double coordinate) {
        return std::clamp(coordinate, -LongestCutout, LongestCutout);
    };
    current().hookType = 0;
    current().hookPoint = {within(hook.x), within(hook.y), source().model ? within(hook.z) : 0};
}

void CSetCutout::setName(const std::wstring& text) {
    current().name = text;
    // Passes the name to the applicator in use, if it is a cutout, without making a new one.
    if (auto* cutout = dynamic_cast<Cutout*>(GetCurrentApplicator().get())) cutout->setName(text);
}

// ---- For the toolbox

void SetCutoutKind(bool text) {
    SetCutout* panel = CutoutPanel();
    // Without this test, choosing the present kind again would notify the watchers and build a new
    // applicator for nothing.
    if (!panel || panel->settings.isText == text) return;
    panel->settings.setTextMode(text);
    // Sent after the kind has changed, so that watchers who ask IsTextCutout() get the new answer.
    NotifyToolboxWatchers();  // while cutouts are adjusted, the toolbar doesn't change
    panel->apply();
}

// False also when there is no panel.
bool IsTextCutout() {
    const SetCutout* panel = CutoutPanel();
    return panel && panel->settings.isText;
}

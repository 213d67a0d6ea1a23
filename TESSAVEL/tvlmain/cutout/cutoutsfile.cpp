/*
 * Writes a document's cutouts into a style library and places them again from one, either from a
 * separate file or from what the document itself has stored. Both ways in go through readCutouts,
 * which sorts the styles, hands them one by one to a CutoutsReader and then settles materials and
 * shadows, since those wait until the cutouts stand. What couldn't be placed is handed back, and
 * RestoreStoredCutouts stores it in the document again for a later try. The writer fills the same
 * record keys that the reader looks up, so the two must change together.
 */
#include "tvlmain/cutout/cutoutsfile.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <set>
#include <utility>

#include "toolkit/cancellablework.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/cutout/cutouthook.h"
#include "tvlmain/cutout/cutoutloading.h"
#include "tvlmain/cutout/cutoutmaterials.h"
#include "tvlmain/cutout/cutoutrecord.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/cutout/frontalmapping.h"
#include "tvlmain/cutout/keptcoverage.h"
#include "tvlmain/cutout/storedlight.h"
#include "tvlmain/cutout/storedplace.h"
#include "tvlmain/cutout/textsource.h"
#include "tvlmain/document/applicatorrun.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/import/webfiles.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/styles/stylevalues.h"
#include "tvlmain/styles/toolskept.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/rounding.h"
#include "zuvcore/widestring.h"
#include "zuvvumo/vumoformat.h"

using Zuv::FormatWideString;
using Zuv::Point;

namespace {

// Written into every record. The reader turns down a style with any other number, or with none, so
// raising it shuts out the files written before.
constexpr int Version = 2;

enum Message : std::uint32_t {
    Imported = 10049,
    CantExport = 10077,  // path and reason, as the next
    CantImport = 10081,
    CategoryName = 10257,
    CantStore = 11101,
};

// Whether what is kept of the cutout was left of this source. Older files don't tell, nor do they for texts.
bool hasKeptShape(const SettingsStore& store, const CutoutSource& source, const CutoutSettings& settings,
                  bool isText) {
    // A missing mark reads as 0. Then a picture counts as unchanged, and a text only if
    // LooksAsOnce agrees. Any other mark must equal that of the source just loaded, or the kept
    // coverage is passed over and the cutout is drawn anew.
    const int mark = store.getInt(CutoutRecord, L"Shape", 0);
    return mark == 0 ? !isText || LooksAsOnce(settings) : mark == ShapeMark(source);
}

// Blank ones could be placed once, and stay.
CutoutSource storedText(CutoutSettings& settings) {
    // A flat text that yields no source, such as one of spaces, gets a picture of a single pixel
    // with the value 0 instead, so that restore doesn't take it for a failure. An empty text, or
    // one with a thickness, still comes back without a source.
    const CutoutSource source = MakeTextSource(settings);
    if (source || settings.text.empty() || settings.thickness != 0) return source;
    return {MakeTextPicture(1, 1, {0}), {}};
}

// ---- Reading

// Only the document's own cutouts come back as they were. Others join those that are there, in their light.
enum class From { ItsOwnFile, AnotherFile };

// Serves one run of reading, and carries over from cutout to cutout which pictures were found or
// missing, the order number last given and the shadows still to be put back. Call restore for each
// style, lowest order first, then finishMaterials, then restoreShadows.
class CutoutsReader {
public:
    // worldUnit: see ReadCutoutsFile.
    CutoutsReader(VumoDocument& into, VumoViewBase& in, const std::wstring& frontal, From from,
                  double itsWorldUnit)
        : document(into),
          view(in),
          placed(*PlacedCutouts(into)),
          mapping(into, frontal),
          materials(into),
          own(from == From::ItsOwnFile),
          worldUnit(itsWorldUnit) {}

    // False when the cutout isn't there afterwards.
    bool restore(TsvStyle& style) {
        // Every early return stands before the applicator run begins or where it failed to begin.
        // Once it has begun, control must reach FinishApplicatorStroke, also when the cutout is
        // taken away again.
        SettingsStore store(&style);
        if (store.getInt(CutoutRecord, L"Version", 0) != Version || style.toolMode() != ToolMode::Cutout)
            return false;
        const bool isText = HoldsTextCutout(store);
        const CutoutStyleLoading loading;
        const ProgressRange range(0.2);
        CutoutSettings settings;
        LoadCutoutSettings(store, settings, isText);
        settings.name = store.getString(CutoutRecord, L"Name", L"");
        const bool wantedShadows = settings.shadows;
        // The tool's shadow setting and whether this cutout really cast one are stored apart. It
        // is placed by the second, and the first goes back into its settings afterwards.
        settings.shadows = store.getInt(CutoutRecord, L"CastShadow", 0) != 0;

        const CutoutSource source = isText ? storedText(settings) : loadPicture(settings);
        if (!source) return false;
        FitCutoutSettings(settings, source, isText);
        if (IsCutoutLoadingStopped() || UserCancelled()) return false;
        const double itsWorldUnit = worldUnitOf(store);
        // Brings the settings from the unit they were saved with to the one its place is told in.
        // With 10 mm in the record and 20 mm now, the factor is 2; without a record it is 1.
        FollowWorldUnit(settings, itsWorldUnit / store.getDouble(CutoutRecord, L"WorldUnit", itsWorldUnit));

        store.loadTools();
        Point<3> start;
        // Turns lengths of the file's world into those of this one. If a unit is 10 mm there and
        // 1000 mm here, the factor is 0.01 and a coordinate of 300 becomes 3. For the document's
        // own cutouts it is 1.
        const double unit = itsWorldUnit / MillimetresPerWorldUnit(document.camera);
        const StrokePoint first = ReadCutoutStart(store, document, unit, start);
        SurfaceFrame frame = ReadCutoutFrame(store, settings);
        frame.origin = ToPoint(ToVector(frame.origin) * unit);
        if (frame.u.length() == 0 || frame.v.length() == 0) return false;  // damaged
        mapping.apply(frame, settings, start, unit);

        const auto cutout = Cutout::createFor(source, settings, isText);
        // Takes the place of the user's current tool, which readCutouts puts back after the last
        // cutout.
        SetCurrentApplicator(cutout);
        if (BeginApplicatorRun(document.paintingState, first, view) != 0) return false;
        SetPseudoCursor(nullptr);
        CutoutPlacing placing{.path = store.getString(CutoutRecord, L"Path", L""),
                              .visible = store.getInt(CutoutRecord, L"Visible", 1) != 0};
        if (own) placing.light = ReadCutoutLight(store);  // others stand in the light of this document
        const bool isAsKept = own && hasKeptShape(store, source, settings, isText);
        if (isAsKept) placing.coverage = KeptCoverage(*style.dictionary(), KeptPart::Cutout, document);
        const auto item = cutout->place(document, view, frame, placing);
        const bool whole = item && !UserCancelled();
        // Cancelled while it was being placed: a half-made cutout is removed, and its style counts
        // as left. Its area is invalidated first, while the item is still among the placed ones.
        if (item && !whole) {
            placed.invalidateCutouts({item});
            placed.removeCutout(item, false);
        } else if (item) {
            materials.take(style, item, own);
            auto& restored = *PlacedItem(item.get());
            restored.settings.shadows = wantedShadows;
            restored.setMarked(true);
            lastOrder = restored.order();
            // The kept shadow is only noted here. Cutouts that are still to come change the
            // surface, so restoreShadows sets it once they all stand.
            if (isAsKept && restored.castsShadow())
                if (const auto shadow = KeptCoverage(*style.dictionary(), KeptPart::Shadow, document))
                    shadows.emplace_back(&restored, shadow);
        }
        FinishApplicatorStroke(document.paintingState, false);
        return whole;
    }

    // When all stand in their places.
    void finishMaterials() { materials.finish(); }
    // Gives the kept shadows back and stamps them with the present state of the surface, so it
    // must follow the last placing. The call to renewShadows comes at the end, when the kept ones
    // are already in their data, and runs even if there are none.
    void restoreShadows() {
        if (!shadows.empty()) placed.surfaceChanges().look();
        // Both corners belong to the extent, hence the 1 taken off: a picture of 640 by 480 goes
        // from 0, 0 to 639, 479.
        const Zuv::IntExtent all({0, 0}, {document.width() - 1, document.height() - 1});
        for (const auto& [cutout, shadow] : shadows) {
            FloatingCutoutDataImp& data = cutout->data();
            data.setShadow(shadow);
            data.shadowCast = placed.surfaceChanges().now();
            data.shadowRegion = FaceRects(document).plus(all);
            data.shadowGoesByPicture = true;
        }
        placed.renewShadows();
    }

    // One that isn't there comes back above those that it follows.
    void keepOrder(TsvStyle& left) const { SettingsStore(&left).putInt(CutoutRecord, L"Order", lastOrder); }

    bool foundElsewhere = false;

private:
    // The millimetres in which its place is told. While its picture was missing, they may have changed from
    // those that its settings were made for.
    double worldUnitOf(const SettingsStore& store) const {
        // The caller's unit goes before the one in the record, and the document's own stands in
        // when neither is usable. The test turns away zero, negative and NaN values, and a ratio
        // that isn't finite, as these would spoil every coordinate scaled by it.
        const double here = MillimetresPerWorldUnit(document.camera);
        if (own) return here;
        const double there = worldUnit > 0 ? worldUnit : store.getDouble(CutoutRecord, L"WorldUnit", here);
        return there > 0 && std::isfinite(there / here) ? there : here;
    }

    // Cutouts often share a picture, so a file found under a new name is looked for there at once
    // the next time. The loader is also told when the stored name has failed before in this run.
    CutoutSource loadPicture(CutoutSettings& settings) {
        const std::wstring stored = settings.fileName;
        if (const auto moved = files.find(stored); moved != files.end()) settings.fileName = moved->second;
        CutoutSource source = LoadCutoutSource(settings, &document, missing.contains(stored));
        if (source) {
            files[stored] = settings.fileName;
            foundElsewhere |= stored != settings.fileName;
        } else {
            missing.insert(stored);
        }
        return source;
    }

    VumoDocument& document;
    VumoViewBase& view;
    // The constructor dereferences PlacedCutouts, so a reader may only be made for a document that
    // has them; readCutouts checks this first.
    CFloatingCutoutImp& placed;
    const FrontalMapping mapping;
    CutoutMaterialsReader materials;
    const bool own;
    const double worldUnit;
    std::map<std::wstring, std::wstring> files;  // by the names that the library has for them
    std::set<std::wstring> missing;
    int lastOrder = -1;  // of those that stand
    std::vector<std::pair<Zuv::Handle<CFloatingCutoutItemImp>, Zuv::Handle<AlphaBitmap>>> shadows;
};

using Styles = std::vector<Zuv::Handle<TsvStyle>>;

// Gathers the styles of all categories, lowest order first; without a number they count as 0.
// Orders 3, 1, 3 come out as 1, 3, 3, with the two equal ones as they were in the file. The
// handles are shared with the library, so what keepOrder writes shows there too.
Styles stylesOf(const StyleLib& library) {
    Styles styles;
    for (const auto& category : library.categories())
        styles.insert(styles.end(), category->styles().begin(), category->styles().end());
    // Of two at the same depth the later one hides the other, and those that were missing stand apart.
    std::ranges::stable_sort(styles, {}, [](const auto& style) {
        return SettingsStore(style.get()).getInt(CutoutRecord, L"Order", 0);
    });
    return styles;
}

// The first cutouts come with their light. Those that stand in the document already stay as they look. Where
// the document's sun is known, as that of a rendered scene, the shadows of all fall from there.
void takeDefaults(VumoDocument& document, const StyleLib& library) {
    // Kept for two uses: to give back the direction of the light if the document has stored
    // cutouts, even an empty dictionary of them, and to note a change only if a value really
    // differs.
    const CutoutDefaults before = document.cutoutDefaults;
    ReadCutoutDefaults(library.dictionary().get(), document.cutoutDefaults);
    if (document.storedCutouts) document.cutoutDefaults.lightDirection = before.lightDirection;
    if (!(document.cutoutDefaults == before)) NoteLastingChange(document);
}

struct CutoutsRead {
    Styles left;                  // those that weren't placed
    bool foundElsewhere = false;  // pictures, than where the library has them
};

// Places what it can and returns the rest. Without a front view of this very document nothing is
// tried, and all styles come back as left.
CutoutsRead readCutouts(VumoDocument& document, StyleLib& library, From from, double worldUnit = 0) {
    const bool own = from == From::ItsOwnFile;
    CutoutsRead result{stylesOf(library)};
    Styles& left = result.left;
    VumoViewBase* const view = FrontDocumentView();
    CFloatingCutoutImp* const placed = PlacedCutouts(document);
    if (!placed || !view || &view->document() != &document) return result;
    if (!own && !left.empty() && placed->isEmpty()) takeDefaults(document, library);
    // Done before the check for an empty list, so a file that holds only light clears the
    // selection and the marks as well. Restored cutouts are marked one by one later.
    placed->deselectAll();
    placed->unmarkAll();
    if (left.empty()) return result;
    {
        const auto applicator = GetCurrentApplicator();
        const ToolsKept tools;
        const CutoutStyleLoading loading(!own);  // what the user stopped before is over
        CutoutsReader reader(document, *view, library.frontal(), from, worldUnit);
        constexpr double withoutShadows = 0.75;  // of the time
        const CancellableWork work;
        ProgressRange range(0);
        const Styles all = std::move(left);
        left.clear();
        {
            // Holds the shadows back during the loop. Its scope has to end before the materials
            // are finished and the shadows restored below.
            const ShadowsWait untilAllStand;
            for (std::size_t i = 0; i < all.size(); ++i) {
                // Three cutouts bring the progress to 0.25, 0.5 and 0.75; the last quarter is for
                // materials and shadows.
                range.step(withoutShadows * double(i + 1) / double(all.size()));
                // After a stop the loop still runs to its end, so that the styles not tried are
                // gathered in left and can be stored again.
                const bool goesOn = !UserCancelled() && !IsCutoutLoadingStopped();
                if (goesOn && reader.restore(*all[i])) continue;
                if (own) reader.keepOrder(*all[i]);
                left.push_back(all[i]);
            }
        }
        range.step(1);
        reader.finishMaterials();
        reader.restoreShadows();
        SetCurrentApplicator(applicator);
        result.foundElsewhere = reader.foundElsewhere;
    }
    ShowCurrentApplicator();
    // One undo step covers the whole import, and none is recorded if no cutout was added.
    if (!placed->addedCutouts().empty()) {
        if (const auto undo = document.paintingState.undoBuffer()) undo->record(Imported);
        DocumentChanged(document, Changed::Materials);
    }
    document.paintingState.setPending(false);
    return result;
}

}  // namespace

// Returns the styles that weren't placed. With a worldUnit of 0 the unit in each record counts.
Styles ReadCutoutsFile(VumoDocument& document, StyleLib& library, double worldUnit) {
    const FetchingMany pictures;
    return readCutouts(document, library, From::AnotherFile, worldUnit).left;
}

// Passes the dictionary through its XML text, so the library has styles of its own and changing
// them leaves the document's stored cutouts alone. The handle is null if nothing is stored or the
// text can't be read.
Zuv::Handle<StyleLib> StoredCutoutsOf(const VumoDocument& document) {
    if (!document.storedCutouts) return {};
    std::string xml;
    writePropertyList(document.storedCutouts, xml);
    const auto library = Zuv::MakeHandle<StyleLib>(L"*");
    return library->readFromData(xml, {}) ? library : nullptr;
}

// Returns whether the document now differs from what its file holds: a picture was found under
// another name, or the user stopped the reading. Cutouts that are merely missing don't count, as
// they stay stored.
bool RestoreStoredCutouts(VumoDocument& document) {
    const auto library = StoredCutoutsOf(document);
    if (!library) return false;
    const FetchingMany pictures;
    const auto [left, foundElsewhere] = readCutouts(document, *library, From::ItsOwnFile);
    if (CFloatingCutoutImp* placed = PlacedCutouts(document)) placed->deselectAll();
    document.saveOrigin = ToPoint(document.cutoutDefaults.lightDirection);
    const std::size_t count = stylesOf(*library).size();
    const auto* const unread = document.storedCutouts->get<Platform::PropertyData>(UnreadCutouts);
    if (count == 0) {  // only light, shadows and blending
        // Emptied rather than reset, because takeDefaults asks whether the dictionary exists to
        // tell if the document has a light of its own.
        if (!unread) document.storedCutouts = std::make_shared<Platform::PropertyDictionary>();
        return false;
    }
    const bool differs = foundElsewhere || UserCancelled() || IsCutoutLoadingStopped();
    // None could be placed, so the stored dictionary stays exactly as it was.
    if (left.size() == count) return differs;
    // Holds on to the old dictionary until the function ends, since unread points into it and is
    // copied from it below.
    const Platform::PropertyDictionaryRef before =
        std::exchange(document.storedCutouts, std::make_shared<Platform::PropertyDictionary>());
    if (unread) document.storedCutouts->set(UnreadCutouts, *unread);
    if (left.empty()) return differs;
    // Builds the dictionary anew with just the cutouts that are left. Of five stored with two
    // missing, those two remain, in a single category whatever they were in before, and with the
    // order numbers that keepOrder gave them.
    WriteCutoutDefaults(document.cutoutDefaults, *document.storedCutouts);
    const auto category = std::make_shared<Platform::PropertyDictionary>();
    category->set(L"Name", Zuv::MessageText(CategoryName));
    for (const auto& style : left) AppendStyleNode(*category, L"Styles", deepCopy(*style->dictionary()));
    AppendStyleNode(*document.storedCutouts, CutoutCategories, category);
    return differs;
}

bool LacksStoredCutouts(const VumoDocument& document) {
    const CFloatingCutoutImp* const placed = PlacedCutouts(document);
    return (document.storedCutouts && document.storedCutouts->array(CutoutCategories)) ||
           (placed && placed->hasStaleCutouts());
}

// ---- Writing

bool CFloatingCutoutImp::WriteCutoutsFile(StyleLib& library, bool showAlerts, bool selectedOnly) {
    library.setDesc(L"Tessavel Cutouts File");
    WriteCutoutDefaults(document_.cutoutDefaults, library);
    library.setFrontal(FrontalText(document_));
    // No category is added in this case, and the light and the frontal text alone make a valid
    // file.
    if (isEmpty()) return true;
    const auto fail = [&] {
        if (showAlerts) UserDialogue::current().alertText(Zuv::MessageText(CantStore), {}, AlertKind::Stop);
        return false;
    };
    StyleCat* const category = library.addCategory(nullptr, Zuv::MessageText(CategoryName));
    if (!category) return fail();
    // The set sorts by order number, so the styles are numbered from the lowest cutout up.
    CutoutSet cutouts;
    const auto add = [&](CFloatingCutoutItem& cutout) { cutouts.insert(&cutout); };
    selectedOnly ? root_->forEachSelected(add) : root_->forEachCutout(add);
    int number = 0;
    // As text, three bytes become four characters, so half of the limit grows to about two thirds
    // of it and leaves the rest for the settings.
    std::size_t roomForCoverage = Platform::MaxPropertyListBytes / 2;  // bytes take more as text
    for (const auto& cutout : cutouts) {
        const auto* item = PlacedItem(cutout.get());
        TsvStyle* const style = item ? category->addStyle(Zuv::IntToWideString(number++)) : nullptr;
        if (!style) return fail();
        const TsvStyle& tools = item->style();
        style->setVersion(tools.version());
        SettingsStore store(style);
        store.addStyleFields(tools.availableFields);
        store.copySettings(tools, true, true);
        // Put after the tool's settings are copied, so that the cutout's own values replace any
        // that came along under the same keys.
        store.putInt(CutoutRecord, L"Version", Version);
        WriteCutoutPlace(store, *item);
        WriteCutoutMaterials(*style, item->data());
        store.putInt(CutoutRecord, L"Order", item->order());
        store.putInt(CutoutRecord, L"Visible", item->isVisible());
        store.putInt(CutoutRecord, L"CastShadow", item->castsShadow());
        WriteCutoutLight(store, item->data().light);
        store.putString(CutoutRecord, L"Name", item->settings.name);
        store.putString(CutoutRecord, L"Path", item->path());
        const FloatingCutoutDataImp& data = item->data();
        const bool keepsShadow = data.shadowGoesByPicture && data.shadow() && data.shadowLeftUndone == 0;
        if (data.goesByPicture)
            KeepCoverage(*data.coverage(), KeptPart::Cutout, *style->dictionary(), roomForCoverage);
        if (keepsShadow)
            KeepCoverage(*data.shadow(), KeptPart::Shadow, *style->dictionary(), roomForCoverage);
        // Tells hasKeptShape what source the coverage was made from. Without kept coverage there
        // is nothing to compare, and no mark is written.
        if (data.goesByPicture || keepsShadow) store.putInt(CutoutRecord, L"Shape", ShapeMark(item->source));
    }
    return true;
}

namespace {
void alertAboutFile(Message message, const std::filesystem::path& file, int status) {
    UserDialogue::current().alertText(
        FormatWideString(Zuv::MessageText(message), Zuv::TextFromPath(file), Zuv::ErrorText(status)), {},
        AlertKind::Stop);
}
}  // namespace

// Cutouts that can't be placed are not kept for later here, unlike those that the document has
// stored.
void CFloatingCutoutImp::importCutoutsFile(const std::filesystem::path& file) {
    const auto library = StyleLibraryAt(file, StyleLib::Lock | StyleLib::Quiet);
    if (library->status() != 0) return alertAboutFile(CantImport, file, library->status());
    ReadCutoutsFile(document_, *library);
}

void CFloatingCutoutImp::exportCutoutsFile(const std::filesystem::path& file, bool selectedOnly) {
    // The old file stays until all of the new one is there.
    if (!WriteCutoutsFile(*Zuv::MakeHandle<StyleLib>(L"*"), true, selectedOnly)) return;
    // Reached only after a trial run into a library apart from the file, which also showed the
    // alert if there was one. The second run therefore stays silent, and the status from close
    // tells whether the file was written.
    const auto library = Zuv::MakeHandle<StyleLib>(file, StyleLib::Create | StyleLib::Quiet);
    int status = library->status();
    if (status == 0) {
        WriteCutoutsFile(*library, false, selectedOnly);
        status = library->close();
    }
    if (status != 0) return alertAboutFile(CantExport, file, status);
    // Only after a successful close, when the new content is in the file for the browser to pick
    // up.
    StyleBrowser::current().fileReplaced(file);
}

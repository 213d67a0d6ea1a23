/*
 * Moves recorded styles, one after the other, into the category chosen in a dialog and numbers
 * them after the name typed there. runFor proposes a place, fills `left` and runs the dialog; save
 * takes styles from the front of `left` as they are stored, so after a failure just the unsaved
 * ones remain for another try.
 */
#include "tessavel/stylerecorder/saverecordedstyles.h"

#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/stylebrowser/stylelibraries.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/alerts.h"
#include "tvlmain/styles/stylehosts.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/widestring.h"

namespace {

constexpr std::uint32_t NoStyleAdded = 10261, BaseName = 10366, NameMissing = 10367,
                        NoLibraryToChange = 10383;

// A copy of the recorded style; null when the category doesn't take it.
TsvStyle* copyInto(StyleCat& category, const TsvStyle& recorded, const std::wstring& name) {
    TsvStyle* const copy = recorded.dictionary() ? category.pasteStyle(*recorded.dictionary()) : nullptr;
    if (!copy) return nullptr;
    std::vector<StrokeRecord> strokes = recorded.strokes;
    // Undone strokes stay behind, so a style whose strokes were all undone arrives with its
    // settings and none of them.
    std::erase_if(strokes, [](const StrokeRecord& stroke) { return stroke.undone; });
    copy->setStrokes(L"Stroke", strokes);
    copy->readStyleKeys();
    copy->setName(name);
    return copy;
}

}  // namespace

SaveRecordedStylesDialogImp::SaveRecordedStylesDialogImp()
    : ModalDialog("stylerecorder", "SaveRecordedStyles") {
    libraries.attach(window, 1);
    categories.attach(window, 2);
    prefix.attach(window, 3);
    prefix.setText(Zuv::MessageText(BaseName));
    libraries.whenChanged(
        [this](int) { categories.setLibrary(static_cast<StyleLib*>(libraries.selectedItem())); });
}

void SaveRecordedStylesDialogImp::proposePlace() {
    StyleItem* place = CurrentStyleContainer();
    for (StyleLib* const library : StyleBrowser::current().openLibraries())
        if (!lastLibrary.empty() && library->isValid() && library->location() == lastLibrary)
            if (StyleCat* const category = library->findCategory(lastCategory)) place = category;
    libraries.select(place ? place->library() : nullptr);
    categories.setLibrary(static_cast<StyleLib*>(libraries.selectedItem()));
    categories.select(place);
}

void SaveRecordedStylesDialogImp::runFor(StyleItems styles) {
    proposePlace();
    if (!libraries.selectedItem()) {
        AlertMessage(NoLibraryToChange, AlertKind::Caution);
        return;
    }
    // save works on this list, so it has to be filled before the dialog runs.
    left = std::move(styles);
    run();
    left.clear();
}

bool SaveRecordedStylesDialogImp::save() {
    const std::wstring name = Zuv::TrimWhiteSpace(prefix.getText());
    if (name.empty()) {
        AlertMessage(NameMissing, AlertKind::Caution);
        return false;
    }
    const Zuv::Handle<StyleCat> category(static_cast<StyleCat*>(categories.selectedItem()));
    Zuv::Handle<TsvStyle> firstSaved;
    int number = 0;
    while (category && !left.empty()) {
        std::wstring numbered;
        // The count goes on from style to style and skips names in use: with number 2 taken, three
        // styles get 0001, 0003 and 0004.
        do numbered = Zuv::FormatWideString(L"%ls %04d", name, ++number);
        while (category->hasChildNamed(numbered));
        auto& recorded = static_cast<TsvStyle&>(*left.front());
        TsvStyle* const saved = copyInto(*category, recorded, numbered);
        if (!saved) break;
        if (!firstSaved) firstSaved = saved;
        // `recorded` refers to the object held by the front of `left`. That handle keeps it alive
        // once its category lets go, so the erase must come last.
        if (recorded.parentCategory()) recorded.parentCategory()->removeStyle(recorded);
        left.erase(left.begin());
    }
    if (category) {
        lastLibrary = category->location();
        lastCategory = category->fullPath();
    }
    if (firstSaved) {
        TheApp().lasting<StyleLibraries>().keepNewStyles(*category);
        RevealStyleItem(firstSaved.get());
    }
    // Without a chosen category the loop doesn't run at all, and this message appears for the
    // whole list.
    if (!left.empty()) AlertMessage(NoStyleAdded, AlertKind::Stop);
    return left.empty();
}

void ShowSaveRecordedStylesDialog(const StyleItems& styles) {
    if (!styles.empty()) TheApp().lasting<SaveRecordedStylesDialogImp>().runFor(styles);
}

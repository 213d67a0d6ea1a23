#pragma once

#include "tessavel/controls/libcatlist.h"
#include "tessavel/stylebrowser/stylelistowner.h"
#include "toolkit/modaldialog.h"
#include "toolkit/textcontrol.h"

// Copies recorded styles, with their strokes, into a category of a library. What is saved leaves the
// recorder.
class SaveRecordedStylesDialogImp final : public ModalDialog {
public:
    static constexpr int controlIds[] = {1, 2, 3};  // of its interface file

    SaveRecordedStylesDialogImp();
    void runFor(StyleItems styles);

private:
    Platform::View firstField() override { return prefix.control(); }
    bool accept() override { return save(); }
    bool save();
    void proposePlace();

    LibCatList libraries{LibCatList::Libraries}, categories{LibCatList::Categories};
    TextControl prefix;
    StyleItems left;
    std::wstring lastLibrary, lastCategory;  // where the last ones went: a file and a path in it
};

void ShowSaveRecordedStylesDialog(const StyleItems& styles);

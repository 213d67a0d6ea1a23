#pragma once

#include "tessavel/stylebrowser/icontable.h"
#include "tessavel/stylebrowser/stylelist.h"
#include "tessavel/stylerecorder/strokerecording.h"
#include "toolkit/checkcontrol.h"
#include "toolkit/draggablewindow.h"
#include "toolkit/iconcontrols.h"

// The palette with the recorded styles, as a list or as icons.
class StyleRecorderImp final : public DraggableWindow, private StyleListOwner {
public:
    static constexpr int controlIds[] = {1, 2, 3, 4, 5, 6, 7, 8};  // of its interface file

    StyleRecorderImp();
    ~StyleRecorderImp() override;

    void place();  // at the right of the workspace, below toolbar and layers there
    void saveState();

    StrokeRecording& recording() { return strokes; }
    void setRecording(bool on);
    void updateControls();

private:
    bool isItemSelected(const StyleItem& item) const override;
    void selectionChanged(const StyleItems& selected, StyleItem* latest) override;
    void openItem(StyleItem& item) override;
    Platform::Menu buildContextMenu(StyleListMode list, const StyleItems& selected) override;
    void doContextCommand(const StyleItems& selected, Platform::MenuItem chosen) override;

    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    bool doCommand(Platform::Code command);  // false for those that aren't its own
    void deleteStyles(const StyleItems& styles);
    void saveStyles(const StyleItems& styles);
    void setIconView(bool on);
    StyleItems allStyles() const;

    StrokeRecording strokes{[this] { updateControls(); }};
    StyleDataBrowserControl list{StyleListMode::Recorder, *this};
    StyleCatTableControl icons{StyleListMode::Recorder, *this};
    CheckControl record;
    AnyControl clearButton, saveButton, reapplyButton;
    IconButtonControl toIconsButton, toListButton;
    bool iconView = false;
    StyleItems selection;
};

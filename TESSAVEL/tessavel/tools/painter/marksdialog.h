#pragma once

#include <filesystem>
#include <vector>

#include "tessavel/tools/brush/brushthumb.h"
#include "toolkit/controltable.h"
#include "toolkit/eventhandler.h"
#include "tvlmain/brush/brushsettings.h"
#include "tvlmain/brush/marklist.h"

// The dialog in which the user makes up the list of images that a tool lays in turn. False when he cancels:
// then the list is as it was.
bool EditMultipleMarks(std::vector<MultiMarkSettings>& marks, MarksOf kind);

// "3 images", for the panel.
std::wstring ImageCountText(const std::vector<MultiMarkSettings>& marks);

// One for the program.
class SetMultiMark final : public EventHandler {
public:
    ~SetMultiMark() override;
    bool run(std::vector<MultiMarkSettings>& itsMarks, MarksOf itsKind);

    static void registerViews();
    static std::span<const ControlRow<SetMultiMark>> controlRows();

    BrushSettings shown;  // the current mark, as a brush: so the brush's thumbnail can show and change it

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    bool makeWindow();
    bool processCommand(Platform::Code command);
    void add();
    void remove();
    void move(int by);
    void chooseImages();
    void fetchImage();
    void takeImages(const std::vector<std::filesystem::path>& files);
    bool takeImage(const std::wstring& pathOrUrl, bool asNewMark);
    void setForceAlpha(bool on);
    MultiMarkSettings newMark() const;
    void keep();            // what is shown, in the list
    void select(int mark);  // shows it

    std::vector<MultiMarkSettings> marks;
    MarksOf kind = MarksOf::Painter;
    int current = 0;
    bool agreed = false;
    Platform::Window window;
    BoundControls<SetMultiMark> controls{*this};
};

class MultiMarkThumb final : public BrushThumb {
public:
    static constexpr const char* ClassId = "tessavel.marks.thumb";
    using BrushThumb::BrushThumb;

private:
    BrushSettings* brushSettings() override;
};

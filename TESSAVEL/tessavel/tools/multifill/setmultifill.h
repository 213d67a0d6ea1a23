#pragma once

#include "tessavel/tools/toolpanels.h"
#include "toolkit/controltable.h"
#include "tvlmain/multifill/multifillstyles.h"

// Which styles a click applies.
class CSetMultiFill final : public CToolStyle {
public:
    CSetMultiFill() : CToolStyle(L"MultiFill") {}
    ~CSetMultiFill() override { save(); }

    void apply() const;
    void reset() { fill = {}; }
    void load();
    void save() const;

    // Null for none. Another library has other categories.
    void setLibrary(const StyleItem* library);
    void setCategory(const StyleItem* category);
    void setOption(bool MultiFillSettings::*option, bool on);

    const StyleLib* library() const;    // null also when it isn't open
    const StyleItem* category() const;  // null for all of them

    MultiFillSettings fill;

private:
    void validate() const;  // tells the user when nothing can be applied
};

class SetMultiFill final : public CToolUI {
public:
    SetMultiFill() : CToolUI(L"MultiFill", PanelKind::Tool) {}
    ~SetMultiFill() override { toolbar.dispose(); }

    void apply() override;
    void reset(bool) override { settings.reset(); }
    void load() override { settings.load(); }
    void save() override { settings.save(); }
    std::function<void()> copySettings() override { return CopyOf(settings.fill); }
    void showSettings() override { controls.refresh(); }

    Platform::Window createWindows() override;
    Platform::Window toolbarWindow() override { return toolbar; }

    static std::span<const ControlRow<SetMultiFill>> controlRows();

    CSetMultiFill settings;

private:
    BoundControls<SetMultiFill> controls{*this};
    Platform::Window toolbar;
};

inline SetMultiFill* MultiFillPanel() { return PanelAs<SetMultiFill>(PanelIndex::MultiFill); }

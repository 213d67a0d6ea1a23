#pragma once

#include <string>

#include "toolkit/modaldialog.h"
#include "toolkit/textcontrol.h"

// Asks for another name of a cutout or a group.
class CutoutRename final : public ModalDialog {
public:
    static constexpr int controlIds[] = {1};  // of its interface file

    explicit CutoutRename(const std::wstring& name) : ModalDialog("cutoutmanager", "Rename") {
        field.attach(window, 1);
        field.setText(name);
    }
    const std::wstring& name() const { return typed; }  // when the user has agreed

private:
    Platform::View firstField() override { return field.control(); }
    bool accept() override {
        typed = field.getText();
        return true;
    }

    TextControl field;
    std::wstring typed;
};

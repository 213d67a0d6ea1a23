#pragma once

#include "toolkit/modalprogress.h"
#include "toolkit/textcontrol.h"

// Shows which style is being made.
class LibBuilderProgress final : public ModalProgress {
public:
    static constexpr int controlIds[] = {1, 2};  // of its interface file

    LibBuilderProgress() : ModalProgress("libbuilder", "Progress", controlIds[0]) {
        style.attach(window, controlIds[1]);
    }
    void show(const std::wstring& name) {
        style.setText(name);
        window.rootView().draw();  // making the style may take a while
    }

private:
    TextControl style;
};

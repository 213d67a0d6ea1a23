#pragma once

#include "toolkit/modaldialog.h"

// Says which program and version this is, until the user closes it.
class AboutWindow : public ModalDialog {
public:
    AboutWindow();
};

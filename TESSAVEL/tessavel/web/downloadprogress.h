#pragma once

#include "toolkit/modalprogress.h"
#include "toolkit/textcontrol.h"

// Shows how far a download is.
class URLDownloadProgress final : public ModalProgress {
public:
    static constexpr int controlIds[] = {1, 2, 3};  // of its interface file

    URLDownloadProgress() : ModalProgress("urldownload", "Progress", controlIds[0]) {
        details.attach(window, controlIds[1]);
        address.attach(window, controlIds[2]);
        address.setEnabled(false);
    }
    void show(const std::wstring& text, bool showDetails) {
        address.setText(text);
        details.setVisible(showDetails);
        address.setVisible(showDetails);
    }

private:
    AnyControl details;  // says what the text is
    TextControl address;
};

#pragma once

#include "toolkit/modaldialog.h"
#include "toolkit/numberfields.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/pseudocursor/hiding.h"

// Asks how much is to be added to a picture, or cut off, on each side. An outline in the picture shows what
// it would become.
class CExtentDlg final : public ModalDialog {
public:
    static constexpr int controlIds[] = {1, 2, 3, 4, 5, 7, 100, 101};

    explicit CExtentDlg(const VumoDocument& document);
    ~CExtentDlg() override;

    CanvasMargins extent() const;  // of a picture with a positive size

private:
    class Outline;
    class RectanglePicker;

    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    bool accept() override { return ok.isEnabled(); }
    void pickRectangle();
    void dragTo(PixelPoint from, PixelPoint to);
    void update();

    const VumoDocument& document;
    CanvasMargins margins;
    IntegerControl top, bottom, left, right;
    TextControl size, memory;
    AnyControl memoryPane, ok;
    const OutlineKept outlineBefore;
};

// True when the user agreed to the margins.
bool RunImageExtentDialog(const VumoDocument& document, CanvasMargins& margins);

/*
 * Declares the modal dialog for contrast and brightness. The caller passes in a histogram and a
 * line to start from, calls run(), and takes the result from line() if the dialog was confirmed.
 */
#pragma once

#include "tessavel/tools/filter/transferline.h"
#include "toolkit/adjustbuttons.h"
#include "toolkit/modaldialog.h"
#include "toolkit/numberfields.h"
#include "zuvvumo/histogram.h"

class HistogramView;

// Asks for contrast and brightness over the shades that the picture has.
class HistogramDialog final : public ModalDialog {
public:
    static constexpr int controlIds[] = {1, 2, 3, 4, 5};  // of its interface file
    static void registerViews();

    HistogramDialog(const Histogram& histogram, bool ofBasePicture, const TransferLine& line);

    const TransferLine& line() const { return now; }

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void refresh();

    // The view points to this copy, so it must stay in place while the window is open.
    const Histogram histogram;
    TransferLine now;
    AnyControl plot;
    AdjustContrastButton ramp;
    DoubleControl brightness, contrast;
    TextControl caption;
};

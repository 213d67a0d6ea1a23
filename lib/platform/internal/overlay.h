#pragma once

#include <QImage>

#include "platform/internal/frame.h"

namespace Platform::Internal {

// A frame without title or lines that keeps what was drawn into it: when something under it changes, its
// views aren't asked to draw again.
class OverlayFrame final : public Frame {
public:
    OverlayFrame(WindowBody& itsWindow, QWidget* parent);
    ViewBody* makeView() override;
    void paintStandard(QPainter&) override {}

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    class View;
    QImage picture;
    QRegion dirty;  // what the views are to draw anew
};

}  // namespace Platform::Internal

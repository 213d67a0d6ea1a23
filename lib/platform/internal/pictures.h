/*
 * Splits a picture control in two: the widget holds what is shown and paints it, the body answers
 * for it as a control and writes into the widget. The body takes its kind from the widget, so the
 * two can't disagree, and keeps a reference to it.
 */
#pragma once

#include "platform/internal/control.h"

// Controls that show something: icon views, image wells, placards.
namespace Platform::Internal {

void drawContent(QPainter& painter, const ControlContent& content, const QRect& in, bool enabled);

class PictureWidget : public ViewWidget {
public:
    PictureWidget(Code itsKind, QWidget* parent) : ViewWidget(parent), kind(itsKind) {}
    const Code kind;
    ControlContent content;
    QString title;

    QSize sizeHint() const override { return kind == ControlKind::Placard ? QSize(80, 20) : QSize(32, 32); }
    void paintStandard(QPainter& painter) override;
};

class PictureBody : public ControlBody {
public:
    explicit PictureBody(PictureWidget* itsPicture)
        : ControlBody(itsPicture, itsPicture->kind), picture(*itsPicture) {}

    std::wstring title() const override { return picture.title.toStdWString(); }
    void setTitle(const std::wstring& title) override;
    int value() const override { return current; }
    void setValue(int value) override { current = value; }
    int minimum() const override { return -32768; }
    int maximum() const override { return 32767; }

    PictureWidget& picture;

private:
    // Handed back as it was set; the painting doesn't look at it, so a new value needs no update.
    int current = 0;
};

}  // namespace Platform::Internal

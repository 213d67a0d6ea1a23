/*
 * Gives all widgets one fixed light appearance, built from constants. applyLook installs the
 * style, the palette and the fonts; from then on Qt calls Style whenever a widget asks for a hint,
 * a measure or a drawing. Style answers a few of these itself and hands the rest to Fusion, and it
 * keeps no state of its own.
 */
#include "platform/internal/look.h"

#include <QApplication>
#include <QMenu>
#include <QPainter>
#include <QPalette>
#include <QProxyStyle>
#include <QStyleOption>
#include <QToolTip>

namespace Platform::Internal {
namespace {

// Fusion with the few habits that callers count on.
class Style : public QProxyStyle {
public:
    // The base is named because a proxy style without one would wrap the desktop's own.
    Style() : QProxyStyle(QStringLiteral("Fusion")) {}

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* returned) const override {
        switch (hint) {
            case SH_Slider_AbsoluteSetButtons:  // the handle jumps to a press beside it and follows
                return Qt::LeftButton;
            // The zero below means no mouse button for the paging of sliders, "no" for the
            // switches, and no time at all for animations.
            case SH_Slider_PageSetButtons:
            case SH_DialogButtonBox_ButtonsHaveIcons:
            case SH_UnderlineShortcut:
            case SH_MenuBar_AltKeyNavigation:  // the Alt key is the tools'
            case SH_Widget_Animation_Duration:
                return 0;
            default:
                return QProxyStyle::styleHint(hint, option, widget, returned);
        }
    }

    // Menus mark an item with a plain tick, not with a box to be ticked.
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override {
        // Fusion draws the mark of a checkable menu item with the same primitive as a real check
        // box; only the widget tells them apart. Without a widget the cast gives null and the box
        // is drawn.
        if (element != PE_IndicatorCheckBox || !qobject_cast<const QMenu*>(widget)) {
            QProxyStyle::drawPrimitive(element, option, painter, widget);
            return;
        }
        if (!(option->state & State_On)) return;
        // The size is fixed and only the place depends on the rectangle. In one of 14 by 14 at the
        // origin the middle is (7, 7), and the tick runs from (3, 7.5) down to (6, 10.5) and up to
        // (11.5, 3.5).
        const QPointF middle = QRectF(option->rect).center();
        const QPointF tick[] = {middle + QPointF(-4, 0.5), middle + QPointF(-1, 3.5),
                                middle + QPointF(4.5, -3.5)};
        // The caller goes on drawing with this painter, so its pen and hints must come back
        // unchanged.
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        painter->setPen(
            QPen(option->palette.color(QPalette::Text), 1.8, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter->drawPolyline(tick, 3);
        painter->restore();
    }

    // Thumbs in the colour of buttons could hardly be seen.
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override {
        const auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option);
        if (control != CC_ScrollBar || !bar) {
            QProxyStyle::drawComplexControl(control, option, painter, widget);
            return;
        }
        // The option is const and belongs to the caller, so a copy carries the changed colour, for
        // this drawing only.
        QStyleOptionSlider darker(*bar);
        darker.palette.setColor(QPalette::Button, QColor(0xc4, 0xc8, 0xce));
        QProxyStyle::drawComplexControl(control, &darker, painter, widget);
    }

    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override {
        if (metric == PM_ScrollBarExtent) return 15;
        // Keeps the thumb large enough to grip however long the content is.
        if (metric == PM_ScrollBarSliderMin) return 20;
        return QProxyStyle::pixelMetric(metric, option, widget);
    }
};

QPalette lightPalette() {
    const QColor text(0x22, 0x24, 0x28), grey(0x9c, 0x9f, 0xa5), accent(0x2f, 0x74, 0xc0);
    // The order is window text, button, light, dark, mid, text, bright text, base, window. The
    // colours are set for all states; the disabled ones are changed below.
    QPalette palette(text, QColor(0xf6, 0xf6, 0xf7), Qt::white, QColor(0xa8, 0xaa, 0xae),
                     QColor(0xc4, 0xc6, 0xca), text, Qt::white, Qt::white, QColor(0xec, 0xec, 0xee));
    palette.setColor(QPalette::AlternateBase, QColor(0xf4, 0xf6, 0xf9));
    palette.setColor(QPalette::Highlight, accent);
    palette.setColor(QPalette::HighlightedText, Qt::white);
    palette.setColor(QPalette::Link, accent);
    palette.setColor(QPalette::PlaceholderText, grey);
    palette.setColor(QPalette::ToolTipBase, QColor(0xff, 0xfd, 0xe3));
    palette.setColor(QPalette::ToolTipText, text);
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        palette.setColor(QPalette::Disabled, role, grey);
    palette.setColor(QPalette::Disabled, QPalette::Base, QColor(0xf3, 0xf3, 0xf4));
    // Has to follow the general Highlight above, which sets every state and would overwrite this
    // one.
    palette.setColor(QPalette::Disabled, QPalette::Highlight, QColor(0xc9, 0xcc, 0xd1));
    return palette;
}

}  // namespace

void applyLook(QApplication& application) {
    // The application takes ownership of the style.
    application.setStyle(new Style);
    application.setPalette(lightPalette());
    application.setFont(fontFor(SystemFont::System));
    // Tool tips have a font and palette of their own, which the application's don't replace.
    QToolTip::setFont(fontFor(SystemFont::SmallSystem));
    QToolTip::setPalette(lightPalette());
}

QFont fontFor(SystemFont which) {
    QFont font(QStringLiteral("DejaVu Sans"));
    // Sizes are in pixels, so the resolution that the desktop reports doesn't scale them. Small
    // text gets 11; all other kinds get 12, the emphasized one in bold.
    font.setPixelSize(which == SystemFont::SmallSystem ? 11 : 12);
    font.setBold(which == SystemFont::EmphasizedSystem);
    font.setHintingPreference(QFont::PreferVerticalHinting);
    return font;
}

}  // namespace Platform::Internal

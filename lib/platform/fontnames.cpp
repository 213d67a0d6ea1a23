/*
 * Translates between the single name in a FontChoice and the family and style that Qt keeps apart.
 * fontNamed splits the name by the installed families, looks for a style that includes bold and
 * italic, and then sets size and rendering. choiceOf joins family and style again, in the order
 * that fontNamed can split.
 */
#include <QFontDatabase>
#include <QStringList>
#include <algorithm>
#include <cmath>

#include "platform/internal/fontnames.h"

namespace Platform::Internal {

namespace {

struct Named {
    QString family, style;
};

// The family is the longest one with which the name begins; the rest tells the style.
Named find(const QString& name) {
    Named best;
    for (const QString& family : QFontDatabase::families()) {
        // Only a longer match replaces the best one. With "DejaVu Sans" and "DejaVu Sans Mono"
        // installed, "DejaVu Sans Mono Bold" gives the second family and the style "Bold".
        if (family.size() <= best.family.size() || !name.startsWith(family, Qt::CaseInsensitive)) continue;
        const QString rest = name.mid(family.size());
        // The family must end at a word: "Sans" doesn't match "Sansation".
        if (rest.isEmpty() || rest.startsWith(u' ')) best = {family, rest.trimmed()};
    }
    return best;
}

}  // namespace

QFont fontNamed(const FontChoice& choice) {
    const auto [family, style] = find(QString::fromStdWString(choice.name));
    QFont font = family.isEmpty() ? QFont(QStringLiteral("DejaVu Sans")) : QFont(family);
    if (!style.isEmpty()) {
        const QStringList styles = QFontDatabase::styles(family);
        QStringList wanted{style};
        if (choice.bold) wanted[0] += QStringLiteral(" Bold");
        // Style "Light" with both flags tries "Light Bold Italic", "Light Bold Oblique" and at
        // last plain "Light".
        if (choice.italic) wanted = {wanted[0] + QStringLiteral(" Italic"), wanted[0] + " Oblique"};
        for (const QString& name : wanted + QStringList{style})
            if (styles.contains(name)) {
                font = QFontDatabase::font(family, name, 12);
                break;
            }
    }
    if (choice.bold) font.setBold(true);
    if (choice.italic) font.setItalic(true);
    font.setPixelSize(std::max(1, int(std::lround(choice.size))));
    font.setHintingPreference(QFont::PreferNoHinting);
    font.setStyleStrategy(QFont::StyleStrategy(QFont::PreferAntialias | QFont::NoSubpixelAntialias));
    return font;
}

FontChoice choiceOf(const QFont& font) {
    const QString name = font.family() + u' ' + font.styleName();
    // Qt reports a point size of -1 for fonts set in pixels, as fontNamed makes them.
    return {name.trimmed().toStdWString(), font.pointSizeF() > 0 ? font.pointSizeF() : font.pixelSize(),
            font.italic(), font.bold()};
}

}  // namespace Platform::Internal

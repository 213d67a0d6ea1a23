/*
 * Lays out each line of a text in a QTextLayout of its own, one below the other, and gives the
 * result as pixel coverage or as quadratic outlines. The constructor does all the layout and fills
 * lines and size; the other methods only read these. They work on the glyph runs, where fonts with
 * pictures go a separate way: coverage lets Qt draw such runs, outlines leaves them out, and
 * looksAsOnce takes them as a difference.
 */
#include "platform/textblock.h"

#include <QFontDatabase>
#include <QFontMetricsF>
#include <QGlyphRun>
#include <QPainter>
#include <QPainterPath>
#include <QRawFont>
#include <QTextLayout>
#include <cmath>

#include "platform/internal/fontnames.h"

namespace Platform {

namespace {

constexpr QChar breaks[] = {u'\n', u'\r', QChar(0x2028), QChar(0x85)};

// Starts with one empty line and adds another at each break, so the list is never empty: "a" with
// a break after it gives "a" and "". An empty text gives one empty line, which still gets a layout
// and a height.
QStringList linesOf(const QString& text) {
    QStringList lines{QString()};
    for (const QChar c : text)
        if (std::ranges::find(breaks, c) != std::end(breaks))
            lines.append(QString());
        else
            lines.back().append(c);
    return lines;
}

Zuv::Point<2> point(const QPointF& p) { return {p.x(), p.y()}; }

// Fonts have quadratic curves, which arrive as cubic ones, or cubic ones: those are halved until the
// difference can't be seen.
void addCurve(Zuv::GlyphOutline::Contour& contour, const QPointF& from, const QPointF& control1,
              const QPointF& control2, const QPointF& to, int halvings = 3) {
    // A quadratic curve with control q arrives with control1 = (from + 2q) / 3, so this gets q
    // back, once from each end. With from 0, q 6 and to 3 the controls are 4 and 5, and both
    // results are 6. Where they differ, the curve is a true cubic one.
    const QPointF own1 = (3 * control1 - from) / 2, own2 = (3 * control2 - to) / 2;
    const double size = (to - from).manhattanLength() + (control1 - from).manhattanLength();
    // The results may differ by a hundredth of the curve's rough size; then their mean is the
    // control. As halvings starts at 3 and falls with each split, one cubic curve gives at most 8
    // quadratic ones.
    if (halvings == 0 || (own1 - own2).manhattanLength() <= size / 100) {
        contour.curves.push_back({point((own1 + own2) / 2), point(to)});
        return;
    }
    // De Casteljau's split at the middle: the halves together trace the same curve. The first must
    // be added before the second, since each curve in a contour starts where the one before it
    // ended.
    const QPointF a = (from + control1) / 2, b = (control1 + control2) / 2, c = (control2 + to) / 2;
    const QPointF ab = (a + b) / 2, bc = (b + c) / 2, middle = (ab + bc) / 2;
    addCurve(contour, from, a, ab, middle, halvings - 1);
    addCurve(contour, middle, bc, c, to, halvings - 1);
}

std::vector<Zuv::GlyphOutline::Contour> contoursOf(const QPainterPath& path) {
    std::vector<Zuv::GlyphOutline::Contour> contours;
    QPointF last;
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element at = path.elementAt(i);
        if (at.isMoveTo()) {
            contours.push_back({point(at), {}});
        } else if (at.isLineTo()) {
            // Contours hold only quadratic curves, so a line becomes one with its control halfway.
            // There is a contour to add to, as a QPainterPath begins with a move.
            contours.back().curves.push_back({point((last + QPointF(at)) / 2), point(at)});
        } else {
            // A curve takes three elements: this one is its first control, the next two are the
            // second control and the end. Skipping two leaves i at the end, which becomes last.
            const QPointF control2 = path.elementAt(i + 1), to = path.elementAt(i + 2);
            addCurve(contours.back(), last, at, control2, to);
            i += 2;
        }
        last = path.elementAt(i);
    }
    return contours;
}

// As the font has them. Qt fits those of a certain size to the pixels, and does it otherwise once it has
// loaded the font again: a text must look the same when its file is opened another time.
QPainterPath lettersOf(const QGlyphRun& run) {
    QPainterPath letters;
    letters.setFillRule(Qt::WindingFill);
    QRawFont font = run.rawFont();
    const double size = font.pixelSize(), designed = font.unitsPerEm();
    // A font that isn't valid has no units. The empty path makes coverage draw the run through Qt
    // instead.
    if (!(designed > 0)) return letters;
    // At this size one unit of the design is one pixel, so the outlines come unrounded. They are
    // scaled back below: with 2048 units and a size of 12, a height of 1024 becomes 6. The
    // positions are in the layout's size already and aren't scaled.
    font.setPixelSize(designed);
    const QList<quint32> glyphs = run.glyphIndexes();
    const QList<QPointF> positions = run.positions();
    for (qsizetype i = 0; i < glyphs.size(); ++i)
        letters.addPath(QTransform::fromTranslate(positions[i].x(), positions[i].y())
                            .scale(size / designed, size / designed)
                            .map(font.pathForGlyph(glyphs[i])));
    return letters;
}

// Such a font has pictures in place of outlines, as those of emoji. Whoever asks it for outlines gets none,
// and no pictures any more.
bool hasPictures(const QGlyphRun& run) { return !run.rawFont().fontTable("CBLC").isEmpty(); }

void layOut(QTextLayout& line, double top) {
    line.beginLayout();
    line.createLine().setPosition({0, top});
    line.endLayout();
}

// From left to right, whatever order their runs come in.
std::vector<std::pair<double, quint32>> glyphsOf(const QTextLayout& line) {
    std::vector<std::pair<double, quint32>> glyphs;
    for (const QGlyphRun& run : line.glyphRuns()) {
        const QList<quint32> indexes = run.glyphIndexes();
        const QList<QPointF> positions = run.positions();
        for (qsizetype i = 0; i < indexes.size(); ++i) glyphs.emplace_back(positions[i].x(), indexes[i]);
    }
    std::ranges::sort(glyphs);
    return glyphs;
}

}  // namespace

struct TextBlock::Lines {
    QFont font;
    // Behind pointers, since a QTextLayout can be neither copied nor moved.
    std::vector<std::unique_ptr<QTextLayout>> layouts;
};

TextBlock::TextBlock(const std::wstring& text, const FontChoice& font, bool asOnce)
    : lines(std::make_unique<Lines>()) {
    lines->font = Internal::fontNamed(font);
    constexpr double stopsOnce = 80, stopsPerSize = 6;
    // AlignAbsolute keeps left at the left for lines that run from right to left too; the loop at
    // the end moves those.
    QTextOption option(Qt::AlignLeft | Qt::AlignAbsolute);
    option.setWrapMode(QTextOption::NoWrap);
    option.setTextDirection(Qt::LayoutDirectionAuto);
    // At a pixel size of 12 the stops are 72 apart, and they grow with the font.
    option.setTabStopDistance(asOnce ? stopsOnce : stopsPerSize * lines->font.pixelSize());
    for (const QString& line : linesOf(QString::fromStdWString(text))) {
        auto layout = std::make_unique<QTextLayout>(line, lines->font);
        layout->setTextOption(option);
        // The height so far is that of the lines above, and so this line's top.
        layOut(*layout, size.height);
        const QTextLine only = layout->lineAt(0);
        size.width = std::max(size.width, only.naturalTextWidth());
        size.height += only.height();
        lines->layouts.push_back(std::move(layout));
    }
    if (asOnce) return;
    for (const auto& layout : lines->layouts)
        if (layout->text().isRightToLeft()) {
            QTextLine line = layout->lineAt(0);
            line.setPosition({size.width - line.naturalTextWidth(), line.y()});
        }
}

// Here rather than in the header, because unique_ptr needs the whole of Lines to delete it.
TextBlock::~TextBlock() = default;

double TextBlock::xWidth() const { return QFontMetricsF(lines->font).horizontalAdvance(u'x'); }

Rect TextBlock::ink() const {
    QRectF all;
    for (const auto& layout : lines->layouts)
        for (const QGlyphRun& run : layout->glyphRuns()) all |= run.boundingRect();
    return {all.x(), all.y(), all.width(), all.height()};
}

std::vector<std::uint8_t> TextBlock::coverage(int pixelsWide, int pixelsHigh, double pixelsPerPoint,
                                              Point origin) const {
    std::vector<std::uint8_t> result(std::size_t(pixelsWide) * pixelsHigh);
    QImage image(pixelsWide, pixelsHigh, QImage::Format_ARGB32_Premultiplied);
    // Without pixels, or without memory for them, the image is null and the coverage stays all
    // zeros.
    if (image.isNull()) return result;
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
    painter.setPen(Qt::white);
    // Scaling comes first so that the origin counts in points: at 2 pixels per point, an origin of
    // 5 lies at pixel 10.
    painter.scale(pixelsPerPoint, pixelsPerPoint);
    painter.translate(origin.x, origin.y);
    for (const auto& layout : lines->layouts)
        for (const QGlyphRun& run : layout->glyphRuns())
            if (const QPainterPath letters = hasPictures(run) ? QPainterPath() : lettersOf(run);
                letters.isEmpty())
                painter.drawGlyphRun({}, run);
            else
                painter.fillPath(letters, Qt::white);
    painter.end();
    // All the letters are white on a transparent ground, so alpha alone tells how much of a pixel
    // is covered. Of pictures too only the alpha remains, not their colours.
    for (int y = 0; y < pixelsHigh; ++y) {
        const auto* row = reinterpret_cast<const QRgb*>(image.constScanLine(y));
        std::uint8_t* const to = &result[std::size_t(y) * pixelsWide];
        for (int x = 0; x < pixelsWide; ++x) to[x] = std::uint8_t(qAlpha(row[x]));
    }
    return result;
}

std::vector<Zuv::GlyphOutline> TextBlock::outlines() const {
    std::vector<Zuv::GlyphOutline> outlines;
    for (const auto& layout : lines->layouts)
        for (const QGlyphRun& run : layout->glyphRuns()) {
            if (hasPictures(run)) continue;
            const QList<quint32> glyphs = run.glyphIndexes();
            const QList<QPointF> positions = run.positions();
            for (qsizetype i = 0; i < glyphs.size(); ++i) {
                // Parts of a letter may overlap, as a c and its cedilla: what both cover isn't a hole.
                QPainterPath path = run.rawFont().pathForGlyph(glyphs[i]);
                // Must be set before simplified, which goes by the fill rule when it joins the
                // parts.
                path.setFillRule(Qt::WindingFill);
                path = path.simplified();
                const QRectF box = path.controlPointRect();
                // The contours stay relative to the glyph's own origin, with its position in the
                // block beside them. The size is the diagonal of the box: 3 by 4 gives 5. A blank
                // gives an entry without contours.
                outlines.push_back(
                    {point(positions[i]), std::hypot(box.width(), box.height()), contoursOf(path)});
            }
        }
    return outlines;
}

bool TextBlock::looksAsOnce() const {
    return std::ranges::all_of(lines->layouts, [&](const auto& layout) {
        if (std::ranges::any_of(layout->glyphRuns(), hasPictures)) return false;
        if (!layout->text().isRightToLeft()) return true;
        // Lays the line out again with only the direction changed; wrapping and tab stops come
        // along in the option. The copy begins at x 0, so a line that the constructor moved to the
        // right counts as different too.
        QTextLayout once(layout->text(), lines->font);
        QTextOption option = layout->textOption();
        option.setTextDirection(Qt::LeftToRight);
        once.setTextOption(option);
        layOut(once, 0);
        return glyphsOf(once) == glyphsOf(*layout);
    });
}

}  // namespace Platform

#include <drawing/TextLayout.h>

#include <algorithm>
#include <cmath>
#include <QGlyphRun>
#include <QPainter>
#include <QRawFont>

namespace {

// QFont only supports whole pixel sizes and rounds glyph advances at small sizes. So text is laid out at this size, and
// the outline is scaled.
constexpr int layoutFontSize = 256;

// Converts a bitmap glyph (color emoji) to a monochrome outline that consists of its edge and its dark areas.
QPainterPath traceBitmapGlyph(QRawFont font, quint32 glyph)
{
    constexpr int size = 64;
    constexpr int edgeWidth = 2;
    constexpr int darkThreshold = 110; // gray value, from 0 to 255
    const double scale = font.pixelSize() / size;
    font.setPixelSize(size);
    const QRect box = font.boundingRect(glyph).toAlignedRect();
    if (box.isEmpty())
        return {}; // the glyph is a space

    QImage image(box.size(), QImage::Format_ARGB32);
    image.fill(Qt::transparent);
    QGlyphRun run;
    run.setRawFont(font);
    run.setGlyphIndexes({glyph});
    run.setPositions({QPointF()});
    QPainter(&image).drawGlyphRun(-box.topLeft(), run);

    const auto isPainted = [&](int x, int y) { return image.valid(x, y) && qAlpha(image.pixel(x, y)) > 127; };
    const auto isInk = [&](int x, int y) {
        return isPainted(x, y)
            && (qGray(image.pixel(x, y)) < darkThreshold || !isPainted(x - edgeWidth, y) || !isPainted(x + edgeWidth, y)
                || !isPainted(x, y - edgeWidth) || !isPainted(x, y + edgeWidth));
    };
    QPainterPath outline;
    for (int y = 0; y < box.height(); ++y)
        for (int x = 0, start = 0; x <= box.width(); ++x)
            if (!isInk(x, y)) {
                if (x > start)
                    outline.addRect(start, y, x - start, 1);
                start = x + 1;
            }
    return QTransform::fromScale(scale, scale).map(outline.translated(box.topLeft()));
}

} // namespace

TextLayout::TextLayout(const QString& text, const Format& format, const Dimensions& box)
    : _scale(format.fontSize / layoutFontSize), _lineHeight(format.lineHeight)
{
    if (_scale <= 0)
        return;

    QFont font(format.fontFamily);
    font.setPixelSize(layoutFontSize);
    font.setHintingPreference(QFont::PreferNoHinting);
    font.setStyleStrategy(QFont::ForceOutline); // otherwise fontconfig may choose a bitmap font
    font.setWeight(static_cast<QFont::Weight>(std::clamp(format.fontWeight, 1, 1000)));
    font.setLetterSpacing(QFont::AbsoluteSpacing, format.characterSpacing / _scale);
    _layout.setFont(font);

    QTextOption option;
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    option.setUseDesignMetrics(true);
    option.setTabStopDistance(2 * layoutFontSize);
    if (std::isfinite(box.width()) && text.isRightToLeft())
        option.setAlignment(Qt::AlignRight);
    _layout.setTextOption(option);

    // macOS produces decomposed characters (NFD), whose combining marks would be misplaced. Text without such marks is
    // not normalized, because NFC replaces some CJK compatibility ideographs that occur in names.
    const bool hasCombiningMarks = std::ranges::any_of(text, [](QChar character) { return character.isMark(); });
    QString lines = hasCombiningMarks ? text.normalized(QString::NormalizationForm_C) : text;
    lines.replace(QStringLiteral("\r\n"), QStringLiteral("\n"));
    lines.replace(u'\r', QChar::LineSeparator).replace(u'\n', QChar::LineSeparator);
    _layout.setText(lines);

    _layout.beginLayout();
    double top = 0;
    while (top < box.height()) {
        QTextLine line = _layout.createLine();
        if (!line.isValid())
            break;
        line.setLineWidth(box.width() / _scale);
        line.setPosition({0, (top + format.baseline) / _scale - line.ascent()});
        top += format.lineHeight;
    }
    _layout.endLayout();
}

TextLayout::TextLayout(const Text2D& text)
    : TextLayout(text.text(),
          {text.fontFamily, text.fontSize, text.lineHeight, text.lineHeight, text.characterSpacing, text.fontWeight},
          {std::numeric_limits<double>::infinity(), std::numeric_limits<double>::infinity()})
{
}

double TextLayout::width() const
{
    double width = 0;
    for (int i = 0; i < _layout.lineCount(); ++i)
        width = std::max(width, _layout.lineAt(i).naturalTextWidth());
    return width * _scale;
}

QPainterPath TextLayout::outline() const
{
    QPainterPath outline;
    outline.setFillRule(Qt::WindingFill);
    for (const QGlyphRun& run : _layout.glyphRuns()) {
        const QRawFont font = run.rawFont();
        const QList<quint32> glyphs = run.glyphIndexes();
        const QList<QPointF> positions = run.positions();
        for (qsizetype i = 0; i < glyphs.size(); ++i) {
            const QPainterPath glyph = font.pathForGlyph(glyphs[i]);
            outline.addPath((glyph.isEmpty() ? traceBitmapGlyph(font, glyphs[i]) : glyph).translated(positions[i]));
        }
    }
    return QTransform::fromScale(_scale, _scale).map(outline);
}

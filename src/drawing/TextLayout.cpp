#include <drawing/TextLayout.h>

#include <QGlyphRun>
#include <QRawFont>

namespace {

// Fonts have whole pixel sizes only, and small ones have rounded letter widths. So the text is laid out large, and its
// outline is scaled to the size asked for.
constexpr int layoutFontSize = 256;

} // namespace

TextLayout::TextLayout(const QString& text, const Format& format, double width)
    : _scale(format.fontSize / layoutFontSize), _lineHeight(format.lineHeight)
{
    if (_scale <= 0)
        return;

    QFont font(format.fontFamily);
    font.setPixelSize(layoutFontSize);
    font.setHintingPreference(QFont::PreferNoHinting);
    font.setWeight(static_cast<QFont::Weight>(std::clamp(format.fontWeight, 1, 1000)));
    font.setLetterSpacing(QFont::AbsoluteSpacing, format.characterSpacing / _scale);
    _layout.setFont(font);

    QTextOption option;
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    option.setUseDesignMetrics(true);
    _layout.setTextOption(option);

    QString lines = text;
    lines.replace(QStringLiteral("\r\n"), QStringLiteral("\n"));
    lines.replace(u'\r', QChar::LineSeparator).replace(u'\n', QChar::LineSeparator);
    _layout.setText(lines);

    _layout.beginLayout();
    double top = 0;
    for (QTextLine line = _layout.createLine(); line.isValid(); line = _layout.createLine()) {
        line.setLineWidth(width / _scale);
        line.setPosition({0, (top + format.baseline) / _scale - line.ascent()});
        top += format.lineHeight;
    }
    _layout.endLayout();
}

TextLayout::TextLayout(const Text2D& text)
    : TextLayout(text.text(),
          {text.fontFamily, text.fontSize, text.lineHeight, text.lineHeight, text.characterSpacing, text.fontWeight},
          std::numeric_limits<double>::infinity())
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
        for (qsizetype i = 0; i < glyphs.size(); ++i)
            outline.addPath(font.pathForGlyph(glyphs[i]).translated(positions[i]));
    }
    return QTransform::fromScale(_scale, _scale).map(outline);
}

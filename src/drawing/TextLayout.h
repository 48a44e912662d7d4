#pragma once

#include <geometry/IVectorElement2D.h>

#include <QPainterPath>
#include <QTextLayout>

// Text in a single font, laid out independently of the resolution: glyph shapes and advances scale linearly.
class TextLayout {
public:
    struct Format {
        QString fontFamily;
        double fontSize = 0;
        double lineHeight = 0;
        // Distance from the top of a line to its baseline.
        double baseline = 0;
        double characterSpacing = 0;
        int fontWeight = QFont::Normal;
    };

    // Wraps lines at the width of the box, and omits lines that start below its lower edge.
    TextLayout(const QString& text, const Format& format, const Dimensions& box);
    // Does not wrap lines. Baselines are at the lower edge of each line.
    explicit TextLayout(const Text2D& text);

    // Width of the longest line.
    double width() const;
    double height() const { return _layout.lineCount() * _lineHeight; }
    // Glyph outlines relative to the top left corner of the first line, with y pointing down.
    QPainterPath outline() const;

private:
    double _scale;
    double _lineHeight;
    QTextLayout _layout;
};

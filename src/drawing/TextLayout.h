#pragma once

#include <geometry/IVectorElement2D.h>

#include <QPainterPath>
#include <QTextLayout>

// Lines of text in one font, as drawn on a page: no matter how large, letters keep their shape and distance.
class TextLayout {
public:
    struct Format {
        QString fontFamily;
        double fontSize = 0;
        double lineHeight = 0;
        // From the top of each line.
        double baseline = 0;
        // Added behind each letter.
        double characterSpacing = 0;
        int fontWeight = QFont::Normal;
    };

    // Lines that are longer than the width are broken. Those that begin below the height are left out.
    TextLayout(const QString& text, const Format& format, const Dimensions& box);
    // Without a limit of width, and each baseline at the lower edge of its line.
    explicit TextLayout(const Text2D& text);

    // Of the longest line, and of all lines together.
    double width() const;
    double height() const { return _layout.lineCount() * _lineHeight; }
    // From the upper left corner of the first line, y down.
    QPainterPath outline() const;

private:
    double _scale;
    double _lineHeight;
    QTextLayout _layout;
};

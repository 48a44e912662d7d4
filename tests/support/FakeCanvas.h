#pragma once

#include <support/SimpleCanvas.h>

// Draws a box for each character, as high as the font size and half as wide. Starts at the upper left corner, with y
// pointing down.
class FakeCanvas : public SimpleCanvas {
public:
    PathGeometry2D createText(const QString& text, const QString&, double fontSize, const Dimensions& dimensions,
        const Matrix2D& transform) const override
    {
        PathGeometry2D letters;
        Point2D position;
        for (qsizetype i = 0; i < text.size(); ++i) {
            if (position.x + fontSize / 2 > dimensions.width())
                position = {0, position.y + fontSize};
            if (text[i] != QChar(' '))
                letters.figures.push_back(
                    PathFigure2D::createRectangle(Rectangle2D::from(position, fontSize / 2, fontSize), true));
            position.x += fontSize / 2;
        }
        return letters.clone(transform);
    }

    static void install()
    {
        [[maybe_unused]] static const bool isInstalled =
            (FrameworkSettings::setCanvas(std::make_shared<FakeCanvas>()), true);
    }
};

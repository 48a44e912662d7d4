#pragma once

#include <geometry/FrameworkSettings.h>

// Measures without a graphics library: a character is half as wide as its line is high, and stroke joins are flat.
class SimpleCanvas : public ICanvasService {
public:
    // Must be called first by each test that measures elements.
    static void install()
    {
        [[maybe_unused]] static const bool isInstalled =
            (FrameworkSettings::setCanvas(std::make_shared<SimpleCanvas>()), true);
    }

    Rectangle2D computeBounds(const PathGeometry2D& geometry, UFloat strokeThickness) const override
    {
        Rectangle2D bounds;
        for (const PathFigure2D& figure : geometry.figures)
            bounds = bounds.unite(figure.computeBounds(strokeThickness));
        return bounds;
    }
    Rectangle2D computeBounds(const Path2D& path) const override
    {
        return computeBounds(path.data.clone(path.transform), path.strokeThickness);
    }
    Rectangle2D computeBounds(const Text2D& text) const override
    {
        const double width = text.text().size() * text.lineHeight / 2;
        return Rectangle2D(0, 0, width, text.lineHeight).transform(text.transform).bounds();
    }
    PathGeometry2D createCircle(const Point2D&, double) const override { return {}; }
    PathGeometry2D createText(const QString&, const QString&, double, const Dimensions&, const Matrix2D&) const override
    {
        return {};
    }
    PathGeometry2D parseGeometry(const QString&) const override { return {}; }
};

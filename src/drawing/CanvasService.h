#pragma once

#include <geometry/ICanvasService.h>

// Measures shapes and converts text to outlines with Qt. Text requires a QGuiApplication.
class CanvasService : public ICanvasService {
public:
    Rectangle2D computeBounds(const PathGeometry2D& geometry, UFloat strokeThickness) const override;
    Rectangle2D computeBounds(const Path2D& path) const override;
    Rectangle2D computeBounds(const Text2D& text) const override;
    PathGeometry2D createCircle(const Point2D& center, double radius) const override;
    PathGeometry2D createText(const QString& text, const QString& fontFamily, double fontSize,
        const Dimensions& dimensions, const Matrix2D& transform) const override;
    PathGeometry2D parseGeometry(const QString& data) const override;
};

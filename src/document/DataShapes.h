#pragma once

#include <document/DataAnnotationBase.h>
#include <services/FilePropertiesImage.h>

class DataShapeBase : public DataMarkupBase, public virtual IPdfShape {
public:
    ShapeStyle style() const final { return _style; }

    void setStrokeThickness(UFloat thickness) { _style.strokeThickness = thickness; }
    void setStrokeColor(ColorComponents color) { _style.strokeColor = color; }
    void setFillColor(ColorComponents color) { _style.fillColor = color; }
    void setIsCloudy(bool isCloudy) { _style.isCloudy = isCloudy; }
    void setBorderEffectIntensity(double intensity) { _style.borderEffectIntensity = intensity; }
    void setMeasure(std::shared_ptr<const IPdfMeasure> measure) { _style.measure = std::move(measure); }

protected:
    DataShapeBase() = default;
    DataShapeBase(const std::shared_ptr<IPdfShape>& source, bool populateElements);

private:
    ShapeStyle _style;
};

class DataRectangle : public DataShapeBase, public virtual IPdfRectangle {
public:
    DataRectangle() = default;
    explicit DataRectangle(const std::shared_ptr<IPdfRectangle>& source, bool populateElements = false);

    PdfAnnotationType type() const final { return PdfAnnotationType::Rectangle; }

    static std::shared_ptr<DataRectangle> createNew(std::shared_ptr<IPdfPage> page, const Rectangle2D& bounds,
        UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor);
    // Like `createNew`, but adds a label with the area of the rectangle.
    static std::shared_ptr<DataRectangle> createNewWithArea(std::shared_ptr<IPdfPage> page, const Rectangle2D& bounds,
        UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor,
        std::shared_ptr<const IPdfMeasure> measure);
    // Creates a cloud around the rectangle that has this line as its diagonal. The caller sets the page.
    static std::shared_ptr<DataRectangle> createCloudFromLineDrag(
        const Line2D& line, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor);
    // Creates an image in the center of `maxBounds`, with one unit of page space per pixel. An image that is too large
    // is scaled down to fit. With `forceMaxBounds`, every image gets the largest size that fits. With `isUpright`, the
    // image is upright on a rotated page. `width` and `height` are those in the file, before `orientation` is applied.
    static std::shared_ptr<DataRectangle> createNewImage(std::shared_ptr<IPdfPage> page, const Rectangle2D& maxBounds,
        bool forceMaxBounds, bool isUpright, QByteArray imageStream, quint32 width, quint32 height,
        PhotoOrientation orientation);
    static std::shared_ptr<DataRectangle> createNewImage(std::shared_ptr<IPdfPage> page, const Rectangle2D& maxBounds,
        bool forceMaxBounds, bool isUpright, QByteArray imageStream, const FilePropertiesImage& properties);
};

class DataEllipse : public DataShapeBase, public virtual IPdfEllipse {
public:
    DataEllipse() = default;
    explicit DataEllipse(const std::shared_ptr<IPdfEllipse>& source, bool populateElements = false);

    PdfAnnotationType type() const final { return PdfAnnotationType::Ellipse; }

    // Creates an ellipse around the rectangle that has this line as its diagonal. The caller sets the page.
    static std::shared_ptr<DataEllipse> createFromLineDrag(
        const Line2D& line, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor);
};

class DataLine : public DataShapeBase, public virtual IPdfLine {
public:
    DataLine() = default;
    explicit DataLine(const std::shared_ptr<IPdfLine>& source, bool populateElements = false);

    PdfAnnotationType type() const final { return PdfAnnotationType::Line; }
    LineWithEnds lineWithEnds() const final { return _line; }

    void setLine(const Line2D& line) { _line.line = line; }
    void setStartStyle(LineEndStyle style) { _line.startStyle = style; }
    void setEndStyle(LineEndStyle style) { _line.endStyle = style; }

    // If `measure` is set, adds a label with the length.
    static std::shared_ptr<DataLine> createNew(std::shared_ptr<IPdfPage> page, const Line2D& line,
        LineEndStyle startStyle, LineEndStyle endStyle, UFloat strokeThickness, ColorComponents strokeColor,
        ColorComponents fillColor, std::shared_ptr<const IPdfMeasure> measure = nullptr);

private:
    LineWithEnds _line;
};

class DataPolygon : public DataShapeBase, public virtual IPdfPolygon {
public:
    DataPolygon() = default;
    explicit DataPolygon(const std::shared_ptr<IPdfPolygon>& source, bool populateElements = false);

    PdfAnnotationType type() const final { return PdfAnnotationType::Polygon; }
    Polygon2D shape() const final { return _shape; }

    void setShape(Polygon2D shape) { _shape = std::move(shape); }

    // If `measure` is set, adds a label with the area.
    static std::shared_ptr<DataPolygon> createNew(std::shared_ptr<IPdfPage> page, Polygon2D shape,
        UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor,
        std::shared_ptr<const IPdfMeasure> measure = nullptr);

private:
    Polygon2D _shape;
};

// Freehand ink.
class DataPath : public DataShapeBase, public virtual IPdfPath {
public:
    DataPath() = default;
    explicit DataPath(const std::shared_ptr<IPdfPath>& source, bool populateElements = false);

    PdfAnnotationType type() const final { return PdfAnnotationType::Path; }
    PathGeometry2D inkPaths() const final { return _inkPaths; }
    bool isHighlightMode() const final { return _isHighlightMode; }

    // Creates ink from a path with y pointing down, such as a signature. Scales the ink to the largest size that fits
    // into `availableArea`, and places it in the lower left corner, upright on a rotated page. Returns null if the path
    // has no size.
    static std::shared_ptr<DataPath> createFromDrawing(
        std::shared_ptr<IPdfPage> page, const Path2D& drawing, const Rectangle2D& availableArea);

    void setInkPaths(PathGeometry2D paths) { _inkPaths = std::move(paths); }
    void setIsHighlightMode(bool isHighlightMode) { _isHighlightMode = isHighlightMode; }

protected:
    void transformContent(const Matrix2D& matrix) override;
    Rectangle2D computeContentBounds() const override;

private:
    PathGeometry2D _inkPaths;
    bool _isHighlightMode = false;
};

#pragma once

#include <document/IPdfViewport.h>
#include <pdf/PdfRuduMarkupBase.h>

struct ShapeValues : MarkupValues, ShapeStyle {
    bool isCreatedByQuillmark = false;
};

class PdfRuduShapeBase : public PdfRuduMarkupBase, public virtual IPdfShape {
public:
    using PdfRuduMarkupBase::PdfRuduMarkupBase;

    ShapeStyle style() const final { return *values<ShapeValues>(); }
    // Whether this program created the shape. The appearance of other shapes may contain graphics that it cannot
    // regenerate.
    bool isCreatedByQuillmark() const { return values<ShapeValues>()->isCreatedByQuillmark; }

    // The viewport around this area determines the scale of the shape.
    virtual Rectangle2D measuredArea() const { return bounds(); }
    void modifyMeasurement(const IPdfMeasure& measure); // requires an EngineLock

protected:
    std::shared_ptr<AnnotationValues> readValues() const override;
    void readInto(ShapeValues& values) const;
    // Changes the color and the thickness. Stores the replaced values in `previous`, and returns it.
    std::shared_ptr<IAnnotEditArgs> restyle(
        std::shared_ptr<StrokeEditArgs> previous, const IAnnotEditArgs& args, double tolerance = 0.001);
    // Returns the appearance of a shape that fills its bounding box.
    template <class TShape> DataAppearance::Ptr buildBox(const TShape& shape, const Matrix2D& transformation) const;
};

class PdfRuduRectangle : public PdfRuduShapeBase, public virtual IPdfRectangle {
public:
    using PdfRuduShapeBase::hitTest;
    using PdfRuduShapeBase::PdfRuduShapeBase;

    // A rectangle without a fill color can only be hit on its border.
    bool hitTest(const Point2D& pagePoint) const override;
    bool hitTest(const Line2D& pageLine) const override;
    std::shared_ptr<IAnnotEditArgs> edit(const IAnnotEditArgs& args) override;

protected:
    DataAppearance::Ptr buildAppearance(const Matrix2D& transformation) override;

private:
    bool isInHole(const Point2D& pagePoint) const;
};

class PdfRuduEllipse : public PdfRuduShapeBase, public virtual IPdfEllipse {
public:
    using PdfRuduShapeBase::PdfRuduShapeBase;

    std::shared_ptr<IAnnotEditArgs> edit(const IAnnotEditArgs& args) override;

protected:
    DataAppearance::Ptr buildAppearance(const Matrix2D& transformation) override;
};

// In the file, the points of lines and polygons are in page space. `line` and `shape` return them in appearance space,
// where they do not change when the annotation is rotated.
class PdfRuduLine : public PdfRuduShapeBase, public virtual IPdfLine {
public:
    using PdfRuduShapeBase::hitTest;
    using PdfRuduShapeBase::PdfRuduShapeBase;

    LineWithEnds lineWithEnds() const final { return *values<Values>(); }

    bool hitTest(const Point2D& pagePoint) const override;
    Rectangle2D measuredArea() const override;
    std::shared_ptr<IAnnotEditArgs> edit(const IAnnotEditArgs& args) override;
    void modifyLine(const Line2D& line); // requires an EngineLock

protected:
    struct Values : ShapeValues, LineWithEnds {
        Line2D pageLine;
    };
    std::shared_ptr<AnnotationValues> readValues() const override;
    DataAppearance::Ptr buildAppearance(const Matrix2D& transformation) override;
    void transformPoints(const Matrix2D& matrix) override;
};

class PdfRuduPolygon : public PdfRuduShapeBase, public virtual IPdfPolygon {
public:
    using PdfRuduShapeBase::hitTest;
    using PdfRuduShapeBase::PdfRuduShapeBase;

    Polygon2D shape() const final { return values<Values>()->shape; }

    bool hitTest(const Point2D& pagePoint) const override;
    bool hitTest(const Line2D& pageLine) const override;
    std::shared_ptr<IAnnotEditArgs> edit(const IAnnotEditArgs& args) override;
    void modifyShape(const Polygon2D& shape); // requires an EngineLock

protected:
    struct Values : ShapeValues {
        Polygon2D pageShape;
        Polygon2D shape;
    };
    std::shared_ptr<AnnotationValues> readValues() const override;
    DataAppearance::Ptr buildAppearance(const Matrix2D& transformation) override;
    void transformPoints(const Matrix2D& matrix) override;
};

// Ink. Its appearance shows the pressure of the pen, which the points do not contain.
class PdfRuduPath : public PdfRuduShapeBase, public virtual IPdfPath {
public:
    using PdfRuduShapeBase::PdfRuduShapeBase;

    PathGeometry2D inkPaths() const final { return values<Values>()->inkPaths; }
    bool isHighlightMode() const final { return false; }

    std::shared_ptr<IAnnotEditArgs> edit(const IAnnotEditArgs& args) override;

protected:
    struct Values : ShapeValues {
        PathGeometry2D inkPaths;
    };
    std::shared_ptr<AnnotationValues> readValues() const override;
    DataAppearance::Ptr buildAppearance(const Matrix2D& transformation) override;
    void transformPoints(const Matrix2D& matrix) override;
};

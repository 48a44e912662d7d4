#pragma once

#include <document/IPdfViewport.h>
#include <pdf/PdfRuduMarkupBase.h>

struct ShapeValues : MarkupValues, ShapeStyle {
    bool isOurs = false;
};

class PdfRuduShapeBase : public PdfRuduMarkupBase, public virtual IPdfShape {
public:
    using PdfRuduMarkupBase::PdfRuduMarkupBase;

    ShapeStyle style() const final { return *values<ShapeValues>(); }
    // Made here. Other programs may have drawn more than their entries tell.
    bool isOurs() const { return values<ShapeValues>()->isOurs; }

    // It is measured by the scale of a region around that place.
    virtual Rectangle2D measuredPlace() const { return bounds(); }
    void modifyMeasurement(const IPdfMeasure& measure); // while the engine is held

protected:
    std::shared_ptr<AnnotationValues> readValues() const override;
    void readInto(ShapeValues& values) const;
    // `previous` takes what the new values replace.
    std::shared_ptr<IAnnotEditArgs> restyle(
        std::shared_ptr<StrokeEditArgs> previous, const IAnnotEditArgs& args, double tolerance = 0.001);
    // The drawing of a shape that fills its box.
    template <class TShape> DataAppearance::Ptr buildBox(const TShape& shape, const Matrix2D& transformation) const;
};

class PdfRuduRectangle : public PdfRuduShapeBase, public virtual IPdfRectangle {
public:
    using PdfRuduShapeBase::hitTest;
    using PdfRuduShapeBase::PdfRuduShapeBase;

    // An empty one is hit on its border only.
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

// The file holds the points of lines and polygons as they lie on the page, as every reader expects them. `line` and
// `shape` tell them in the space of the drawing, where they stay as they are when the annotation is turned.
class PdfRuduLine : public PdfRuduShapeBase, public virtual IPdfLine {
public:
    using PdfRuduShapeBase::hitTest;
    using PdfRuduShapeBase::PdfRuduShapeBase;

    LineWithEnds lineWithEnds() const final;

    bool hitTest(const Point2D& pagePoint) const override;
    Rectangle2D measuredPlace() const override;
    std::shared_ptr<IAnnotEditArgs> edit(const IAnnotEditArgs& args) override;
    void modifyLine(const Line2D& line); // while the engine is held

protected:
    struct Values;
    std::shared_ptr<AnnotationValues> readValues() const override;
    DataAppearance::Ptr buildAppearance(const Matrix2D& transformation) override;
    void transformPoints(const Matrix2D& matrix) override;
};

class PdfRuduPolygon : public PdfRuduShapeBase, public virtual IPdfPolygon {
public:
    using PdfRuduShapeBase::hitTest;
    using PdfRuduShapeBase::PdfRuduShapeBase;

    Polygon2D shape() const final;

    bool hitTest(const Point2D& pagePoint) const override;
    bool hitTest(const Line2D& pageLine) const override;
    std::shared_ptr<IAnnotEditArgs> edit(const IAnnotEditArgs& args) override;
    void modifyShape(const Polygon2D& shape); // while the engine is held

protected:
    struct Values;
    std::shared_ptr<AnnotationValues> readValues() const override;
    DataAppearance::Ptr buildAppearance(const Matrix2D& transformation) override;
    void transformPoints(const Matrix2D& matrix) override;
};

// Ink. Its drawing knows how hard the pen was pressed, which its points do not.
class PdfRuduPath : public PdfRuduShapeBase, public virtual IPdfPath {
public:
    using PdfRuduShapeBase::PdfRuduShapeBase;

    PathGeometry2D inkPaths() const final;
    bool isHighlightMode() const final { return false; }

    std::shared_ptr<IAnnotEditArgs> edit(const IAnnotEditArgs& args) override;

protected:
    struct Values;
    std::shared_ptr<AnnotationValues> readValues() const override;
    DataAppearance::Ptr buildAppearance(const Matrix2D& transformation) override;
    void transformPoints(const Matrix2D& matrix) override;
};

#include <pdf/PdfRuduShapes.h>

#include <document/DataShapes.h>
#include <pdf/AnnotationWriting.h>
#include <pdf/AppearanceWriting.h>
#include <pdf/MeasureWriting.h>
#include <pdf/PdfRuduAppearance.h>
#include <pdf/RuduExtensions.h>

#include <algorithm>
#include <array>

namespace {

Matrix2D inverseOf(const Matrix2D& matrix)
{
    return matrix.tryInvert().value_or(Matrix2D());
}

// Returns the matrix that a line's or polygon's appearance has after the annotation was transformed by `m`. Only the
// rotation of `m` is added to the previous matrix `space`, because the transformed points already contain the new size.
// Transforming by the inverse of `m` restores `space`.
Matrix2D appearanceSpaceAfter(const Matrix2D& m, const Matrix2D& space)
{
    const double rotation = m.determinant() > 0 ? std::atan2(m.m12 - m.m21, m.m11 + m.m22) : 0;
    return rotation == 0 ? space : space * Matrix2D::createRotation(rotation);
}

} // namespace

std::shared_ptr<AnnotationValues> PdfRuduShapeBase::readValues() const
{
    auto values = std::make_shared<ShapeValues>();
    readInto(*values);
    return values;
}

void PdfRuduShapeBase::readInto(ShapeValues& values) const
{
    PdfRuduMarkupBase::readInto(values);
    const rudu::Annot& annotation = ruduAnnotation();
    values.strokeThickness = static_cast<float>(annotation.borderWidth());
    if (const auto color = annotation.color())
        values.strokeColor = RuduExtensions::toPortable(*color, values.opacity);
    if (const auto color = annotation.interiorColor())
        values.fillColor = RuduExtensions::toPortable(
            *color, annotation.obj().find("FillOpacity").asNumber().value_or(values.opacity));
    values.isCloudy = annotation.isCloudy();
    values.borderEffectIntensity = annotation.borderEffectIntensity();
    values.measure = RuduExtensions::getMeasure(annotation.obj(), "Measure");
    values.isCreatedByQuillmark = annotation.obj().find("Rotation") && annotation.obj().find("FillOpacity");
}

void PdfRuduShapeBase::modifyMeasurement(const IPdfMeasure& measure)
{
    change([&](rudu::Annot& annotation) {
        RuduExtensions::write(annotation.obj().put("Measure", rudu::NewDict()), measure);
    });
}

std::shared_ptr<IAnnotEditArgs> PdfRuduShapeBase::restyle(
    std::shared_ptr<StrokeEditArgs> previous, const IAnnotEditArgs& args, double tolerance)
{
    const auto& requested = editArgsFor(*previous, args);
    const UFloat thickness = static_cast<float>(requested.thickness.value_or(strokeThickness()));
    if (requested.color && *requested.color != strokeColor())
        previous->color = strokeColor();
    if (std::abs(thickness - strokeThickness()) > tolerance)
        previous->thickness = strokeThickness();
    const auto write = [&](rudu::Annot& annotation) {
        if (previous->color)
            RuduExtensions::setStrokeColor(annotation, *requested.color);
        if (previous->thickness)
            annotation.setBorderWidth(thickness);
    };
    const auto repaint = [&](const rudu::Obj& appearanceStream) {
        // The fill of a line is the head of its arrow, and gets the new color, too. The fill of other shapes keeps its
        // color, even if it had the color of the border.
        const bool keepsFill = type() != PdfAnnotationType::Line && !fillColor().isTransparent()
            && fillColor().withAlpha(255) == previous->color->withAlpha(255);
        return RuduExtensions::repaint(appearanceStream, *previous->color, *requested.color, keepsFill);
    };
    if (previous->hasChanges())
        change(write, previous->thickness || isCreatedByQuillmark() ? Repaint() : repaint);
    return previous;
}

template <class TShape>
DataAppearance::Ptr PdfRuduShapeBase::buildBox(const TShape& shape, const Matrix2D& transformation) const
{
    const auto [rotation, box] = rotatedBox(transformation);
    if (!isSheared(box))
        return DataAppearance::from(shape, rotation, box);
    if (!transformation.isIdentity())
        return nullptr;
    // Keeps the matrix of a shape that was sheared when it was transformed together with others.
    const auto present = appearance();
    auto newAppearance = DataAppearance::from(shape, {}, present->bounds().toPolygon());
    newAppearance->setMatrix(present->matrix());
    return newAppearance;
}

bool PdfRuduRectangle::hitTest(const Point2D& pagePoint) const
{
    return bounds().contains(pagePoint) && !isInHole(pagePoint);
}

bool PdfRuduRectangle::hitTest(const Line2D& pageLine) const
{
    if (!fillColor().isTransparent())
        return PdfRuduShapeBase::hitTest(pageLine);
    if (isInHole(pageLine.point1) && isInHole(pageLine.point2))
        return false;
    const std::array sides = {bounds().leftSide(), bounds().topSide(), bounds().rightSide(), bounds().bottomSide()};
    return std::ranges::any_of(sides, [&](const Line2D& side) { return pageLine.intersectsWith(side); });
}

bool PdfRuduRectangle::isInHole(const Point2D& pagePoint) const
{
    const double border = strokeThickness();
    const bool hasHole = fillColor().isTransparent() && bounds().shortestSide() > border;
    return hasHole && bounds().inflate(-border).contains(pagePoint);
}

std::shared_ptr<IAnnotEditArgs> PdfRuduRectangle::edit(const IAnnotEditArgs& args)
{
    return restyle(createEditArgs(*this), args);
}

DataAppearance::Ptr PdfRuduRectangle::buildAppearance(const Matrix2D& transformation)
{
    return isImage() ? nullptr : buildBox(*this, transformation);
}

std::shared_ptr<IAnnotEditArgs> PdfRuduEllipse::edit(const IAnnotEditArgs& args)
{
    return restyle(createEditArgs(*this), args);
}

DataAppearance::Ptr PdfRuduEllipse::buildAppearance(const Matrix2D& transformation)
{
    return buildBox(*this, transformation);
}

std::shared_ptr<AnnotationValues> PdfRuduLine::readValues() const
{
    auto values = std::make_shared<Values>();
    readInto(*values);
    const rudu::Annot& annotation = ruduAnnotation();
    values->pageLine = annotation.line();
    values->line = values->pageLine.transform(inverseOf(placementIn(*values)));
    values->startStyle = RuduExtensions::toPortable(annotation.startEnding());
    values->endStyle = RuduExtensions::toPortable(annotation.endEnding());
    return values;
}

bool PdfRuduLine::hitTest(const Point2D& pagePoint) const
{
    const auto [start, end] = values<Values>()->pageLine;
    return bounds().contains(pagePoint)
        && Polygon2D::createFromLineStroke(start, end, strokeThickness()).contains(pagePoint);
}

Rectangle2D PdfRuduLine::measuredArea() const
{
    const Point2D start = values<Values>()->pageLine.point1;
    return {start, start};
}

std::shared_ptr<IAnnotEditArgs> PdfRuduLine::edit(const IAnnotEditArgs& args)
{
    return restyle(createEditArgs(*this), args, 0.01);
}

void PdfRuduLine::modifyLine(const Line2D& line)
{
    change([&](rudu::Annot& annotation) { annotation.setLine(line.transform(placement())); });
}

DataAppearance::Ptr PdfRuduLine::buildAppearance(const Matrix2D& transformation)
{
    const Matrix2D space = appearanceSpaceAfter(transformation, placement());
    DataLine record(std::dynamic_pointer_cast<IPdfLine>(shared_from_this()));
    record.setLine(values<Values>()->pageLine.transform(transformation * inverseOf(space)));
    auto newAppearance = DataAppearance::from(record);
    if (newAppearance->isEmpty())
        newAppearance->setBounds(record.line().toRectangle()); // keeps the position of a line without a length
    newAppearance->setMatrix(space);
    return newAppearance;
}

void PdfRuduLine::transformPoints(const Matrix2D& matrix)
{
    rudu::Annot(ruduAnnotation()).setLine(values<Values>()->pageLine.transform(matrix));
}

std::shared_ptr<AnnotationValues> PdfRuduPolygon::readValues() const
{
    auto values = std::make_shared<Values>();
    readInto(*values);
    values->pageShape = Polygon2D(ruduAnnotation().vertices());
    values->shape = values->pageShape.transform(inverseOf(placementIn(*values)));
    return values;
}

bool PdfRuduPolygon::hitTest(const Point2D& pagePoint) const
{
    return bounds().contains(pagePoint) && values<Values>()->pageShape.contains(pagePoint);
}

bool PdfRuduPolygon::hitTest(const Line2D& pageLine) const
{
    const Polygon2D shape = values<Values>()->pageShape;
    return bounds().intersectsWith(pageLine) && (shape.contains(pageLine.point1) || shape.contains(pageLine.point2));
}

std::shared_ptr<IAnnotEditArgs> PdfRuduPolygon::edit(const IAnnotEditArgs& args)
{
    return restyle(createEditArgs(*this), args);
}

void PdfRuduPolygon::modifyShape(const Polygon2D& shape)
{
    change([&](rudu::Annot& annotation) { annotation.setVertices(shape.transform(placement()).points()); });
}

DataAppearance::Ptr PdfRuduPolygon::buildAppearance(const Matrix2D& transformation)
{
    const Matrix2D space = appearanceSpaceAfter(transformation, placement());
    DataPolygon record(std::dynamic_pointer_cast<IPdfPolygon>(shared_from_this()));
    record.setShape(values<Values>()->pageShape.transform(transformation * inverseOf(space)));
    return DataAppearance::from(record, space);
}

void PdfRuduPolygon::transformPoints(const Matrix2D& matrix)
{
    rudu::Annot(ruduAnnotation()).setVertices(values<Values>()->pageShape.transform(matrix).points());
}

std::shared_ptr<AnnotationValues> PdfRuduPath::readValues() const
{
    auto values = std::make_shared<Values>();
    readInto(*values);
    values->isCloudy = false;
    for (const std::vector<Point2D>& stroke : ruduAnnotation().inkStrokes())
        if (!stroke.empty())
            values->inkPaths.figures.push_back(PathFigure2D::createAsLines(stroke));
    return values;
}

std::shared_ptr<IAnnotEditArgs> PdfRuduPath::edit(const IAnnotEditArgs& args)
{
    const auto previous = createEditArgs(*this);
    const auto& requested = editArgsFor(*previous, args);
    if (requested.color && *requested.color != strokeColor()) {
        previous->color = strokeColor();
        change([&](rudu::Annot& annotation) { RuduExtensions::setStrokeColor(annotation, *requested.color); });
    }
    return previous;
}

DataAppearance::Ptr PdfRuduPath::buildAppearance(const Matrix2D& transformation)
{
    if (!transformation.isIdentity())
        return nullptr;
    const auto currentAppearance = std::dynamic_pointer_cast<PdfRuduAppearance>(appearance());
    if (!currentAppearance || currentAppearance->pathCount() == 0)
        return DataAppearance::from(*this);
    const auto newAppearance = std::make_shared<DataAppearance>();
    newAppearance->setBounds(currentAppearance->bounds());
    newAppearance->setMatrix(currentAppearance->matrix());
    for (Path2D& path : currentAppearance->readPaths()) {
        if (path.hasStroke())
            path.stroke = strokeColor();
        if (path.hasFill())
            path.fill = strokeColor();
        newAppearance->addElement(std::move(path));
    }
    return newAppearance;
}

void PdfRuduPath::transformPoints(const Matrix2D& matrix)
{
    std::vector<std::vector<Point2D>> strokes;
    for (const PathFigure2D& figure : inkPaths().clone(matrix).figures)
        strokes.push_back(figure.getVertices());
    rudu::Annot(ruduAnnotation()).setInkStrokes(strokes);
}

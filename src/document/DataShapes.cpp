#include <document/DataShapes.h>

#include <document/DataMeasure.h>
#include <document/DocumentExtensions.h>
#include <document/IPdfPage.h>
#include <geometry/FluffyCloud.h>
#include <geometry/FrameworkSettings.h>

namespace {

void setStyle(DataShapeBase& shape, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor)
{
    shape.setStrokeThickness(strokeThickness);
    shape.setStrokeColor(strokeColor);
    shape.setFillColor(fillColor);
}

// Sets the appearance and the bounds, which include the label of a measured line. Also copies the label to the
// contents.
void setMeasuredAppearance(DataShapeBase& shape, std::shared_ptr<DataAppearance> appearance)
{
    const auto texts = appearance->text();
    shape.setBounds(appearance->bounds());
    shape.setContents(texts.size() == 1 ? texts.front().text() : QString());
    shape.setAppearance(std::move(appearance));
}

} // namespace

DataShapeBase::DataShapeBase(const std::shared_ptr<IPdfShape>& source, bool populateElements)
    : DataMarkupBase(source, populateElements), _style(source->style())
{
    if (_style.measure)
        _style.measure = DataMeasure::createCopy(*_style.measure);
}

DataRectangle::DataRectangle(const std::shared_ptr<IPdfRectangle>& source, bool populateElements)
    : DataShapeBase(source, populateElements)
{
}

std::shared_ptr<DataRectangle> DataRectangle::createNew(std::shared_ptr<IPdfPage> page, const Rectangle2D& bounds,
    UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor)
{
    auto record = std::make_shared<DataRectangle>();
    record->setPage(std::move(page));
    record->setBounds(bounds);
    setStyle(*record, strokeThickness, strokeColor, fillColor);
    record->setAppearance(DataAppearance::from(*record));
    return record;
}

std::shared_ptr<DataRectangle> DataRectangle::createNewWithArea(std::shared_ptr<IPdfPage> page,
    const Rectangle2D& bounds, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor,
    std::shared_ptr<const IPdfMeasure> measure)
{
    auto record = createNew(std::move(page), bounds, strokeThickness, strokeColor, fillColor);
    record->setMeasure(std::move(measure));
    setMeasuredAppearance(*record, DataAppearance::from(*record));
    return record;
}

std::shared_ptr<DataRectangle> DataRectangle::createCloudFromLineDrag(
    const Line2D& line, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor)
{
    const double radius = FluffyCloud::computeRadius(strokeThickness);
    auto record = std::make_shared<DataRectangle>();
    record->setBounds(FluffyCloud::computeBounds(line.toRectangle().toPolygon(), radius, strokeThickness));
    setStyle(*record, strokeThickness, strokeColor, fillColor);
    record->setIsCloudy(true);
    record->setBorderEffectIntensity(strokeThickness * 17.0 / 15);
    record->setAppearance(DataAppearance::from(*record));
    return record;
}

std::shared_ptr<DataRectangle> DataRectangle::createNewImage(std::shared_ptr<IPdfPage> page,
    const Rectangle2D& maxBounds, bool forceMaxBounds, bool isUpright, QByteArray imageStream, quint32 width,
    quint32 height, PhotoOrientation orientation)
{
    Guard::isTrue(width > 0 && height > 0, QStringLiteral("The picture cannot be read: it has no size."), "width");
    Angle angle = rotationOf(orientation);
    if (isUpright)
        angle = angle + Angle::fromDegrees(static_cast<double>(page->rotation()));

    // The available space, in the coordinate system of the image before its rotation.
    const Rectangle2D availableArea = maxBounds.rotate(-angle, {}).bounds();
    Rectangle2D image(availableArea.center(), width, height);
    if (forceMaxBounds || !availableArea.contains(image))
        image = image.fitInside(availableArea);

    const Rectangle2D content(0, 0, width, height);
    auto appearance = std::make_shared<DataAppearance>(content, std::move(imageStream), 1);
    appearance->setMatrix(Matrix2D::createRotation(angle, content.center()));

    auto record = std::make_shared<DataRectangle>();
    record->setPage(std::move(page));
    record->setBounds(image.moveCenter(maxBounds.center()).rotate(angle, maxBounds.center()).bounds());
    record->setFillColor(ColorPalette::orange);
    record->setAppearance(std::move(appearance));
    return record;
}

std::shared_ptr<DataRectangle> DataRectangle::createNewImage(std::shared_ptr<IPdfPage> page,
    const Rectangle2D& maxBounds, bool forceMaxBounds, bool isUpright, QByteArray imageStream,
    const FilePropertiesImage& properties)
{
    return createNewImage(std::move(page), maxBounds, forceMaxBounds, isUpright, std::move(imageStream),
        properties.width, properties.height, properties.orientation);
}

DataEllipse::DataEllipse(const std::shared_ptr<IPdfEllipse>& source, bool populateElements)
    : DataShapeBase(source, populateElements)
{
}

std::shared_ptr<DataEllipse> DataEllipse::createFromLineDrag(
    const Line2D& line, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor)
{
    auto record = std::make_shared<DataEllipse>();
    record->setBounds(Ellipse2D::fromLineDrag(line, strokeThickness).bounds().pad(strokeThickness / 2));
    setStyle(*record, strokeThickness, strokeColor, fillColor);
    record->setAppearance(DataAppearance::from(*record));
    return record;
}

DataLine::DataLine(const std::shared_ptr<IPdfLine>& source, bool populateElements)
    : DataShapeBase(source, populateElements), _line(source->lineWithEnds())
{
}

std::shared_ptr<DataLine> DataLine::createNew(std::shared_ptr<IPdfPage> page, const Line2D& line,
    LineEndStyle startStyle, LineEndStyle endStyle, UFloat strokeThickness, ColorComponents strokeColor,
    ColorComponents fillColor, std::shared_ptr<const IPdfMeasure> measure)
{
    auto record = std::make_shared<DataLine>();
    record->setPage(std::move(page));
    record->_line = {line, startStyle, endStyle};
    setStyle(*record, strokeThickness, strokeColor, fillColor);
    record->setMeasure(std::move(measure));
    setMeasuredAppearance(*record, DataAppearance::from(*record));
    return record;
}

DataPolygon::DataPolygon(const std::shared_ptr<IPdfPolygon>& source, bool populateElements)
    : DataShapeBase(source, populateElements), _shape(source->shape())
{
}

std::shared_ptr<DataPolygon> DataPolygon::createNew(std::shared_ptr<IPdfPage> page, Polygon2D shape,
    UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor,
    std::shared_ptr<const IPdfMeasure> measure)
{
    auto record = std::make_shared<DataPolygon>();
    record->setPage(std::move(page));
    record->_shape = std::move(shape);
    setStyle(*record, strokeThickness, strokeColor, fillColor);
    record->setMeasure(std::move(measure));
    setMeasuredAppearance(*record, DataAppearance::from(*record));
    return record;
}

DataPath::DataPath(const std::shared_ptr<IPdfPath>& source, bool populateElements)
    : DataShapeBase(source, populateElements), _inkPaths(source->inkPaths())
{
}

void DataPath::transformContent(const Matrix2D& matrix)
{
    _inkPaths = _inkPaths.clone(matrix);
}

Rectangle2D DataPath::computeContentBounds() const
{
    return FrameworkSettings::canvas().computeBounds(_inkPaths, strokeThickness());
}

std::shared_ptr<DataPath> DataPath::createFromDrawing(
    std::shared_ptr<IPdfPage> page, const Path2D& drawing, const Rectangle2D& availableArea)
{
    // The size and position are calculated for the page as displayed.
    const Matrix2D toDisplay = Matrix2D::createRotation(Angle(page->rotation()));
    const Rectangle2D space = availableArea.transform(toDisplay).bounds();
    const Path2D upright = drawing.clone(Matrix2D::createFlipY());
    const Rectangle2D drawn = upright.computeBounds();
    if (!drawn.hasDimensions())
        return nullptr;
    const double scale = std::min(space.width() / drawn.width(), space.height() / drawn.height());
    const auto fitted = Rectangle2D::from(space.bottomLeft(), drawn.width() * scale, drawn.height() * scale);
    Path2D path = upright.clone(drawn.computeTransformation(fitted) * toDisplay.inverse());
    path.strokeThickness = static_cast<float>(path.strokeThickness * scale);
    const Rectangle2D inkBounds = fitted.transform(toDisplay.inverse()).bounds();

    auto record = std::make_shared<DataPath>();
    record->setPage(std::move(page));
    record->setBounds(inkBounds);
    setStyle(*record, path.strokeThickness, path.stroke, path.fill);
    record->setInkPaths(path.data);
    record->setAppearance(std::make_shared<DataAppearance>(
        inkBounds, DataAppearance::createInk(path.data, path.strokeThickness, path.stroke, path.fill)));
    return record;
}

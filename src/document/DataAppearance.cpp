#include <document/DataAppearance.h>

#include <document/DocumentExtensions.h>
#include <document/IPdfDocument.h>
#include <document/IPdfPage.h>
#include <geometry/FluffyCloud.h>
#include <geometry/FrameworkSettings.h>
#include <geometry/LineArrow.h>
#include <geometry/TextMarks.h>

#include <map>

namespace {

using Ptr = DataAppearance::Ptr;

Path2D createPath(PathFigure2D figure, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor)
{
    Path2D path{PathGeometry2D(std::move(figure))};
    path.strokeThickness = strokeThickness;
    path.stroke = strokeColor;
    path.fill = fillColor;
    return path;
}

// Returns the rotation of a shape as displayed: that of the page, plus that of the annotation in steps of 90 degrees.
// Labels are rotated back by this angle, so that they are upright.
Angle uprightAngle(const IPdfAnnotation& annotation)
{
    const auto page = annotation.page();
    const Angle quarters = annotation.rotation().snapTo(Angle::fromDegrees(90));
    return page ? Angle(page->rotation()) + quarters : quarters;
}

// Reduces the size of a label that is too large for the shape.
void fitLabel(Text2D& label, Dimensions availableSize)
{
    const Rectangle2D text = label.computeBounds();
    const double scale = std::min(availableSize.width() / text.width(), availableSize.height() / text.height());
    if (scale < 1) {
        label.fontSize = static_cast<float>(label.fontSize * scale);
        label.lineHeight = static_cast<float>(label.lineHeight * scale);
    }
}

void addAreaLabel(DataAppearance& appearance, const Rectangle2D& shapeBounds, double area, Angle rotation,
    UFloat strokeThickness, ColorComponents color, const IPdfMeasure& measure)
{
    const QString text = convert(measure, Length::fromPostScriptPoints(area), MeasureType::Area);
    if (text.isEmpty())
        return;

    Text2D label;
    label.setText(text);
    label.fontFamily = DataAppearance::defaultFontFamily();
    label.fontSize = label.lineHeight = DataAppearance::computeOptimalFontSize(strokeThickness);
    label.fill = color;
    const Rectangle2D availableArea = shapeBounds.pad(-strokeThickness);
    const Dimensions size(availableArea.width(), availableArea.height());
    const bool isSideways = std::abs(std::sin(rotation.radians)) > 0.5;
    fitLabel(label, isSideways ? size.rotated() : size);

    const Point2D center = label.computeBounds().center();
    label.transform =
        Matrix2D::createRotation(-rotation, center) * Matrix2D::createTranslation(shapeBounds.center() - center);
    // The label does not extend the bounds of the appearance, because later edits calculate the area from them.
    appearance.addElement(std::move(label));
}

// Draws a rotated shape upright, and sets the rotation as the matrix of the appearance.
template <class F> Ptr createRotated(Angle rotation, const Polygon2D& quad, F create)
{
    const Point2D center = quad.bounds().center();
    auto appearance = create(quad.rotate(-rotation, center).bounds());
    appearance->setMatrix(Matrix2D::createRotation(rotation, center));
    return appearance;
}

Ptr createFor(const IPdfRectangle& rectangle, const Rectangle2D& bounds)
{
    const UFloat thickness = rectangle.strokeThickness();
    if (rectangle.isCloudy())
        return DataAppearance::createCloud(bounds, thickness, rectangle.strokeColor(), rectangle.fillColor());
    if (const auto measure = rectangle.measure())
        return DataAppearance::createRectangleArea(
            bounds, uprightAngle(rectangle), thickness, rectangle.strokeColor(), rectangle.fillColor(), *measure);
    return DataAppearance::createRectangle(bounds, thickness, rectangle.strokeColor(), rectangle.fillColor());
}

Ptr createFor(const IPdfEllipse& ellipse, const Rectangle2D& bounds)
{
    const UFloat thickness = ellipse.strokeThickness();
    if (!ellipse.isCloudy() || thickness == 0)
        return DataAppearance::createEllipse(bounds, thickness, ellipse.strokeColor(), ellipse.fillColor());
    FluffyCloud cloud = FluffyCloud::createFromBounds(bounds, FluffyCloud::computeRadius(thickness), thickness, true);
    cloud.strokeColor = ellipse.strokeColor();
    cloud.fillColor = ellipse.fillColor();
    return std::make_shared<DataAppearance>(bounds, cloud.draw());
}

Ptr createFor(const IPdfFreeText& freeText, const Rectangle2D& bounds)
{
    const auto [fontSize, foreground, pageRotation] = freeText.style();
    return DataAppearance::createText(freeText.contents(), fontSize, foreground, bounds, pageRotation);
}

// Splits the outlines of a text into glyphs. Equal glyphs are grouped, and start at the origin, because this makes the
// compressed appearance stream about ten times smaller.
std::vector<Path2D> splitIntoGlyphs(const PathGeometry2D& text)
{
    if (text.figures.empty())
        // Without any path, no appearance would be written, and viewers would generate one.
        return {Path2D()};
    struct Glyph {
        PathGeometry2D shape;
        Rectangle2D bounds;
    };
    std::vector<Glyph> glyphs;
    for (const PathFigure2D& figure : text.figures) {
        // Figures that overlap, such as an outline and its hole, belong to one glyph. They need not be consecutive in
        // the list, so the figures between them are merged into the same glyph, too.
        constexpr std::ptrdiff_t maxParts = 50;
        const Rectangle2D bounds = figure.computeBounds();
        const auto isPart = [&](const Glyph& glyph) { return glyph.bounds.intersectsWith(bounds); };
        glyphs.push_back({PathGeometry2D(figure), bounds});
        const auto first =
            std::find_if(glyphs.end() - std::min(std::ssize(glyphs), maxParts), glyphs.end() - 1, isPart);
        for (auto part = first + 1; part != glyphs.end(); ++part) {
            std::ranges::copy(part->shape.figures, std::back_inserter(first->shape.figures));
            first->bounds = first->bounds.unite(part->bounds);
        }
        glyphs.erase(first + 1, glyphs.end());
    }
    // Groups the glyphs by width and height, because glyphs of the same size are nearly always equal.
    std::map<std::pair<qint64, qint64>, std::vector<Path2D>> bySize;
    for (Glyph& glyph : glyphs) {
        constexpr double precision = 1000;
        glyph.shape.fillRule = text.fillRule;
        PathFigure2D& outline = glyph.shape.figures.front();
        const Point2D start = outline.startPoint;
        // Some viewers snap a path that is a single rectangle to whole pixels, which would make one "l" thinner or
        // bolder than the next. An additional segment without a length prevents this.
        outline.segments.insert(outline.segments.begin(), LineSegment2D{start});
        Path2D path(glyph.shape.clone(Matrix2D::createTranslation(-start)));
        path.transform = Matrix2D::createTranslation(start);
        bySize[{std::llround(glyph.bounds.width() * precision), std::llround(glyph.bounds.height() * precision)}]
            .push_back(std::move(path));
    }
    std::vector<Path2D> paths;
    for (auto& [size, same] : bySize)
        std::ranges::move(same, std::back_inserter(paths));
    return paths;
}

template <class TMark> Ptr createTextMark(TMark mark, const std::vector<TextQuad2D>& regions, ColorComponents color)
{
    if (regions.empty())
        return nullptr;
    mark.regions = regions;
    mark.color = color;
    mark.updateBounds();
    return std::make_shared<DataAppearance>(mark.bounds, mark.draw());
}

} // namespace

DataAppearance::DataAppearance(std::shared_ptr<const IPdfAppearance> source, bool populateElements)
    : _matrix(source->matrix()), _associatedAppearance(std::move(source))
{
    setBounds(_associatedAppearance->bounds());
    if (populateElements)
        this->populateElements(*_associatedAppearance);
}

DataAppearance::DataAppearance(const Rectangle2D& bounds, IVectorElement2D element)
{
    setBounds(bounds);
    addElement(std::move(element));
}

DataAppearance::DataAppearance(const Rectangle2D& bounds, std::vector<IVectorElement2D> elements)
{
    setBounds(bounds);
    for (auto& element : elements)
        addElement(std::move(element));
}

DataAppearance::DataAppearance(const Rectangle2D& bounds, QByteArray image, Proportion opacity)
{
    setBounds(bounds);
    _images.push_back(std::make_shared<DataImage>(std::move(image), opacity));
}

void DataAppearance::addElement(IVectorElement2D element)
{
    _duplicatedAppearance = nullptr; // the record has additional content now
    if (auto* path = std::get_if<Path2D>(&element))
        _paths.push_back(std::move(*path));
    else
        _text.push_back(std::get<Text2D>(std::move(element)));
}

void DataAppearance::setBlendMode(BlendMode2D mode)
{
    for (Path2D& path : _paths)
        path.blendMode = mode;
}

void DataAppearance::populateElements(const IPdfAppearance& source)
{
    if (const auto* record = dynamic_cast<const DataAppearance*>(&source)) {
        _paths = record->_paths;
        _images = record->_images;
        _text = record->_text;
        _duplicatedAppearance = record->_duplicatedAppearance;
        return;
    }
    const auto page = source.page();
    const auto document = page ? page->document() : nullptr;
    if (!document)
        return;
    _duplicatedAppearance = _associatedAppearance;
    _paths = document->getPaths(_associatedAppearance);
    _images = document->getImages(_associatedAppearance);
}

Ptr DataAppearance::createRectangle(
    const Rectangle2D& bounds, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor)
{
    // The stroke lies inside the bounds.
    auto figure = PathFigure2D::createRectangle(bounds.inflate(-strokeThickness), !fillColor.isTransparent());
    return std::make_shared<DataAppearance>(
        bounds, createPath(std::move(figure), strokeThickness, strokeColor, fillColor));
}

Ptr DataAppearance::createEllipse(
    const Rectangle2D& bounds, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor)
{
    const Rectangle2D box = bounds.inflate(-strokeThickness);
    auto figure =
        PathFigure2D::createEllipse({box.center(), box.width() / 2, box.height() / 2}, !fillColor.isTransparent());
    return std::make_shared<DataAppearance>(
        bounds, createPath(std::move(figure), strokeThickness, strokeColor, fillColor));
}

Ptr DataAppearance::createPolygon(
    const Polygon2D& shape, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor)
{
    auto figure = PathFigure2D::createPolygon(shape, !fillColor.isTransparent());
    const Path2D path = createPath(std::move(figure), strokeThickness, strokeColor, fillColor);
    return std::make_shared<DataAppearance>(path.computeBounds(), path);
}

Ptr DataAppearance::createCloud(
    const Rectangle2D& bounds, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor)
{
    FluffyCloud cloud =
        FluffyCloud::createFromBounds(bounds, FluffyCloud::computeRadius(strokeThickness), strokeThickness);
    cloud.strokeColor = strokeColor;
    cloud.fillColor = fillColor;
    cloud.matrix = Matrix2D::createFlipY(bounds.center());
    return std::make_shared<DataAppearance>(bounds, cloud.draw());
}

Ptr DataAppearance::createCloud(
    const Polygon2D& shape, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor)
{
    FluffyCloud cloud;
    cloud.shape = shape;
    cloud.radius = FluffyCloud::computeRadius(strokeThickness);
    cloud.strokeThickness = strokeThickness;
    cloud.strokeColor = strokeColor;
    cloud.fillColor = fillColor;
    cloud.measure();
    return std::make_shared<DataAppearance>(cloud.bounds, cloud.draw());
}

Ptr DataAppearance::createRectangleArea(const Rectangle2D& bounds, Angle rotation, UFloat strokeThickness,
    ColorComponents strokeColor, ColorComponents fillColor, const IPdfMeasure& measure)
{
    auto appearance = createRectangle(bounds, strokeThickness, strokeColor, fillColor);
    addAreaLabel(*appearance, bounds, bounds.area(), rotation, strokeThickness, strokeColor, measure);
    return appearance;
}

Ptr DataAppearance::createPolygonArea(const Polygon2D& shape, Angle rotation, UFloat strokeThickness,
    ColorComponents strokeColor, ColorComponents fillColor, const IPdfMeasure& measure)
{
    auto appearance = createPolygon(shape, strokeThickness, strokeColor, fillColor);
    addAreaLabel(
        *appearance, appearance->bounds(), shape.computeSimpleArea(), rotation, strokeThickness, strokeColor, measure);
    return appearance;
}

double DataAppearance::heightAboveText(const QString& text, UFloat fontSize, double width)
{
    const ICanvasService& canvas = FrameworkSettings::canvas();
    const Dimensions firstLine(width, ICanvasService::lineHeight * fontSize);
    const auto outlines = canvas.createText(text, QStringLiteral("Arial"), fontSize, firstLine, Matrix2D());
    return std::max(0.0, -canvas.computeBounds(outlines, 0).minY());
}

Ptr DataAppearance::createText(
    const QString& text, UFloat fontSize, ColorComponents foreground, const Rectangle2D& bounds, PageRotation rotation)
{
    // Text is laid out from the top left corner, with y pointing down. The matrix moves it to the bounds, and makes it
    // upright on a page with this rotation.
    const Dimensions size(bounds.width(), bounds.height());
    const bool isSideways = rotation == PageRotation::Clockwise90 || rotation == PageRotation::Clockwise270;
    const Dimensions box = isSideways ? size.rotated() : size;
    const Matrix2D toPage = Matrix2D::createTranslation({0, heightAboveText(text, fontSize, box.width())})
        * Matrix2D::createFlipY() * Matrix2D::createRotation(-Angle(rotation))
        * Matrix2D::createTranslation(bounds.getCorner(flipY(getTextRotationCorner(rotation))));

    auto appearance = std::make_shared<DataAppearance>();
    appearance->setBounds(bounds);
    for (Path2D& glyph :
        splitIntoGlyphs(FrameworkSettings::canvas().createText(text, QStringLiteral("Arial"), fontSize, box, toPage))) {
        glyph.fill = glyph.stroke = foreground;
        appearance->addElement(std::move(glyph));
    }
    return appearance;
}

Ptr DataAppearance::createTextHighlight(const std::vector<TextQuad2D>& regions, ColorComponents color)
{
    TextHighlight mark;
    mark.blendMode = BlendMode2D::Multiply; // keeps the text readable
    return createTextMark(std::move(mark), regions, color);
}

Ptr DataAppearance::createTextUnderline(
    const std::vector<TextQuad2D>& regions, ColorComponents color, UFloat strokeThickness)
{
    TextUnderline mark;
    mark.thickness = strokeThickness;
    return createTextMark(std::move(mark), regions, color);
}

Ptr DataAppearance::createTextStrikeout(
    const std::vector<TextQuad2D>& regions, ColorComponents color, UFloat strokeThickness)
{
    TextStrikeout mark;
    mark.thickness = strokeThickness;
    return createTextMark(std::move(mark), regions, color);
}

Ptr DataAppearance::createTextSquiggly(
    const std::vector<TextQuad2D>& regions, ColorComponents color, UFloat strokeThickness)
{
    TextSquiggles mark;
    mark.thickness = strokeThickness;
    return createTextMark(std::move(mark), regions, color);
}

Path2D DataAppearance::createInk(
    PathGeometry2D geometry, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor)
{
    Path2D path(std::move(geometry));
    path.strokeThickness = strokeThickness;
    path.stroke = strokeColor;
    path.fill = fillColor;
    path.startCap = path.endCap = CapStyle::Round;
    path.lineJoin = LineJoin::Round;
    return path;
}

Path2D DataAppearance::createInk(const IPdfPath& path)
{
    return createInk(path.inkPaths(), path.strokeThickness(), path.strokeColor(), path.fillColor());
}

UFloat DataAppearance::computeOptimalFontSize(UFloat strokeThickness)
{
    return static_cast<float>(strokeThickness * 1.1 + 8);
}

Ptr DataAppearance::from(const IPdfRectangle& rectangle)
{
    return createFor(rectangle, rectangle.bounds());
}

Ptr DataAppearance::from(const IPdfRectangle& rectangle, Angle rotation, const Polygon2D& quad)
{
    return createRotated(rotation, quad, [&](const Rectangle2D& bounds) { return createFor(rectangle, bounds); });
}

Ptr DataAppearance::from(const IPdfEllipse& ellipse)
{
    return createFor(ellipse, ellipse.bounds());
}

Ptr DataAppearance::from(const IPdfEllipse& ellipse, Angle rotation, const Polygon2D& quad)
{
    return createRotated(rotation, quad, [&](const Rectangle2D& bounds) { return createFor(ellipse, bounds); });
}

Ptr DataAppearance::from(const IPdfPolygon& polygon)
{
    const UFloat thickness = polygon.strokeThickness();
    if (const auto measure = polygon.measure())
        return createPolygonArea(
            polygon.shape(), uprightAngle(polygon), thickness, polygon.strokeColor(), polygon.fillColor(), *measure);
    if (polygon.isCloudy())
        return createCloud(polygon.shape(), thickness, polygon.strokeColor(), polygon.fillColor());
    return createPolygon(polygon.shape(), thickness, polygon.strokeColor(), polygon.fillColor());
}

Ptr DataAppearance::from(const IPdfPolygon& polygon, const Matrix2D& matrix)
{
    auto appearance = from(polygon);
    appearance->setMatrix(matrix);
    return appearance;
}

Ptr DataAppearance::from(const IPdfFreeText& freeText)
{
    return createFor(freeText, freeText.bounds());
}

Ptr DataAppearance::from(const IPdfFreeText& freeText, Angle rotation, const Polygon2D& quad)
{
    return createRotated(rotation, quad, [&](const Rectangle2D& bounds) { return createFor(freeText, bounds); });
}

Ptr DataAppearance::from(const IPdfLine& line)
{
    const float length = line.line().length();
    if (!(length > 0))
        return std::make_shared<DataAppearance>();

    LineArrow arrow;
    arrow.line = line.line();
    arrow.startStyle = line.startStyle();
    arrow.endStyle = line.endStyle();
    arrow.thickness = line.strokeThickness();
    arrow.strokeColor = line.strokeColor();
    arrow.fillColor = line.fillColor();
    if (const auto measure = line.measure()) {
        arrow.labelText = convert(*measure, Length::fromPostScriptPoints(length), MeasureType::Distance);
        arrow.labelSize = computeOptimalFontSize(line.strokeThickness());
        arrow.labelColor = line.strokeColor();
        arrow.labelFontFamily = defaultFontFamily();
        arrow.targetRotation = uprightAngle(line);
        arrow.includeMeasurementButts = true;
    }

    auto elements = arrow.draw();
    Rectangle2D bounds;
    for (const auto& element : elements)
        bounds = bounds.unite(element.computeBounds());
    auto appearance = std::make_shared<DataAppearance>(bounds, std::move(elements));
    if (const auto existing = line.appearance())
        appearance->setMatrix(existing->matrix());
    return appearance;
}

Ptr DataAppearance::from(const IPdfPath& path)
{
    const Path2D ink = createInk(path);
    return std::make_shared<DataAppearance>(ink.computeBounds(), ink);
}

Ptr DataAppearance::from(const IPdfTextHighlight& highlight)
{
    return createTextHighlight(highlight.regions(), highlight.color());
}

Ptr DataAppearance::from(const IPdfTextUnderline& underline)
{
    return createTextUnderline(underline.regions(), underline.color(), underline.strokeThickness());
}

Ptr DataAppearance::from(const IPdfTextStrikeout& strikeout)
{
    return createTextStrikeout(strikeout.regions(), strikeout.color(), strikeout.strokeThickness());
}

Ptr DataAppearance::from(const IPdfTextSquiggly& squiggly)
{
    return createTextSquiggly(squiggly.regions(), squiggly.color(), squiggly.strokeThickness());
}

#include <geometry/PathGeometry2D.h>

#include <geometry/BezierSpline.h>

namespace {

// Positions of lines with this spacing between two edges, without the edges themselves.
std::vector<double> linesBetween(double min, double max, double spacing)
{
    Guard::isPositive(spacing, "spacing");
    // The spacing may come from `Length`, whose rounded factors make an inch slightly shorter than 72 points. Without a
    // tolerance, there would be a line on the far edge of the page.
    const double end = max - spacing * 1e-6;
    std::vector<double> positions;
    for (int i = 1; i <= PathGeometry2D::maxLineCount && min + i * spacing < end; ++i)
        positions.push_back(min + i * spacing);
    return positions;
}

// "M0,0 L1,2 Z" becomes "M", "0,0", "L", "1,2", "Z".
std::vector<QStringView> tokensOf(QStringView text)
{
    std::vector<QStringView> tokens;
    const auto add = [&](QStringView token) {
        if (!token.trimmed().isEmpty())
            tokens.push_back(token.trimmed());
    };
    qsizetype start = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (!QStringView(u"MLCAQZ").contains(text[i], Qt::CaseInsensitive))
            continue;
        add(text.sliced(start, i - start));
        add(text.sliced(i, 1));
        start = i + 1;
    }
    add(text.sliced(start));
    return tokens;
}

Point2D pointOf(QStringView text)
{
    return Point2D::tryParse(text).value_or(Point2D());
}

Point2D pointOf(const QStringList& numbers, qsizetype index)
{
    return pointOf(QString(numbers[index] + u',' + numbers[index + 1]));
}

// Appends the segment of a command. Returns false if the command or its operand is invalid.
bool appendSegment(PathFigure2D& figure, QChar command, QStringView operand)
{
    if (command == u'L') {
        figure.appendLine(pointOf(operand));
        return true;
    }

    const QStringList numbers = operand.toString().replace(u',', u' ').simplified().split(u' ', Qt::SkipEmptyParts);
    if (command == u'C' && numbers.size() == 6) {
        figure.appendBezier(pointOf(numbers, 4), pointOf(numbers, 0), pointOf(numbers, 2));
        return true;
    }
    if (command == u'Q' && numbers.size() == 4) {
        figure.appendBezier(pointOf(numbers, 2), pointOf(numbers, 0));
        return true;
    }
    if (command != u'A' || numbers.size() != 7)
        return false;

    bool isNumber = false;
    const double rotation = numbers[2].toDouble(&isNumber);
    if (!isNumber)
        return false;
    const Point2D radius = pointOf(numbers, 0);
    const auto direction = numbers[4] == u"1" ? RotationDirection::Clockwise : RotationDirection::CounterClockwise;
    figure.appendArc(pointOf(numbers, 5), radius.x, radius.y, rotation, direction, numbers[3] == u"1");
    return true;
}

} // namespace

PathFigure2D PathFigure2D::createQuad(const TextQuad2D& quad, bool isFilled)
{
    const auto points = quad.points();
    return createPolygon(Polygon2D({points.begin(), points.end()}), isFilled);
}

PathFigure2D PathFigure2D::createRectangle(const Rectangle2D& rectangle, bool isFilled)
{
    return createPolygon(Polygon2D(rectangle), isFilled);
}

PathFigure2D PathFigure2D::createLine(const Line2D& line)
{
    PathFigure2D figure(line.point1);
    figure.appendLine(line.point2);
    return figure;
}

PathFigure2D PathFigure2D::createPolygon(const Polygon2D& polygon, bool isFilled)
{
    PathFigure2D figure = createAsLines(polygon.points());
    figure.isClosed = true;
    figure.isFilled = isFilled;
    return figure;
}

PathFigure2D PathFigure2D::createEllipse(const Ellipse2D& ellipse, bool isFilled)
{
    // Distance between an end point and its control point, for a Bézier curve that approximates a quarter of the unit
    // circle.
    constexpr double k = 0.551784;
    const auto at = [&](double x, double y) { return ellipse.center + Point2D(x, y) * ellipse.radius.asVector(); };

    PathFigure2D figure(at(1, 0));
    figure.appendBezier(at(0, 1), at(1, k), at(k, 1));
    figure.appendBezier(at(-1, 0), at(-k, 1), at(-1, k));
    figure.appendBezier(at(0, -1), at(-1, -k), at(-k, -1));
    figure.appendBezier(at(1, 0), at(k, -1), at(1, -k));
    figure.isClosed = true;
    figure.isFilled = isFilled;
    return figure;
}

PathFigure2D PathFigure2D::createAsLines(std::span<const Point2D> points, double threshold)
{
    if (points.empty())
        return {};
    PathFigure2D figure(points.front());
    figure.appendLines(points.subspan(1), threshold);
    return figure;
}

PathFigure2D PathFigure2D::createBezierSpline(std::span<const Point2D> points, double threshold)
{
    Guard::isInRange(!points.empty(), "points", QStringLiteral("A spline needs at least one point."));
    PathFigure2D figure(points.front());
    figure.appendBezierSpline(points.subspan(1), threshold);
    return figure;
}

void PathFigure2D::appendBezier(const Point2D& point, const Point2D& controlPoint1, const Point2D& controlPoint2)
{
    segments.emplace_back(BezierSegment2D{point, controlPoint1, controlPoint2});
}

void PathFigure2D::appendBezier(const Point2D& point, const Point2D& controlPoint)
{
    segments.emplace_back(QuadraticBezierSegment2D{point, controlPoint});
}

void PathFigure2D::appendArc(
    const Point2D& point, double radiusX, double radiusY, Angle angle, RotationDirection direction, bool isLarge)
{
    segments.emplace_back(ArcSegment2D{point, radiusX, radiusY, angle, isLarge, direction});
}

void PathFigure2D::appendArc(const Point2D& point, double radius, RotationDirection direction, bool isLarge)
{
    appendArc(point, radius, radius, 0, direction, isLarge);
}

void PathFigure2D::appendRectangle(const Rectangle2D& rectangle)
{
    appendLines(rectangle.enumeratePoints(RotationDirection::CounterClockwise));
    appendLine(rectangle.bottomLeft());
}

void PathFigure2D::appendLines(std::span<const Point2D> points, double tolerance)
{
    if (tolerance > 0) {
        appendLines(Point2D::reduce(points, tolerance));
        return;
    }
    segments.reserve(segments.size() + points.size());
    for (const Point2D& point : points)
        appendLine(point);
}

void PathFigure2D::appendBezierSpline(std::span<const Point2D> points, double tolerance)
{
    if (tolerance > 0) {
        appendBezierSpline(Point2D::reduce(points, tolerance));
        return;
    }
    if (points.size() < 3) {
        appendLines(points);
        return;
    }
    appendLine(points.front());
    const auto controlPoints = BezierSpline::getCurveControlPoints(points);
    for (std::size_t i = 0; i < controlPoints.size(); ++i)
        appendBezier(points[i + 1], controlPoints[i][0], controlPoints[i][1]);
}

std::vector<Point2D> PathFigure2D::getVertices() const
{
    std::vector<Point2D> vertices{startPoint};
    for (const PathSegment2D& segment : segments)
        vertices.push_back(segment.point());
    return vertices;
}

std::vector<Line2D> PathFigure2D::getLines() const
{
    std::vector<Line2D> lines;
    Point2D from = startPoint;
    for (const PathSegment2D& segment : segments) {
        lines.emplace_back(from, segment.point());
        from = segment.point();
    }
    return lines;
}

PathFigure2D PathFigure2D::transform(const Matrix2D& matrix) const
{
    PathFigure2D figure(startPoint.transform(matrix));
    figure.isClosed = isClosed;
    figure.isFilled = isFilled;
    figure.segments.reserve(segments.size());
    for (const PathSegment2D& segment : segments)
        figure.segments.push_back(segment.transform(matrix));
    return figure;
}

PathFigure2D PathFigure2D::reduce(double tolerance) const
{
    PathFigure2D figure(startPoint);
    figure.isClosed = isClosed;
    figure.isFilled = isFilled;
    if (segments.empty())
        return figure;

    for (const PathSegment2D& segment : std::span(segments).first(segments.size() - 1))
        if (auto kept = segment.reduce(figure.endPoint(), tolerance))
            figure.segments.push_back(*kept);
    figure.segments.push_back(segments.back());
    return figure;
}

Rectangle2D PathFigure2D::computeBounds(UFloat strokeThickness) const
{
    Rectangle2D bounds;
    Point2D from = startPoint;
    for (const PathSegment2D& segment : segments) {
        bounds = bounds.unite(segment.computeBounds(from, strokeThickness));
        from = segment.point();
    }
    if (isClosed)
        bounds = bounds.unite(PathSegment2D(LineSegment2D{startPoint}).computeBounds(from, strokeThickness));
    return bounds;
}

QString PathFigure2D::abbreviation() const
{
    QString text = u'M' + startPoint.abbreviation() + u' ';
    for (const PathSegment2D& segment : segments)
        text += segment.abbreviation() + u' ';
    if (isClosed)
        text += u'Z';
    return text;
}

quint32 PathFigure2D::count(PathSegmentType type) const
{
    return std::ranges::count(segments, type, &PathSegment2D::type);
}

PathGeometry2D::PathGeometry2D(QStringView abbreviated)
{
    const std::vector<QStringView> tokens = tokensOf(abbreviated);
    for (std::size_t i = 0; i < tokens.size(); ++i) {
        const QChar command = tokens[i].size() == 1 ? tokens[i].front().toUpper() : QChar();
        if (command == u'Z' && !figures.empty()) {
            figures.back().isClosed = true;
            continue;
        }
        if (++i == tokens.size())
            return;
        if (command == u'M') {
            figures.emplace_back(pointOf(tokens[i])).isFilled = true;
            continue;
        }
        if (figures.empty() || !appendSegment(figures.back(), command, tokens[i]))
            return;
    }
}

PathGeometry2D PathGeometry2D::clone(const Matrix2D& matrix) const
{
    PathGeometry2D copy;
    copy.fillRule = fillRule;
    copy.figures.reserve(figures.size());
    for (const PathFigure2D& figure : figures)
        copy.figures.push_back(figure.transform(matrix));
    return copy;
}

PathGeometry2D PathGeometry2D::reduce(double tolerance) const
{
    PathGeometry2D reduced;
    reduced.fillRule = fillRule;
    reduced.figures.reserve(figures.size());
    for (const PathFigure2D& figure : figures)
        reduced.figures.push_back(figure.reduce(tolerance));
    return reduced;
}

QString PathGeometry2D::abbreviation() const
{
    QString text;
    for (const PathFigure2D& figure : figures)
        text += figure.abbreviation();
    return text;
}

void PathGeometry2D::addVerticalLines(const Rectangle2D& bounds, double spacing)
{
    for (const double x : linesBetween(bounds.minX(), bounds.maxX(), spacing))
        figures.push_back(PathFigure2D::createLine(Line2D::createVertical(x, bounds.minY(), bounds.maxY())));
}

void PathGeometry2D::addHorizontalLines(const Rectangle2D& bounds, double spacing)
{
    for (const double y : linesBetween(bounds.minY(), bounds.maxY(), spacing))
        figures.push_back(PathFigure2D::createLine(Line2D::createHorizontal(y, bounds.minX(), bounds.maxX())));
}

quint64 PathGeometry2D::sum(quint32 (PathFigure2D::*count)() const) const
{
    quint64 total = 0;
    for (const PathFigure2D& figure : figures)
        total += (figure.*count)();
    return total;
}

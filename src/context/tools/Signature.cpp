#include <context/tools/Signature.h>

#include <geometry/Curve2D.h>
#include <QJsonArray>

namespace {

// Converts a figure to the points of a polyline.
std::vector<Point2D> flatten(const PathFigure2D& figure)
{
    constexpr int linesInCurve = 8; // enough for the short curves that the signature pad creates
    std::vector<Point2D> points{figure.startPoint};
    for (const PathSegment2D& segment : figure.segments) {
        const Point2D start = points.back();
        if (const auto* const bezier = std::get_if<BezierSegment2D>(&segment)) {
            const Curve2D curve{start, bezier->controlPoint1, bezier->controlPoint2, bezier->point};
            for (int i = 1; i < linesInCurve; ++i)
                points.push_back(curve.interpolate(double(i) / linesInCurve));
        }
        points.push_back(segment.point());
    }
    if (figure.isClosed && points.back() != points.front())
        points.push_back(points.front());
    return points;
}

// Adds a polyline to the path. Closed ones are filled, open ones are only stroked.
void addFigure(Path2D& path, std::span<const Point2D> points)
{
    PathFigure2D& figure = path.data.figures.emplace_back(points.front());
    figure.appendLines(points);
    figure.isFilled = points.size() > 3 && points.front() == points.back();
    if (figure.isFilled)
        path.fill = path.stroke;
}

} // namespace

void Signature::setDrawing(const PathGeometry2D& drawing)
{
    path.data = PathGeometry2D();
    path.data.fillRule = FillRule2D::Nonzero; // avoids holes where strokes cross
    for (const PathFigure2D& figure : drawing.figures)
        addFigure(path, flatten(figure));
}

QJsonObject Signature::toJson() const
{
    QJsonArray data; // one array per figure: x, y, x, y, …
    for (const PathFigure2D& figure : path.data.figures) {
        std::vector<Point2D> points = flatten(figure);
        if (points.size() > 1 && points[0] == points[1])
            points.erase(points.begin()); // `addFigure` repeats the start point
        QJsonArray coordinates;
        for (const Point2D& point : points) {
            coordinates.append(point.x);
            coordinates.append(point.y);
        }
        data.append(coordinates);
    }
    const Dimensions size = path.size.value_or(Dimensions());
    return {{"StrokeColor", path.stroke.toJson()}, {"StrokeThickness", double(path.strokeThickness)},
        {"Width", size.width()}, {"Height", size.height()}, {"Data", data}, {"Id", id.toString(QUuid::WithoutBraces)},
        {"Name", name}, {"Company", company}};
}

void Signature::readJson(const QJsonObject& json)
{
    id = QUuid(json["Id"].toString());
    name = json["Name"].toString();
    company = json["Company"].toString();
    path = Path2D();
    path.data.fillRule = FillRule2D::Nonzero;
    path.stroke = ColorComponents::fromJson(json["StrokeColor"]);
    path.strokeThickness = UFloat::clamp(float(json["StrokeThickness"].toDouble()));
    const Dimensions size(UDouble::clamp(json["Width"].toDouble()), UDouble::clamp(json["Height"].toDouble()));
    if (size != Dimensions())
        path.size = size;
    for (const auto& figure : json["Data"].toArray()) {
        const QJsonArray coordinates = figure.toArray();
        std::vector<Point2D> points;
        for (int i = 0; i + 1 < coordinates.size(); i += 2)
            points.emplace_back(coordinates[i].toDouble(), coordinates[i + 1].toDouble());
        if (!points.empty())
            addFigure(path, points);
    }
}

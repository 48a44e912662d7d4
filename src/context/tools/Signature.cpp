#include <context/tools/Signature.h>

#include <QJsonArray>

QJsonObject Signature::toJson() const
{
    QJsonArray data; // one list for each figure: x, y, x, y, …
    for (const PathFigure2D& figure : path.data.figures) {
        std::vector<Point2D> points{figure.startPoint};
        for (const PathSegment2D& segment : figure.segments) {
            if (segment.type() == PathSegmentType::Line)
                points.push_back(segment.point());
        }
        if (points.size() > 1 && points[0] == points[1])
            points.erase(points.begin()); // as figures come from a file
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
        if (points.empty())
            continue;
        PathFigure2D& line = path.data.figures.emplace_back(points.front());
        line.appendLines(points);
    }
}

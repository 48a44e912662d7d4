#include <geometry/TextMarks.h>

#include <geometry/Curve2D.h>

namespace {

// Lines that are shorter than this get no waves.
constexpr double minWaveLength = 0.1;

// Limits the work for malformed files, whose quads may have any length. No page has room for so many waves.
constexpr double maxPeriodCount = 10'000;

Path2D createLines(std::span<const TextQuad2D> regions, Line2D (*lineOf)(const TextQuad2D&), UFloat thickness,
    ColorComponents color, const Matrix2D& matrix)
{
    Path2D path;
    path.strokeThickness = thickness;
    path.stroke = color;
    path.transform = matrix;
    for (const TextQuad2D& quad : regions)
        path.data.figures.push_back(PathFigure2D::createLine(lineOf(quad)));
    return path;
}

double wholeOrHalf(double periodCount)
{
    if (periodCount < 1)
        return 1;
    const double whole = std::floor(periodCount);
    const double rest = periodCount - whole;
    if (rest <= 0.25)
        return whole;
    return rest > 0.75 ? whole + 1 : whole + 0.5;
}

} // namespace

Rectangle2D ITextBasedGraphic::computeBounds(std::span<const TextQuad2D> regions) const
{
    Rectangle2D bounds;
    for (const TextQuad2D& quad : regions)
        bounds = bounds.unite(quad);
    return bounds;
}

std::vector<IVectorElement2D> TextHighlight::draw() const
{
    Path2D path;
    path.fill = color;
    path.blendMode = blendMode;
    path.transform = matrix;
    path.data.fillRule = FillRule2D::Nonzero;
    for (const TextQuad2D& quad : regions)
        path.data.figures.push_back(PathFigure2D::createQuad(quad, true));
    return {path};
}

std::vector<IVectorElement2D> TextSelection::draw() const
{
    auto elements = TextHighlight::draw();
    if (enableDarkBackgroundSupport) {
        Path2D veil = std::get<Path2D>(elements.front());
        veil.fill = ColorPalette::white.withAlpha(26);
        veil.blendMode = BlendMode2D::Normal;
        elements.push_back(veil);
    }
    return elements;
}

Rectangle2D TextUnderline::computeBounds(std::span<const TextQuad2D> regions) const
{
    Rectangle2D bounds;
    for (const TextQuad2D& quad : regions)
        bounds = bounds.unite(Polygon2D::createFromLineStroke(quad.point1, quad.point2, thickness).bounds());
    return bounds;
}

std::vector<IVectorElement2D> TextUnderline::draw() const
{
    const auto baseline = [](const TextQuad2D& quad) { return Line2D(quad.point1, quad.point2); };
    return {createLines(regions, baseline, thickness, color, matrix)};
}

std::vector<IVectorElement2D> TextStrikeout::draw() const
{
    const auto middle = [](const TextQuad2D& quad) {
        return Line2D((quad.point1 + quad.point4) / 2, (quad.point2 + quad.point3) / 2);
    };
    return {createLines(regions, middle, thickness, color, matrix)};
}

Rectangle2D TextSquiggles::computeBounds(std::span<const TextQuad2D> regions) const
{
    return ITextBasedGraphic::computeBounds(regions).unite(createWaves(regions).computeBounds());
}

std::vector<IVectorElement2D> TextSquiggles::draw() const
{
    return {createWaves(regions)};
}

Path2D TextSquiggles::createWaves(std::span<const TextQuad2D> regions) const
{
    Path2D path;
    path.strokeThickness = thickness;
    path.stroke = color;
    path.transform = matrix;
    for (const TextQuad2D& quad : regions) {
        const Line2D baseline(quad.point1, quad.point2);
        const bool isForward = quad.isOpposing(selectionLine, regions.size() == 1);
        if (baseline.length() >= minWaveLength)
            path.data.figures.push_back(createWave(isForward ? baseline : baseline.reverse()));
    }
    return path;
}

PathFigure2D TextSquiggles::createWave(const Line2D& line) const
{
    Guard::isPositive(period, "period");
    const double length = line.asVector().length();
    const double periodCount = std::min(length / period, maxPeriodCount);
    // The peaks are half a period apart. The first one is before the start of the line, the last one after its end.
    const double interval = 0.5 / (autoFit ? wholeOrHalf(periodCount) : periodCount);
    const Point2D normal = line.asVector().normal2() / length;
    const Point2D handle = line.asVector() * (interval * roundness);
    const auto peak = [&](int index) {
        const bool isUp = (index % 2 == 1) != flip;
        return line.point1 + line.asVector() * ((index - 0.5) * interval) + normal * (isUp ? amplitude : -amplitude);
    };

    PathFigure2D figure;
    for (int i = 0; (i - 0.5) * interval < 1; ++i) {
        Curve2D curve{peak(i), peak(i) + handle, peak(i + 1) - handle, peak(i + 1)};
        if (i == 0) {
            curve = curve.slice(line.point1, line.point1 + normal).back();
            figure.startPoint = curve.start;
        }
        if ((i + 0.5) * interval > 1)
            curve = curve.slice(line.point2, line.point2 + normal).front();
        figure.appendBezier(curve.end, curve.control1, curve.control2);
    }
    return figure;
}

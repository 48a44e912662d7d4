#include <geometry/PaperPatterns.h>

namespace {

UFloat pointsFromMillimeters(double value)
{
    return static_cast<float>(Length::fromMillimeters(value).asPostScriptPoints());
}

template <class Pattern> Pattern createPattern(const Rectangle2D& bounds, Length spacing)
{
    Pattern pattern;
    pattern.bounds = bounds;
    pattern.matrix = Matrix2D::createFlipY(bounds.center());
    pattern.spacing = spacing.asPostScriptPoints();
    return pattern;
}

Path2D createPath(UFloat thickness, ColorComponents color, const Matrix2D& matrix)
{
    Path2D path;
    path.strokeThickness = thickness;
    path.stroke = color;
    path.transform = matrix;
    return path;
}

Path2D createGrid(
    const Rectangle2D& bounds, double spacing, UFloat thickness, ColorComponents color, const Matrix2D& matrix)
{
    Path2D path = createPath(thickness, color, matrix);
    path.data.fillRule = FillRule2D::Nonzero;
    path.data.addHorizontalLines(bounds, spacing);
    path.data.addVerticalLines(bounds, spacing);
    return path;
}

} // namespace

RuledPaper RuledPaper::createForPage(RuledPaperType type, const Rectangle2D& bounds)
{
    struct Ruling {
        double spacingInMillimeters;
        double margin;
        quint32 skipCount;
    };
    const double leftMargin = Length::fromMillimeters(32).asPostScriptPoints();
    const double middle = bounds.width() / 2;
    const Ruling rulings[] = {
        {7.1, leftMargin, 3}, // College
        {6.4, 0, 3}, // Narrow
        {8.7, leftMargin, 3}, // Legal
        {8.7, middle, 0}, // Gregg
        {12.7, middle, 0}, // Pitman
    };
    const auto index = static_cast<std::size_t>(type);
    Guard::isInRange(index < std::size(rulings), "type", QStringLiteral("There is no such ruled paper."));

    const Ruling& ruling = rulings[index];
    auto paper = createPattern<RuledPaper>(bounds, Length::fromMillimeters(ruling.spacingInMillimeters));
    paper.margin = ruling.margin;
    paper.skipCount = ruling.skipCount;
    paper.thickness = pointsFromMillimeters(0.2);
    paper.ruleColor = ColorPalette::notebookRule;
    paper.marginColor = ColorPalette::red;
    return paper;
}

std::vector<IVectorElement2D> RuledPaper::draw() const
{
    Path2D rules = createPath(thickness, ruleColor, matrix);
    // If the page is too short for the first rule, it gets no rules.
    const double start = std::min(bounds.minY() + skipCount * spacing, bounds.maxY());
    rules.data.addHorizontalLines(bounds.withMinY(start), spacing);
    if (std::abs(margin) <= 1e-06)
        return {rules};

    Path2D marginLine = createPath(thickness, marginColor, {});
    const double x = bounds.minX() + margin;
    marginLine.data.figures.push_back(
        PathFigure2D::createLine(Line2D::createVertical(x, bounds.minY(), bounds.maxY())));
    return {rules, marginLine};
}

GraphPaper GraphPaper::createForPage(const Rectangle2D& bounds, Length spacing)
{
    auto paper = createPattern<GraphPaper>(bounds, spacing);
    paper.thickness = pointsFromMillimeters(0.2);
    paper.color = ColorPalette::notebookRule;
    return paper;
}

std::vector<IVectorElement2D> GraphPaper::draw() const
{
    return {createGrid(bounds, spacing, thickness, color, matrix)};
}

QuadrillePaper QuadrillePaper::createForPage(const Rectangle2D& bounds, Length spacing)
{
    auto paper = createPattern<QuadrillePaper>(bounds, spacing);
    paper.majorCount = 5;
    paper.thicknessMinor = pointsFromMillimeters(0.2);
    paper.thicknessMajor = pointsFromMillimeters(0.5);
    paper.color = ColorPalette::notebookRule;
    return paper;
}

std::vector<IVectorElement2D> QuadrillePaper::draw() const
{
    return {createGrid(bounds, spacing, thicknessMinor, color, matrix),
        createGrid(bounds, majorCount * spacing, thicknessMajor, color, matrix)};
}

IsometricGridPaper IsometricGridPaper::createForPage(const Rectangle2D& bounds, Length spacing)
{
    auto paper = createPattern<IsometricGridPaper>(bounds, spacing);
    paper.thickness = pointsFromMillimeters(0.2);
    paper.color = ColorPalette::notebookRule;
    return paper;
}

std::vector<IVectorElement2D> IsometricGridPaper::draw() const
{
    Path2D path = createPath(thickness, color, matrix);
    path.data.addVerticalLines(bounds, spacing);
    addSlantedLines(path.data);
    return {path};
}

void IsometricGridPaper::addSlantedLines(PathGeometry2D& geometry) const
{
    const double slope = std::tan(angle.radians);
    Guard::isNotNegative(slope, "angle");
    if (slope == 0)
        return;

    const double step = 2 * slope * spacing;
    const double rise = slope * bounds.width();
    const auto addClipped = [&](const Point2D& low, const Point2D& high) {
        const auto at = [&](double y) { return low.interpolate(high, (y - low.y) / rise).withY(y); };
        if (low.y < bounds.maxY() && high.y > bounds.minY())
            geometry.figures.push_back(PathFigure2D::createLine(
                {low.y < bounds.minY() ? at(bounds.minY()) : low, high.y > bounds.maxY() ? at(bounds.maxY()) : high}));
    };

    // Both sets of slanted lines cross the left edge at the same heights. The first height may be below the page,
    // because a rising line that starts there still reaches the page.
    const double first = bounds.minY() - std::floor(rise / step) * step;
    for (int i = 0; i < PathGeometry2D::maxLineCount && first + i * step <= bounds.maxY() + rise; ++i) {
        const double y = first + i * step;
        addClipped({bounds.minX(), y}, {bounds.maxX(), y + rise});
        addClipped({bounds.maxX(), y - rise}, {bounds.minX(), y});
    }
}

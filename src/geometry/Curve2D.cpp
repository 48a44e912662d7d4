#include <geometry/Curve2D.h>

#include <geometry/Line2D.h>

namespace {

// One coordinate of a curve as a polynomial: a + b·t + c·t² + d·t³.
struct Cubic {
    double a;
    double b;
    double c;
    double d;

    Cubic(double start, double control1, double control2, double end)
        : a(start), b(3 * (control1 - start)), c(3 * (start - 2 * control1 + control2)),
          d(end - start + 3 * (control1 - control2))
    {
    }

    double value(double t) const { return ((d * t + c) * t + b) * t + a; }
    double slope(double t) const { return (3 * d * t + 2 * c) * t + b; }
};

// Roots of a + b·t + c·t². Missing roots are infinite or NaN.
std::array<double, 2> quadraticRoots(double a, double b, double c)
{
    // Avoids the loss of precision in the usual formula, which may subtract almost equal numbers.
    const double q = -(b + std::copysign(std::sqrt(b * b - 4 * a * c), b)) / 2;
    return {q / c, a / q};
}

std::array<double, 3> cubicRoots(const Cubic& cubic)
{
    constexpr double none = std::numeric_limits<double>::quiet_NaN();
    // If the coefficient of t³ is this small, the polynomial is treated as quadratic, because dividing by the
    // coefficient would lose precision.
    if (std::abs(cubic.d) <= 1e-6 * (std::abs(cubic.a) + std::abs(cubic.b) + std::abs(cubic.c))) {
        const auto roots = quadraticRoots(cubic.a, cubic.b, cubic.c);
        return {roots[0], roots[1], none};
    }

    const double a = cubic.c / cubic.d;
    const double b = cubic.b / cubic.d;
    const double c = cubic.a / cubic.d;
    const double p = (3 * b - a * a) / 9;
    const double q = (2 * a * a * a - 9 * a * b + 27 * c) / 54;
    const double discriminant = p * p * p + q * q;
    if (discriminant > 0) {
        const double root = std::sqrt(discriminant);
        return {std::cbrt(root - q) - std::cbrt(root + q) - a / 3, none, none};
    }

    const double r = std::sqrt(-p);
    const double phi = r > 0 ? std::acos(std::clamp(-q / (r * r * r), -1.0, 1.0)) : 0;
    const auto root = [&](int turn) { return 2 * r * std::cos((phi + turn * Angle::tao) / 3) - a / 3; };
    return {root(0), root(1), root(2)};
}

// One step of Newton's method, which reduces the rounding errors of the closed-form solutions.
double refined(const Cubic& cubic, double root)
{
    const double better = root - cubic.value(root) / cubic.slope(root);
    return std::abs(cubic.value(better)) < std::abs(cubic.value(root)) ? better : root;
}

} // namespace

Curve2D Curve2D::fromQuadratic(const Point2D& start, const Point2D& control, const Point2D& end)
{
    return {start, start.interpolate(control, 2.0 / 3), end.interpolate(control, 2.0 / 3), end};
}

Point2D Curve2D::interpolate(double percentage) const
{
    Guard::isBetween(percentage, 0.0, 1.0, "percentage");
    const double rest = 1 - percentage;
    return start * (rest * rest * rest) + control1 * (3 * rest * rest * percentage)
        + control2 * (3 * rest * percentage * percentage) + end * (percentage * percentage * percentage);
}

Curve2D Curve2D::transform(const Matrix2D& matrix) const
{
    return {start.transform(matrix), control1.transform(matrix), control2.transform(matrix), end.transform(matrix)};
}

double Curve2D::area() const
{
    // The area is 1.2 times that of the polygon `start`, `middle1`, `middle2`, `end`. The sum of the strips is twice
    // the area of this polygon.
    const Point2D middle1 = (start + control1) / 2;
    const Point2D middle2 = (control2 + end) / 2;
    const auto strip = [](const Point2D& from, const Point2D& to) { return (to.y + from.y) * (from.x - to.x); };
    return 0.6 * (strip(start, middle1) + strip(middle1, middle2) + strip(middle2, end) + strip(end, start));
}

RotationDirection Curve2D::direction() const
{
    return area() < 0 ? RotationDirection::CounterClockwise : RotationDirection::Clockwise;
}

Rectangle2D Curve2D::computeBounds() const
{
    const Rectangle2D bounds(start, end);
    if (bounds.contains(control1) && bounds.contains(control2))
        return bounds;

    // Does not use `unite`, because a loop may start and end at the origin, and `unite` treats such bounds as empty.
    Point2D min = bounds.bottomLeft();
    Point2D max = bounds.topRight();
    const Cubic x(start.x, control1.x, control2.x, end.x);
    const Cubic y(start.y, control1.y, control2.y, end.y);
    for (const Cubic& cubic : {x, y})
        for (const double t : quadraticRoots(cubic.b, 2 * cubic.c, 3 * cubic.d))
            if (t > 0 && t < 1) {
                min = Point2D::min(min, interpolate(t));
                max = Point2D::max(max, interpolate(t));
            }
    return {min, max};
}

std::array<Point2D, 10> Curve2D::hull(double ratio) const
{
    const Point2D a = start.interpolate(control1, ratio);
    const Point2D b = control1.interpolate(control2, ratio);
    const Point2D c = control2.interpolate(end, ratio);
    const Point2D ab = a.interpolate(b, ratio);
    const Point2D bc = b.interpolate(c, ratio);
    return {start, control1, control2, end, a, b, c, ab, bc, ab.interpolate(bc, ratio)};
}

std::optional<std::pair<Curve2D, Curve2D>> Curve2D::split(const Curve2D& curve, double ratio)
{
    Guard::isBetween(ratio, 0.0, 1.0, "ratio");
    constexpr double tolerance = 1e-05;
    if (ratio <= tolerance || ratio >= 1 - tolerance)
        return std::nullopt;
    const auto h = curve.hull(ratio);
    return std::pair{Curve2D{h[0], h[4], h[7], h[9]}, Curve2D{h[9], h[8], h[6], h[3]}};
}

std::vector<Curve2D> Curve2D::split(std::vector<double> ratios) const
{
    std::ranges::sort(ratios);
    std::vector<Curve2D> pieces;
    Curve2D rest = *this;
    double previous = 0;
    for (const double ratio : ratios) {
        const auto halves = split(rest, (ratio - previous) / (1 - previous));
        if (!halves)
            continue;
        pieces.push_back(halves->first);
        rest = halves->second;
        previous = ratio;
    }
    pieces.push_back(rest);
    return pieces;
}

std::vector<double> Curve2D::roots() const
{
    return findCubicPolynomialRoots(start.y, control1.y, control2.y, end.y);
}

std::vector<double> Curve2D::intersect(const Point2D& start, const Point2D& end, bool isInfinite) const
{
    const Line2D line(start, end);
    const Matrix2D onXAxis = Matrix2D::createTranslation(-start) * Matrix2D::createRotation(-line.angle());
    const Curve2D aligned = transform(onXAxis);
    std::vector<double> crossings = aligned.roots();
    std::ranges::sort(crossings);
    if (!isInfinite)
        std::erase_if(crossings, [&](double t) {
            const double x = aligned.interpolate(t).x;
            return x < 0 || x > line.length();
        });
    return crossings;
}

std::vector<Curve2D> Curve2D::slice(const Point2D& start, const Point2D& end, bool isInfinite) const
{
    return split(intersect(start, end, isInfinite));
}

std::vector<double> Curve2D::findCubicPolynomialRoots(
    double coefficientA, double coefficientB, double coefficientC, double coefficientD)
{
    const Cubic cubic(coefficientA, coefficientB, coefficientC, coefficientD);
    // Includes crossings at the ends of the curve, which rounding errors may place outside of it.
    constexpr double tolerance = 1e-9;
    std::vector<double> roots;
    for (const double root : cubicRoots(cubic)) {
        if (!(root >= -tolerance && root <= 1 + tolerance))
            continue;
        const double ratio = std::clamp(refined(cubic, root), 0.0, 1.0);
        if (std::ranges::find(roots, ratio) == roots.end())
            roots.push_back(ratio);
    }
    return roots;
}

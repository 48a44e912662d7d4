#include <radial/dial/RadialDialGuide.h>

#include <cmath>
#include <QPainter>

namespace {

constexpr double minMajorDistance = 100;
constexpr double maxMajorDistance = 400;
constexpr int minorTicksPerGroup = 10;

// From one label to the next; 0 for a scale that cannot be drawn.
double distanceBetweenMajorTicks(double pixelsPerUnit)
{
    if (!std::isfinite(pixelsPerUnit) || pixelsPerUnit <= 0)
        return 0;
    double distance = pixelsPerUnit * minorTicksPerGroup;
    while (distance < minMajorDistance)
        distance *= 2;
    while (distance > maxMajorDistance)
        distance /= 2;
    return distance;
}

double heightOf(int tick)
{
    if (tick % minorTicksPerGroup == 0)
        return 18;
    return tick % (minorTicksPerGroup / 2) == 0 ? 10 : 5;
}

} // namespace

RadialDialGuide::RadialDialGuide(QQuickItem* parent) : QQuickPaintedItem(parent)
{
    setAntialiasing(true);
    connect(this, &RadialDialGuide::lookChanged, this, [this] { update(); });
}

void RadialDialGuide::setMeasure(PageMeasure* measure)
{
    if (_measure)
        disconnect(_measure, nullptr, this, nullptr);
    _measure = measure;
    connect(measure, &PageMeasure::changed, this, [this] { update(); });
    Q_EMIT lookChanged();
}

std::vector<RadialDialGuide::Tick> RadialDialGuide::ticks(
    double length, const PageCalibration& calibration, double viewspaceScaleFactor)
{
    const double major = distanceBetweenMajorTicks(calibration.postScriptPointsPerUnit() * viewspaceScaleFactor);
    const int groups = major > 0 ? static_cast<int>(std::ceil(length / major)) : 0;
    std::vector<Tick> ticks;
    if (groups < 2)
        return ticks;
    for (int i = 0; i <= (groups - 1) * minorTicksPerGroup; ++i) {
        const double x = i * major / minorTicksPerGroup;
        const bool isLabelled = i % minorTicksPerGroup == 0;
        ticks.push_back({x, heightOf(i), isLabelled ? calibration.getString(x / viewspaceScaleFactor) : QString()});
    }
    return ticks;
}

void RadialDialGuide::paint(QPainter* painter)
{
    constexpr double edge = 2;
    painter->fillRect(QRectF(_start, 0, width() - _start, height()), _body);
    painter->fillRect(QRectF(0, 0, width(), edge), _ink);
    QFont font(QStringLiteral("Inter"));
    font.setPixelSize(11);
    font.setWeight(QFont::Medium);
    painter->setFont(font);
    painter->setPen(QPen(_ink, 1));
    for (const Tick& tick : ticks(width(), _measure->pageCalibration(), _measure->viewspaceScaleFactor())) {
        if (tick.x < _start)
            continue;
        painter->drawLine(QPointF(tick.x, edge), QPointF(tick.x, edge + tick.height));
        const QRectF place(tick.x - 50, edge + tick.height + 3, 100, 16);
        painter->drawText(place, Qt::AlignHCenter | Qt::AlignTop, tick.label);
    }
}

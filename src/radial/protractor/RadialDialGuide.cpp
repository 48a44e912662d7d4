#include <radial/protractor/RadialDialGuide.h>

#include <cmath>
#include <QPainter>
#include <QQuickWindow>
#include <QSGImageNode>

namespace {

constexpr double minMajorDistance = 100;
constexpr double maxMajorDistance = 400;
constexpr int minorTicksPerGroup = 10;
constexpr double margin = 2; // transparent margin above and below, which gives a rotated ruler smooth edges

// Returns the distance in pixels between two ticks with a label, or 0 if the scale is invalid.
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

RadialDialGuide::RadialDialGuide(QQuickItem* parent) : QQuickItem(parent)
{
    setFlag(ItemHasContents);
    connect(this, &RadialDialGuide::appearanceChanged, this, &RadialDialGuide::redraw);
}

void RadialDialGuide::setMeasure(PageMeasure* measure)
{
    if (_measure)
        disconnect(_measure, nullptr, this, nullptr);
    _measure = measure;
    connect(measure, &PageMeasure::changed, this, &RadialDialGuide::redraw);
    Q_EMIT appearanceChanged();
}

void RadialDialGuide::redraw()
{
    _isDrawn = false;
    update();
}

void RadialDialGuide::geometryChange(const QRectF& now, const QRectF& old)
{
    QQuickItem::geometryChange(now, old);
    if (now.size() != old.size())
        redraw();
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

// Draws the ruler with an image node, because Qt's software renderer rotates a QQuickPaintedItem without smoothing,
// which makes the numbers illegible.
QSGNode* RadialDialGuide::updatePaintNode(QSGNode* old, UpdatePaintNodeData*)
{
    auto* node = static_cast<QSGImageNode*>(old);
    if (!node) {
        node = window()->createImageNode();
        node->setOwnsTexture(true);
        node->setFiltering(QSGTexture::Linear);
        _isDrawn = false;
    }
    if (!std::exchange(_isDrawn, true)) {
        node->setTexture(window()->createTextureFromImage(picture(window()->effectiveDevicePixelRatio())));
        node->setRect(boundingRect().adjusted(0, -margin, 0, margin));
    }
    return node;
}

QImage RadialDialGuide::picture(double pixelRatio) const
{
    const QSizeF size(width(), height() + 2 * margin);
    QImage image((size * pixelRatio).toSize(), QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(pixelRatio);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(0, margin);

    constexpr double line = 1; // half the thickness of the line along the upper edge
    QColor faint = _ink;
    faint.setAlphaF(0.3F);
    painter.fillRect(QRectF(_start, -line, width() - _start, height() + line), _body);
    painter.fillRect(QRectF(_start, height() - line, width() - _start, line), faint);
    painter.fillRect(QRectF(0, -line, width(), 2 * line), _ink);
    QFont font(QStringLiteral("Inter"));
    font.setPixelSize(11);
    font.setWeight(QFont::Medium);
    painter.setFont(font);
    painter.setPen(QPen(_ink, 1));
    for (const Tick& tick : ticks(width(), _measure->pageCalibration(), _measure->viewspaceScaleFactor())) {
        if (tick.x < _start)
            continue;
        painter.drawLine(QPointF(tick.x, line), QPointF(tick.x, line + tick.height));
        const QRectF place(tick.x - 50, line + tick.height + 3, 100, 16);
        painter.drawText(place, Qt::AlignHCenter | Qt::AlignTop, tick.label);
    }
    return image;
}

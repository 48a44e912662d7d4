#include <drawing/Conversions.h>
#include <drawing/InkBlending.h>
#include <toolkit/InkInput.h>

#include <QQuickWindow>
#include <QSGImageNode>

InkInput::InkInput(QQuickItem* parent) : QQuickItem(parent)
{
    setFlag(ItemHasContents);
    setKeepMouseGrab(true); // otherwise a Flickable around this item would scroll
    setKeepTouchGrab(true);
    _capture.usePrecision = true;
    _subscriptions.push_back(_capture.started.subscribe([this](const PointerInput& press) { start(press); }));
    _subscriptions.push_back(_capture.pointsAdded.subscribe([this](auto samples) { add(samples); }));
    _subscriptions.push_back(_capture.ended.subscribe([this](const PointerInput&) { finish(); }));
    _subscriptions.push_back(_capture.canceled.subscribe([this] { cancelStroke(); }));
}

void InkInput::setData(const PathGeometry2D& data)
{
    if (_data == data)
        return;
    _data = data;
    redraw();
    Q_EMIT dataChanged();
}

void InkInput::setColor(const QColor& color)
{
    if (_color == color)
        return;
    _color = color;
    redraw();
    Q_EMIT colorChanged();
}

void InkInput::start(const PointerInput& press)
{
    constexpr float pieceOverlap = 2;
    _isTouch = press.type == PointerType::Touch;
    _ink = {};
    _ink.strokeThickness = static_cast<float>(_strokeThickness);
    _ink.overlap = pieceOverlap;
    paintPiece(_stroke.emplace_back(_ink.start(press)));
    if (!std::exchange(_isEditing, true))
        Q_EMIT isEditingChanged();
}

void InkInput::add(std::span<const PointerInput> samples)
{
    if (_ink.isDrawing())
        paintPiece(_stroke.emplace_back(_ink.apply(samples)));
}

void InkInput::finish()
{
    if (!_ink.isDrawing())
        return;
    constexpr double tolerance = 0.1;
    PathGeometry2D drawing = _data;
    drawing.fillRule = FillRule2D::Nonzero;
    for (const PathFigure2D& figure : toPortable(_ink.end()).reduce(tolerance).figures)
        drawing.figures.push_back(figure);
    _stroke.clear();
    Q_EMIT edited(drawing);
    redraw(); // removes the stroke from the screen if the receiver of `edited` has not added it to `data`
}

// Keeps the stroke when its pointer is lost, unless the stroke may come from the palm, which touches the screen before
// the pen does.
void InkInput::cancelStroke()
{
    if (!_isTouch || _capture.isInterrupted())
        return finish();
    _ink = {};
    _stroke.clear();
    redraw();
}

void InkInput::redraw()
{
    if (!window())
        return;
    const double scale = window()->effectiveDevicePixelRatio();
    _surface = QImage((size() * scale).toSize(), QImage::Format_ARGB32_Premultiplied);
    _surface.setDevicePixelRatio(scale);
    _surface.fill(Qt::transparent);
    if (!_surface.isNull()) {
        QPainter painter(&_surface);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.fillPath(toQt(_data), _color);
    }
    for (const QPainterPath& piece : _stroke)
        paintPiece(piece);
    update();
}

void InkInput::paintPiece(const QPainterPath& piece)
{
    const double scale = _surface.devicePixelRatio();
    const QRectF bounds = piece.controlPointRect();
    const QRect pixels = QRectF(bounds.topLeft() * scale, bounds.size() * scale).toAlignedRect() & _surface.rect();
    if (pixels.isEmpty())
        return;
    QImage ink(pixels.size(), _surface.format());
    ink.fill(Qt::transparent);
    QPainter painter(&ink);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(-pixels.topLeft());
    painter.scale(scale, scale);
    painter.fillPath(piece, _color);
    painter.end();
    blendInk(ink, _surface, pixels.topLeft());
    update();
}

void InkInput::itemChange(ItemChange change, const ItemChangeData& data)
{
    QQuickItem::itemChange(change, data);
    if (change == ItemSceneChange || change == ItemDevicePixelRatioHasChanged)
        redraw();
}

void InkInput::geometryChange(const QRectF& now, const QRectF& before)
{
    QQuickItem::geometryChange(now, before);
    if (now.size() != before.size())
        redraw();
}

QSGNode* InkInput::updatePaintNode(QSGNode* old, UpdatePaintNodeData*)
{
    auto* node = static_cast<QSGImageNode*>(old);
    if (_surface.isNull()) {
        delete node;
        return nullptr;
    }
    if (!node) {
        node = window()->createImageNode();
        node->setOwnsTexture(true);
    }
    node->setTexture(window()->createTextureFromImage(_surface));
    node->setRect(boundingRect());
    return node;
}

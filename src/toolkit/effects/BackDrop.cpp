#include <toolkit/effects/BackDrop.h>
#include <toolkit/effects/Blur.h>

#include <QPainter>
#include <QQuickWindow>
#include <QRandomGenerator>
#include <QSGImageNode>

using namespace std::chrono_literals;

namespace {

constexpr auto grabInterval = 100ms;
constexpr int shrinking = 4; // factor by which the source is scaled down; makes blurring 16 times as fast
constexpr int grainSize = 256;

void saturate(QImage& picture)
{
    constexpr double strength = 1.75;
    for (int y = 0; y < picture.height(); ++y) {
        auto* const row = reinterpret_cast<QRgb*>(picture.scanLine(y));
        for (int x = 0; x < picture.width(); ++x) {
            const QRgb pixel = row[x];
            const double gray = 0.213 * qRed(pixel) + 0.715 * qGreen(pixel) + 0.072 * qBlue(pixel);
            const auto stronger = [&](int part) { return std::clamp(int(gray + strength * (part - gray)), 0, 255); };
            row[x] = qRgb(stronger(qRed(pixel)), stronger(qGreen(pixel)), stronger(qBlue(pixel)));
        }
    }
}

// Returns a tile with random noise that brightens the pixels slightly. It can be repeated without visible seams,
// because its pixels are independent of each other.
const QImage& grain()
{
    static const QImage picture = [] {
        QRandomGenerator random(1);
        QImage drawn(grainSize, grainSize, QImage::Format_ARGB32_Premultiplied);
        for (int y = 0; y < grainSize; ++y)
            for (int x = 0; x < grainSize; ++x) {
                const int strength = random.bounded(20);
                drawn.setPixel(x, y, qRgba(strength, strength, strength, strength));
            }
        return drawn;
    }();
    return picture;
}

// Draws the blurred image, covered with tiles of noise.
class GlassNode : public QSGTransformNode {
public:
    explicit GlassNode(QQuickWindow& window)
        : _picture(window.createImageNode()), _grain(window.createTextureFromImage(grain()))
    {
        _picture->setOwnsTexture(true);
        _picture->setFiltering(QSGTexture::Linear);
    }

    void setPicture(QQuickWindow& window, const QImage& image)
    {
        _picture->setTexture(window.createTextureFromImage(image));
        if (!_picture->parent())
            appendChildNode(_picture);
    }
    void setSize(QQuickWindow& window, const QSizeF& size)
    {
        _picture->setRect({{}, size});
        if (std::exchange(_size, size) == size)
            return;
        while (lastChild() != _picture) {
            auto* const tile = lastChild();
            removeChildNode(tile);
            delete tile;
        }
        for (double y = 0; y < size.height(); y += grainSize)
            for (double x = 0; x < size.width(); x += grainSize) {
                auto* const tile = window.createImageNode();
                const QSizeF visible(
                    std::min<double>(grainSize, size.width() - x), std::min<double>(grainSize, size.height() - y));
                tile->setTexture(_grain.get());
                tile->setSourceRect({{}, visible});
                tile->setRect({{x, y}, visible});
                appendChildNode(tile);
            }
    }

private:
    QSGImageNode* _picture; // owned by the scene graph
    std::unique_ptr<QSGTexture> _grain;
    QSizeF _size;
};

} // namespace

BackDrop::BackDrop(QQuickItem* parent) : QQuickItem(parent)
{
    setFlag(ItemHasContents);
    _pause.setSingleShot(true);
    _pause.setInterval(grabInterval);
    connect(&_pause, &QTimer::timeout, this, &BackDrop::grabItem);
    connect(this, &BackDrop::appearanceChanged, this, &BackDrop::redraw);
}

void BackDrop::redraw()
{
    _isImageStale = true;
    update();
}

void BackDrop::setSource(QQuickItem* source)
{
    if (source == _source)
        return;
    _source = source;
    _grabbedImage = {};
    update();
    _pause.start(0ms);
    Q_EMIT sourceChanged();
}

void BackDrop::onFrameSwapped()
{
    if (!std::exchange(_isOwnFrame, false) && !_pause.isActive() && isVisible())
        _pause.start(grabInterval);
}

void BackDrop::grabItem()
{
    if (_grab || !isVisible() || !_source || !window() || !window()->isVisible() || _source->width() < 1
        || _source->height() < 1)
        return;
    _grab = _source->grabToImage((_source->size() / shrinking).toSize().expandedTo({1, 1}));
    if (!_grab)
        return;
    _isOwnFrame = true;
    const auto onGrabbed = [this] {
        const QImage grabbed = std::exchange(_grab, nullptr)->image();
        if (!window())
            return;
        QImage opaqueImage(grabbed.size(), QImage::Format_RGB32);
        opaqueImage.fill(window()->color());
        QPainter(&opaqueImage).drawImage(0, 0, grabbed);
        if (opaqueImage == _grabbedImage)
            return;
        _grabbedImage = opaqueImage;
        redraw();
    };
    connect(_grab.get(), &QQuickItemGrabResult::ready, this, onGrabbed, Qt::QueuedConnection);
}

QImage BackDrop::frosted() const
{
    // Blurs the whole source, so that colors from outside of this item's area affect its edges.
    QImage picture = blurred(_grabbedImage, _blurAmount / shrinking);
    const QRectF place = mapRectToItem(_source, boundingRect());
    const QSizeF scale(_grabbedImage.width() / _source->width(), _grabbedImage.height() / _source->height());
    const QRectF part(place.x() * scale.width(), place.y() * scale.height(), place.width() * scale.width(),
        place.height() * scale.height());
    picture = picture.copy(part.toAlignedRect() & picture.rect()); // pixels outside of the image would be black
    QPainter painter(&picture);
    painter.setCompositionMode(QPainter::CompositionMode_SoftLight);
    painter.fillRect(picture.rect(), _tintColor);
    painter.end();
    saturate(picture);
    return picture;
}

void BackDrop::itemChange(ItemChange change, const ItemChangeData& data)
{
    QQuickItem::itemChange(change, data);
    if (change == ItemSceneChange && data.window) {
        connect(data.window, &QQuickWindow::frameSwapped, this, &BackDrop::onFrameSwapped, Qt::UniqueConnection);
        _pause.start(0ms);
    } else if (change == ItemVisibleHasChanged && data.boolValue) {
        _pause.start(0ms);
    }
}

void BackDrop::geometryChange(const QRectF& now, const QRectF& before)
{
    QQuickItem::geometryChange(now, before);
    redraw();
}

QSGNode* BackDrop::updatePaintNode(QSGNode* old, UpdatePaintNodeData*)
{
    auto* node = static_cast<GlassNode*>(old);
    if (_grabbedImage.isNull() || !_source || width() <= 0 || height() <= 0) {
        delete node;
        return nullptr;
    }
    if (!node) {
        node = new GlassNode(*window());
        _isImageStale = true;
    }
    if (std::exchange(_isImageStale, false))
        node->setPicture(*window(), frosted());
    node->setSize(*window(), size());
    return node;
}

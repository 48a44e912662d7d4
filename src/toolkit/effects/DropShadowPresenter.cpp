#include <toolkit/effects/Blur.h>
#include <toolkit/effects/DropShadowPresenter.h>

#include <QPainter>
#include <QQuickWindow>
#include <QSGImageNode>
#include <span>

namespace {

// Returns how far the shadow extends beyond the content.
int marginOf(double radius)
{
    return static_cast<int>(std::ceil(2 * radius));
}

// Returns the alpha channel of a grabbed image. Qt's software renderer does not provide one. In that case, the
// brightness is used: the brightest pixels count as opaque, and black ones as transparent.
QImage maskOf(const QImage& image)
{
    if (image.hasAlphaChannel())
        return image.convertToFormat(QImage::Format_Alpha8);
    QImage mask(image.size(), QImage::Format_Alpha8);
    int brightest = 1;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x) {
            const QRgb pixel = image.pixel(x, y);
            const int brightness = std::max({qRed(pixel), qGreen(pixel), qBlue(pixel)});
            mask.scanLine(y)[x] = uchar(brightness);
            brightest = std::max(brightest, brightness);
        }
    for (int y = 0; y < mask.height(); ++y)
        std::ranges::transform(std::span(mask.scanLine(y), std::size_t(mask.width())), mask.scanLine(y),
            [=](uchar brightness) { return uchar(brightness * 255 / brightest); });
    return mask;
}

QImage shadowOf(const QImage& image, double radius, QColor color, double opacity)
{
    const int margin = marginOf(radius);
    QImage mask(image.size() + 2 * QSize(margin, margin), QImage::Format_Alpha8);
    mask.fill(0);
    for (int y = 0; y < image.height(); ++y)
        std::copy_n(image.constScanLine(y), image.width(), mask.scanLine(y + margin) + margin);
    mask = blurred(std::move(mask), radius / 2);

    color.setAlphaF(color.alphaF() * float(std::clamp(opacity, 0.0, 1.0)));
    QImage shadow(mask.size(), QImage::Format_ARGB32_Premultiplied);
    shadow.fill(color);
    QPainter painter(&shadow);
    painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    painter.drawImage(0, 0, mask);
    return shadow;
}

} // namespace

DropShadowPresenter::DropShadowPresenter(QQuickItem* parent) : QQuickItem(parent)
{
    setFlag(ItemHasContents);
    connect(this, &DropShadowPresenter::shadowChanged, this, &DropShadowPresenter::redraw);
}

void DropShadowPresenter::redraw()
{
    _isShadowStale = true;
    update();
}

void DropShadowPresenter::setContent(QQuickItem* content)
{
    if (content == _content)
        return;
    if (_content) {
        _content->disconnect(this);
        _content->setParentItem(nullptr);
    }
    _content = content;
    if (content) {
        content->setParentItem(this);
        const auto updateSize = [this, content] { setImplicitSize(content->width(), content->height()); };
        connect(content, &QQuickItem::widthChanged, this, updateSize);
        connect(content, &QQuickItem::heightChanged, this, updateSize);
        updateSize();
    }
    scheduleGrab();
    Q_EMIT contentChanged();
}

// Detects changes of the appearance of any kind of item, by connecting to the change signals of all properties of the
// item and its descendants.
void DropShadowPresenter::watch(const QQuickItem& item)
{
    static const auto slot = staticMetaObject.method(staticMetaObject.indexOfSlot("scheduleGrab()"));
    const auto& type = *item.metaObject();
    for (int i = 0; i < type.propertyCount(); ++i)
        if (type.property(i).hasNotifySignal())
            connect(&item, type.property(i).notifySignal(), this, slot, Qt::UniqueConnection);
    for (const auto* child : item.childItems())
        watch(*child);
}

void DropShadowPresenter::scheduleGrab()
{
    _isOutdated = true;
    if (!std::exchange(_isGrabScheduled, true))
        QMetaObject::invokeMethod(this, &DropShadowPresenter::grabItem, Qt::QueuedConnection);
}

void DropShadowPresenter::grabItem()
{
    _isGrabScheduled = false;
    if (_grab || !_isOutdated)
        return;
    _isOutdated = false;
    if (_content)
        watch(*_content);
    const bool canBeSeen =
        _content && window() && window()->isVisible() && _content->width() >= 1 && _content->height() >= 1;
    _grab = canBeSeen ? _content->grabToImage(_content->size().toSize()) : nullptr;
    if (!_grab) {
        _grabbedImage = {};
        return redraw();
    }
    const auto onGrabbed = [this] {
        _grabbedImage = maskOf(std::exchange(_grab, nullptr)->image());
        redraw();
        grabItem();
    };
    connect(_grab.get(), &QQuickItemGrabResult::ready, this, onGrabbed, Qt::QueuedConnection);
}

void DropShadowPresenter::itemChange(ItemChange change, const ItemChangeData& data)
{
    QQuickItem::itemChange(change, data);
    if (change != ItemSceneChange || !data.window)
        return;
    connect(data.window, &QWindow::visibleChanged, this, &DropShadowPresenter::scheduleGrab, Qt::UniqueConnection);
    scheduleGrab();
}

QSGNode* DropShadowPresenter::updatePaintNode(QSGNode* old, UpdatePaintNodeData*)
{
    auto* node = static_cast<QSGImageNode*>(old);
    if (_grabbedImage.isNull()) {
        delete node;
        return nullptr;
    }
    if (!node) {
        node = window()->createImageNode();
        node->setOwnsTexture(true);
        node->setFiltering(QSGTexture::Linear);
        _isShadowStale = true;
    }
    if (std::exchange(_isShadowStale, false))
        node->setTexture(window()->createTextureFromImage(shadowOf(_grabbedImage, _radius, _color, _opacity)));
    const double margin = marginOf(_radius);
    node->setRect(
        QRectF(QPointF(_offsetX, _offsetY), QSizeF(_grabbedImage.size())).adjusted(-margin, -margin, margin, margin));
    return node;
}

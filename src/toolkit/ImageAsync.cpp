#include <framework/Delay.h>
#include <framework/Logger.h>
#include <toolkit/ImageAsync.h>

#include <cmath>
#include <QBuffer>
#include <QImageReader>
#include <QQuickWindow>
#include <QSGImageNode>

namespace {

constexpr int maxConcurrentImages = 100;

AsyncSemaphore& imageSlots()
{
    static AsyncSemaphore semaphore(maxConcurrentImages);
    return semaphore;
}

// Returns the size of an image within an item, in whole pixels.
QSize scaledSize(QSize imageSize, const QSize& item, ImageAsync::Stretch stretch)
{
    if (stretch == ImageAsync::Fill)
        return item;
    if (stretch != ImageAsync::None)
        imageSize.scale(item, stretch == ImageAsync::Uniform ? Qt::KeepAspectRatio : Qt::KeepAspectRatioByExpanding);
    return imageSize.expandedTo({1, 1});
}

bool isUnscaled(const QQuickItem& item)
{
    const QPointF step = item.mapToScene({1, 0}) - item.mapToScene({0, 0});
    return qFuzzyCompare(std::hypot(step.x(), step.y()), 1);
}

// Decodes a PNG, JPEG or TIFF image. The format is detected here, because Qt would load the plugins of all formats for
// that. Large JPEG images are scaled down while they are decoded, so that the shorter side has `enough` pixels.
QImage readImage(QByteArray file, int enough)
{
    const bool isPhoto = file.startsWith("\xff\xd8");
    QBuffer buffer(&file);
    QImageReader reader(&buffer, isPhoto ? "jpeg" : file.startsWith("\x89PNG") ? "png" : "tiff");
    reader.setAutoDetectImageFormat(false);
    reader.setAutoTransform(true); // applies the orientation from the EXIF data
    const QSize whole = reader.size();
    if (isPhoto && qMin(whole.width(), whole.height()) > enough) // the full size may exceed Qt's allocation limit
        reader.setScaledSize(whole.scaled(enough, enough, Qt::KeepAspectRatioByExpanding));
    return reader.read();
}

// Decodes an image and scales it to the size in which it is shown, because otherwise each frame would scale it again.
// Does not enlarge an image beyond the size of its item, because the parts outside would only use memory.
Task<QImage> decode(QByteArray file, QSize item, ImageAsync::Stretch stretch)
{
    co_await toPool();
    QImage image = readImage(std::move(file), 2 * qMax(item.width(), item.height()));
    const QSize shown = scaledSize(image.size(), item, stretch);
    const QSize largest = image.size().expandedTo(item);
    if (shown != image.size() && shown == shown.boundedTo(largest))
        image = image.scaled(shown, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    image.convertTo(image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
    co_await toUi();
    co_return image;
}

} // namespace

ImageAsync::ImageAsync(QQuickItem* parent) : QQuickItem(parent)
{
    setFlag(ItemHasContents);
}

ImageAsync::~ImageAsync()
{
    _fetching.request_stop();
}

void ImageAsync::setImageHandler(const CreateImageHandler& handler)
{
    _imageHandler = handler;
    Q_EMIT imageHandlerChanged();
    refetch();
}

void ImageAsync::setSubject(QObject* subject)
{
    if (_subject == subject)
        return;
    _subject = subject;
    setImage({});
    Q_EMIT subjectChanged();
    refetch();
}

void ImageAsync::setStretch(Stretch stretch)
{
    if (std::exchange(_stretch, stretch) == stretch)
        return;
    Q_EMIT stretchChanged();
    update();
}

QSize ImageAsync::sizeInPixels() const
{
    return (size() * window()->effectiveDevicePixelRatio()).toSize().expandedTo({1, 1});
}

QSize ImageAsync::requiredSize() const
{
    const bool canBeSeen = isComponentComplete() && window() && _imageHandler && width() > 0 && height() > 0;
    return canBeSeen ? sizeInPixels() : QSize();
}

void ImageAsync::refetch()
{
    _shownSize = _requestedSize = {};
    _fetching.request_stop();
    if (_image.isNull() && !requiredSize().isEmpty())
        setLoadingState(LoadingState::Loading);
    polish();
}

// Requests the image at most once per frame, because a recycled delegate changes its subject, its handler and its size
// one after the other.
void ImageAsync::updatePolish()
{
    if (!isVisible())
        return; // the image is requested when the item becomes visible
    const QSize size = requiredSize();
    if (size == _requestedSize && !size.isEmpty())
        return; // already requested or shown
    _fetching.request_stop();
    _fetching = {};
    _requestedSize = size;
    if (size.isEmpty() && window())
        show({}, {});
    else if (size != _shownSize)
        fetch(size, _fetching.get_token()).forget();
    else if (!_image.isNull())
        setLoadingState(LoadingState::LoadSuccessful);
}

Task<> ImageAsync::fetch(QSize size, std::stop_token token)
{
    const QPointer<ImageAsync> self(this);
    const auto fetchLock = _fetchLock;
    const Stretch stretch = _stretch;
    const bool isFirst = _image.isNull();
    try {
        if (isFirst || _repeatTransitions)
            setLoadingState(LoadingState::Loading);
        if (!isFirst && _updateDelay > 0)
            co_await delay(std::chrono::milliseconds(_updateDelay), token);
        const auto lock = co_await fetchLock->lock(token);
        auto slot = co_await imageSlots().wait(token);
        // Frees the slot as soon as the request is canceled, because a handler that reads from a network mount may
        // block for hours.
        const std::stop_callback leaving(token, [&slot] { slot.release(); });
        const auto handler = self ? _imageHandler : nullptr;
        if (!handler || token.stop_requested())
            co_return;
        const QByteArray file = co_await handler(Dimensions(size.width(), size.height()), token);
        const QImage image = file.isEmpty() ? QImage() : co_await decode(file, size, stretch);
        if (self && !token.stop_requested())
            show(image, size);
    } catch (const CanceledError&) {
        // A newer request has replaced this one.
    } catch (...) {
        Logger::write(std::current_exception(), true);
        if (self && !token.stop_requested())
            show({}, size);
    }
}

void ImageAsync::show(QImage image, QSize size)
{
    _shownSize = size;
    setImage(std::move(image));
    setLoadingState(_image.isNull() ? LoadingState::Empty : LoadingState::LoadSuccessful);
}

void ImageAsync::setImage(QImage image)
{
    if (_image.isNull() && image.isNull())
        return;
    _image = std::move(image);
    _isImageNew = true;
    Q_EMIT pictureChanged();
    update();
}

void ImageAsync::setLoadingState(LoadingState state)
{
    if (std::exchange(_loadingState, state) != state)
        Q_EMIT loadingStateChanged();
}

void ImageAsync::componentComplete()
{
    QQuickItem::componentComplete();
    refetch();
}

void ImageAsync::itemChange(ItemChange change, const ItemChangeData& data)
{
    QQuickItem::itemChange(change, data);
    if (change == ItemSceneChange)
        refetch();
    else if (change == ItemDevicePixelRatioHasChanged || change == ItemVisibleHasChanged)
        polish();
}

void ImageAsync::geometryChange(const QRectF& now, const QRectF& before)
{
    QQuickItem::geometryChange(now, before);
    polish();
    update();
}

QSGNode* ImageAsync::updatePaintNode(QSGNode* old, UpdatePaintNodeData*)
{
    auto* node = static_cast<QSGImageNode*>(old);
    if (_image.isNull()) {
        delete node;
        return nullptr;
    }
    if (!node) {
        node = window()->createImageNode();
        node->setOwnsTexture(true);
        _isImageNew = true;
    }
    if (std::exchange(_isImageNew, false))
        node->setTexture(window()->createTextureFromImage(_image));
    const QRect item(QPoint(), sizeInPixels());
    QRect imageRect(QPoint(), scaledSize(_image.size(), item.size(), _stretch));
    imageRect.moveTopLeft({(item.width() - imageRect.width()) / 2, (item.height() - imageRect.height()) / 2});
    const QRect visible = imageRect & item;
    const double pixelRatio = window()->effectiveDevicePixelRatio();
    const auto toItem = QTransform::fromScale(1 / pixelRatio, 1 / pixelRatio);
    const auto toImage =
        QTransform::fromScale(double(_image.width()) / imageRect.width(), double(_image.height()) / imageRect.height());
    // Whole pixels minus a tiny margin, so that rounding never adds a pixel, which would cover the frame around the
    // image.
    constexpr double margin = 0.01;
    const QRectF shown = QRectF(visible).adjusted(0, 0, -margin, -margin);
    node->setRect(toItem.mapRect(shown));
    // If the item is not aligned to device pixels, linear filtering on a GPU would blur the image.
    const bool isSoftware = window()->rendererInterface()->graphicsApi() == QSGRendererInterface::Software;
    const bool isExact = !isSoftware && imageRect.size() == _image.size() && isUnscaled(*this);
    node->setFiltering(isExact ? QSGTexture::Nearest : QSGTexture::Linear);
    // With nearest filtering, a GPU would round positions halfway between two image pixels inconsistently. The offset
    // avoids such positions.
    const QPointF start = imageRect.topLeft() - (isExact ? QPointF(margin, margin) : QPointF());
    node->setSourceRect(toImage.mapRect(shown.translated(-start)));
    return node;
}

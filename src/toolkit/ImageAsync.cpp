#include <framework/Delay.h>
#include <framework/Logger.h>
#include <toolkit/ImageAsync.h>

#include <QQuickWindow>
#include <QSGImageNode>

namespace {

constexpr int mostPicturesAtOnce = 100;

AsyncSemaphore& places()
{
    static AsyncSemaphore semaphore(mostPicturesAtOnce);
    return semaphore;
}

Task<QImage> decode(QByteArray file)
{
    co_await toPool();
    const QImage image = QImage::fromData(file);
    co_await toUi();
    co_return image;
}

// Where a picture of that size lies in an item: in its middle.
QRectF placeOf(const QSizeF& picture, const QSizeF& item, ImageAsync::Stretch stretch)
{
    QSizeF size = picture;
    if (stretch == ImageAsync::Fill)
        size = item;
    else if (stretch != ImageAsync::None)
        size.scale(item, stretch == ImageAsync::Uniform ? Qt::KeepAspectRatio : Qt::KeepAspectRatioByExpanding);
    const QRectF fitting(QPointF((item.width() - size.width()) / 2, (item.height() - size.height()) / 2), size);
    return fitting.toRect(); // or its edge would cover half a pixel more of what frames it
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
    fetchAnew();
}

void ImageAsync::setSubject(QObject* subject)
{
    if (_subject == subject)
        return;
    _subject = subject;
    setImage({});
    Q_EMIT subjectChanged();
    fetchAnew();
}

void ImageAsync::setStretch(Stretch stretch)
{
    if (std::exchange(_stretch, stretch) == stretch)
        return;
    Q_EMIT stretchChanged();
    update();
}

QSize ImageAsync::wantedSize() const
{
    if (!isComponentComplete() || !window() || !_imageHandler || width() <= 0 || height() <= 0)
        return {};
    return (size() * window()->effectiveDevicePixelRatio()).toSize().expandedTo({1, 1});
}

void ImageAsync::fetchAnew()
{
    _shownSize = _wantedSize = {};
    fetchIfResized();
}

void ImageAsync::fetchIfResized()
{
    const QSize size = wantedSize();
    if (size == _wantedSize && !size.isEmpty())
        return; // on its way, or shown
    _fetching.request_stop();
    _fetching = {};
    _wantedSize = size;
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
    const auto oneAtATime = _oneAtATime;
    const bool isFirst = _image.isNull();
    try {
        if (isFirst || _repeatTransitions)
            setLoadingState(LoadingState::Loading);
        if (!isFirst && _updateDelay > 0)
            co_await delay(std::chrono::milliseconds(_updateDelay), token);
        const auto turn = co_await oneAtATime->lock(token);
        const auto place = co_await places().wait(token);
        const auto handler = self ? _imageHandler : nullptr;
        if (!handler || token.stop_requested())
            co_return;
        const QByteArray file = co_await handler(Dimensions(size.width(), size.height()), token);
        const QImage image = file.isEmpty() ? QImage() : co_await decode(file);
        if (self && !token.stop_requested())
            show(image, size);
    } catch (const CanceledError&) {
        // Somebody wanted something newer.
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
    fetchAnew();
}

void ImageAsync::itemChange(ItemChange change, const ItemChangeData& data)
{
    QQuickItem::itemChange(change, data);
    if (change == ItemSceneChange)
        fetchAnew();
    else if (change == ItemDevicePixelRatioHasChanged)
        fetchIfResized();
}

void ImageAsync::geometryChange(const QRectF& now, const QRectF& before)
{
    QQuickItem::geometryChange(now, before);
    fetchIfResized();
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
        node->setFiltering(QSGTexture::Linear);
        _isImageNew = true;
    }
    if (std::exchange(_isImageNew, false))
        node->setTexture(window()->createTextureFromImage(_image));
    const auto place = placeOf(_image.size() / window()->effectiveDevicePixelRatio(), size(), _stretch);
    const QRectF visible = place & boundingRect();
    const QSizeF scale(_image.width() / place.width(), _image.height() / place.height());
    node->setRect(visible);
    node->setSourceRect({(visible.x() - place.x()) * scale.width(), (visible.y() - place.y()) * scale.height(),
        visible.width() * scale.width(), visible.height() * scale.height()});
    return node;
}

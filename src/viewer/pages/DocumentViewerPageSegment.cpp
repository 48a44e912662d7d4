#include <viewer/pages/DocumentViewerPageSegment.h>

#include <drawing/Conversions.h>

namespace {

constexpr int partSize = 256; // pixels; with 512, it would take ten times as long to replace a part on the screen

int divideUp(int length, int by)
{
    return (length + by - 1) / by;
}

quint64 nextId()
{
    static quint64 last = 0;
    return ++last;
}

} // namespace

DocumentViewerPageSegment::DocumentViewerPageSegment(
    std::shared_ptr<DocumentCache> cache, DocumentCache::Tile tile, const PixelGrid& grid, const QRect& pixels)
    : id(nextId()), _cache(std::move(cache)), _tile(std::make_shared<DocumentCache::Tile>(std::move(tile))),
      _grid(grid), _pixels(pixels), _partVersions(partColumns() * divideUp(pixels.height(), partSize))
{
    _tile->bounds = bounds();
    _tile->scale = grid.scale;
}

Task<> DocumentViewerPageSegment::load()
{
    if (!_loading)
        _loading = drawUntilCurrent();
    return *_loading;
}

void DocumentViewerPageSegment::reload()
{
    _isStale = true;
    if (!isLoading())
        _loading = drawUntilCurrent();
}

void DocumentViewerPageSegment::reload(bool includeAnnotations, bool highlightForms)
{
    _tile->includeAnnotations = includeAnnotations;
    _tile->highlightForms = highlightForms;
    reload();
}

Task<> DocumentViewerPageSegment::drawUntilCurrent()
{
    const auto self = shared_from_this();
    const auto lifetime = _lifetime.get_token();
    do {
        _isStale = false;
        DocumentCache::RenderedTile drawn;
        try {
            drawn = co_await _cache->render(_tile, lifetime);
        } catch (const CanceledError&) {
            throw;
        } catch (const std::exception&) {
            continue; // the rasterizer has logged the failure; the old image stays
        }
        throwIfCancellationRequested(lifetime);
        if (!drawn.image.isNull()) {
            setBaseImage(std::move(drawn.image), drawn.revision);
            if (drawn.preparedImage.size() == drawn.style.place(imageRect(), _pixels.size()).size())
                _baseImage = {std::move(drawn.preparedImage), drawn.style};
            if (loaded)
                loaded(*this);
        }
    } while (_isStale);
}

int DocumentViewerPageSegment::partColumns() const
{
    return divideUp(_pixels.width(), partSize);
}

// Divides the image into parts of about the same size, so that none is only one device pixel high. At a device pixel
// ratio of 2, Qt's software renderer would assume that such a part covers a whole logical pixel, and not paint the rest
// of it.
QRect DocumentViewerPageSegment::part(std::size_t index) const
{
    const int columns = partColumns();
    const int rows = static_cast<int>(partCount()) / columns;
    const auto corner = [&](int column, int row) {
        return QPoint(_pixels.width() * column / columns, _pixels.height() * row / rows);
    };
    const int column = static_cast<int>(index) % columns;
    const int row = static_cast<int>(index) / columns;
    return {corner(column, row), corner(column + 1, row + 1) - QPoint(1, 1)};
}

void DocumentViewerPageSegment::setBaseImage(QImage newImage, quint64 revision)
{
    _baseImage = {newImage.rect() == imageRect() ? std::move(newImage) : newImage.copy(imageRect()), {}};
    _image = {};
    _revision = revision;
    _dirty = imageRect();
}

void DocumentViewerPageSegment::fillFrom(const std::vector<std::shared_ptr<DocumentViewerPageSegment>>& segments)
{
    QImage placeholder(_pixels.size(), QImage::Format_RGB32);
    placeholder.fill(Qt::white);
    quint64 oldest = ShownLayer::never;
    QPainter painter(&placeholder);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.scale(_grid.scale, _grid.scale);
    painter.translate(-toQt(bounds().bottomLeft()));
    for (const auto& segment : segments) {
        if (segment.get() == this || !segment->hasImage() || !segment->bounds().intersectsWith(bounds()))
            continue;
        painter.drawImage(toQt(segment->bounds()), segment->baseImage().original());
        oldest = std::min(oldest, segment->revision());
    }
    painter.end();
    setBaseImage(std::move(placeholder), oldest == ShownLayer::never ? 0 : oldest);
}

bool DocumentViewerPageSegment::needsLayer(const ShownLayer& shown) const
{
    return _revision < shown.renderedSince && (hasImage() || isLoading())
        && shown.layer->bounds().intersect(bounds()).hasDimensions();
}

void DocumentViewerPageSegment::invalidate(const Rectangle2D& region)
{
    if (hasImage())
        _dirty |= _grid.pixels(region).translated(-_pixels.topLeft()) & imageRect();
}

QImage DocumentViewerPageSegment::preparedImage(const DisplayStyle& style) const
{
    return _image.isNull() && style == _baseImage.style ? _baseImage.image : QImage();
}

void DocumentViewerPageSegment::paint(const std::vector<ShownLayer>& layers)
{
    if (_dirty.isEmpty())
        return;
    const QRect dirty = std::exchange(_dirty, {});
    if (std::ranges::none_of(layers, [this](const ShownLayer& shown) { return needsLayer(shown); }))
        _image = {};
    else {
        // Layers are painted over the original image, so the image with the display style is no longer needed.
        _baseImage = {_baseImage.original(), {}};
        if (_image.isNull())
            _image = _baseImage.image;
        const Rectangle2D region = _grid.region(dirty.translated(_pixels.topLeft()));
        QPainter painter(&_image);
        painter.setClipRect(dirty);
        painter.setCompositionMode(QPainter::CompositionMode_Source);
        painter.drawImage(dirty.topLeft(), _baseImage.image, dirty);
        painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
        painter.scale(_grid.scale, _grid.scale);
        painter.translate(-toQt(bounds().bottomLeft()));
        for (const ShownLayer& shown : layers) {
            if (!needsLayer(shown))
                continue;
            painter.save();
            shown.layer->drawTo(painter, region, _grid.scale);
            painter.restore();
        }
    }
    for (std::size_t index = 0; index < partCount(); ++index)
        _partVersions[index] += part(index).intersects(dirty);
}

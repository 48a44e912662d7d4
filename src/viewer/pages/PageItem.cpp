#include <viewer/pages/PageItem.h>

#include <drawing/Conversions.h>

#include <QElapsedTimer>
#include <QQuickWindow>
#include <QSGImageNode>
#include <QSGRectangleNode>

namespace {

// Returns a part of an image that shares its memory. The image must exist as long as the part.
QImage partOf(
    const QImage& whole, const QRect& part, QImageCleanupFunction cleanup = nullptr, void* cleanupInfo = nullptr)
{
    return {whole.constScanLine(part.top()) + qsizetype(4) * part.left(), part.width(), part.height(),
        whole.bytesPerLine(), whole.format(), cleanup, cleanupInfo};
}

// Returns a part of an image without copying it, and keeps the image alive. For images to which the display style was
// already applied.
QImage partOfPrepared(const QImage& image, const QRect& part)
{
    return partOf(image, part, [](void* whole) { delete static_cast<QImage*>(whole); }, new QImage(image));
}

QImage prepareImage(const QImage& image, const QRect& part, const DisplayStyle& style)
{
    QImage ready = style.applyTo(partOf(image, part));
    ready.detach(); // copies the pixels, because they may belong to `image`
    return ready;
}

// Whether the segment has the newest scale. Segments of older scales lie below.
bool hasNewestScale(const DocumentViewerPageSegment& segment, const PageItem::Segments& segments)
{
    return segment.grid() == segments.back()->grid();
}

// Returns the rectangle of an opaque image on the page, which covers whole device pixels. If it covered a pixel partly,
// Qt's software renderer would not repaint that pixel, but draw the shadow of a menu over it again and again. The
// rectangle is 0.1 pixels smaller on each side, so that rounding errors never add a pixel. While the user zooms, it has
// its full size, because gaps between the images would be visible.
QRectF positionOf(const Rectangle2D& region, const PageItem::Style& style, double pixelScale)
{
    const double inset = style.grid.hasScale(pixelScale) ? 0.1 : 0; // pixels
    const Rectangle2D pixels = style.grid.region(style.grid.pixels(region));
    return toQt(pixels.intersect(style.pageArea).pad(-inset / style.grid.scale));
}

// Qt's software renderer misplaces nodes that are added later to a plain QSGNode.
using GroupNode = QSGTransformNode;

// Scene graph node of a segment.
class SegmentNode : public GroupNode {
public:
    enum class Change { None, Parts, Image };

    // Updates the textures. Returns whether nothing has changed, only some parts with ink on them, or the whole image.
    Change show(DocumentViewerPageSegment& segment, const PageItem::Style& style, double pixelScale,
        QQuickWindow& window, QRectF& changed)
    {
        _isExact = !style.orientation.isIdentity() && segment.grid().hasScale(pixelScale);
        const QImage preparedImage = segment.preparedImage(style);
        QImage image; // only set if the image has no prepared version
        const bool isRecolored = style.isInverted != std::exchange(_isInverted, style.isInverted);
        const bool isPreparedNew = preparedImage.cacheKey() != std::exchange(_preparedKey, preparedImage.cacheKey());
        const bool isNewImage = _parts.empty() || isRecolored || (isPreparedNew && !preparedImage.isNull());
        Change change = isNewImage ? Change::Image : Change::None;
        _parts.resize(segment.partCount());
        for (std::size_t index = 0; index < _parts.size(); ++index) {
            Part& part = _parts[index];
            const bool isNew = !part.node;
            if (!isNew && !isRecolored && part.version == segment.partVersion(index))
                continue;
            if (isNew) {
                part.node = window.createImageNode();
                part.node->setOwnsTexture(true);
                part.region = segment.grid().region(segment.part(index).translated(segment.pixels().topLeft()));
                place(part, style, pixelScale);
            }
            part.version = segment.partVersion(index);
            if (preparedImage.isNull() && image.isNull())
                image = segment.image();
            const QRect pixels = segment.part(index);
            part.node->setTexture(window.createTextureFromImage(image.isNull()
                    ? partOfPrepared(preparedImage, style.place(pixels, segment.pixels().size()))
                    : prepareImage(image, pixels, style),
                QQuickWindow::TextureIsOpaque));
            if (isNew)
                appendChildNode(part.node); // only now, because an image node needs a texture before it is added
            change = std::max(change, Change::Parts);
            if (segment.isOnScreen())
                changed |= toQt(part.region);
        }
        return change;
    }

    // Makes the renderer paint the whole segment again.
    void refresh(const PageItem::Style& style, double pixelScale)
    {
        for (const Part& part : _parts) {
            place(part, style, pixelScale);
            part.node->setFiltering(_isExact ? QSGTexture::Nearest : QSGTexture::Linear);
        }
    }

private:
    struct Part {
        QSGImageNode* node = nullptr;
        Rectangle2D region; // in page coordinates
        int version = 0;
    };
    static void place(const Part& part, const PageItem::Style& style, double pixelScale)
    {
        part.node->setRect(style.orientation.mapRect(positionOf(part.region, style, pixelScale)));
    }

    std::vector<Part> _parts;
    bool _isInverted = false;
    bool _isExact = false;
    qint64 _preparedKey = 0;
};

class PageNode : public GroupNode {
public:
    explicit PageNode(QQuickWindow& window)
        : _window(window), _background(window.createRectangleNode()), _images(new GroupNode)
    {
        appendChildNode(_background);
        appendChildNode(_images);
        if (window.rendererInterface()->graphicsApi() != QSGRendererInterface::Software)
            return;
        _paneBelow = createPane();
        _paneAbove = createPane();
        prependChildNode(_paneBelow);
        appendChildNode(_paneAbove);
    }

    void show(const PageItem::Segments& segments, const PageItem::Style& style, double pixelScale)
    {
        const bool isZoomed = pixelScale != std::exchange(_pixelScale, pixelScale);
        bool isChanged = style != std::exchange(_style, style) || isZoomed;
        if (style.orientation != std::exchange(_orientation, style.orientation)) {
            removeAll(std::exchange(_segments, {}));
            _images->setMatrix(QMatrix4x4(_orientation.inverted()));
        }
        std::map<quint64, SegmentNode*> shown;
        QRectF changed;
        QSGNode* below = nullptr;
        for (const auto& segment : segments) {
            if (!segment->hasImage())
                continue;
            const auto known = _segments.extract(segment->id);
            SegmentNode* const node = known ? known.mapped() : new SegmentNode;
            const auto change = node->show(*segment, style, pixelScale, _window, changed);
            const bool isNew = change == SegmentNode::Change::Image
                || (change == SegmentNode::Change::Parts && !hasNewestScale(*segment, segments));
            isChanged = isChanged || (isNew && segment->isOnScreen());
            // Only needed outside the view. If a visible segment has changed, all are refreshed after the loop.
            if (isNew)
                node->refresh(style, pixelScale);
            if (!known)
                insert(node, below);
            shown.emplace(segment->id, node);
            below = node;
        }
        isChanged = isChanged || !_segments.empty();
        removeAll(std::exchange(_segments, std::move(shown)));
        if (!isChanged) { // repainting the whole page for each piece of ink would take too long
            if (_paneAbove && !changed.isEmpty() && _window.effectiveDevicePixelRatio() != 1)
                _paneAbove->setRect(changed);
            return;
        }
        if (_paneBelow)
            _paneBelow->setRect(toQt(style.pageArea));
        _background->setRect(positionOf(style.pageArea, style, pixelScale));
        _background->setColor(style.isInverted ? Qt::black : Qt::white);
        for (const auto& [id, node] : _segments)
            node->refresh(style, pixelScale);
    }

private:
    QSGRectangleNode* createPane() const
    {
        QSGRectangleNode* const pane = _window.createRectangleNode();
        pane->setColor(Qt::transparent);
        return pane;
    }
    void insert(SegmentNode* node, QSGNode* below)
    {
        if (below)
            _images->insertChildNodeAfter(node, below);
        else
            _images->prependChildNode(node);
    }
    static void removeAll(const std::map<quint64, SegmentNode*>& segments)
    {
        for (const auto& [id, node] : segments)
            delete node;
    }

    QQuickWindow& _window;
    QSGRectangleNode* _background;
    GroupNode* _images;
    // On high-DPI screens, an image may end within a logical pixel. Qt's software renderer clears and shades the whole
    // logical pixel, but repaints the area next to the image only if a transparent node covers it. So there are two
    // transparent panes: one below the page, and one above the parts with new ink.
    QSGRectangleNode* _paneBelow = nullptr;
    QSGRectangleNode* _paneAbove = nullptr;
    PageItem::Style _style;
    double _pixelScale = 0;
    QTransform _orientation;
    std::map<quint64, SegmentNode*> _segments; // by segment id
};

} // namespace

PageItem::PageItem(const Segments& segments, const std::vector<ShownLayer>& layers)
    : _segments(segments), _layers(layers)
{
    setFlag(ItemHasContents);
}

void PageItem::setStyle(const Style& style)
{
    if (style == _style)
        return;
    _style = style;
    setSize(toQt(_style.pageArea).size());
    update();
}

void PageItem::refresh()
{
    polish();
    update();
}

bool PageItem::contains(const QPointF& point) const
{
    return boundingRect().contains(point);
}

QRectF PageItem::boundingRect() const
{
    return toQt(_style.pageArea);
}

void PageItem::itemChange(ItemChange change, const ItemChangeData& data)
{
    QQuickItem::itemChange(change, data);
    if (change == ItemParentHasChanged && data.item)
        connect(data.item, &QQuickItem::scaleChanged, this, &QQuickItem::update, Qt::UniqueConnection);
}

double PageItem::pixelScale() const
{
    return parentItem()->scale() * window()->effectiveDevicePixelRatio();
}

void PageItem::updatePolish()
{
    constexpr qint64 timeBudgetMs = 3;
    QElapsedTimer timer;
    timer.start();
    bool isDone = true;
    // New ink is only painted on tiles of the newest scale. The older images under these tiles do not need it.
    const bool hasFreshInk = std::ranges::any_of(
        _layers, [](const ShownLayer& shown) { return shown.isActive || !shown.annotationId.isEmpty(); });
    for (const auto& segment : _segments) {
        if (hasFreshInk && !hasNewestScale(*segment, _segments))
            continue; // otherwise each stroke would repaint all segments above it
        if (segment->isOnScreen() || timer.elapsed() < timeBudgetMs)
            segment->paint(_layers);
        else
            isDone = false;
    }
    if (!isDone) // continue in the next frame
        QMetaObject::invokeMethod(this, &PageItem::refresh, Qt::QueuedConnection);
}

QSGNode* PageItem::updatePaintNode(QSGNode* old, UpdatePaintNodeData*)
{
    auto* node = static_cast<PageNode*>(old);
    if (!node)
        node = new PageNode(*window());
    node->show(_segments, _style, pixelScale());
    return node;
}

#include <viewer/pages/PageItem.h>

#include <drawing/Conversions.h>

#include <QElapsedTimer>
#include <QQuickWindow>
#include <QSGImageNode>
#include <QSGRectangleNode>

namespace {

// Shares the memory of the whole, which must live as long.
QImage partOf(const QImage& whole, const QRect& part, QImageCleanupFunction end = nullptr, void* endOf = nullptr)
{
    return {whole.constScanLine(part.top()) + qsizetype(4) * part.left(), part.width(), part.height(),
        whole.bytesPerLine(), whole.format(), end, endOf};
}

// A part of a picture that was made ready while it was drawn: it is not copied.
QImage partOfReady(const QImage& image, const QRect& part)
{
    return partOf(image, part, [](void* whole) { delete static_cast<QImage*>(whole); }, new QImage(image));
}

QImage makeReady(const QImage& image, const QRect& part, const PictureLook& look)
{
    QImage ready = look.applyTo(partOf(image, part));
    ready.detach(); // it outlives the other one
    return ready;
}

// The newest pictures lie above those of an older scale.
bool isOnTop(const DocumentViewerPageSegment& segment, const PageItem::Segments& segments)
{
    return segment.grid() == segments.back()->grid();
}

// The place of an opaque thing on the page: whole pixels, but for a hair, so that rounding never adds one. In a pixel
// that is covered halfway, the software renderer paints shadows again and again without what lies below. While somebody
// zooms, seams would show.
QRectF placeOf(const Rectangle2D& region, const PageItem::Look& look, double pixelScale)
{
    const double hair = look.grid.hasScale(pixelScale) ? 0.1 : 0; // pixels
    const Rectangle2D pixels = look.grid.region(look.grid.pixels(region));
    return toQt(pixels.intersect(look.sheet).pad(-hair / look.grid.scale));
}

// The software renderer loses the place of what is added later to a plain QSGNode.
using GroupNode = QSGTransformNode;

// One segment on the screen.
class SegmentNode : public GroupNode {
public:
    enum class Change { None, Parts, Picture };

    // Answers what is new: nothing, some parts by the ink on them, or all of the picture.
    Change show(DocumentViewerPageSegment& segment, const PageItem::Look& look, double pixelScale, QQuickWindow& window,
        QRectF& changed)
    {
        _isExact = !look.turn.isIdentity() && segment.grid().hasScale(pixelScale);
        const QImage readyImage = segment.readyImage(look);
        QImage image; // only where it takes some work
        const bool isRecolored = look.isInverted != std::exchange(_isInverted, look.isInverted);
        const bool isReadyNew = readyImage.cacheKey() != std::exchange(_readyKey, readyImage.cacheKey());
        const bool isNewPicture = _parts.empty() || isRecolored || (isReadyNew && !readyImage.isNull());
        Change change = isNewPicture ? Change::Picture : Change::None;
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
                place(part, look, pixelScale);
            }
            part.version = segment.partVersion(index);
            if (readyImage.isNull() && image.isNull())
                image = segment.image();
            const QRect pixels = segment.part(index);
            part.node->setTexture(window.createTextureFromImage(image.isNull()
                    ? partOfReady(readyImage, look.place(pixels, segment.pixels().size()))
                    : makeReady(image, pixels, look),
                QQuickWindow::TextureIsOpaque));
            if (isNew)
                appendChildNode(part.node); // which must have its texture by then
            change = std::max(change, Change::Parts);
            if (segment.isOnScreen())
                changed |= toQt(part.region);
        }
        return change;
    }

    // Has the renderer show all of it anew.
    void refresh(const PageItem::Look& look, double pixelScale)
    {
        for (const Part& part : _parts) {
            place(part, look, pixelScale);
            part.node->setFiltering(_isExact ? QSGTexture::Nearest : QSGTexture::Linear);
        }
    }

private:
    struct Part {
        QSGImageNode* node = nullptr;
        Rectangle2D region; // of the page
        int version = 0;
    };
    static void place(const Part& part, const PageItem::Look& look, double pixelScale)
    {
        part.node->setRect(look.turn.mapRect(placeOf(part.region, look, pixelScale)));
    }

    std::vector<Part> _parts;
    bool _isInverted = false;
    bool _isExact = false;
    qint64 _readyKey = 0;
};

class PageNode : public GroupNode {
public:
    explicit PageNode(QQuickWindow& window)
        : _window(window), _sheet(window.createRectangleNode()), _pictures(new GroupNode)
    {
        appendChildNode(_sheet);
        appendChildNode(_pictures);
        if (window.rendererInterface()->graphicsApi() != QSGRendererInterface::Software)
            return;
        _paneBelow = createPane();
        _paneAbove = createPane();
        prependChildNode(_paneBelow);
        appendChildNode(_paneAbove);
    }

    void show(const PageItem::Segments& segments, const PageItem::Look& look, double pixelScale)
    {
        const bool isZoomed = pixelScale != std::exchange(_pixelScale, pixelScale);
        bool isChanged = look != std::exchange(_look, look) || isZoomed;
        if (look.turn != std::exchange(_turn, look.turn)) {
            removeAll(std::exchange(_segments, {}));
            _pictures->setMatrix(QMatrix4x4(_turn.inverted()));
        }
        std::map<quint64, SegmentNode*> shown;
        QRectF changed;
        QSGNode* below = nullptr;
        for (const auto& segment : segments) {
            if (!segment->hasPicture())
                continue;
            const auto known = _segments.extract(segment->id);
            SegmentNode* const node = known ? known.mapped() : new SegmentNode;
            const auto change = node->show(*segment, look, pixelScale, _window, changed);
            const bool isNew = change == SegmentNode::Change::Picture
                || (change == SegmentNode::Change::Parts && !isOnTop(*segment, segments));
            isChanged = isChanged || (isNew && segment->isOnScreen());
            if (isNew) // when nobody sees it yet, it alone will do
                node->refresh(look, pixelScale);
            if (!known)
                insert(node, below);
            shown.emplace(segment->id, node);
            below = node;
        }
        isChanged = isChanged || !_segments.empty();
        removeAll(std::exchange(_segments, std::move(shown)));
        if (!isChanged) { // showing all of the page anew takes too long for each dot of ink
            if (_paneAbove && !changed.isEmpty() && _window.effectiveDevicePixelRatio() != 1)
                _paneAbove->setRect(changed);
            return;
        }
        if (_paneBelow)
            _paneBelow->setRect(toQt(look.sheet));
        _sheet->setRect(placeOf(look.sheet, look, pixelScale));
        _sheet->setColor(look.isInverted ? Qt::black : Qt::white);
        for (const auto& [id, node] : _segments)
            node->refresh(look, pixelScale);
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
            _pictures->insertChildNodeAfter(node, below);
        else
            _pictures->prependChildNode(node);
    }
    static void removeAll(const std::map<quint64, SegmentNode*>& segments)
    {
        for (const auto& [id, node] : segments)
            delete node;
    }

    QQuickWindow& _window;
    QSGRectangleNode* _sheet;
    GroupNode* _pictures;
    // On a dense screen a picture may end within a unit of the window. The software renderer wipes and shades all of
    // that unit, but paints what lies beside the picture only if something clear lies on it. So it has two clear panes:
    // one below the page, one above the parts with new ink.
    QSGRectangleNode* _paneBelow = nullptr;
    QSGRectangleNode* _paneAbove = nullptr;
    PageItem::Look _look;
    double _pixelScale = 0;
    QTransform _turn;
    std::map<quint64, SegmentNode*> _segments; // by their ids
};

} // namespace

PageItem::PageItem(const Segments& segments, const std::vector<ShownLayer>& layers)
    : _segments(segments), _layers(layers)
{
    setFlag(ItemHasContents);
}

void PageItem::setLook(const Look& look)
{
    if (look == _look)
        return;
    _look = look;
    setSize(toQt(_look.sheet).size());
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
    return toQt(_look.sheet);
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
    constexpr qint64 spareMs = 3;
    QElapsedTimer timer;
    timer.start();
    bool isDone = true;
    // The page is soon drawn with it, and so are the pictures below.
    const bool hasFreshInk = std::ranges::any_of(
        _layers, [](const ShownLayer& shown) { return shown.isActive || !shown.annotationId.isEmpty(); });
    for (const auto& segment : _segments) {
        if (hasFreshInk && !isOnTop(*segment, _segments))
            continue; // or all that lies above it would have to be shown anew with each stroke
        if (segment->isOnScreen() || timer.elapsed() < spareMs)
            segment->paint(_layers);
        else
            isDone = false;
    }
    if (!isDone) // the rest with the next frames
        QMetaObject::invokeMethod(this, &PageItem::refresh, Qt::QueuedConnection);
}

QSGNode* PageItem::updatePaintNode(QSGNode* old, UpdatePaintNodeData*)
{
    auto* node = static_cast<PageNode*>(old);
    if (!node)
        node = new PageNode(*window());
    node->show(_segments, _look, pixelScale());
    return node;
}

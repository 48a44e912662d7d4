#include <viewer/pages/PageItem.h>

#include <drawing/Conversions.h>

#include <QQuickWindow>
#include <QSGImageNode>
#include <QSGRectangleNode>

namespace {

// A part of a picture as the screen has it, with the colours turned round for the night.
QImage imageOf(const DocumentViewerPageSegment& segment, std::size_t part, bool isInverted)
{
    QImage image = segment.image().copy(segment.part(part));
    if (isInverted)
        image.invertPixels();
    return image;
}

// The software renderer loses the place of what is added later to a plain QSGNode.
using GroupNode = QSGTransformNode;

// One segment on the screen.
class SegmentNode : public GroupNode {
public:
    void show(const DocumentViewerPageSegment& segment, const PageItem::Look& look, QQuickWindow& window)
    {
        _parts.resize(segment.partCount());
        const bool isExact = segment.grid().scale == look.scale;
        for (std::size_t index = 0; index < _parts.size(); ++index) {
            Part& part = _parts[index];
            const bool isNew = !part.node;
            if (isNew)
                part.node = createNode(segment, index, window);
            if (isNew || part.version != segment.partVersion(index) || part.isInverted != look.isInverted) {
                part.version = segment.partVersion(index);
                part.isInverted = look.isInverted;
                part.node->setTexture(window.createTextureFromImage(
                    imageOf(segment, index, look.isInverted), QQuickWindow::TextureIsOpaque));
            }
            part.node->setFiltering(isExact ? QSGTexture::Nearest : QSGTexture::Linear);
            if (isNew)
                appendChildNode(part.node); // which must have its texture by then
        }
    }

private:
    static QSGImageNode* createNode(const DocumentViewerPageSegment& segment, std::size_t part, QQuickWindow& window)
    {
        QSGImageNode* const node = window.createImageNode();
        node->setOwnsTexture(true);
        const QRect pixels = segment.part(part).translated(segment.pixels().topLeft());
        node->setRect(toQt(segment.grid().region(pixels)));
        return node;
    }

    struct Part {
        QSGImageNode* node = nullptr;
        int version = 0;
        bool isInverted = false;
    };
    std::vector<Part> _parts;
};

class PageNode : public GroupNode {
public:
    explicit PageNode(QQuickWindow& window) : _window(window), _sheet(window.createRectangleNode())
    {
        appendChildNode(_sheet);
    }

    void show(const PageItem::Segments& segments, const PageItem::Look& look)
    {
        _sheet->setRect(toQt(look.sheet));
        _sheet->setColor(look.isInverted ? Qt::black : Qt::white);
        std::map<quint64, SegmentNode*> shown;
        QSGNode* below = _sheet;
        for (const auto& segment : segments) {
            if (segment->image().isNull())
                continue;
            const auto known = _segments.extract(segment->id);
            SegmentNode* const node = known ? known.mapped() : new SegmentNode;
            if (!known)
                insertChildNodeAfter(node, below);
            node->show(*segment, look, _window);
            shown.emplace(segment->id, node);
            below = node;
        }
        for (const auto& [id, node] : std::exchange(_segments, std::move(shown)))
            delete node;
    }

private:
    QQuickWindow& _window;
    QSGRectangleNode* _sheet;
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

void PageItem::updatePolish()
{
    for (const auto& segment : _segments)
        segment->paint(_layers);
}

QSGNode* PageItem::updatePaintNode(QSGNode* old, UpdatePaintNodeData*)
{
    auto* node = static_cast<PageNode*>(old);
    if (!node)
        node = new PageNode(*window());
    node->show(_segments, _look);
    return node;
}

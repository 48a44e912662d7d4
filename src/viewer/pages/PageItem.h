#pragma once

#include <viewer/pages/DocumentViewerPageSegment.h>

#include <QQuickItem>

// The sheet of a page on the canvas, with its pictures one over the other. Its coordinates are the page's, so points
// need no further conversion.
class PageItem : public QQuickItem {
public:
    using Segments = std::vector<std::shared_ptr<DocumentViewerPageSegment>>;

    // It shows the page's own lists: the lowest segment and the lowest layer come first.
    PageItem(const Segments& segments, const std::vector<ShownLayer>& layers);

    struct Look : PictureLook {
        PixelGrid grid; // the pixels of the screen
        Rectangle2D sheet; // ends on whole ones

        bool operator==(const Look&) const = default;
    };
    void setLook(const Look& look);
    // Segments or layers have changed.
    void refresh();

    bool contains(const QPointF& point) const override;
    QRectF boundingRect() const override;

protected:
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    void updatePolish() override;
    QSGNode* updatePaintNode(QSGNode* old, UpdatePaintNodeData* data) override;

private:
    double pixelScale() const; // how many pixels of the screen a page unit has now

    const Segments& _segments;
    const std::vector<ShownLayer>& _layers;
    Look _look;
};

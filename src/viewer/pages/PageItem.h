#pragma once

#include <viewer/pages/DocumentViewerPageSegment.h>

#include <QQuickItem>

// The item of a page on the canvas, which shows its images and layers. It uses page coordinates, so that points need no
// conversion.
class PageItem : public QQuickItem {
public:
    using Segments = std::vector<std::shared_ptr<DocumentViewerPageSegment>>;

    // Keeps references to both lists of the page, which are in z-order, the lowest first.
    PageItem(const Segments& segments, const std::vector<ShownLayer>& layers);

    struct Style : DisplayStyle {
        PixelGrid grid; // device pixels
        Rectangle2D pageArea; // area of the page in page units, rounded to whole device pixels

        bool operator==(const Style&) const = default;
    };
    void setStyle(const Style& style);
    // Call it when segments or layers have changed.
    void refresh();

    bool contains(const QPointF& point) const override;
    QRectF boundingRect() const override;

protected:
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    void updatePolish() override;
    QSGNode* updatePaintNode(QSGNode* old, UpdatePaintNodeData* data) override;

private:
    double pixelScale() const; // device pixels per page unit

    const Segments& _segments;
    const std::vector<ShownLayer>& _layers;
    Style _style;
};

#pragma once

#include <framework/Event.h>
#include <toolkit/PointerHub.h>

#include <QQuickPaintedItem>

// A thin scroll bar, which lies over the pages.
class ViewerScrollBar : public QQuickItem, public PointerListener {
    Q_OBJECT
    QML_ANONYMOUS

public:
    static constexpr double thickness = 12;

    ViewerScrollBar(QQuickItem& view, Qt::Orientation orientation);

    // Sets the visible range and the total length. Hides the bar if everything is visible.
    void show(double offset, double visible, double total);

    // Emitted with the new offset while the user drags the thumb.
    Event<double> dragged;

    bool pointerPressed(const PointerSample& press) override;
    void pointerMoved(std::span<const PointerSample> samples) override;
    // Starts to drag the thumb if a finger touches it, or the page right next to it.
    bool startTouchDrag(const PointerSample& finger);

protected:
    void geometryChange(const QRectF& now, const QRectF& before) override;

private:
    class Thumb : public QQuickPaintedItem {
    public:
        using QQuickPaintedItem::QQuickPaintedItem;
        void paint(QPainter* painter) override;
    };

    double along(const Point2D& point) const { return _orientation == Qt::Horizontal ? point.x : point.y; }
    double length() const { return _orientation == Qt::Horizontal ? width() : height(); }
    double thumbLength() const;
    double thumbStart() const;
    void placeThumb();

    Thumb _thumb{this};
    Qt::Orientation _orientation;
    double _offset = 0;
    double _visible = 0;
    double _total = 0;
    double _grabOffset = 0; // offset of the pointer from the start of the thumb
};

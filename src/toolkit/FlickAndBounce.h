#pragma once

#include <QMarginsF>
#include <QPointer>
#include <QQuickItem>

// Attached to items on a FlickAndBouncePanel. If `ignored` is set, a drag that begins on the item does not move the
// panel.
class FlickAndBounceAttached : public QObject {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(bool ignored MEMBER ignored)

public:
    using QObject::QObject;
    bool ignored = false;
};

// A panel that the user can drag around in a container, and flick: it then glides on, slows down, and bounces off the
// container's edges. Buttons on it still work, and dragging a slider does not move the panel. The panel only calculates
// its `offset`, which QML must apply with a transform.
class FlickAndBouncePanel : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    QML_ATTACHED(FlickAndBounceAttached)
    // The parent item by default.
    Q_PROPERTY(QQuickItem* container READ container WRITE setContainer NOTIFY containerChanged)
    // Margin between the panel and the container's edges.
    Q_PROPERTY(double padding READ padding WRITE setPadding NOTIFY paddingChanged)
    // Drag handle of the panel. The whole panel by default.
    Q_PROPERTY(QQuickItem* thumb MEMBER _thumb)
    Q_PROPERTY(QPointF offset READ offset NOTIFY offsetChanged)

public:
    explicit FlickAndBouncePanel(QQuickItem* parent = nullptr);
    ~FlickAndBouncePanel() override;

    static FlickAndBounceAttached* qmlAttachedProperties(QObject* item) { return new FlickAndBounceAttached(item); }

    QQuickItem* container() const;
    void setContainer(QQuickItem* container);
    double padding() const { return _padding; }
    void setPadding(double padding);
    QPointF offset() const { return _offset; }
    // Returns the smallest and the largest offset at which the panel may come to rest.
    std::pair<QPointF, QPointF> limits() const;
    QPointF nearestTo(const QPointF& offset) const; // returns the nearest offset within the limits

    // Sets the offset without restricting it to the limits.
    Q_INVOKABLE void moveTo(double x, double y);
    Q_INVOKABLE void moveBy(double x, double y) { moveTo(_offset.x() + x, _offset.y() + y); }
    Q_INVOKABLE void resetTranslations() { moveTo(0, 0); }

    Q_SIGNAL void containerChanged();
    Q_SIGNAL void paddingChanged();
    Q_SIGNAL void offsetChanged();

protected:
    bool childMouseEventFilter(QQuickItem* child, QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override { handlePointer(*event); }
    void mouseMoveEvent(QMouseEvent* event) override { handlePointer(*event); }
    void mouseReleaseEvent(QMouseEvent* event) override { handlePointer(*event); }
    void mouseUngrabEvent() override { endDrag(); }
    void touchEvent(QTouchEvent* event) override { handlePointer(*event); }
    void touchUngrabEvent() override { endDrag(); }
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    void geometryChange(const QRectF& now, const QRectF& before) override;

private:
    class Glide;

    // Returns whether the panel is being dragged, so that its children must not receive the event.
    bool handlePointer(QPointerEvent& event);
    bool mayDrag(const QPointF& point) const;
    void endDrag();
    void connectToContainer();
    void onContainerResized();
    void setOffset(const QPointF& offset);

    QPointer<QQuickItem> _container;
    QPointer<QQuickItem> _connectedContainer;
    QPointer<QQuickItem> _thumb;
    double _padding = 0;
    QPointF _offset;
    QPointF _chosenOffset; // offset chosen by the user; differs from `_offset` while the container is too small for it
    QPointF _limitedOffset;

    bool _mayDrag = false;
    bool _isDragging = false;
    QPointF _pressPoint;
    QPointF _grabOffset; // offset at the start of the drag, minus the position of the press
    struct Step {
        quint64 timestampMs;
        QPointF point;
    };
    std::vector<Step> _steps; // recent positions, to calculate the speed
    std::unique_ptr<Glide> _glide;
};

#pragma once

#include <QMarginsF>
#include <QPointer>
#include <QQuickItem>

// Whether a panel that can be flicked stays where it is when something below an item is dragged.
class FlickAndBounceAttached : public QObject {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(bool ignored MEMBER ignored)

public:
    using QObject::QObject;
    bool ignored = false;
};

// A panel that the hand moves around in a container, and that glides on when it is flicked: ever slower, and back from
// the edges. Buttons on it still work, and sliders move only themselves. The markup moves it by `offset` from its
// place.
class FlickAndBouncePanel : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    QML_ATTACHED(FlickAndBounceAttached)
    // The item around it, unless told.
    Q_PROPERTY(QQuickItem* container READ container WRITE setContainer NOTIFY containerChanged)
    // Room that is kept free along the container's edges.
    Q_PROPERTY(double padding READ padding WRITE setPadding NOTIFY paddingChanged)
    // The part of the panel by which it is moved; all of it, unless told.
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
    // Where the panel may come to rest: from the first to the last offset.
    std::pair<QPointF, QPointF> limits() const;
    QPointF nearestTo(const QPointF& offset) const; // within these

    // Also beyond the limits.
    Q_INVOKABLE void moveTo(double x, double y);
    Q_INVOKABLE void moveBy(double x, double y) { moveTo(_offset.x() + x, _offset.y() + y); }
    Q_INVOKABLE void resetTranslations() { moveTo(0, 0); }

    Q_SIGNAL void containerChanged();
    Q_SIGNAL void paddingChanged();
    Q_SIGNAL void offsetChanged();

protected:
    bool childMouseEventFilter(QQuickItem* child, QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseUngrabEvent() override;
    void touchEvent(QTouchEvent* event) override;
    void touchUngrabEvent() override;
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    void geometryChange(const QRectF& now, const QRectF& before) override;

private:
    class Glide;

    // True once the panel follows the hand.
    bool follow(QPointerEvent& event);
    bool mayDrag(const QPointF& point) const;
    void letGo();
    void followContainer();
    void followSize();
    void place(const QPointF& offset);

    QPointer<QQuickItem> _container;
    QPointer<QQuickItem> _followedContainer;
    QPointer<QQuickItem> _thumb;
    double _padding = 0;
    QPointF _offset;
    QPointF _chosen; // by the user; differs from the offset while the container is too small for it
    QPointF _squeezed;

    bool _mayDrag = false;
    bool _isDragging = false;
    QPointF _pressed;
    QPointF _grabbed; // the offset when the drag began, less where the hand had pressed
    struct Step {
        quint64 timestampMs;
        QPointF point;
    };
    std::vector<Step> _steps; // the latest, for the speed
    std::unique_ptr<Glide> _glide;
};

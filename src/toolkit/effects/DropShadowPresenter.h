#pragma once

#include <QImage>
#include <QQuickItem>
#include <QQuickItemGrabResult>

// Shows its content with a soft shadow that has the shape of the content, for example of text or of an icon.
// Rectangles have a faster shadow, see `Surface`.
//
//     DropShadowPresenter { shadowOffsetY: 2; IconPresenter { name: "Logo" } }
class DropShadowPresenter : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    Q_CLASSINFO("DefaultProperty", "content")
    Q_PROPERTY(QQuickItem* content READ content WRITE setContent NOTIFY contentChanged)
    Q_PROPERTY(double shadowRadius MEMBER _radius NOTIFY shadowChanged)
    Q_PROPERTY(QColor shadowColor MEMBER _color NOTIFY shadowChanged)
    Q_PROPERTY(double shadowOpacity MEMBER _opacity NOTIFY shadowChanged)
    Q_PROPERTY(double shadowOffsetX MEMBER _offsetX NOTIFY shadowChanged)
    Q_PROPERTY(double shadowOffsetY MEMBER _offsetY NOTIFY shadowChanged)

public:
    explicit DropShadowPresenter(QQuickItem* parent = nullptr);

    QQuickItem* content() const { return _content; }
    void setContent(QQuickItem* content);

    Q_SIGNAL void contentChanged();
    Q_SIGNAL void shadowChanged();

protected:
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    QSGNode* updatePaintNode(QSGNode* node, UpdatePaintNodeData* data) override;

private:
    void redraw();
    void watch(const QQuickItem& item);
    Q_SLOT void scheduleGrab();
    void grabItem();

    QPointer<QQuickItem> _content;
    double _radius = 5;
    QColor _color = Qt::black;
    double _opacity = 1;
    double _offsetX = 0;
    double _offsetY = 0;

    bool _isGrabScheduled = false;
    bool _isOutdated = false; // the content has changed since the last grab began
    QSharedPointer<QQuickItemGrabResult> _grab;
    QImage _grabbedImage; // alpha channel of the content
    bool _isShadowStale = false;
};

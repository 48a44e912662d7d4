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
    Q_PROPERTY(double shadowRadius MEMBER _radius WRITE setShadowRadius NOTIFY shadowChanged)
    Q_PROPERTY(QColor shadowColor MEMBER _color WRITE setShadowColor NOTIFY shadowChanged)
    Q_PROPERTY(double shadowOpacity MEMBER _opacity WRITE setShadowOpacity NOTIFY shadowChanged)
    Q_PROPERTY(double shadowOffsetX MEMBER _offsetX WRITE setShadowOffsetX NOTIFY shadowChanged)
    Q_PROPERTY(double shadowOffsetY MEMBER _offsetY WRITE setShadowOffsetY NOTIFY shadowChanged)

public:
    explicit DropShadowPresenter(QQuickItem* parent = nullptr);

    QQuickItem* content() const { return _content; }
    void setContent(QQuickItem* content);
    void setShadowRadius(double radius) { change(_radius, radius); }
    void setShadowColor(const QColor& color) { change(_color, color); }
    void setShadowOpacity(double opacity) { change(_opacity, opacity); }
    void setShadowOffsetX(double offset) { change(_offsetX, offset); }
    void setShadowOffsetY(double offset) { change(_offsetY, offset); }

    Q_SIGNAL void contentChanged();
    Q_SIGNAL void shadowChanged();

protected:
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    QSGNode* updatePaintNode(QSGNode* node, UpdatePaintNodeData* data) override;

private:
    template <class T> void change(T& field, const T& value)
    {
        if (std::exchange(field, value) == value)
            return;
        _isShadowStale = true;
        update();
        Q_EMIT shadowChanged();
    }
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

#pragma once

#include <QImage>
#include <QQuickItem>
#include <QQuickItemGrabResult>
#include <QTimer>

// Frosted glass: shows the part of `source` behind this item, blurred, more saturated, tinted and with some noise. The
// image is updated several times per second while the window changes.
//
//     BackDrop { anchors.fill: parent; source: page; tintColor: Theme.scrim }
class BackDrop : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    // The item behind this one. It must not be this item or one of its ancestors.
    Q_PROPERTY(QQuickItem* source READ source WRITE setSource NOTIFY sourceChanged)
    Q_PROPERTY(double blurAmount MEMBER _blurAmount NOTIFY appearanceChanged)
    Q_PROPERTY(QColor tintColor MEMBER _tintColor NOTIFY appearanceChanged)

public:
    explicit BackDrop(QQuickItem* parent = nullptr);

    QQuickItem* source() const { return _source; }
    void setSource(QQuickItem* source);

    Q_SIGNAL void sourceChanged();
    Q_SIGNAL void appearanceChanged();

protected:
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    void geometryChange(const QRectF& now, const QRectF& before) override;
    QSGNode* updatePaintNode(QSGNode* node, UpdatePaintNodeData* data) override;

private:
    void redraw();
    void onFrameSwapped();
    void grabItem();
    QImage frosted() const;

    QPointer<QQuickItem> _source;
    double _blurAmount = 9;
    QColor _tintColor = Qt::transparent;

    QTimer _pause;
    QSharedPointer<QQuickItemGrabResult> _grab;
    bool _isOwnFrame = false; // the next frame is caused by `grabItem` itself, so it does not need a new image
    QImage _grabbedImage; // scaled-down image of the source
    bool _isImageStale = false;
};

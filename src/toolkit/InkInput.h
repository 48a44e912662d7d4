#pragma once

#include <drawing/BlobInk.h>
#include <toolkit/PathCapture.h>

#include <QImage>

// An area for handwriting with a pen, finger or mouse, for example for a signature. Shows `data` and the current
// stroke. Emits `edited` with the complete drawing after each stroke, but does not change `data` itself.
class InkInput : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    // The outlines of all strokes, in this item's coordinates.
    Q_PROPERTY(PathGeometry2D data READ data WRITE setData NOTIFY dataChanged)
    Q_PROPERTY(double strokeThickness MEMBER _strokeThickness)
    Q_PROPERTY(QColor color READ color WRITE setColor NOTIFY colorChanged)
    // Whether the user has written here, even if that was cleared since.
    Q_PROPERTY(bool isEditing READ isEditing NOTIFY isEditingChanged)

public:
    explicit InkInput(QQuickItem* parent = nullptr);

    const PathGeometry2D& data() const { return _data; }
    void setData(const PathGeometry2D& data);
    const QColor& color() const { return _color; }
    void setColor(const QColor& color);
    bool isEditing() const { return _isEditing; }

    Q_SIGNAL void dataChanged();
    Q_SIGNAL void colorChanged();
    Q_SIGNAL void isEditingChanged();
    Q_SIGNAL void edited(const PathGeometry2D& data);

protected:
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    void geometryChange(const QRectF& now, const QRectF& before) override;
    QSGNode* updatePaintNode(QSGNode* node, UpdatePaintNodeData* data) override;

private:
    void start(const PointerInput& press);
    void add(std::span<const PointerInput> samples);
    void finish();
    void cancelStroke();

    void redraw();
    void paintPiece(const QPainterPath& piece);

    PathCapture _capture{*this, *this};
    std::vector<Subscription> _subscriptions;
    PathGeometry2D _data;
    double _strokeThickness = 3;
    QColor _color = Qt::black;
    bool _isEditing = false;

    BlobInk _ink;
    std::vector<QPainterPath> _stroke; // parts of the current stroke
    bool _isTouch = false;
    QImage _surface;
};

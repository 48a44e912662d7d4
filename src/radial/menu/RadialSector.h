#pragma once

#include <QQuickPaintedItem>

// A ring segment around the center of the item. Serves as a highlight and as a containment mask, because the rectangles
// of neighboring buttons would overlap.
class RadialSector : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    // In degrees, clockwise from the top. `angle` is the middle of the segment.
    Q_PROPERTY(double angle MEMBER _angle NOTIFY shapeChanged)
    Q_PROPERTY(double span MEMBER _span NOTIFY shapeChanged)
    Q_PROPERTY(double inner MEMBER _inner NOTIFY shapeChanged)
    Q_PROPERTY(double outer MEMBER _outer NOTIFY shapeChanged)
    Q_PROPERTY(QColor color MEMBER _color NOTIFY shapeChanged)
    // Extends the pressable area inward beyond the visible segment, so that fingers hit it more easily.
    Q_PROPERTY(double touchMargin MEMBER _touchMargin NOTIFY shapeChanged)

public:
    explicit RadialSector(QQuickItem* parent = nullptr);

    void paint(QPainter* painter) override;
    bool contains(const QPointF& point) const override;

    Q_SIGNAL void shapeChanged();

private:
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    QSGNode* updatePaintNode(QSGNode* node, UpdatePaintNodeData* data) override;

    double _angle = 0;
    double _span = 360;
    double _inner = 0;
    double _outer = 0;
    double _touchMargin = 0;
    QColor _color;
};

// Disc and outer ring of the radial menu, with their shadow.
class RadialBackground : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(double inner MEMBER _inner NOTIFY appearanceChanged)
    Q_PROPERTY(double outer MEMBER _outer NOTIFY appearanceChanged)
    Q_PROPERTY(int pieces MEMBER _pieces NOTIFY appearanceChanged) // number of ring segments; 0 for no dividing lines
    Q_PROPERTY(QColor outerBackground MEMBER _outerBackground NOTIFY appearanceChanged)
    Q_PROPERTY(QColor outerBorder MEMBER _outerBorder NOTIFY appearanceChanged)
    Q_PROPERTY(QColor outerDivider MEMBER _outerDivider NOTIFY appearanceChanged)
    Q_PROPERTY(QColor innerBackground MEMBER _innerBackground NOTIFY appearanceChanged)

public:
    explicit RadialBackground(QQuickItem* parent = nullptr);

    void paint(QPainter* painter) override;

    Q_SIGNAL void appearanceChanged();

private:
    double _inner = 0;
    double _outer = 0;
    int _pieces = 0;
    QColor _outerBackground;
    QColor _outerBorder;
    QColor _outerDivider;
    QColor _innerBackground;
};

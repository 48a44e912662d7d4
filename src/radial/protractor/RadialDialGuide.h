#pragma once

#include <radial/protractor/PageMeasure.h>

#include <QQuickItem>

// A ruler of the protractor. Strokes snap to its upper edge, which begins at the center of the protractor.
class RadialDialGuide : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(PageMeasure* measure READ measure WRITE setMeasure NOTIFY appearanceChanged REQUIRED)
    // Distance from the center at which the ruler's body and ticks begin.
    Q_PROPERTY(double start MEMBER _start NOTIFY appearanceChanged)
    Q_PROPERTY(QColor body MEMBER _body NOTIFY appearanceChanged)
    Q_PROPERTY(QColor ink MEMBER _ink NOTIFY appearanceChanged)

public:
    explicit RadialDialGuide(QQuickItem* parent = nullptr);

    PageMeasure* measure() const { return _measure; }
    void setMeasure(PageMeasure* measure);

    struct Tick {
        double x;
        double height;
        QString label; // only every tenth tick has one
    };
    // Returns no ticks if the scale is invalid, or if the ruler is too short for two labels. `viewspaceScaleFactor` is
    // the size of a page point on the screen.
    static std::vector<Tick> ticks(double length, const PageCalibration& calibration, double viewspaceScaleFactor);

    Q_SIGNAL void appearanceChanged();

protected:
    void geometryChange(const QRectF& now, const QRectF& old) override;
    QSGNode* updatePaintNode(QSGNode* old, UpdatePaintNodeData* data) override;

private:
    void redraw();
    QImage picture(double pixelRatio) const;

    QPointer<PageMeasure> _measure;
    double _start = 0;
    QColor _body;
    QColor _ink;
    bool _isDrawn = false;
};

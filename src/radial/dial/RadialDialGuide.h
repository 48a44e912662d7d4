#pragma once

#include <radial/dial/PageMeasure.h>

#include <QQuickItem>

// One of the protractor's rulers. Its upper edge, from the left end on, is the line that strokes follow.
class RadialDialGuide : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(PageMeasure* measure READ measure WRITE setMeasure NOTIFY lookChanged REQUIRED)
    Q_PROPERTY(double start MEMBER _start NOTIFY lookChanged) // what lies nearer to the middle is not painted
    Q_PROPERTY(QColor body MEMBER _body NOTIFY lookChanged)
    Q_PROPERTY(QColor ink MEMBER _ink NOTIFY lookChanged)

public:
    explicit RadialDialGuide(QQuickItem* parent = nullptr);

    PageMeasure* measure() const { return _measure; }
    void setMeasure(PageMeasure* measure);

    struct Tick {
        double x;
        double height;
        QString label; // of every tenth
    };
    // None for a scale that says nothing. The factor is the size of a point of the page on the screen.
    static std::vector<Tick> ticks(double length, const PageCalibration& calibration, double viewspaceScaleFactor);

    Q_SIGNAL void lookChanged();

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

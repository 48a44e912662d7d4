#pragma once

#include <QObject>
#include <QQmlEngine>
#include <QRectF>

// Where the menu of a selection lies in the view of the document: the bar above what is selected and the panels below
// it, so that it stays in sight between them. Near the edges of the view, and where something covers it, they go where
// there is room.
class SelectionMenuCode : public QObject {
    Q_OBJECT
    QML_ELEMENT

public:
    Q_INVOKABLE static QRectF placeBar(
        const QRectF& selection, const QSizeF& view, const QSizeF& bar, const QRectF& covered);
    // `bar` is where that lies.
    Q_INVOKABLE static QRectF placePanels(
        const QRectF& selection, const QSizeF& view, const QRectF& bar, const QSizeF& panels, const QRectF& covered);
};

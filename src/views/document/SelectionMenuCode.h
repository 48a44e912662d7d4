#pragma once

#include <QObject>
#include <QQmlEngine>
#include <QRectF>

// Positions the menu of a selection in the document view: the bar above the selection, and the panels below it, so that
// the selection stays visible. Near the edges of the view, or if something covers the menu, moves it to where there is
// room.
class SelectionMenuCode : public QObject {
    Q_OBJECT
    QML_ELEMENT

public:
    Q_INVOKABLE static QRectF placeBar(
        const QRectF& selection, const QSizeF& view, const QSizeF& bar, const QRectF& covered);
    // `bar` is the rectangle that `placeBar` has returned, `panels` is the size of the panels.
    Q_INVOKABLE static QRectF placePanels(
        const QRectF& selection, const QSizeF& view, const QRectF& bar, const QSizeF& panels, const QRectF& covered);
};

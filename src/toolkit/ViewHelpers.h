#pragma once

#include <framework/Task.h>

#include <QMarginsF>
#include <QPointer>
#include <QQuickItem>

// What views need and Qt Quick lacks. For the UI thread.

// The nearest item above or below this one that is of a type, or null; the item itself is not asked. The type is the
// class name, which also names those that Qt keeps to itself: "QQuickFlickable".
QQuickItem* tryFindParent(const QQuickItem* child, const char* type);
QQuickItem* tryFindChild(const QQuickItem* parent, const char* type);

bool hasState(QObject* group, const QString& stateName);

// Puts an item or a StateGroup into one of its states. Done when the transitions have ended: false when there is no
// such state, or another one came in between.
Task<bool> gotoStateAsync(QPointer<QObject> group, QString stateName);

// Scrolls a Flickable as little as needed to show an item of its content with room around it. Of an item that is too
// large, the beginning is shown.
void scrollIntoView(
    QQuickItem* flickable, const QQuickItem* item, const QMarginsF& padding = {}, bool useAnimations = true);

#pragma once

#include <framework/Task.h>

#include <QMarginsF>
#include <QPointer>
#include <QQuickItem>

// Helper functions for views. Only for the UI thread.

// Return the closest ancestor or descendant of a type, or null. The item itself does not count. `type` is a class name,
// which may be private in Qt, such as "QQuickFlickable".
QQuickItem* tryFindParent(const QQuickItem* child, const char* type);
QQuickItem* tryFindChild(const QQuickItem* parent, const char* type);

bool hasState(QObject* group, const QString& stateName);

// Switches an item or a StateGroup to one of its states, and waits for the end of the transitions. Returns false if the
// state does not exist, or if the state was changed again in the meantime.
Task<bool> gotoStateAsync(QPointer<QObject> group, QString stateName);

// Scrolls a Flickable just far enough to show an item of its content with some padding. If the item is too large, its
// beginning is shown.
void scrollIntoView(
    QQuickItem* flickable, const QQuickItem* item, const QMarginsF& padding = {}, bool useAnimations = true);

#pragma once

#include <memory>
#include <QVariantMap>

class QQuickItem;

// Creates an item from a QML file of this module, to be placed over a page. `file` is relative to this folder. Returns
// null for a viewer that was not created by QML, because it has no QML engine.
std::unique_ptr<QQuickItem> createItem(const QQuickItem& viewer, const char* file, const QVariantMap& properties = {});

#pragma once

#include <memory>
#include <QVariantMap>

class QQuickItem;

// An item that markup of this room describes, to be laid over a page. `file` is its path from here. Null for a viewer
// that no markup knows: it has no engine to make items with.
std::unique_ptr<QQuickItem> createItem(const QQuickItem& viewer, const char* file, const QVariantMap& properties = {});

#pragma once

#include <presentation/workspace/FavouriteToolsViewModel.h>

#include <QQuickItem>

// Handles tools that are dropped in the strip of favorites: moves or removes them.
class FavouriteToolsCode : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(FavouriteToolsViewModel* viewModel MEMBER viewModel)

public:
    FavouriteToolsViewModel* viewModel = nullptr;

    Q_INVOKABLE static bool isPenNear(const QQuickItem* item);
    // `index` is the dragged tool, and `place` the tool on which it is dropped. `place` is −1 above the first tool and
    // below the last one. `distance` tells these cases apart: it is positive if the tool was dragged down.
    Q_INVOKABLE void drop(int index, int place, double distance, bool isOverBin) noexcept;
};

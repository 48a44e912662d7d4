#pragma once

#include <presentation/workspace/FavouriteToolsViewModel.h>

#include <QQuickItem>

// What dragging does in the strip of favourites: a tool goes to the place where it is let go, or away.
class FavouriteToolsCode : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(FavouriteToolsViewModel* viewModel MEMBER viewModel)

public:
    FavouriteToolsViewModel* viewModel = nullptr;

    Q_INVOKABLE static bool isPenNear(const QQuickItem* item);
    // `place` is the tool that lies there, −1 for none: above the first one or below the last.
    Q_INVOKABLE void drop(int index, int place, double distance, bool isOverBin) noexcept;
};

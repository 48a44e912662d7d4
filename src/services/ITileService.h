#pragma once

#include <framework/Task.h>
#include <geometry/Dimensions.h>

#include <QUrl>

// Desktop shortcuts to documents, called tiles. Opening a tile starts the program with the tile's id as argument.
class ITileService {
public:
    // Returns the URL of an image of this size for a tile.
    using CreateThumbnail = std::function<Task<QUrl>(QString id, Dimensions size)>;

    virtual ~ITileService() = default;

    virtual std::vector<Dimensions> supportedDimensions() const = 0;
    virtual Task<bool> exists(QString id) = 0;
    virtual Task<bool> createOrUpdate(QString id, QString title, CreateThumbnail onCreateThumbnail) = 0;
    virtual Task<bool> remove(QString id) = 0; // also true if it did not exist
    virtual Task<bool> updateIfExists(QString id, QString title, CreateThumbnail onCreateThumbnail) = 0;
    // Updates the program's own launcher.
    virtual Task<bool> updatePrimary(QString title, std::vector<QString> recentFiles) = 0;
};

#pragma once

#include <framework/Task.h>
#include <geometry/Dimensions.h>

#include <QUrl>

// Launchers outside the program that lead straight to a document. A tile's id comes back as the start argument.
class ITileService {
public:
    // Gives the picture that the tile of this id shows at this size.
    using CreateThumbnail = std::function<Task<QUrl>(QString id, Dimensions size)>;

    virtual ~ITileService() = default;

    virtual std::vector<Dimensions> supportedDimensions() const = 0;
    virtual Task<bool> exists(QString id) = 0;
    virtual Task<bool> createOrUpdate(QString id, QString title, CreateThumbnail onCreateThumbnail) = 0;
    virtual Task<bool> remove(QString id) = 0; // true also when there was none
    virtual Task<bool> updateIfExists(QString id, QString title, CreateThumbnail onCreateThumbnail) = 0;
    // What the program's own launcher shows.
    virtual Task<bool> updatePrimary(QString title, std::vector<QString> recentFiles) = 0;
};

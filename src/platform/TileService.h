#pragma once

#include <services/ITileService.h>

// Manages launchers in the desktop's menu. The launcher of a document starts the program with a token, never with a
// path.
class TileService : public ITileService {
public:
    std::vector<Dimensions> supportedDimensions() const override;
    Task<bool> exists(QString id) override;
    Task<bool> createOrUpdate(QString id, QString title, CreateThumbnail onCreateThumbnail) override;
    Task<bool> remove(QString id) override;
    Task<bool> updateIfExists(QString id, QString title, CreateThumbnail onCreateThumbnail) override;
    Task<bool> updatePrimary(QString title, std::vector<QString> recentFiles) override;

    // Returns the XML document that describes the content of a tile.
    static QString createNotification(
        const QString& title, const QString& squareImage, const QString& wideImage, const QString& largeImage);
};

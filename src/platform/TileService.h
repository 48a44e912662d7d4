#pragma once

#include <services/ITileService.h>

// Launchers in the desktop's menu. One of a document starts the program with the document's token, never with a path.
class TileService : public ITileService {
public:
    std::vector<Dimensions> supportedDimensions() const override;
    Task<bool> exists(QString id) override;
    Task<bool> createOrUpdate(QString id, QString title, CreateThumbnail onCreateThumbnail) override;
    Task<bool> remove(QString id) override;
    Task<bool> updateIfExists(QString id, QString title, CreateThumbnail onCreateThumbnail) override;
    Task<bool> updatePrimary(QString title, std::vector<QString> recentFiles) override;

    // The document that describes what a tile shows.
    static QString createNotification(
        const QString& title, const QString& squareImage, const QString& wideImage, const QString& largeImage);
};

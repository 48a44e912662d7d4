#pragma once

#include <services/ITileService.h>

// Launchers in the desktop's menu. One of a document starts the program with the document's token, never with a path.
class TileService : public ITileService {
public:
    // The program's pictures on its own launcher.
    struct Logos {
        QString normal;
        QString wide;
        QString large;
    };

    explicit TileService(Logos logos) : _logos(std::move(logos)) { }

    std::vector<Dimensions> supportedDimensions() const override;
    Task<bool> exists(QString id) override;
    Task<bool> createOrUpdate(QString id, QString title, CreateThumbnail onCreateThumbnail) override;
    Task<bool> remove(QString id) override;
    Task<bool> updateIfExists(QString id, QString title, CreateThumbnail onCreateThumbnail) override;
    Task<bool> updatePrimary(QString title, std::vector<QString> recentFiles) override;

    // The documents that describe what a tile shows.
    static QString createNotification(
        const QString& title, const QString& squareImage, const QString& wideImage, const QString& largeImage);
    static QString createPrimaryNotification(
        const Logos& logos, const QString& title, const std::vector<QString>& recentFiles);

private:
    const Logos _logos;
};

#pragma once

#include <context/IAppContext.h>
#include <services/IDirectory.h>

#include <QJsonObject>

// Migrates data of earlier versions: recent files, favorite tools, signatures and the double-tap setting. Attach it to
// the context as a post-initializer. Does nothing if there is no old data.
class AppContextUpgrade {
public:
    AppContextUpgrade(
        IAppContext& context, std::shared_ptr<IDirectory> localStorage, std::shared_ptr<IDirectory> roamingStorage)
        : _context(context), _localStorage(std::move(localStorage)), _roamingStorage(std::move(roamingStorage))
    {
    }

    Task<> runPost();

private:
    Task<> upgradeFavouriteTools();
    Task<> addRecentFile(QJsonObject file);
    Task<> addFavourite(QJsonObject tool);
    Task<> addSignature(QJsonObject old);
    void upgradeDoubleTapSetting();
    void removeUnusedSettings();
    Task<> removeUnusedFiles();

    IAppContext& _context;
    const std::shared_ptr<IDirectory> _localStorage;
    const std::shared_ptr<IDirectory> _roamingStorage;
};

#pragma once

#include <framework/Task.h>

#include <memory>
#include <stop_token>

class DataLock;
class IAnalyticsService;
class ICampaignService;
class ICryptoService;
class IDialogService;
class IDirectory;
class IFile;
class IFileService;
class IPdfDocument;
class IPdfService;
class IShareService;
class ISystemService;
class ITileService;
class IToastService;

// Where the controllers get their data folders and services from. The folders exist once the controllers are being
// initialised, not yet in their constructors.
class IServiceFactory {
public:
    virtual ~IServiceFactory() = default;

    virtual std::shared_ptr<IDirectory> localStorage() const = 0;
    virtual std::shared_ptr<IDirectory> roamingStorage() const = 0;
    virtual std::shared_ptr<IDirectory> temporaryStorage() const = 0;
    // Of the local folder. Once another computer has taken it, no document and no list of tabs is written there from
    // here.
    virtual std::shared_ptr<const DataLock> dataLock() const = 0;

    virtual std::shared_ptr<ISystemService> createSystemService() = 0;
    virtual std::shared_ptr<IAnalyticsService> createAnalyticsService() = 0;
    virtual std::shared_ptr<IFileService> createFileService() = 0;
    virtual std::shared_ptr<IToastService> createToastService() = 0;
    virtual std::shared_ptr<IShareService> createShareService() = 0;
    virtual std::shared_ptr<ICryptoService> createCryptoService() = 0;
    virtual std::shared_ptr<IPdfService> createPdfService() = 0;
    virtual std::shared_ptr<ICampaignService> createCampaignService() = 0;
    // These two are new at each call, the others the same.
    virtual std::shared_ptr<ITileService> createTileService() = 0;
    virtual std::shared_ptr<IDialogService> createDialogService() = 0;

    // Encoded pictures; empty when there is none. A protected file is an `AccessDeniedError`.
    virtual Task<QByteArray> createThumbnail(
        std::shared_ptr<IFile> file, quint32 pageNumber, quint32 width, quint32 height, std::stop_token token = {}) = 0;
    virtual Task<QByteArray> createThumbnail(std::shared_ptr<IPdfDocument> document, quint32 pageNumber, quint32 width,
        quint32 height, std::stop_token token = {}) = 0;
    // The pictures that lie beside the working copy of the document with this key.
    virtual Task<QByteArray> cachedThumbnailRead(
        QString key, quint32 pageNumber, quint32 width, quint32 height, std::stop_token token = {}) = 0;
    virtual Task<> cachedThumbnailWrite(QByteArray picture, QString key, quint32 pageNumber, quint32 width,
        quint32 height, std::stop_token token = {}) = 0;
};

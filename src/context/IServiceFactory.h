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

// Provides data folders and services to the controllers. The folders are available from `onInitialize` on, but not yet
// in the constructors of the controllers.
class IServiceFactory {
public:
    virtual ~IServiceFactory() = default;

    virtual std::shared_ptr<IDirectory> localStorage() const = 0;
    virtual std::shared_ptr<IDirectory> roamingStorage() const = 0;
    virtual std::shared_ptr<IDirectory> temporaryStorage() const = 0;
    // Lock of the local data folder. After another computer has taken over the folder, this process no longer writes
    // documents or the list of tabs there.
    virtual std::shared_ptr<const DataLock> dataLock() const = 0;

    virtual std::shared_ptr<ISystemService> createSystemService() = 0;
    virtual std::shared_ptr<IAnalyticsService> createAnalyticsService() = 0;
    virtual std::shared_ptr<IFileService> createFileService() = 0;
    virtual std::shared_ptr<IToastService> createToastService() = 0;
    virtual std::shared_ptr<IShareService> createShareService() = 0;
    virtual std::shared_ptr<ICryptoService> createCryptoService() = 0;
    virtual std::shared_ptr<IPdfService> createPdfService() = 0;
    virtual std::shared_ptr<ICampaignService> createCampaignService() = 0;
    // These two may return a new object for each call. The functions above always return the same one.
    virtual std::shared_ptr<ITileService> createTileService() = 0;
    virtual std::shared_ptr<IDialogService> createDialogService() = 0;

    // Return an encoded image of a page, or an empty array if there is none. The first overload throws
    // `AccessDeniedError` if the file is password-protected.
    virtual Task<QByteArray> createThumbnail(
        std::shared_ptr<IFile> file, quint32 pageNumber, quint32 width, quint32 height, std::stop_token token = {}) = 0;
    virtual Task<QByteArray> createThumbnail(std::shared_ptr<IPdfDocument> document, quint32 pageNumber, quint32 width,
        quint32 height, std::stop_token token = {}) = 0;
    // Read and write the thumbnails that are cached next to the working copy of the document with this key.
    virtual Task<QByteArray> cachedThumbnailRead(
        QString key, quint32 pageNumber, quint32 width, quint32 height, std::stop_token token = {}) = 0;
    virtual Task<> cachedThumbnailWrite(QByteArray thumbnail, QString key, quint32 pageNumber, quint32 width,
        quint32 height, std::stop_token token = {}) = 0;
};

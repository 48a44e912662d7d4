#pragma once

#include <context/documents/ThumbCache.h>
#include <document/DocumentExtensions.h>
#include <document/IPdfPage.h>
#include <presentation/pages/IThumbVM.h>

// The thumbnail of a page. It keeps its page when pages are moved.
class PageThumbVM : public IThumbVM {
    Q_OBJECT

public:
    PageThumbVM(std::shared_ptr<IPdfPage> page, std::shared_ptr<ThumbCache> cache)
        : page(std::move(page)), _cache(std::move(cache))
    {
    }

    std::shared_ptr<IPdfPage> page;

    CreateImageHandler createThumbnailHandler() const override
    {
        // Uses weak references, because QML keeps this function until the next garbage collection, and the file must
        // not stay open for that long.
        return [weakPage = std::weak_ptr(page), weakCache = std::weak_ptr(_cache)](
                   Dimensions size, std::stop_token token) {
            const auto page = weakPage.lock();
            const auto cache = weakCache.lock();
            const auto width = static_cast<quint32>(size.width());
            const auto height = static_cast<quint32>(size.height());
            return page && cache ? cache->getThumb(page->pageNumber(), width, height, std::move(token)) : noThumbnail();
        };
    }
    PaperSize paperSize() const override { return displayedSize(*page); }

protected:
    // Replaces the page of this thumbnail.
    void show(std::shared_ptr<IPdfPage> otherPage, std::shared_ptr<ThumbCache> cache)
    {
        page = std::move(otherPage);
        _cache = std::move(cache);
        refreshThumbnail();
    }

private:
    static Task<QByteArray> noThumbnail() { co_return {}; }

    std::shared_ptr<ThumbCache> _cache;
};

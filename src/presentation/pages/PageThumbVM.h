#pragma once

#include <context/documents/ThumbCache.h>
#include <document/DocumentExtensions.h>
#include <document/IPdfPage.h>
#include <presentation/pages/IThumbVM.h>

// The thumbnail of a page of an open document. It stays with its page wherever that moves.
class PageThumbVM : public IThumbVM {
    Q_OBJECT

public:
    PageThumbVM(std::shared_ptr<IPdfPage> page, std::shared_ptr<ThumbCache> cache)
        : page(std::move(page)), _cache(std::move(cache))
    {
    }

    const std::shared_ptr<IPdfPage> page;

    CreateImageHandler createThumbnailHandler() const override
    {
        return [page = page, cache = _cache](Dimensions size, std::stop_token token) {
            const auto width = static_cast<quint32>(size.width());
            const auto height = static_cast<quint32>(size.height());
            return cache->getThumb(page->pageNumber(), width, height, std::move(token));
        };
    }
    PaperSize paperSize() const override { return shownSize(*page); }

private:
    const std::shared_ptr<ThumbCache> _cache;
};

#pragma once

#include <context/documents/ContextDoc.h>

// Interface through which a DocVM accesses its document.
class IDocVMDocDelegate {
public:
    virtual ~IDocVMDocDelegate() = default;

    virtual const std::shared_ptr<ContextDoc>& getContextDoc() const = 0;
    virtual std::shared_ptr<DataEditor> getDataEditor() const = 0;
    virtual std::shared_ptr<IPdfDocForView> getPdf() const = 0;
    virtual QUuid getDocId() const = 0;
    virtual std::shared_ptr<IDirectory> getCacheDir() const = 0;
    // Returns the thumbnail of a page as an encoded image, or an empty array if there is no thumbnail.
    virtual Task<QByteArray> getThumb(quint32 pageId, quint32 width, quint32 height, std::stop_token token) const = 0;
};

// Accesses an open document of the documents controller.
class DocState : public IDocVMDocDelegate {
public:
    explicit DocState(std::shared_ptr<ContextDoc> contextDoc) : _contextDoc(std::move(contextDoc)) { }

    const std::shared_ptr<ContextDoc>& getContextDoc() const override { return _contextDoc; }
    std::shared_ptr<DataEditor> getDataEditor() const override { return _contextDoc; }
    std::shared_ptr<IPdfDocForView> getPdf() const override { return _contextDoc; }
    QUuid getDocId() const override { return _contextDoc->docId; }
    std::shared_ptr<IDirectory> getCacheDir() const override { return _contextDoc->cacheDirectory(); }
    Task<QByteArray> getThumb(quint32 pageId, quint32 width, quint32 height, std::stop_token token) const override
    {
        return _contextDoc->thumbCache()->getThumb(pageId, width, height, token);
    }

private:
    const std::shared_ptr<ContextDoc> _contextDoc;
};

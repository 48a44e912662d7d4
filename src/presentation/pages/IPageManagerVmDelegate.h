#pragma once

#include <context/documents/DataEditor.h>
#include <geometry/PaperSize.h>

// What the page manager asks of the workspace: the document that is shown. The commands that lead to other screens, it
// takes from IMain.
class IPageManagerVmDelegate {
public:
    virtual ~IPageManagerVmDelegate() = default;

    virtual int getPageCount() const = 0; // 0 without a document
    virtual int getCurrentPage() const = 0;
    virtual void changePage(int pageNumber) = 0; // the way back is remembered
    virtual std::shared_ptr<DataEditor> getDataEditor() const = 0; // null without a document
    virtual QString getCurrentDocumentName() const = 0;
    // An encoded picture, empty when there is none.
    virtual Task<QByteArray> getThumb(quint32 pageId, quint32 width, quint32 height, std::stop_token token) = 0;
    virtual std::optional<PaperSize> getPaperSize(int pageNumber) const = 0;
};

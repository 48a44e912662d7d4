#pragma once

#include <context/documents/DataEditor.h>
#include <document/IPdfPage.h>
#include <presentation/pages/PaperForm.h>

// Interfaces through which the forms for inserting, rotating and deleting pages access the document.

class IPageOptionsDelegate {
public:
    virtual ~IPageOptionsDelegate() = default;

    virtual int getCurrentPage() const = 0; // 0 if no page is shown
    virtual int getPageCount() const = 0;
};

class IInsertPageOptionsVMDelegate : public virtual IPageOptionsDelegate {
public:
    virtual std::shared_ptr<IPdfPage> getPage(int pageNumber) const = 0; // null if there is no such page
    virtual std::shared_ptr<DataEditor> getDataEditor() const = 0;
    virtual const std::vector<ColorOption>& getColorOptions() const = 0;
    virtual const std::vector<PaperSize>& getPaperSizes() const = 0;
    virtual PageBackground& lastBackground() const = 0; // background of the most recently created pages
    virtual void showNewPage(int pageNumber) = 0; // goes to the first new page, so that the user can write there
};

class IRotatePageOptionsVMDelegate : public virtual IPageOptionsDelegate {
public:
    virtual std::shared_ptr<DataEditor> getDataEditor() const = 0;
};

class IDeletePageOptionsVMDelegate : public virtual IPageOptionsDelegate {
public:
    virtual QString name() const = 0; // name of the document
    virtual Task<> deletePages(std::vector<quint32> pages) = 0;
    virtual Task<bool> notificationsConfirm(QString title, QString message) = 0;
};

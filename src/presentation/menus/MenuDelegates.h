#pragma once

#include <framework/ViewModels.h>

#include <QUuid>

class DocNavigationVM;
class DocVM;

// Interfaces that the workspace implements for the main menu and its panels. Documents are identified by their ids. A
// document that was closed has no name, no thumbnail and no changes.

class ITabItemVMDelegate {
public:
    virtual ~ITabItemVMDelegate() = default;

    // Returns the thumbnail of the first page as an encoded image, or an empty array if there is no thumbnail.
    virtual Task<QByteArray> getDocThumb(QUuid docId, quint32 width, quint32 height, std::stop_token token) = 0;
    virtual QString getDocName(QUuid docId) const = 0;
    virtual QString getDocFolder(QUuid docId) const = 0; // empty unless another document has the same name
    virtual Task<> closeDoc(QUuid docId) = 0; // asks about unsaved changes
};

class IDocOptVMDelegate {
public:
    virtual ~IDocOptVMDelegate() = default;

    virtual std::shared_ptr<DocVM> getSelectedDocVM() const = 0; // null while no document is shown
};

class ITabsViewModelDelegate : public ITabItemVMDelegate, public IDocOptVMDelegate {
public:
    virtual Task<> selectDoc(QUuid docId) = 0;
    virtual std::vector<QUuid> getDocIds() const = 0; // in the order of the tabs
    virtual QUuid getSelectedDocId() const = 0; // null while no document is shown
    virtual bool hasUnsavedChanges(QUuid docId) const = 0;
};

class IMainMenuDelegate : public ITabsViewModelDelegate {
public:
    virtual std::shared_ptr<IViewModel> getPageManagerVM() = 0; // null while no document is shown
    virtual std::shared_ptr<DocNavigationVM> getDocNavigationVM() const = 0; // null while no document is shown
    virtual void saveDocument() = 0;
    virtual int getDocCount() const = 0;
};

#pragma once

#include <framework/Commands.h>
#include <framework/ViewModelBase.h>
#include <presentation/menus/MenuDelegates.h>
#include <services/CreateImageHandler.h>

// An open document in the list of tabs. Name and thumbnail are read again whenever the view requests them.
class TabItemVM : public ViewModelPartBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to the list of tabs.")
    Q_PROPERTY(QString name READ name NOTIFY nameChanged)
    Q_PROPERTY(QString folder READ folder NOTIFY nameChanged) // empty unless another tab has the same name
    Q_PROPERTY(
        CreateImageHandler createThumbnailHandler READ createThumbnailHandler NOTIFY createThumbnailHandlerChanged)
    PROPERTY(bool, hasUnsavedChanges, setHasUnsavedChanges)
    COMMAND(commandClose, [this] { close().forget(); })

public:
    TabItemVM(QUuid docId, ITabItemVMDelegate& delegate) : docId(docId), _delegate(delegate) { }

    const QUuid docId;

    QString name() const { return _delegate.getDocName(docId); }
    QString folder() const { return _delegate.getDocFolder(docId); }
    CreateImageHandler createThumbnailHandler() const;

    void refreshName() { notify({"name"}); }
    void refreshThumbnail() { notify({"createThumbnailHandler"}); }

    Q_SIGNAL void nameChanged();
    Q_SIGNAL void createThumbnailHandlerChanged();

private:
    Task<> close();

    ITabItemVMDelegate& _delegate;
};

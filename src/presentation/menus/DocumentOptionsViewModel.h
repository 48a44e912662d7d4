#pragma once

#include <presentation/document/DocVM.h>
#include <presentation/menus/MenuDelegates.h>

// The panel with the commands for the whole document.
class DocumentOptionsViewModel : public ViewModelBase {
    Q_OBJECT
    VIEW_MODEL(DocumentOptions, Options)
    OBJECT_PROPERTY(DocVM, selectedDocument, selectDoc)
    Q_PROPERTY(QString saveLabel READ saveLabel NOTIFY saveLabelChanged)
    COMMAND(commandShowSaveAdvanced, [this] { showSaveAdvanced().forget(); })

public:
    DocumentOptionsViewModel(Presentation& presentation, IDocOptVMDelegate& delegate)
        : _presentation(presentation), _delegate(delegate)
    {
    }

    QString saveLabel() const;
    Task<> showSaveAdvanced(); // the task ends when the dialog is closed

    Q_SIGNAL void saveLabelChanged();
    Q_SIGNAL void pasted(); // emitted by the view after pasting, so that the menu no longer covers the page

private:
    Task<> onActivate() override;

    Presentation& _presentation;
    IDocOptVMDelegate& _delegate;
};

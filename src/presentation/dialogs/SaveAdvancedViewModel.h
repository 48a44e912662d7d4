#pragma once

#include <presentation/dialogs/DialogViewModelBase.h>
#include <presentation/document/DocVM.h>

// Asks how a document is to be saved under a new name, and starts it.
class SaveAdvancedViewModel : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(SaveAdvancedModal, SaveAdvanced)
    PROPERTY(bool, isOptimized, setIsOptimized, true)
    PROPERTY(bool, isAnnotatedPagesOnly, setIsAnnotatedPagesOnly)
    COMMAND(commandSaveAs, [this] { saveAs(); })

public:
    explicit SaveAdvancedViewModel(std::shared_ptr<DocVM> document) : _document(std::move(document)) { }

private:
    // Does nothing while the document is already being saved so.
    void saveAs()
    {
        _document->commandSaveAs.execute({isOptimized(), isAnnotatedPagesOnly()});
        submit();
    }

    const std::shared_ptr<DocVM> _document;
};

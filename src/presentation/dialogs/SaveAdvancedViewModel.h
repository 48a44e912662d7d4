#pragma once

#include <presentation/dialogs/DialogViewModelBase.h>
#include <presentation/document/DocVM.h>

// Asks for options, and saves a document under a new name.
class SaveAdvancedViewModel : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(SaveAdvancedModal, SaveAdvanced)
    PROPERTY(bool, isOptimized, setIsOptimized, true)
    PROPERTY(bool, isAnnotatedPagesOnly, setIsAnnotatedPagesOnly)
    COMMAND(commandSaveAs, [this] { saveAs(); })

public:
    explicit SaveAdvancedViewModel(std::shared_ptr<DocVM> document) : _document(std::move(document)) { }

private:
    // Saves nothing while an earlier `DocVM::commandSaveAs` is running, because the command is disabled meanwhile.
    void saveAs()
    {
        _document->commandSaveAs.execute({isOptimized(), isAnnotatedPagesOnly()});
        submit();
    }

    const std::shared_ptr<DocVM> _document;
};

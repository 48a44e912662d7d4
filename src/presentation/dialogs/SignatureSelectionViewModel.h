#pragma once

#include <context/tools/ITools.h>
#include <framework/CollectionBinding.h>
#include <framework/ModalService.h>
#include <presentation/dialogs/CreateSignatureVM.h>
#include <presentation/dialogs/SignatureViewModel.h>

// Lists the user's signatures, to insert one into a document or only to manage them. The form for a new signature is
// shown in place of the list.
class SignatureSelectionViewModel : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(SignatureSelectionModal, SignatureSelection)
    Q_PROPERTY(bool isInsertMode MEMBER isInsertMode CONSTANT)
    LIST(std::shared_ptr<SignatureViewModel>, signatures)
    LIST(std::shared_ptr<SignatureViewModel>, selection) // at most one
    DEPENDENT_PROPERTY(CreateSignatureVM, createSignatureVM, setCreateSignatureVM) // null while the list is shown
    COMMAND(commandCreate, [this] { create().forget(); })
    COMMAND(commandInsert, [this] { submit(); }, false)
    COMMAND(commandDelete, [this] { remove().forget(); }, false)

public:
    explicit SignatureSelectionViewModel(IAppContext& context, bool isInsertMode = false);
    // Lets the user choose a signature. Returns null if the user cancels.
    static Task<std::shared_ptr<Signature>> pick(IAppContext& context, IModalService& modal);

    const bool isInsertMode;
    std::shared_ptr<SignatureViewModel> selectedSignature() const
    {
        return selection.isEmpty() ? nullptr : selection.at(0);
    }
    // If a new signature is being stored, inserts it afterwards and returns true.
    Q_INVOKABLE bool insertWhenStored() { return _insertsWhenStored = _isStoring && isInsertMode; }

private:
    using Entry = std::shared_ptr<SignatureViewModel>;

    Task<> onInitialize() override;
    Task<> onDispose() override;

    void updateCommands();
    Task<> create();
    // These two return false if the user has canceled, or after an error was shown.
    Task<bool> showForm(std::shared_ptr<CreateSignatureVM> form);
    Task<bool> store(std::shared_ptr<CreateSignatureVM> form);
    Task<> remove();

    IAppContext& _context;
    std::optional<CollectionBinding<std::shared_ptr<Signature>, Entry>> _binding;
    Subscription _selectionChanged;
    bool _isStoring = false; // true while a new signature is being saved, which disables `commandInsert`
    bool _insertsWhenStored = false;
};

#include <presentation/dialogs/SignatureSelectionViewModel.h>

#include <presentation/RunCommand.h>

SignatureSelectionViewModel::SignatureSelectionViewModel(IAppContext& context, bool isInsertMode)
    : isInsertMode(isInsertMode), _context(context)
{
    _selectionChanged = selection.changed.subscribe([this](auto&&...) { updateCommands(); });
}

Task<std::shared_ptr<Signature>> SignatureSelectionViewModel::pick(IAppContext& context, IModalService& modal)
{
    const auto dialog = makeShared<SignatureSelectionViewModel>(context, true);
    try {
        co_await modal.enqueue(dialog);
    } catch (const CanceledError&) {
        co_return nullptr;
    }
    co_return dialog->selectedSignature()->data;
}

Task<> SignatureSelectionViewModel::onInitialize()
{
    const auto entryOf = [](const auto& signature) { return makeShared<SignatureViewModel>(signature); };
    _binding.emplace(signatures, entryOf, &_context.tools().signatures());
    if (isInsertMode && signatures.count() == 1)
        selection.add(signatures.at(0));
    return completedTask();
}

Task<> SignatureSelectionViewModel::onDispose()
{
    _binding.reset();
    return completedTask();
}

void SignatureSelectionViewModel::updateCommands()
{
    const bool isIdle = !hasEnded() && !createSignatureVM();
    commandCancel.setIsEnabled(isIdle);
    commandCreate.setIsEnabled(isIdle);
    commandInsert.setIsEnabled(isIdle && isInsertMode && !_isStoring && !selection.isEmpty());
    commandDelete.setIsEnabled(isIdle && !selection.isEmpty());
}

Task<> SignatureSelectionViewModel::create()
{
    const auto self = sharedFrom(this);
    auto form = makeShared<CreateSignatureVM>();
    while (co_await showForm(form) && !co_await store(form)) {
        const auto again = makeShared<CreateSignatureVM>(); // with the same content, so that the user can try again
        again->setName(form->name());
        again->setCompany(form->company());
        again->setPathData(form->pathData());
        form = again;
    }
}

Task<bool> SignatureSelectionViewModel::showForm(std::shared_ptr<CreateSignatureVM> form)
{
    setCreateSignatureVM(form);
    updateCommands();
    const auto end = [form] { return form->task(); };
    const bool isSaved =
        co_await runReportingErrors(_context, *this, QStringLiteral("Unable to create the signature"), end);
    setCreateSignatureVM(nullptr);
    updateCommands();
    co_return isSaved;
}

// Stores the signature, and selects it in the list. `signatures` mirrors the list of the tools controller, which
// appends new signatures.
Task<bool> SignatureSelectionViewModel::store(std::shared_ptr<CreateSignatureVM> form)
{
    const auto work = [this, form]() -> Task<> {
        co_await _context.tools().addSignature(form->extractSignature());
        selection.clear();
        selection.add(signatures.at(signatures.count() - 1));
    };
    _isStoring = true;
    updateCommands();
    const bool isStored =
        co_await runReportingErrors(_context, *this, QStringLiteral("Unable to store the signature"), work);
    _isStoring = false;
    updateCommands();
    if (std::exchange(_insertsWhenStored, false) && isStored)
        submit();
    co_return isStored;
}

Task<> SignatureSelectionViewModel::remove()
{
    const auto self = sharedFrom(this);
    const auto signature = selectedSignature()->data;
    selection.clear();
    const auto work = [this, signature]() -> Task<> { co_await _context.tools().removeSignature(signature); };
    co_await runReportingErrors(_context, *this, QStringLiteral("Unable to delete the signature"), work);
}

#include <presentation/menus/DocumentOptionsViewModel.h>

#include <presentation/dialogs/SaveAdvancedViewModel.h>

Task<> DocumentOptionsViewModel::onActivate()
{
    selectDoc(_delegate.getSelectedDocVM());
    notify({"saveLabel"}); // the user may have changed `isForceSaveAs` while the panel was closed
    return completedTask();
}

QString DocumentOptionsViewModel::saveLabel() const
{
    return _presentation.context.settings().isForceSaveAs.value() ? QStringLiteral("Save As & Close")
                                                                  : QStringLiteral("Save & Close");
}

Task<> DocumentOptionsViewModel::showSaveAdvanced()
{
    if (!selectedDocument())
        co_return;
    const auto dialog = makeShared<SaveAdvancedViewModel>(selectedDocument());
    try {
        co_await _presentation.main.modal().enqueue(dialog);
    } catch (const CanceledError&) { // the user has canceled
    }
}

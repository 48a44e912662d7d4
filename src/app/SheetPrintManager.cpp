#include "SheetPrintManager.h"

Task<> SheetPrintManager::ask(std::shared_ptr<IPrintTask> task)
{
    // Waits until the user stops writing. Otherwise, an Enter key that was meant for a text would start printing.
    co_await _workspace()->presentation().context.userActivity().untilIdle();
    if (const auto previous = _openDialog.lock())
        previous->commandCancel.execute();
    const auto dialog = makeShared<PrintViewModel>(std::move(task));
    _openDialog = dialog;
    _workspace()->modal().enqueue(dialog).forget();
}

#include "SheetPrintManager.h"

void SheetPrintManager::ask(std::shared_ptr<IPrintTask> task)
{
    if (const auto earlier = _asked.lock())
        earlier->commandCancel.execute();
    const auto sheet = makeShared<PrintViewModel>(std::move(task));
    _asked = sheet;
    _workspace()->modal().enqueue(sheet).forget();
}

#include "SheetPrintManager.h"

Task<> SheetPrintManager::ask(std::shared_ptr<IPrintTask> task)
{
    co_await _workspace()->presentation().context.hands().rest(); // otherwise the next Enter key would start printing
    if (const auto earlier = _asked.lock())
        earlier->commandCancel.execute();
    const auto sheet = makeShared<PrintViewModel>(std::move(task));
    _asked = sheet;
    _workspace()->modal().enqueue(sheet).forget();
}

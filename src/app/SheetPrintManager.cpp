#include "SheetPrintManager.h"

Task<> SheetPrintManager::ask(std::shared_ptr<IPrintTask> task)
{
    co_await _workspace()->presentation().context.hands().rest(); // or the next Enter would print
    if (const auto earlier = _asked.lock())
        earlier->commandCancel.execute();
    const auto sheet = makeShared<PrintViewModel>(std::move(task));
    _asked = sheet;
    _workspace()->modal().enqueue(sheet).forget();
}

#include "SheetDialogService.h"

#include <presentation/dialogs/MessageViewModel.h>

Task<> SheetDialogService::send(QString title, QString message, QString dismissLabel)
{
    co_await _start;
    co_await DialogService::send(std::move(title), std::move(message), std::move(dismissLabel));
}

Task<int> SheetDialogService::show(QString title, QString message, std::vector<QString> labels, Enter enter)
{
    const auto workspace = _workspace();
    // A dialog with a single button is a message, which may come at any time. It waits until the user stops writing,
    // because the next keystroke would close it.
    if (workspace && labels.size() == 1)
        co_await workspace->presentation().context.userActivity().untilIdle();
    if (!workspace || !workspace->isActive())
        co_return co_await DialogService::show(std::move(title), std::move(message), std::move(labels), enter);
    QStringList answers(labels.begin(), labels.end());
    answers.replaceInStrings(QStringLiteral("&&"), QStringLiteral("&")); // callers escape "&" for the buttons of Qt
    const auto dialog = makeShared<MessageViewModel>(std::move(title), std::move(message), std::move(answers), enter);
    co_await workspace->modal().push(dialog);
    co_return dialog->chosen();
}

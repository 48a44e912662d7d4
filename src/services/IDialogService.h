#pragma once

#include <framework/Task.h>

#include <optional>
#include <QString>

class DialogOption;

// Which answer to a question the Enter key gives: the second, or the first. It never gives one that destroys something;
// nor does Escape, which gives the last.
enum class Enter { Rejects, Accepts };

// The desktop's message dialogs, shown one at a time, each answered to its caller. Texts are shown as they are.
class IDialogService {
public:
    virtual ~IDialogService() = default;

    virtual Task<> send(QString title, QString message) = 0;
    virtual Task<> send(QString title, QString message, QString dismissLabel) = 0;
    // One button for each option; answers the very object that was chosen. Enter takes the first, Escape the last.
    virtual Task<std::shared_ptr<DialogOption>> send(
        QString title, QString message, std::vector<std::shared_ptr<DialogOption>> options) = 0;

    virtual Task<bool> confirm(
        QString title, QString message, QString acceptLabel, QString rejectLabel, Enter enter) = 0;
    // No value: cancelled.
    virtual Task<std::optional<bool>> confirm(
        QString title, QString message, QString acceptLabel, QString rejectLabel, QString cancelLabel, Enter enter) = 0;

    template <class T>
    Task<T> confirm(QString title, QString message, QString acceptLabel, QString rejectLabel, QString cancelLabel,
        T acceptValue, T rejectValue, T cancelValue)
    {
        const auto answer = co_await confirm(title, message, acceptLabel, rejectLabel, cancelLabel, Enter::Accepts);
        if (!answer)
            co_return cancelValue;
        co_return *answer ? acceptValue : rejectValue;
    }
};

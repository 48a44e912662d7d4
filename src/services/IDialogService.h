#pragma once

#include <framework/Task.h>

#include <optional>
#include <QString>

class DialogOption;

// Button of a `confirm` dialog that the Enter key presses. Choose the one that cannot cause a loss of data. The Escape
// key always presses the last button. `Saves` is like `Accepts`, but the rejecting button is red, because it discards
// changes.
enum class Enter { Rejects, Accepts, Saves };

// Shows message dialogs, one at a time. Texts are shown as plain text.
class IDialogService {
public:
    virtual ~IDialogService() = default;

    virtual Task<> send(QString title, QString message) = 0;
    virtual Task<> send(QString title, QString message, QString dismissLabel) = 0;
    // Shows one button per option and returns the chosen one. Enter chooses the first option, Escape the last.
    virtual Task<std::shared_ptr<DialogOption>> send(
        QString title, QString message, std::vector<std::shared_ptr<DialogOption>> options) = 0;

    virtual Task<bool> confirm(
        QString title, QString message, QString acceptLabel, QString rejectLabel, Enter enter) = 0;
    // Returns nothing if the user cancels.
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

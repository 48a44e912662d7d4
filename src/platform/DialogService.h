#pragma once

#include <services/IDialogService.h>

class QWindow;

// What a new dialog lies above: the window with the keys or, while the user is in another program, the program's own.
QWindow* windowForDialog();

// Message boxes of the desktop. Only one of the whole program is on screen at a time; the others wait their turn.
class DialogService : public IDialogService {
public:
    Task<> send(QString title, QString message) override;
    Task<> send(QString title, QString message, QString dismissLabel) override;
    Task<std::shared_ptr<DialogOption>> send(
        QString title, QString message, std::vector<std::shared_ptr<DialogOption>> options) override;

    using IDialogService::confirm;
    Task<bool> confirm(QString title, QString message, QString acceptLabel, QString rejectLabel, Enter enter) override;
    Task<std::optional<bool>> confirm(QString title, QString message, QString acceptLabel, QString rejectLabel,
        QString cancelLabel, Enter enter) override;

protected:
    // The number of the button that closed it. Escape takes the last.
    virtual Task<int> show(QString title, QString message, std::vector<QString> labels, int enterAnswer);

private:
    Task<int> ask(QString title, QString message, std::vector<QString> labels, Enter enter = Enter::Accepts);
};

#pragma once

#include <services/IDialogService.h>

class QWindow;

// Returns the parent window for a new dialog: the focused window, or a main window of the program while another program
// has the focus.
QWindow* windowForDialog();

// Shows message boxes, only one at a time in the whole program.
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
    // Returns the index of the clicked button. Escape chooses the last one.
    virtual Task<int> show(QString title, QString message, std::vector<QString> labels, Enter enter);

private:
    Task<int> ask(QString title, QString message, std::vector<QString> labels, Enter enter = Enter::Accepts);
};

#pragma once

#include <context/ControllerBase.h>
#include <context/INotification.h>

// Shows notifications with `IToastService`, and dialogs with `IDialogService`.
class NotificationController : public ControllerBase, public INotification {
public:
    using ControllerBase::ControllerBase;
    using INotification::confirm;

    void notify(QString message, std::function<void()> onActivated) override;
    void notify(QString title, QString message, std::function<void()> onActivated, bool isShortDuration) override;
    Task<> alert(QString title, QString message, SeverityLevel level) override;
    Task<bool> confirm(QString title, QString message, QString acceptLabel, QString rejectLabel, Enter enter) override;
    Task<std::optional<bool>> confirm(QString title, QString message, QString acceptLabel, QString rejectLabel,
        QString cancelLabel, Enter enter) override;
};

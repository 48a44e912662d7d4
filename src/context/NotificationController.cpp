#include <context/NotificationController.h>
#include <services/IDialogService.h>
#include <services/IToastService.h>

// Makes the action run on the UI thread, because `IToastService` may call it on any thread.
static std::function<void()> onUi(std::function<void()> action)
{
    if (!action)
        return {};
    return [action = std::move(action)] { postToUi(action); };
}

void NotificationController::notify(QString message, std::function<void()> onActivated)
{
    serviceFactory().createToastService()->create(std::move(message), true, true, onUi(std::move(onActivated)));
}

void NotificationController::notify(
    QString title, QString message, std::function<void()> onActivated, bool isShortDuration)
{
    serviceFactory().createToastService()->create(
        std::move(title), std::move(message), isShortDuration, true, onUi(std::move(onActivated)));
}

Task<> NotificationController::alert(QString title, QString message, SeverityLevel level)
{
    if (level == SeverityLevel::Verbose) {
        serviceFactory().createToastService()->create(std::move(title), std::move(message), true, false);
        co_return;
    }
    const auto dialogs = serviceFactory().createDialogService();
    co_await dialogs->send(std::move(title), std::move(message), QStringLiteral("OK"));
}

Task<bool> NotificationController::confirm(
    QString title, QString message, QString acceptLabel, QString rejectLabel, Enter enter)
{
    const auto dialogs = serviceFactory().createDialogService();
    co_return co_await dialogs->confirm(
        std::move(title), std::move(message), std::move(acceptLabel), std::move(rejectLabel), enter);
}

Task<std::optional<bool>> NotificationController::confirm(
    QString title, QString message, QString acceptLabel, QString rejectLabel, QString cancelLabel, Enter enter)
{
    co_await toUi();
    const auto dialogs = serviceFactory().createDialogService();
    co_return co_await dialogs->confirm(std::move(title), std::move(message), std::move(acceptLabel),
        std::move(rejectLabel), std::move(cancelLabel), enter);
}

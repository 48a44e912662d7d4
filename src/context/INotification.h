#pragma once

#include <framework/Logger.h>
#include <framework/ObservableCollection.h>
#include <framework/ScopedRelease.h>
#include <framework/Task.h>
#include <services/IDialogService.h>

#include <functional>
#include <optional>

// Shows notifications and dialogs. Call it on the UI thread. Dialogs are shown one at a time.
class INotification {
public:
    virtual ~INotification() = default;

    virtual void notify(QString message, std::function<void()> onActivated = {}) = 0;
    virtual void notify(QString title, QString message, std::function<void()> onActivated, bool isShortDuration) = 0;

    // Shows a dialog, and finishes when the user closes it. With `SeverityLevel::Verbose`, shows a notification
    // instead, and finishes immediately.
    virtual Task<> alert(QString title, QString message, SeverityLevel level) = 0;
    void showAlert(const QString& title, const QString& message, SeverityLevel level) // does not wait for the user
    {
        alert(title, message, level).forget();
    }

    virtual Task<bool> confirm(QString title, QString message, QString acceptLabel = "Yes", QString rejectLabel = "No",
        Enter enter = Enter::Rejects) = 0;
    // Returns no value if the user cancels. This overload can be called from any thread.
    virtual Task<std::optional<bool>> confirm(QString title, QString message, QString acceptLabel, QString rejectLabel,
        QString cancelLabel, Enter enter = Enter::Accepts) = 0;

    template <class T>
    Task<T> confirm(QString title, QString message, QString acceptLabel, QString rejectLabel, QString cancelLabel,
        T acceptValue, T rejectValue, T cancelValue)
    {
        const auto answer = co_await confirm(title, message, acceptLabel, rejectLabel, cancelLabel);
        if (!answer)
            co_return cancelValue;
        co_return *answer ? acceptValue : rejectValue;
    }

    // Shows the name of an operation until the returned object is destroyed. It appears after a short delay, so quick
    // operations are never shown.
    ScopedRelease showProgress(const QString& name)
    {
        runningOperations.add(name);
        return ScopedRelease([this, name] { runningOperations.remove(name); });
    }
    ObservableCollection<QString> runningOperations;
};

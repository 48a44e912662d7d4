#pragma once

#include <framework/Hold.h>
#include <framework/Logger.h>
#include <framework/ObservableCollectionX.h>
#include <framework/Task.h>
#include <services/IDialogService.h>

#include <functional>
#include <optional>

// How the program talks to its user. Called on the UI thread; dialogs are shown one at a time.
class INotification {
public:
    virtual ~INotification() = default;

    virtual void notify(QString message, std::function<void()> onActivated = {}) = 0;
    virtual void notify(QString title, QString message, std::function<void()> onActivated, bool isShortDuration) = 0;

    // Done when the user has dismissed it. A verbose one is a notice that nobody needs to dismiss.
    virtual Task<> alert(QString title, QString message, SeverityLevel level) = 0;

    virtual Task<bool> confirm(QString title, QString message, QString acceptLabel = "Yes", QString rejectLabel = "No",
        Enter enter = Enter::Rejects) = 0;
    // No value: cancelled. This one may be called from any thread.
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

    // Names what the user waits for, until the result is given back. What is done at once, nobody sees.
    Hold showWork(const QString& name)
    {
        currentWork.add(name);
        return Hold([this, name] { currentWork.remove(name); });
    }
    ObservableCollectionX<QString> currentWork;
};

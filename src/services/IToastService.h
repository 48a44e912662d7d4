#pragma once

#include <functional>
#include <QString>

// Desktop notifications. `onActivated` is called on any thread when the user clicks the notification.
class IToastService {
public:
    virtual ~IToastService() = default;

    virtual void create(
        QString message, bool isShortDuration, bool isSilent, std::function<void()> onActivated = {}) = 0;
    virtual void create(QString title, QString message, bool isShortDuration, bool isSilent,
        std::function<void()> onActivated = {}) = 0;
};

#pragma once

#include <functional>
#include <QString>

// Short notices beside the window. `onActivated` runs when the user opens the notice, on any thread.
class IToastService {
public:
    virtual ~IToastService() = default;

    virtual void create(
        QString message, bool isShortDuration, bool isSilent, std::function<void()> onActivated = {}) = 0;
    virtual void create(QString title, QString message, bool isShortDuration, bool isSilent,
        std::function<void()> onActivated = {}) = 0;
};

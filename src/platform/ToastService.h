#pragma once

#include <memory>
#include <services/IToastService.h>

class ToastListener;

// Shows notifications through the desktop's notification server.
class ToastService : public IToastService {
public:
    // Shows a text if there is no notification server, as on some minimal desktops.
    using ShowFallback = std::function<void(const QString& title, const QString& message)>;

    explicit ToastService(QString logoPath, ShowFallback showFallback = {});
    ~ToastService() override;

    void create(QString message, bool isShortDuration, bool isSilent, std::function<void()> onActivated) override;
    void create(QString title, QString message, bool isShortDuration, bool isSilent,
        std::function<void()> onActivated) override;

    // Returns the XML document that describes a toast. Without a title, the toast contains only the message.
    static QString createContent(const QString& logoPath, const std::optional<QString>& title, const QString& message,
        bool isShortDuration, bool isSilent);

private:
    void displayToast(const QString& content, std::function<void()> onActivated);

    const QString _logoPath;
    const std::shared_ptr<ToastListener> _listener;
};

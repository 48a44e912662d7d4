#pragma once

#include <memory>
#include <services/IToastService.h>

class ToastListener;

// Notices through the desktop's notification server.
class ToastService : public IToastService {
public:
    // Shows a text where no such server runs, as on some small desktops.
    using ShowOtherwise = std::function<void(const QString& title, const QString& message)>;

    explicit ToastService(QString logoPath, ShowOtherwise showOtherwise = {});
    ~ToastService() override;

    void create(QString message, bool isShortDuration, bool isSilent, std::function<void()> onActivated) override;
    void create(QString title, QString message, bool isShortDuration, bool isSilent,
        std::function<void()> onActivated) override;

    // The document that describes a toast; without a title, the message stands alone.
    static QString createContent(const QString& logoPath, const std::optional<QString>& title, const QString& message,
        bool isShortDuration, bool isSilent);

private:
    void displayToast(const QString& content, std::function<void()> onActivated);

    const QString _logoPath;
    const std::shared_ptr<ToastListener> _listener;
};

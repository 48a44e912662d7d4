#include "Screenshot.h"

#include <framework/Delay.h>

using namespace std::chrono_literals;

Task<> saveScreenshot(QQuickWindow& window, QString path)
{
    constexpr int maxAttempts = 100;
    constexpr int requiredEqualCount = 10;
    QImage screenshot;
    for (int attempt = 0, equalCount = 0; attempt < maxAttempts && equalCount < requiredEqualCount; ++attempt) {
        co_await delay(100ms);
        const auto now = window.grabWindow();
        equalCount = now == screenshot ? equalCount + 1 : 0;
        screenshot = now;
    }
    if (!screenshot.save(path))
        throw StorageError(QStringLiteral("The picture “%1” cannot be written.").arg(path));
}

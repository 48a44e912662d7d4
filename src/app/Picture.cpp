#include "Picture.h"

#include <framework/Delay.h>

using namespace std::chrono_literals;

Task<> takePicture(QQuickWindow& window, QString path)
{
    constexpr int longestWait = 100;
    constexpr int enoughAlike = 10;
    QImage picture;
    for (int look = 0, alike = 0; look < longestWait && alike < enoughAlike; ++look) {
        co_await delay(100ms);
        const auto now = window.grabWindow();
        alike = now == picture ? alike + 1 : 0;
        picture = now;
    }
    if (!picture.save(path))
        throw StorageError(QStringLiteral("The picture “%1” cannot be written.").arg(path));
}

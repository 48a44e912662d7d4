#include <views/workspace/PageIndicatorCode.h>

#include <algorithm>
#include <QLocale>

void PageIndicatorCode::submit(const QString& text)
{
    bool isNumber = false;
    const uint number = QLocale().toUInt(text.trimmed(), &isNumber);
    if (isNumber)
        Q_EMIT pageChanged(static_cast<int>(std::min<uint>(std::max(number, 1U), std::max(_pageCount, 0))));
    Q_EMIT submitted();
}

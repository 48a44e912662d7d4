#include <views/workspace/PageIndicatorCode.h>

#include <toolkit/NumberEntry.h>

#include <algorithm>

void PageIndicatorCode::submit(const QString& text)
{
    if (const auto number = NumberEntry::read(text))
        Q_EMIT pageChanged(static_cast<int>(std::clamp<double>(*number, std::min(_pageCount, 1), _pageCount)));
    Q_EMIT submitted();
}

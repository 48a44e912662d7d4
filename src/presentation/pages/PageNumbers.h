#pragma once

#include <framework/Range.h>

#include <algorithm>
#include <QString>
#include <vector>

// Returns the pages between the two numbers, inclusive, as far as they exist.
inline std::vector<quint32> pageNumbersBetween(int from, int to, int pageCount)
{
    const Range<int> pages(from, to);
    std::vector<quint32> numbers;
    for (int page = std::max(pages.min(), 1); page <= std::min(pages.max(), pageCount); ++page)
        numbers.push_back(static_cast<quint32>(page));
    return numbers;
}

// Returns the title for asking whether to delete pages: "Delete page 12", "Delete pages 3 to 5", "Delete 4 pages".
inline QString deletionTitle(std::vector<quint32> pages)
{
    std::ranges::sort(pages);
    if (pages.size() == 1)
        return QStringLiteral("Delete page %1").arg(pages.front());
    const bool isRange = pages.back() - pages.front() == pages.size() - 1;
    return isRange ? QStringLiteral("Delete pages %1 to %2").arg(pages.front()).arg(pages.back())
                   : QStringLiteral("Delete %1 pages").arg(pages.size());
}

inline QString deletionQuestion(const QString& document)
{
    return QStringLiteral("Deleting pages of “%1” is permanent and cannot be undone, and neither can your earlier "
                          "changes. Are you sure?")
        .arg(document);
}

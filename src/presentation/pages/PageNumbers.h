#pragma once

#include <framework/Range.h>

#include <vector>

// Every page from one to the other, as far as the document has them.
inline std::vector<quint32> pageNumbersBetween(int from, int to, int pageCount)
{
    const Range<int> pages(from, to);
    std::vector<quint32> numbers;
    for (int page = std::max(pages.min(), 1); page <= std::min(pages.max(), pageCount); ++page)
        numbers.push_back(static_cast<quint32>(page));
    return numbers;
}

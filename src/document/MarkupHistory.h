#pragma once

#include <document/IPdfAnnotation.h>

#include <set>

// Whose markup is counted, on which pages, and when it was made. What is empty restricts nothing.
struct MarkupHistoryFilters {
    QString author;
    std::set<quint32> pages;
    std::optional<QDateTime> startDate; // counts only together with the end
    std::optional<QDateTime> endDate;
};

struct MarkupHistoryData {
    struct PageData {
        quint32 pageNumber;
        quint32 markupCount;
        std::shared_ptr<IPdfMarkup> mostRecentMarkup;
        QString newestNote; // the words of the latest one that has any
    };

    std::vector<PageData> pages;
    std::set<QString> authors;
};

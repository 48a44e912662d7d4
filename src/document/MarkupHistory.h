#pragma once

#include <document/IPdfAnnotation.h>

#include <set>

// Restricts the history to an author, to pages and to a range of days. Empty values do not restrict it. Annotations
// without an author match any author.
struct MarkupHistoryFilters {
    QString author;
    std::set<quint32> pages;
    std::optional<QDateTime> startDate; // both dates are ignored if one of them is missing
    std::optional<QDateTime> endDate;
};

struct MarkupHistoryData {
    struct PageData {
        quint32 pageNumber;
        quint32 markupCount;
        std::shared_ptr<IPdfMarkup> mostRecentMarkup;
        QString newestNote; // text of the latest annotation that has one
    };

    std::vector<PageData> pages;
    std::set<QString> authors;
};

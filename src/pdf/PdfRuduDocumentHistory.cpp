#include <pdf/PdfRuduDocument.h>

#include <algorithm>
#include <document/MarkupHistory.h>
#include <pdf/PdfRuduAnnotationBase.h>
#include <pdf/PdfRuduPage.h>
#include <QTimeZone>

namespace {

struct Candidate {
    rudu::Annot annotation;
    int index;
    std::optional<QDateTime> date;
};

// Annotations without a date come last, in reverse order of their indexes.
bool isMoreRecent(const Candidate& a, const Candidate& b)
{
    if (a.date != b.date)
        return a.date > b.date;
    return a.date ? a.index < b.index : a.index > b.index;
}

class Filter {
public:
    explicit Filter(const MarkupHistoryFilters& filters) : _filters(filters)
    {
        if (!filters.startDate || !filters.endDate)
            return;
        const auto [first, last] = std::minmax(*filters.startDate, *filters.endDate);
        // The filter covers whole days, in the time zones of the given dates. `startOfDay` handles days that begin at
        // 1:00 because of daylight saving time.
        _begin = first.date().startOfDay(first.timeZone());
        _end = last.date().endOfDay(last.timeZone());
    }

    bool acceptsPage(quint32 pageNumber) const { return _filters.pages.empty() || _filters.pages.contains(pageNumber); }
    bool accepts(const rudu::Annot& annotation) const
    {
        const QString author = annotation.title();
        if (!_filters.author.trimmed().isEmpty() && !author.isEmpty() && author != _filters.author)
            return false;
        const auto date = annotation.modificationDate();
        return !_begin || (date && *date >= *_begin && *date <= *_end);
    }

private:
    const MarkupHistoryFilters& _filters;
    std::optional<QDateTime> _begin;
    std::optional<QDateTime> _end;
};

// Returns the most recent annotation of a supported type, or null.
std::shared_ptr<IPdfMarkup> mostRecent(
    const std::vector<Candidate>& candidates, const std::shared_ptr<PdfRuduPage>& page)
{
    for (const Candidate& candidate : candidates)
        if (auto markup = std::dynamic_pointer_cast<IPdfMarkup>(
                PdfRuduAnnotationBase::createFrom(candidate.annotation, page, candidate.index)))
            return markup;
    return nullptr;
}

QString newestNote(const std::vector<Candidate>& candidates)
{
    for (const Candidate& candidate : candidates)
        if (const QString text = candidate.annotation.contents().trimmed(); !text.isEmpty())
            return text;
    return {};
}

void addPage(MarkupHistoryData& history, const std::shared_ptr<PdfRuduPage>& page, const Filter& filter)
{
    quint32 markupCount = 0;
    std::vector<Candidate> candidates;
    const std::vector<rudu::Annot> annotations = page->ruduPage().annots();
    for (int i = 0; i < int(annotations.size()); ++i) {
        const rudu::Annot& annotation = annotations[std::size_t(i)];
        if (!annotation.isValid() || !annotation.isMarkup())
            continue;
        ++markupCount;
        if (const QString author = annotation.title(); !author.trimmed().isEmpty())
            history.authors.insert(author);
        if (filter.accepts(annotation))
            candidates.push_back({annotation, i, annotation.modificationDate()});
    }
    std::ranges::sort(candidates, isMoreRecent);
    if (auto markup = mostRecent(candidates, page))
        history.pages.push_back({page->pageNumber(), markupCount, std::move(markup), newestNote(candidates)});
}

} // namespace

MarkupHistoryData PdfRuduDocument::getMarkupHistory(const MarkupHistoryFilters& filters, std::stop_token token)
{
    const Filter filter(filters);
    MarkupHistoryData history;
    for (quint32 pageNumber = 1;; ++pageNumber) {
        if (token.stop_requested())
            throw CanceledError();
        const EngineLock engine = lockEngine(); // is unlocked after each page, so that drawing is not blocked
        if (pageNumber > pageCount())
            return history;
        if (filter.acceptsPage(pageNumber))
            addPage(history, livePage(pageNumber), filter);
    }
}

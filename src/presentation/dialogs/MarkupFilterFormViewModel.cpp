#include <presentation/dialogs/MarkupFilterFormViewModel.h>

void MarkupFilterFormViewModel::setSelectedAuthorFilter(const QString& author)
{
    if (setProperty(_filter.author, author, {"selectedAuthorFilter"}))
        filterChanged(_filter);
}

void MarkupFilterFormViewModel::setSelectedPagesFilter(const QString& pages)
{
    if (setProperty(_filter.pages, pages, {"selectedPagesFilter"}))
        filterChanged(_filter);
}

void MarkupFilterFormViewModel::setIsDateFilterEnabled(bool isEnabled)
{
    if (setProperty(_filter.isDateEnabled, isEnabled, {"isDateFilterEnabled"}))
        filterChanged(_filter);
}

void MarkupFilterFormViewModel::setSelectedStartDateFilter(const QDateTime& date)
{
    if (!date.isValid() || !setProperty(_filter.startDate, date, {"selectedStartDateFilter"}))
        return;
    if (_filter.endDate < date)
        setProperty(_filter.endDate, date, {"selectedEndDateFilter"});
    if (_filter.isDateEnabled)
        filterChanged(_filter);
}

void MarkupFilterFormViewModel::setSelectedEndDateFilter(const QDateTime& date)
{
    if (!date.isValid() || !setProperty(_filter.endDate, date, {"selectedEndDateFilter"}))
        return;
    if (_filter.startDate > date)
        setProperty(_filter.startDate, date, {"selectedStartDateFilter"});
    if (_filter.isDateEnabled)
        filterChanged(_filter);
}

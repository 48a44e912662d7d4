#pragma once

#include <presentation/dialogs/DialogViewModelBase.h>

#include <QDateTime>

// Filter for the list of markup, as entered by the user.
struct MarkupFilter {
    static inline const QString allAuthors = QStringLiteral("All authors");

    QString author = allAuthors;
    QString pages; // such as "1-3, 7"; empty for all pages
    bool isDateEnabled = false;
    QDateTime startDate = QDateTime(QDate(1990, 1, 1), QTime(0, 0));
    QDateTime endDate = QDateTime::currentDateTime();
};

// Asks for the author, the pages and the dates of the markup to list. Each change takes effect immediately.
class MarkupFilterFormViewModel : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(MarkupHistoryModal, MarkupFilterForm)
    Q_PROPERTY(QString title READ title CONSTANT)
    Q_PROPERTY(QString submitLabel READ submitLabel CONSTANT)
    Q_PROPERTY(QStringList authors READ authors CONSTANT)
    Q_PROPERTY(QDateTime minDate READ minDate CONSTANT)
    Q_PROPERTY(QString selectedAuthorFilter READ selectedAuthorFilter WRITE setSelectedAuthorFilter NOTIFY
            selectedAuthorFilterChanged)
    Q_PROPERTY(QString selectedPagesFilter READ selectedPagesFilter WRITE setSelectedPagesFilter NOTIFY
            selectedPagesFilterChanged)
    Q_PROPERTY(bool isDateFilterEnabled READ isDateFilterEnabled WRITE setIsDateFilterEnabled NOTIFY
            isDateFilterEnabledChanged)
    Q_PROPERTY(QDateTime selectedStartDateFilter READ selectedStartDateFilter WRITE setSelectedStartDateFilter NOTIFY
            selectedStartDateFilterChanged)
    Q_PROPERTY(QDateTime selectedEndDateFilter READ selectedEndDateFilter WRITE setSelectedEndDateFilter NOTIFY
            selectedEndDateFilterChanged)
    COMMAND(commandFilterClosed, [this] { submit(); })

public:
    MarkupFilterFormViewModel(QStringList authors, MarkupFilter filter)
        : _authors(std::move(authors)), _filter(std::move(filter))
    {
    }

    Event<const MarkupFilter&> filterChanged;

    static QString title() { return QStringLiteral("Filter Markup History"); }
    static QString submitLabel() { return QStringLiteral("Done"); }
    const QStringList& authors() const { return _authors; }
    static QDateTime minDate() { return MarkupFilter().startDate; }

    const QString& selectedAuthorFilter() const { return _filter.author; }
    void setSelectedAuthorFilter(const QString& author);
    const QString& selectedPagesFilter() const { return _filter.pages; }
    void setSelectedPagesFilter(const QString& pages);
    bool isDateFilterEnabled() const { return _filter.isDateEnabled; }
    void setIsDateFilterEnabled(bool isEnabled);
    // Setting one of these dates also changes the other one if the start would be after the end.
    const QDateTime& selectedStartDateFilter() const { return _filter.startDate; }
    void setSelectedStartDateFilter(const QDateTime& date);
    const QDateTime& selectedEndDateFilter() const { return _filter.endDate; }
    void setSelectedEndDateFilter(const QDateTime& date);

    Q_SIGNAL void selectedAuthorFilterChanged();
    Q_SIGNAL void selectedPagesFilterChanged();
    Q_SIGNAL void isDateFilterEnabledChanged();
    Q_SIGNAL void selectedStartDateFilterChanged();
    Q_SIGNAL void selectedEndDateFilterChanged();

private:
    const QStringList _authors;
    MarkupFilter _filter;
};

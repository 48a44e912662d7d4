#pragma once

#include <context/tools/ToolType.h>
#include <presentation/dialogs/MarkupFilterFormViewModel.h>
#include <presentation/document/NavigationDelegates.h>
#include <presentation/Selection.h>
#include <services/LoadingState.h>

// A row of the markup panel: a page, and its latest markup.
class MarkupHistoryItemViewModel : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to the list of markup.")
    Q_PROPERTY(int pageNumber READ pageNumber CONSTANT)
    Q_PROPERTY(int markupCount READ markupCount CONSTANT)
    Q_PROPERTY(ToolTypes::ToolType type READ type CONSTANT) // tool that creates such markup
    Q_PROPERTY(QString icon READ icon CONSTANT)
    Q_PROPERTY(QVariant color READ colorInQml CONSTANT) // transparent if the markup has no color
    Q_PROPERTY(QString author READ author CONSTANT)
    Q_PROPERTY(QString dateLabel READ dateLabel CONSTANT)
    Q_PROPERTY(QString note READ note CONSTANT) // latest text in the markup of the page

public:
    explicit MarkupHistoryItemViewModel(MarkupHistoryData::PageData data);

    int pageNumber() const { return static_cast<int>(_data.pageNumber); }
    int markupCount() const { return static_cast<int>(_data.markupCount); }
    ToolType type() const { return _type; }
    QString icon() const;
    ColorComponents color() const { return _color; }
    const QString& author() const { return _author; }
    const std::optional<QDateTime>& date() const { return _date; } // in local time
    QString dateLabel() const;
    const QString& note() const { return _data.newestNote; }
    const IPdfMarkup& markup() const { return *_data.mostRecentMarkup; }
    bool isSame(const MarkupHistoryItemViewModel& other) const;

private:
    QVariant colorInQml() const { return qml::toVariant(_color); }

    const MarkupHistoryData::PageData _data;
    ToolType _type = ToolType::Pen1;
    ColorComponents _color;
    QString _author;
    std::optional<QDateTime> _date;
};

// Sort order of the rows: the main key and its direction. Rows with equal keys are sorted by the other keys.
struct MarkupOrder {
    enum Key { Date, Author, Page };

    const char* name;
    Key key;
    bool isDescending;
};

// The panel that lists the pages with markup. Selecting a page scrolls to its latest markup.
class MarkupHistoryViewModel : public ViewModelPartBase {
    Q_OBJECT
    VIEW_MODEL(MarkupHistory)
    using Item = std::shared_ptr<MarkupHistoryItemViewModel>;

    LIST(Item, results)
    OBJECT_PROPERTY(MarkupHistoryItemViewModel, selectedItem, setSelectedItem)
    PROPERTY(QStringList, authors, setAuthors) // the first one is "All authors"; empty before the first load
    PROPERTY(LoadingStates::LoadingState, loadingState, setLoadingState)
    PROPERTY(bool, isHidden, setIsHidden) // hidden together with the menu; updates wait until it is visible
    SELECTION(MarkupOrder, sortOptions)
    Q_PROPERTY(QString pageFilterLabel READ pageFilterLabel NOTIFY filterChanged)
    Q_PROPERTY(QString dateFilterLabel READ dateFilterLabel NOTIFY filterChanged)
    Q_PROPERTY(QString authorFilterLabel READ authorFilterLabel NOTIFY filterChanged)
    Q_PROPERTY(bool isFiltered READ isFiltered NOTIFY filterChanged)
    COMMAND(commandSearch, [this] { loadMarkup().forget(); })
    COMMAND(commandSort, [this] { show(results.items()); })
    COMMAND_WITH(Item, commandSelectItem, [this](const Item& item) { select(item); })
    COMMAND(commandFilterOpen, [this] { openFilter().forget(); }, false) // enabled once the authors are known

public:
    explicit MarkupHistoryViewModel(IMarkupHistoryVMDelegate& document);

    QString pageFilterLabel() const;
    QString dateFilterLabel() const;
    const QString& authorFilterLabel() const { return _filter.author; }
    bool isFiltered() const;

    void notifyDocModified();

    // Parses a text such as "1-3, 7". Ignores what is not a number, and ends ranges at the last page.
    static std::set<quint32> extractPagesFromFilter(const QString& filter, quint32 pageCount);

    Q_SIGNAL void filterChanged();

private:
    Task<> onActivate() override;
    Task<> onDispose() override;
    void onIsSelectedChanged(bool isSelected) override;

    Task<> loadMarkup();
    void showData(const MarkupHistoryData& data);
    void show(std::vector<Item> items);
    void select(const Item& item);
    Task<> openFilter();
    void setFilter(const MarkupFilter& filter);
    MarkupHistoryFilters filters() const;

    IMarkupHistoryVMDelegate& _document;
    MarkupFilter _filter;
    AsyncLock _loadLock; // serializes loads
    bool _isStale = false; // true if the markup may have changed since the last load began
    std::stop_source _loading;
    Subscription _sortChanged;
};

#include <presentation/navigation/MarkupHistoryViewModel.h>

#include <context/tools/ToolKind.h>
#include <QLocale>
#include <QRegularExpression>

namespace {

using Item = std::shared_ptr<MarkupHistoryItemViewModel>;

const std::vector<MarkupOrder> orders{
    {"Date (Newer first)", MarkupOrder::Date, true},
    {"Date (Older first)", MarkupOrder::Date, false},
    {"Author (A-Z)", MarkupOrder::Author, false},
    {"Author (Z-A)", MarkupOrder::Author, true},
    {"Page (Low to high)", MarkupOrder::Page, false},
    {"Page (High to low)", MarkupOrder::Page, true},
};

// Returns a negative number if `a` comes before `b` in ascending order. Markup without a date comes first.
int compare(const MarkupHistoryItemViewModel& a, const MarkupHistoryItemViewModel& b, MarkupOrder::Key key)
{
    switch (key) {
    case MarkupOrder::Date:
        return int(b.date() < a.date()) - int(a.date() < b.date());
    case MarkupOrder::Author:
        return QString::localeAwareCompare(a.author(), b.author());
    case MarkupOrder::Page:
        break;
    }
    return a.pageNumber() - b.pageNumber();
}

bool isBefore(const MarkupHistoryItemViewModel& a, const MarkupHistoryItemViewModel& b, const MarkupOrder& order)
{
    if (const int result = compare(a, b, order.key))
        return order.isDescending ? result > 0 : result < 0;
    for (const auto key : {MarkupOrder::Date, MarkupOrder::Author, MarkupOrder::Page})
        if (const int result = compare(a, b, key))
            return result < 0;
    return false;
}

ToolType toolOf(const IPdfShape& shape)
{
    if (const auto* const line = dynamic_cast<const IPdfLine*>(&shape))
        return line->startStyle() == LineEndStyle::None && line->endStyle() == LineEndStyle::None
            ? ToolType::ShapeLine
            : ToolType::ShapeArrow;
    if (shape.type() != PdfAnnotationType::Rectangle)
        return shape.type() == PdfAnnotationType::Ellipse ? ToolType::ShapeEllipse
            : shape.type() == PdfAnnotationType::Polygon  ? ToolType::ShapePolygon
                                                          : ToolType::Pen1;
    if (shape.isCloudy())
        return ToolType::ShapeRectangleCloud;
    const auto appearance = shape.appearance();
    return appearance && appearance->imageCount() > 0 ? ToolType::ImageInsertFromFile : ToolType::ShapeRectangle;
}

ToolType toolOf(const IPdfTextReview& mark)
{
    switch (mark.type()) {
    case PdfAnnotationType::TextHighlight:
        return ToolType::TextHighlight;
    case PdfAnnotationType::TextUnderline:
        return ToolType::TextUnderline;
    case PdfAnnotationType::TextStrikeout:
        return ToolType::TextStrikeout;
    default:
        return ToolType::TextSquiggly;
    }
}

QString shortDate(const QDateTime& date)
{
    return QLocale().toString(date.date(), QLocale::ShortFormat);
}

} // namespace

MarkupHistoryItemViewModel::MarkupHistoryItemViewModel(MarkupHistoryData::PageData data) : _data(std::move(data))
{
    _author = markup().author();
    if (_author.isEmpty())
        _author = QStringLiteral("(Unknown author)");
    if (const auto modified = markup().dateModified())
        _date = modified->toLocalTime();

    if (const auto* const shape = dynamic_cast<const IPdfShape*>(&markup())) {
        _type = toolOf(*shape);
        _color = shape->strokeColor();
    } else if (const auto* const mark = dynamic_cast<const IPdfTextReview*>(&markup())) {
        _type = toolOf(*mark);
        _color = mark->color();
    } else if (const auto* const text = dynamic_cast<const IPdfFreeText*>(&markup())) {
        _type = ToolType::TextInsert;
        _color = text->foreground();
    } else
        _type = ToolType::NoteInsert;
}

QString MarkupHistoryItemViewModel::icon() const
{
    return QString::fromLatin1(ToolKind::find(_type)->icon);
}

QString MarkupHistoryItemViewModel::dateLabel() const
{
    return _date ? shortDate(*_date) : QStringLiteral("(Unknown date)");
}

bool MarkupHistoryItemViewModel::isSame(const MarkupHistoryItemViewModel& other) const
{
    const auto valuesOf = [](const MarkupHistoryItemViewModel& item) {
        return std::tuple(item.pageNumber(), item.markupCount(), item._type, item._color.value, item._author,
            item._date, item.note(), item.markup().id());
    };
    return valuesOf(*this) == valuesOf(other);
}

MarkupHistoryViewModel::MarkupHistoryViewModel(IMarkupHistoryVMDelegate& document)
    : sortOptions(orders, [](const MarkupOrder& order) { return QString::fromLatin1(order.name); }), _document(document)
{
    _sortChanged = sortOptions.propertyChanged.subscribe([this](const QString& name) {
        if (name == u"index")
            commandSort.execute();
    });
    connect(this, &MarkupHistoryViewModel::isHiddenChanged, this, [this] {
        if (_isStale)
            notifyDocModified();
    });
}

QString MarkupHistoryViewModel::pageFilterLabel() const
{
    const QString pages = _filter.pages.trimmed();
    if (pages.isEmpty())
        return QStringLiteral("All pages");
    const bool isOne = std::ranges::all_of(pages, [](QChar character) { return character.isDigit(); });
    return (isOne ? QStringLiteral("Page ") : QStringLiteral("Pages ")) + pages;
}

QString MarkupHistoryViewModel::dateFilterLabel() const
{
    return _filter.isDateEnabled ? shortDate(_filter.startDate) + QStringLiteral(" to ") + shortDate(_filter.endDate)
                                 : QStringLiteral("Any date");
}

bool MarkupHistoryViewModel::isFiltered() const
{
    return !_filter.pages.trimmed().isEmpty() || _filter.isDateEnabled || _filter.author != MarkupFilter::allAuthors;
}

Task<> MarkupHistoryViewModel::onActivate()
{
    if (isSelected())
        commandSearch.execute();
    return completedTask();
}

void MarkupHistoryViewModel::onIsSelectedChanged(bool isSelected)
{
    if (isSelected && isActive())
        commandSearch.execute();
}

Task<> MarkupHistoryViewModel::onDispose()
{
    _loading.request_stop();
    results.clear();
    return completedTask();
}

void MarkupHistoryViewModel::notifyDocModified()
{
    _isStale = true;
    if (isActive() && isSelected() && !isHidden())
        commandSearch.execute();
}

// Loads the markup. If several calls wait until a running load has ended, only the first of them loads the markup
// again.
Task<> MarkupHistoryViewModel::loadMarkup()
{
    const auto self = sharedFrom(this);
    _isStale = true;
    const auto lock = co_await _loadLock.lock();
    if (isDisposed() || !std::exchange(_isStale, false))
        co_return;
    setLoadingState(LoadingState::Loading);
    _loading = {};
    try {
        showData(co_await _document.getMarkupHistory(filters(), _loading.get_token()));
        setLoadingState(LoadingState::LoadSuccessful);
    } catch (const CanceledError&) { // canceled by setFilter(), which starts another load, or by onDispose()
    } catch (...) {
        Logger::write(std::current_exception(), true);
        setLoadingState(LoadingState::LoadFailed);
    }
}

void MarkupHistoryViewModel::showData(const MarkupHistoryData& data)
{
    if (isDisposed())
        return;
    QStringList all{MarkupFilter::allAuthors};
    all.append(QStringList(data.authors.begin(), data.authors.end()));
    const bool isAuthorMissing = !all.contains(_filter.author);
    // Whether the selected author has no markup any more. False if the list is filtered by page, because the author may
    // have markup on other pages.
    const bool isAuthorObsolete = isAuthorMissing && filters().pages.empty();
    if (isAuthorMissing && !isAuthorObsolete)
        all.append(_filter.author);
    setAuthors(all);
    commandFilterOpen.setIsEnabled(true);
    std::vector<Item> items;
    for (const auto& page : data.pages)
        items.push_back(makeShared<MarkupHistoryItemViewModel>(page));
    show(std::move(items));
    if (isAuthorObsolete) {
        MarkupFilter filter = _filter;
        filter.author = MarkupFilter::allAuthors;
        setFilter(filter);
    }
}

void MarkupHistoryViewModel::show(std::vector<Item> items)
{
    const MarkupOrder order = sortOptions.value();
    std::ranges::sort(items, [&](const Item& a, const Item& b) { return isBefore(*a, *b, order); });
    const int selectedPage = selectedItem() ? selectedItem()->pageNumber() : 0;

    // Replaces only the rows that differ, so that the list keeps its scroll position, even while the user draws.
    const int count = static_cast<int>(items.size());
    if (results.count() > count)
        results.removeRange(count, results.count() - count);
    for (int index = 0; index < results.count(); ++index)
        if (!results.at(index)->isSame(*items[index]))
            results.replace(index, items[index]);
    results.addRange({items.begin() + results.count(), items.end()});

    const int selected = findIndex(results, [&](const Item& item) { return item->pageNumber() == selectedPage; });
    setSelectedItem(selected < 0 ? nullptr : results.at(selected));
}

void MarkupHistoryViewModel::select(const Item& item)
{
    if (!item)
        return;
    setSelectedItem(item);
    _document.showRegion(item->markup().page(), item->markup().bounds());
}

Task<> MarkupHistoryViewModel::openFilter()
{
    const auto self = sharedFrom(this);
    if (!_filter.isDateEnabled)
        _filter.endDate = MarkupFilter().endDate; // the current time, because the document may have been open for days
    const auto form = makeShared<MarkupFilterFormViewModel>(authors(), _filter);
    const auto changes = form->filterChanged.subscribe([this](const MarkupFilter& filter) { setFilter(filter); });
    try {
        co_await _document.modalEnqueue(form);
    } catch (const CanceledError&) { // changes have already been applied
    }
}

void MarkupHistoryViewModel::setFilter(const MarkupFilter& filter)
{
    _filter = filter;
    Q_EMIT filterChanged();
    _loading.request_stop();
    commandSearch.execute();
}

MarkupHistoryFilters MarkupHistoryViewModel::filters() const
{
    MarkupHistoryFilters filters;
    if (_filter.author != MarkupFilter::allAuthors)
        filters.author = _filter.author;
    filters.pages = extractPagesFromFilter(_filter.pages, static_cast<quint32>(_document.getPageCount()));
    if (_filter.isDateEnabled) {
        filters.startDate = _filter.startDate;
        filters.endDate = _filter.endDate;
    }
    return filters;
}

std::set<quint32> MarkupHistoryViewModel::extractPagesFromFilter(const QString& filter, quint32 pageCount)
{
    std::set<quint32> pages;
    for (const QString& range : filter.split(QRegularExpression(QStringLiteral("[,;]")))) {
        quint32 start = 0;
        quint32 end = 0;
        for (const QString& text : range.split(QRegularExpression(QStringLiteral("[–-]")))) {
            bool isNumber = false;
            const quint32 number = QLocale().toUInt(text.trimmed(), &isNumber);
            if (!isNumber)
                continue;
            start = start == 0 ? number : std::min(start, number);
            end = std::max(end, number);
        }
        for (quint32 page = start; page > 0 && page <= std::min(end, std::max(start, pageCount)); ++page)
            pages.insert(page);
    }
    return pages;
}

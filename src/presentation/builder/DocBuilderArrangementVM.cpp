#include <presentation/builder/DocBuilderArrangementVM.h>

#include <numeric>
#include <presentation/dialogs/DocBuilderFilterFormViewModel.h>
#include <presentation/RunCommand.h>
#include <QRegularExpression>

DocBuilderArrangementVM::DocBuilderArrangementVM(Presentation& presentation, Pages pages)
    : source(pages.front()->source), _presentation(presentation)
{
    setFilteredPages(std::move(pages));
}

void DocBuilderArrangementVM::setFilteredPages(Pages pages)
{
    if (pages == _filteredPages)
        return;
    _filteredPages = std::move(pages);
    _selections.clear();
    _selectedCount = 0;
    for (const Page& page : _filteredPages) {
        _selectedCount += page->isSelected.value();
        _selections.push_back(page->isSelected.changed.subscribe([this](bool, bool isSelected) {
            _selectedCount += isSelected ? 1 : -1;
            notify({"hasSelectedPage"});
        }));
    }
    _includedPagesFilterString = createFilterStringFromPageNumbers(pageNumbers());
    notify({"includedPagesFilterString", "hasSelectedPage"});
}

void DocBuilderArrangementVM::replaceSource(std::shared_ptr<const DocBuilderSource> newer)
{
    source = std::move(newer);
    notify({"includedPagesFilterString"});
}

std::vector<int> DocBuilderArrangementVM::pageNumbers() const
{
    std::vector<int> numbers;
    for (const Page& page : _filteredPages)
        numbers.push_back(page->pageNumber());
    return numbers;
}

void DocBuilderArrangementVM::setIncludedPagesFilterString(const QString& filter)
{
    auto numbers = extractPageNumbersFromFilterString(filter, docPageCount());
    if (numbers.empty()) {
        numbers.resize(static_cast<std::size_t>(docPageCount()));
        std::iota(numbers.begin(), numbers.end(), 1);
    }
    if (numbers == pageNumbers())
        return;
    std::map<int, Page> before;
    for (const Page& page : _filteredPages)
        before.emplace(page->pageNumber(), page);
    Pages pages;
    for (const int number : numbers) {
        const auto known = before.find(number); // a page that was included before keeps its rotation
        pages.push_back(known != before.end() ? known->second->copy()
                                              : makeShared<DocBuilderPageVM>(source, static_cast<quint32>(number)));
    }
    setFilteredPages(std::move(pages));
    filterChanged();
}

QString DocBuilderArrangementVM::summary() const
{
    const int count = docPageCount();
    auto numbers = _includedPagesFilterString;
    numbers.replace(u',', QStringLiteral(", ")).replace(u'-', QChar(0x2013));
    if (count == 1 && _filteredPages.size() == 1)
        return QStringLiteral("1 page");
    if (_includedPagesFilterString == QStringLiteral("1-%1").arg(count))
        return QStringLiteral("All %1 pages").arg(count);
    return (_filteredPages.size() == 1 ? QStringLiteral("Page %1 of %2") : QStringLiteral("Pages %1 of %2"))
        .arg(numbers)
        .arg(count);
}

HasVisiblePageState DocBuilderArrangementVM::visiblePageState() const
{
    if (!_hasVisiblePage)
        return HasVisiblePageState::NoneVisible;
    return _isHovering ? HasVisiblePageState::HasVisibleHover : HasVisiblePageState::HasVisible;
}

std::vector<int> DocBuilderArrangementVM::extractPageNumbersFromFilterString(const QString& filter, int pageCount)
{
    std::vector<int> numbers;
    const auto parts = filter.split(QRegularExpression(QStringLiteral("[,;]")));
    for (const QString& part : parts) {
        int first = 0;
        int last = 0;
        const auto tokens = part.split(QRegularExpression(QStringLiteral("[–-]")));
        for (const QString& token : tokens) {
            const int number = static_cast<int>(std::min(token.trimmed().toUInt(), static_cast<uint>(pageCount)));
            if (number == 0)
                continue;
            first = first == 0 ? number : std::min(first, number);
            last = std::max(last, number);
        }
        for (int number = first; number > 0 && number <= last; ++number)
            numbers.push_back(number);
    }
    return numbers;
}

QString DocBuilderArrangementVM::createFilterStringFromPageNumbers(const std::vector<int>& pageNumbers)
{
    QStringList parts;
    for (std::size_t first = 0; first < pageNumbers.size();) {
        std::size_t end = first + 1;
        while (end < pageNumbers.size() && pageNumbers[end] == pageNumbers[end - 1] + 1)
            ++end;
        const auto number = QString::number(pageNumbers[first]);
        parts.push_back(end == first + 1 ? number : QStringLiteral("%1-%2").arg(number).arg(pageNumbers[end - 1]));
        first = end;
    }
    return parts.isEmpty() ? QStringLiteral("No Pages Selected") : parts.join(u',');
}

Task<> DocBuilderArrangementVM::openFilterOptions()
{
    const auto self = sharedFrom(this);
    const auto form =
        makeShared<DocBuilderFilterFormViewModel>(fileName(), docPageCount(), includedPagesFilterString());
    const auto work = [this, form]() -> Task<> { co_await _presentation.main.modal().enqueue(form); };
    const bool isConfirmed = co_await runCommand(
        _presentation.context, *this, commandOpenFilterOptions, QStringLiteral("Unable to choose pages"), work);
    Q_EMIT filterFormClosed();
    if (isConfirmed)
        setIncludedPagesFilterString(form->filterString());
}

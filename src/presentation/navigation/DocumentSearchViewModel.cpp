#include <presentation/navigation/DocumentSearchViewModel.h>

#include <framework/Delay.h>

using namespace std::chrono_literals;

namespace {

constexpr auto frame = 16ms;

// Collects results on the thread pool, and passes them to the UI thread.
class Batch {
public:
    void add(const DocumentSearchResult& hit)
    {
        const std::lock_guard guard(_mutex);
        _hits.push_back({hit});
    }
    std::vector<DocumentSearchHit> take()
    {
        const std::lock_guard guard(_mutex);
        return std::exchange(_hits, {});
    }

private:
    std::mutex _mutex;
    std::vector<DocumentSearchHit> _hits;
};

} // namespace

QVariant DocumentSearchHits::itemToVariant(int index) const
{
    const DocumentSearchHit& hit = at(index);
    if (!hit.row)
        hit.row = makeShared<DocumentSearchItemViewModel>(hit);
    return qml::toVariant(hit.row);
}

void DocumentSearchViewModel::setQuery(const QString& query)
{
    if (!setProperty(_query, query, {"query"}))
        return;
    select(-1); // the new search begins at the current page, not at the result that was selected
    commandSearch.setIsEnabled(!query.isEmpty());
    if (query.isEmpty())
        clearSearch();
}

Task<> DocumentSearchViewModel::onActivate()
{
    if (results.isEmpty())
        commandSearch.execute();
    return completedTask();
}

Task<> DocumentSearchViewModel::onDeactivate()
{
    select(-1);
    return completedTask();
}

Task<> DocumentSearchViewModel::onDispose()
{
    clearSearch();
    return completedTask();
}

void DocumentSearchViewModel::clearSearch()
{
    _search.request_stop();
    _pendingDirection = 0;
    setLoadingState(LoadingState::Idle); // must come first, otherwise the view would report that nothing was found
    select(-1);
    results.clear();
    enableCommands();
}

// Runs a search on the thread pool. Results are added to the list once per frame, because switching to the UI thread
// for each of them would slow down the search.
Task<> DocumentSearchViewModel::search()
{
    const auto self = sharedFrom(this);
    clearSearch();
    _search = {};
    _searched = {_query, isCaseSensitive(), isWholeWord()};
    const std::stop_token token = _search.get_token();
    setLoadingState(LoadingState::Loading);
    const auto batch = std::make_shared<Batch>();
    const std::function<void(const DocumentSearchResult&)> found = [batch](const auto& hit) { batch->add(hit); };
    const Task<> reading = _document.searchText(_query, isCaseSensitive(), isWholeWord(), found, token);
    for (bool isDone = false; !isDone;) {
        co_await delay(frame);
        if (token.stop_requested())
            co_return;
        isDone = reading.isDone();
        results.addRange(batch->take());
        enableCommands();
        selectNearestResult(_pendingDirection);
    }
    try {
        co_await reading;
        setLoadingState(LoadingState::LoadSuccessful);
    } catch (...) {
        Logger::write(std::current_exception(), true);
        setLoadingState(LoadingState::LoadFailed);
    }
    selectNearestResult(_pendingDirection);
}

void DocumentSearchViewModel::find(int direction)
{
    const bool hasHits = !results.isEmpty() || loadingState() == LoadingState::Loading;
    if (!hasHits || _searched != std::tuple(_query, isCaseSensitive(), isWholeWord())) {
        commandSearch.execute();
        _pendingDirection = direction;
    } else if (_selectedIndex < 0)
        selectNearestResult(direction);
    else
        (direction > 0 ? commandNext : commandPrevious).execute();
}

void DocumentSearchViewModel::selectNearestResult(int direction)
{
    if (direction == 0)
        return;
    const int page = _document.getCurrentPage();
    const auto isBefore = [&](const auto& hit) { return static_cast<int>(hit.page->pageNumber()) < page; };
    const int count = results.count();
    const int before = static_cast<int>(std::ranges::count_if(results, isBefore));
    const int index = direction > 0 ? before : before - 1;
    const bool mustWait = (index < 0 || before == count) && loadingState() == LoadingState::Loading;
    _pendingDirection = mustWait ? direction : 0;
    if (!mustWait && count > 0)
        select((index + count) % count); // wraps around
}

void DocumentSearchViewModel::select(int index)
{
    _pendingDirection = 0; // a result that is found later must not replace this selection
    _highlight.reset();
    if (isValidIndex(results.items(), index))
        _highlight = _document.highlightLines(results.at(index).page, results.at(index).lines);
    setProperty(_selectedIndex, index, {"selectedIndex"});
    enableCommands();
}

void DocumentSearchViewModel::removeHits(int first, int count)
{
    if (_selectedIndex >= first + count)
        setProperty(_selectedIndex, _selectedIndex - count, {"selectedIndex"});
    else if (_selectedIndex >= first)
        select(-1);
    results.removeRange(first, count);
    enableCommands();
}

void DocumentSearchViewModel::enableCommands()
{
    commandNext.setIsEnabled(_selectedIndex + 1 < results.count());
    commandPrevious.setIsEnabled(_selectedIndex > 0);
}

void DocumentSearchViewModel::refreshPageNumbers()
{
    for (int end = results.count(), first = end; end > 0; end = first) {
        const auto page = results.at(end - 1).page;
        while (first > 0 && results.at(first - 1).page == page)
            --first;
        if (_document.getPage(int(page->pageNumber())) != page)
            removeHits(first, end - first);
    }
    for (const DocumentSearchHit& hit : results)
        if (hit.row)
            hit.row->refreshPageNumber();
}

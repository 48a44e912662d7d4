#pragma once

#include <presentation/document/NavigationDelegates.h>
#include <presentation/ViewType.h>
#include <services/LoadingState.h>

// A row of the search panel.
class DocumentSearchItemViewModel : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to the list of hits.")
    Q_PROPERTY(int pageNumber READ pageNumber NOTIFY pageNumberChanged)
    Q_PROPERTY(QString text READ text CONSTANT) // the match, with the text around it
    Q_PROPERTY(QString styledText READ styledText CONSTANT) // the same as HTML, with the match in bold

public:
    explicit DocumentSearchItemViewModel(const DocumentSearchResult& hit)
        : _page(hit.page), _texts(hit.extractResultSet())
    {
    }

    int pageNumber() const { return static_cast<int>(_page->pageNumber()); }
    const QString& preResult() const { return _texts[0]; }
    const QString& result() const { return _texts[1]; }
    const QString& postResult() const { return _texts[2]; }
    QString text() const { return _texts[0] + _texts[1] + _texts[2]; }
    QString styledText() const
    {
        return preResult().toHtmlEscaped() + QStringLiteral("<b>") + result().toHtmlEscaped() + QStringLiteral("</b>")
            + postResult().toHtmlEscaped();
    }

    void refreshPageNumber() { notify({"pageNumber"}); }

    Q_SIGNAL void pageNumberChanged();

private:
    const std::shared_ptr<IPdfPage> _page;
    const std::array<QString, 3> _texts;
};

// A search result. Its row is created when the view requests it, because a word may occur 130,000 times in a long book.
struct DocumentSearchHit : DocumentSearchResult {
    mutable std::shared_ptr<DocumentSearchItemViewModel> row = nullptr;
};
class DocumentSearchHits : public ObservableCollection<DocumentSearchHit> {
    QVariant itemToVariant(int index) const override;
};

// The panel for searching text in the document. Results are added to the list while the search is running. The selected
// one is scrolled into view and highlighted on its page.
class DocumentSearchViewModel : public ViewModelPartBase {
    Q_OBJECT
    VIEW_MODEL(Search)
    Q_PROPERTY(QString query READ query WRITE setQuery NOTIFY queryChanged)
    PROPERTY(bool, isCaseSensitive, setIsCaseSensitive) // this and the next one apply to the next search
    PROPERTY(bool, isWholeWord, setIsWholeWord)
    Q_PROPERTY(ObservableCollectionBase* results READ resultsInQml CONSTANT)
    Q_PROPERTY(int selectedIndex READ selectedIndex NOTIFY selectedIndexChanged) // -1 if no result is selected
    PROPERTY(LoadingStates::LoadingState, loadingState, setLoadingState)
    COMMAND(commandSearch, [this] { search().forget(); }, false) // enabled while `query` is not empty
    // These two start a search if the text or the options have changed. Otherwise, they select the next or previous
    // result, beginning at the current page if no result is selected yet.
    COMMAND(commandFindNext, [this] { find(1); })
    COMMAND(commandFindPrevious, [this] { find(-1); })
    COMMAND(commandNext, [this] { select(_selectedIndex + 1); }, false)
    COMMAND(commandPrevious, [this] { select(_selectedIndex - 1); }, false)
    COMMAND_WITH(int, commandSelectItem, [this](int index) { select(index); }) // scrolls there even if already selected

public:
    explicit DocumentSearchViewModel(IDocSearchVMDelegate& document) : _document(document)
    {
        results.makeReadOnlyInQml();
    }

    DocumentSearchHits results;

    const QString& query() const { return _query; }
    void setQuery(const QString& query);
    int selectedIndex() const { return _selectedIndex; }

    void refreshPageNumbers(); // called after pages have changed; also removes the results on deleted pages
    // Prevents a running search from selecting a result as soon as it finds one.
    Q_INVOKABLE void cancelPendingJump() { _pendingDirection = 0; }

    Q_SIGNAL void queryChanged();
    Q_SIGNAL void selectedIndexChanged();

private:
    Task<> onActivate() override;
    Task<> onDeactivate() override;
    Task<> onDispose() override;

    ObservableCollectionBase* resultsInQml() { return &results; }
    Task<> search();
    void find(int direction);
    void selectNearestResult(int direction);
    void clearSearch();
    void select(int index);
    void removeHits(int first, int count);
    void enableCommands();

    IDocSearchVMDelegate& _document;
    QString _query;
    std::stop_source _search; // cancels the latest search
    std::tuple<QString, bool, bool> _searched; // text and options of the search that found `results`
    int _selectedIndex = -1;
    // If 1 or -1, the running search selects the next or previous result as soon as it is found.
    int _pendingDirection = 0;
    Subscription _highlight; // highlights the selected result
};

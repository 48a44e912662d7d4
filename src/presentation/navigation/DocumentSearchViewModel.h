#pragma once

#include <presentation/document/NavigationDelegates.h>
#include <presentation/ViewType.h>
#include <services/LoadingState.h>

// A hit of the text search as a row of the panel.
class DocumentSearchItemViewModel : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to the list of hits.")
    Q_PROPERTY(int pageNumber READ pageNumber NOTIFY pageNumberChanged)
    Q_PROPERTY(QString text READ text CONSTANT) // the hit with what stands around it
    Q_PROPERTY(QString styledText READ styledText CONSTANT) // the same, the hit in bold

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

// The hits in the order of the document. A long book has 130,000 of a word: a hit gets its row when somebody sees it.
struct DocumentSearchHit : DocumentSearchResult {
    mutable std::shared_ptr<DocumentSearchItemViewModel> row = nullptr;
};
class DocumentSearchHits : public ObservableCollectionX<DocumentSearchHit> {
    QVariant itemToVariant(int index) const override;
};

// The panel that finds a text in the document. Hits come into the list while the search goes on; the chosen one is
// brought into sight and marked on its page.
class DocumentSearchViewModel : public ViewModelPartBase {
    Q_OBJECT
    VIEW_MODEL(Search)
    Q_PROPERTY(QString query READ query WRITE setQuery NOTIFY queryChanged)
    PROPERTY(bool, isCaseSensitive, setIsCaseSensitive) // these two count from the next search on
    PROPERTY(bool, isWholeWord, setIsWholeWord)
    Q_PROPERTY(ObservableCollectionBase* results READ resultsInMarkup CONSTANT)
    Q_PROPERTY(int selectedIndex READ selectedIndex NOTIFY selectedIndexChanged) // -1: none
    PROPERTY(LoadingStates::LoadingState, loadingState, setLoadingState)
    COMMAND(commandSearch, [this] { search().forget(); }, false) // enabled while there is something to look for
    // What Enter does: looks for a new word, and leads from hit to hit, at first from the page that is being read.
    COMMAND(commandFindNext, [this] { find(1); })
    COMMAND(commandFindPrevious, [this] { find(-1); })
    COMMAND(commandNext, [this] { select(_selectedIndex + 1); }, false)
    COMMAND(commandPrevious, [this] { select(_selectedIndex - 1); }, false)
    COMMAND_WITH(int, commandSelectItem, [this](int index) { select(index); }) // again: leads there again

public:
    explicit DocumentSearchViewModel(IDocSearchVMDelegate& document) : _document(document) { results.closeToMarkup(); }

    DocumentSearchHits results;

    const QString& query() const { return _query; }
    void setQuery(const QString& query);
    int selectedIndex() const { return _selectedIndex; }

    void refreshPageNumbers(); // pages came or went, and with them their hits
    Q_INVOKABLE void stay() { _awaitedDirection = 0; } // where one reads, also when the search comes to a hit later

    Q_SIGNAL void queryChanged();
    Q_SIGNAL void selectedIndexChanged();

private:
    Task<> onActivate() override;
    Task<> onDeactivate() override;
    Task<> onDispose() override;

    ObservableCollectionBase* resultsInMarkup() { return &results; }
    Task<> search();
    void find(int direction);
    void findFromHere(int direction);
    void clearSearch();
    void select(int index);
    void removeHits(int first, int count);
    void enableCommands();

    IDocSearchVMDelegate& _document;
    QString _query;
    std::stop_source _search; // the last one that was started
    std::tuple<QString, bool, bool> _searched; // what the hits are those of
    int _selectedIndex = -1;
    int _awaitedDirection = 0; // of the first hit that is wanted, until the search has come as far as the reader
    Subscription _highlight; // of the selected hit
};

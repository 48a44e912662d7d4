#pragma once

#include <presentation/builder/DocBuilderPageVM.h>

// Whether the list of pages shows any page of a block, and whether the mouse is over the block.
namespace HasVisiblePageStates {
Q_NAMESPACE
QML_NAMED_ELEMENT(HasVisiblePageState)
enum class HasVisiblePageState { NoneVisible = 0, HasVisible = 1, HasVisibleHover = 2 };
Q_ENUM_NS(HasVisiblePageState)
} // namespace HasVisiblePageStates
using HasVisiblePageStates::HasVisiblePageState;

// A block of consecutive pages of the new document that come from the same file. The user selects these pages and their
// order with a text such as "1-3,7,5".
class DocBuilderArrangementVM : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to the document builder.")
    Q_PROPERTY(QString fileName READ fileName CONSTANT)
    Q_PROPERTY(int docPageCount READ docPageCount NOTIFY includedPagesFilterStringChanged)
    Q_PROPERTY(QString includedPagesFilterString READ includedPagesFilterString WRITE setIncludedPagesFilterString
            NOTIFY includedPagesFilterStringChanged)
    Q_PROPERTY(QString summary READ summary NOTIFY includedPagesFilterStringChanged) // such as "All 7 pages"
    Q_PROPERTY(CreateImageHandler createThumbnailHandler READ createThumbnailHandler NOTIFY
            includedPagesFilterStringChanged) // for the first page of the block
    Q_PROPERTY(bool hasSelectedPage READ hasSelectedPage NOTIFY hasSelectedPageChanged)
    Q_PROPERTY(bool hasVisiblePage READ hasVisiblePage WRITE setHasVisiblePage NOTIFY visiblePageStateChanged)
    Q_PROPERTY(bool isHovering READ isHovering WRITE setIsHovering NOTIFY visiblePageStateChanged)
    Q_PROPERTY(
        HasVisiblePageStates::HasVisiblePageState visiblePageState READ visiblePageState NOTIFY visiblePageStateChanged)
    COMMAND(commandOpenFilterOptions, [this] { openFilterOptions().forget(); })

public:
    using Page = std::shared_ptr<DocBuilderPageVM>;
    using Pages = std::vector<Page>;

    DocBuilderArrangementVM(Presentation& presentation, Pages pages); // at least one page, all from the same source

    std::shared_ptr<const DocBuilderSource> source;
    Event<> filterChanged; // the user has selected other pages

    QString fileName() const { return source->file->name(); }
    int docPageCount() const { return static_cast<int>(source->pdf->pageCount()); }
    const Pages& filteredPages() const { return _filteredPages; }
    void setFilteredPages(Pages pages);
    void replaceSource(std::shared_ptr<const DocBuilderSource> newer); // without changing the source of the pages

    // A text without page numbers selects all pages.
    const QString& includedPagesFilterString() const { return _includedPagesFilterString; }
    void setIncludedPagesFilterString(const QString& filter);
    QString summary() const;

    CreateImageHandler createThumbnailHandler() const { return _filteredPages.front()->createThumbnailHandler(); }
    bool hasSelectedPage() const { return _selectedCount > 0; }
    bool hasVisiblePage() const { return _hasVisiblePage; }
    void setHasVisiblePage(bool hasPage) { setProperty(_hasVisiblePage, hasPage, {"visiblePageState"}); }
    bool isHovering() const { return _isHovering; }
    void setIsHovering(bool isHovering) { setProperty(_isHovering, isHovering, {"visiblePageState"}); }
    HasVisiblePageState visiblePageState() const;

    // Parses a text such as "1-3,7,5". Keeps the order and repeated pages. Replaces numbers after the last page by the
    // last page.
    static std::vector<int> extractPageNumbersFromFilterString(const QString& filter, int pageCount);
    static QString createFilterStringFromPageNumbers(const std::vector<int>& pageNumbers);

    Q_SIGNAL void includedPagesFilterStringChanged();
    Q_SIGNAL void hasSelectedPageChanged();
    Q_SIGNAL void visiblePageStateChanged();
    Q_SIGNAL void filterFormClosed();

private:
    std::vector<int> pageNumbers() const;
    Task<> openFilterOptions();

    Presentation& _presentation;
    Pages _filteredPages;
    QString _includedPagesFilterString;
    int _selectedCount = 0;
    bool _hasVisiblePage = false;
    bool _isHovering = false;
    std::vector<Subscription> _selections;
};

#pragma once

#include <context/documents/ContextDoc.h>
#include <presentation/builder/ReorderPayload.h>
#include <presentation/pages/InsertPageOptionsViewModel.h>
#include <presentation/pages/IPageManagerVmDelegate.h>
#include <presentation/pages/PageThumbVM.h>
#include <presentation/Presentation.h>

// Arguments for rotating pages by 90°.
struct RotatePagesRequest {
    std::vector<std::shared_ptr<IThumbVM>> pages;
    RotationDirection direction = RotationDirection::Clockwise;
};

// All pages of the document as thumbnails, and the commands for editing them. Exists while the document is selected. It
// has two views: `Pages` in the main menu, and `PageManager`, which fills the window.
//
// A thumbnail belongs to a page, not to a page number. After each change of the document, the list is compared with the
// pages of the document, and only the differences are applied. This is also done after an edit has failed, because the
// view may have moved thumbnails already.
class PageManagerVM : public ViewModelBase, public IInsertPageOptionsVMDelegate {
    Q_OBJECT
    VIEW_MODEL(Pages)

    using Thumb = std::shared_ptr<IThumbVM>;
    using Thumbs = std::vector<Thumb>;

    LIST(Thumb, pages)
    // Number of the current page, starting at 1.
    Q_PROPERTY(int focussedPage READ focussedPage NOTIFY focussedPageChanged)
    COMMAND(commandShow, [this] { _presentation.main.commandShowPageManager.execute(); })
    COMMAND(commandExit, [this] { _presentation.main.commandShowWorkspace.execute(); })
    COMMAND_WITH(int, commandNavigateToPage, [this](int page) { _delegate.changePage(page); })
    COMMAND_WITH(int, commandNavigateToPageAndExit, [this](int page) { navigateAndExit(page); })
    COMMAND_WITH(Thumbs, commandDeletePages, [this](const Thumbs& pages) { deletePages(pages).forget(); })
    COMMAND_WITH(RotatePagesRequest, commandRotatePages, [this](const auto& request) { rotatePages(request); })
    COMMAND_WITH(Thumbs, commandDuplicatePages, [this](const Thumbs& pages) { duplicatePages(pages); })
    COMMAND_WITH(Thumbs, commandClearAnnots, [this](const Thumbs& pages) { clearAnnotations(pages).forget(); })
    COMMAND_WITH(Thumbs, commandFlattenAnnots, [this](const Thumbs& pages) { flattenAnnotations(pages).forget(); })
    DEPENDENT_PROPERTY(InsertPageOptionsViewModel, insertOptions, setInsertOptions)
    // Prepares `insertOptions` for inserting pages next to this page.
    COMMAND_WITH(Thumb, commandInsertPages, [this](const Thumb& page) { beginInserting(page); })
    // Copies pages of another document next to this page, or next to the current page if it is null.
    COMMAND_WITH(Thumb, commandImportPages, [this](const Thumb& page) { importPages(page); })
    COMMAND(commandMergeDoc, [this] { _presentation.main.commandOpenSelectedDocInDocBuilder.execute(); })
    // The view executes this command after it has moved the thumbnails.
    COMMAND_WITH(ReorderPayload<IThumbVM>, commandPageReorder, [this](const auto& payload) { reorderPages(payload); })

public:
    PageManagerVM(Presentation& presentation, std::shared_ptr<ContextDoc> document, IPageManagerVmDelegate& delegate);

    int focussedPage() const { return _focussed ? _focussed->pageNumber() : 0; }
    // Called by the workspace when the current page changes. Ignores invalid page numbers.
    void focusOnPage(int pageNumber);

    Q_SIGNAL void focussedPageChanged();

private:
    struct Failure {
        QString log;
        QString title;
        QString message;
    };

    Task<> onDispose() override;

    // For the form that inserts new pages
    int getCurrentPage() const override { return _insertionPage ? _insertionPage->pageNumber() : focussedPage(); }
    int getPageCount() const override { return pages.count(); }
    std::shared_ptr<IPdfPage> getPage(int pageNumber) const override;
    std::shared_ptr<DataEditor> getDataEditor() const override { return _document; }
    const std::vector<ColorOption>& getColorOptions() const override { return IMain::colorOptions(); }
    const std::vector<PaperSize>& getPaperSizes() const override { return IMain::pageSizes(); }
    PageBackground& lastBackground() const override { return _presentation.lastBackground; }
    void showNewPage(int pageNumber) override { _delegate.changePage(pageNumber); }
    void beginInserting(const Thumb& page);

    void showPages();
    void renumber();
    // Runs an edit. The command is disabled meanwhile, so that a second press does nothing.
    Task<> edit(ICommand& command, Failure failure, std::function<Task<>()> work);
    void navigateAndExit(int pageNumber);
    Task<> deletePages(Thumbs pages);
    void rotatePages(const RotatePagesRequest& request);
    void duplicatePages(const Thumbs& pages);
    Task<> clearAnnotations(Thumbs pages);
    Task<> flattenAnnotations(Thumbs pages);
    void importPages(const Thumb& neighbour);
    void reorderPages(const ReorderPayload<IThumbVM>& payload);

    Presentation& _presentation;
    const std::shared_ptr<ContextDoc> _document;
    IPageManagerVmDelegate& _delegate;
    Thumb _focussed;
    Thumb _insertionPage; // page next to which the user inserts pages
    std::vector<Subscription> _subscriptions;
};

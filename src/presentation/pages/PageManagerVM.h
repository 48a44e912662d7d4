#pragma once

#include <context/documents/ContextDoc.h>
#include <presentation/builder/ReorderPayload.h>
#include <presentation/pages/InsertPageOptionsViewModel.h>
#include <presentation/pages/IPageManagerVmDelegate.h>
#include <presentation/pages/PageThumbVM.h>
#include <presentation/Presentation.h>

// Which pages a quarter turn is for.
struct RotatePagesRequest {
    std::vector<std::shared_ptr<IThumbVM>> pages;
    RotationDirection direction = RotationDirection::Clockwise;
};

// All pages of the shown document as thumbnails, and what can be done with them. It lives as long as the document is
// selected, and has two views: `Pages` in the main menu, and `PageManager` over the whole window.
//
// Thumbnails stand for pages, not for numbers. Whatever happens to the document, here or elsewhere, the list is then
// compared with the document's pages, and what differs is moved, added or removed. So are the user's own edits, however
// they ended.
class PageManagerVM : public ViewModelBase, public IInsertPageOptionsVMDelegate {
    Q_OBJECT
    VIEW_MODEL(Pages)

    using Thumb = std::shared_ptr<IThumbVM>;
    using Thumbs = std::vector<Thumb>;

    LIST(Thumb, pages)
    // The page in view, counted from 1.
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
    COMMAND_WITH(Thumb, commandInsertPages, [this](const Thumb& page) { beginInserting(page); }) // beside this one
    // Those of another document, beside this page; null: beside the one in view.
    COMMAND_WITH(Thumb, commandImportPages, [this](const Thumb& page) { importPages(page); })
    COMMAND(commandMergeDoc, [this] { _presentation.main.commandOpenSelectedDocInDocBuilder.execute(); })
    // The user has already moved the thumbnails.
    COMMAND_WITH(ReorderPayload<IThumbVM>, commandPageReorder, [this](const auto& payload) { reorderPages(payload); })

public:
    PageManagerVM(Presentation& presentation, std::shared_ptr<ContextDoc> document, IPageManagerVmDelegate& delegate);

    int focussedPage() const { return _focussed ? _focussed->pageNumber() : 0; }
    // The workspace tells which page is in view. Other numbers change nothing.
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
    int getCurrentPage() const override { return _insertPlace ? _insertPlace->pageNumber() : focussedPage(); }
    int getPageCount() const override { return pages.count(); }
    std::shared_ptr<IPdfPage> getPage(int pageNumber) const override;
    std::shared_ptr<DataEditor> getDataEditor() const override { return _document; }
    const std::vector<ColorOption>& getColorOptions() const override { return IMain::colorOptions(); }
    const std::vector<PaperSize>& getPaperSizes() const override { return IMain::pageSizes(); }
    PaperLook& lastPaper() const override { return _presentation.lastPaper; }
    void showNewPage(int pageNumber) override { _delegate.changePage(pageNumber); }
    void beginInserting(const Thumb& page);

    void showPages();
    void renumber();
    // The command is disabled meanwhile, so that a second press does nothing.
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
    Thumb _insertPlace; // beside which new pages were asked for
    std::vector<Subscription> _subscriptions;
};

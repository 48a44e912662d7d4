#include <presentation/pages/PageManagerVM.h>

#include <context/INotification.h>
#include <framework/ScopedRelease.h>
#include <presentation/dialogs/ImportPagesFormViewModel.h>
#include <presentation/pages/PageNumbers.h>
#include <presentation/RunCommand.h>
#include <unordered_map>
#include <unordered_set>

namespace {

using Page = std::shared_ptr<IPdfPage>;
using Thumb = std::shared_ptr<IThumbVM>;

Page pageOf(const Thumb& thumb)
{
    return static_cast<const PageThumbVM&>(*thumb).page;
}

DataEditor::Pages pagesOf(const std::vector<Thumb>& thumbs)
{
    DataEditor::Pages pages;
    std::ranges::transform(thumbs, std::back_inserter(pages), pageOf);
    return pages;
}

QString errorMessage(const char* what)
{
    return QStringLiteral("An error occurred while %1. If this persists, please contact Quillmark support.").arg(what);
}

// Returns which values belong to a longest increasing subsequence. Their thumbnails can stay where they are while the
// others are moved.
std::vector<bool> longestIncreasingSubsequence(const std::vector<int>& values)
{
    std::vector<int> ends; // for each length, the index at which the subsequence with the smallest last value ends
    std::vector<int> previous(values.size(), -1);
    for (int index = 0; index < static_cast<int>(values.size()); ++index) {
        const auto length = std::ranges::lower_bound(ends, values[index], {}, [&](int end) { return values[end]; });
        if (length != ends.begin())
            previous[index] = *(length - 1);
        if (length == ends.end())
            ends.push_back(index);
        else
            *length = index;
    }
    std::vector<bool> isInOrder(values.size());
    for (int index = ends.empty() ? -1 : ends.back(); index >= 0; index = previous[index])
        isInOrder[values[index]] = true;
    return isInOrder;
}

// Moves as few thumbnails as possible, so that they are in the order of `pages`. Both must contain the same pages.
void reorderThumbs(ObservableCollection<Thumb>& thumbs, const std::vector<Page>& pages)
{
    std::unordered_map<Page, int> targetIndexOf;
    for (const Page& page : pages)
        targetIndexOf.emplace(page, static_cast<int>(targetIndexOf.size()));
    std::vector<int> targetIndexes;
    std::vector<Thumb> orderedThumbs(pages.size());
    for (const Thumb& thumb : thumbs) {
        targetIndexes.push_back(targetIndexOf.at(pageOf(thumb)));
        orderedThumbs[targetIndexes.back()] = thumb;
    }
    const auto isInOrder = longestIncreasingSubsequence(targetIndexes);
    for (int index = 0; index < static_cast<int>(orderedThumbs.size()); ++index) {
        if (isInOrder[index])
            continue;
        const int current = thumbs.indexOf(orderedThumbs[index]);
        const int target = index == 0 ? 0 : thumbs.indexOf(orderedThumbs[index - 1]) + 1;
        thumbs.move(current, current < target ? target - 1 : target);
    }
}

} // namespace

PageManagerVM::PageManagerVM(
    Presentation& presentation, std::shared_ptr<ContextDoc> document, IPageManagerVmDelegate& delegate)
    : _presentation(presentation), _document(std::move(document)), _delegate(delegate)
{
    _subscriptions.push_back(_document->docLayoutModified.subscribe([this] { showPages(); }));
    _subscriptions.push_back(_document->pageCount.changed.subscribe([this](const auto&...) {
        if (pages.isEmpty()) // the document was locked until now
            showPages();
    }));
    _subscriptions.push_back(_document->pageAppearanceChanged.subscribe([this](const auto& changedPages) {
        for (const quint32 number : changedPages)
            if (isValidIndex(pages.items(), int(number) - 1))
                pages.at(int(number) - 1)->refreshThumbnail();
    }));
    showPages();
    setInsertOptions(makeShared<InsertPageOptionsViewModel>(_presentation.context, *this));
}

Task<> PageManagerVM::onDispose()
{
    _subscriptions.clear();
    return completedTask();
}

void PageManagerVM::showPages()
{
    const auto documentPages = _document->getPages();
    const std::unordered_set<Page> existing(documentPages.begin(), documentPages.end());
    const int focussedIndex = pages.indexOf(_focussed);

    std::vector<Thumb> removed;
    std::unordered_set<Page> shown;
    for (const Thumb& thumb : pages)
        existing.contains(pageOf(thumb)) ? void(shown.insert(pageOf(thumb))) : removed.push_back(thumb);
    pages.removeAll(removed);

    std::vector<Page> kept;
    std::ranges::copy_if(
        documentPages, std::back_inserter(kept), [&](const Page& page) { return shown.contains(page); });
    reorderThumbs(pages, kept);

    for (std::size_t index = 0; index < documentPages.size(); ++index) {
        std::vector<Thumb> added;
        for (std::size_t next = index; next < documentPages.size() && !shown.contains(documentPages[next]); ++next)
            added.push_back(makeShared<PageThumbVM>(documentPages[next], _document->thumbCache()));
        const auto count = added.size();
        pages.insert(int(index), std::move(added));
        index += count;
    }
    renumber();
    if (pages.indexOf(_focussed) < 0) // the current page was deleted, and the next one takes its place
        focusOnPage(focussedIndex < 0 ? _delegate.getCurrentPage() : std::min(focussedIndex + 1, pages.count()));
}

void PageManagerVM::renumber()
{
    const int focussedBefore = focussedPage();
    const QString name = _document->sourceName.value();
    for (int index = 0; index < pages.count(); ++index) {
        auto& thumb = *pages.at(index);
        thumb.setDescription(name);
        const auto rotation = pageOf(pages.at(index))->rotation();
        const bool isRotated = thumb.rotation() != rotation;
        thumb.setRotation(rotation);
        // A thumbnail is requested by its page number. If that has changed, a pending request may return the image of
        // another page, so the thumbnail is requested again.
        if (thumb.setPageNumber(index + 1) || isRotated)
            thumb.refreshThumbnail();
    }
    if (focussedPage() != focussedBefore)
        notify({"focussedPage"});
}

void PageManagerVM::focusOnPage(int pageNumber)
{
    if (!isValidIndex(pages.items(), pageNumber - 1) || pages.at(pageNumber - 1) == _focussed)
        return;
    if (_focussed)
        _focussed->setIsHero(false);
    _focussed = pages.at(pageNumber - 1);
    _focussed->setIsHero(true);
    notify({"focussedPage"});
}

void PageManagerVM::navigateAndExit(int pageNumber)
{
    _delegate.changePage(pageNumber);
    commandExit.execute();
}

Task<> PageManagerVM::edit(ICommand& command, Failure failure, std::function<Task<>()> work)
{
    const auto self = sharedFrom(this);
    command.setIsEnabled(false);
    bool hasFailed = false;
    try {
        const auto progress = _presentation.context.notifications().showProgress(QStringLiteral("Changing pages"));
        co_await work();
    } catch (const CanceledError&) {
    } catch (...) {
        hasFailed = true;
        Logger::write(std::current_exception(), true, failure.log);
    }
    if (!isDisposed())
        showPages();
    command.setIsEnabled(true);
    if (hasFailed)
        co_await _presentation.context.notifications().alert(
            failure.title, failure.message, SeverityLevel::Information);
}

Task<> PageManagerVM::deletePages(Thumbs chosen)
{
    const auto self = sharedFrom(this);
    if (chosen.empty())
        co_return;
    auto& notifications = _presentation.context.notifications();
    commandDeletePages.setIsEnabled(false);
    const ScopedRelease enabling([this] { commandDeletePages.setIsEnabled(true); });
    if (pages.count() - static_cast<int>(chosen.size()) < 1) {
        co_await notifications.alert(QStringLiteral("Delete"),
            QStringLiteral("Cannot continue, the document must have at least 1 page remaining."),
            SeverityLevel::Warning);
        co_return;
    }
    std::vector<quint32> numbers;
    for (const Thumb& page : chosen)
        numbers.push_back(quint32(page->pageNumber()));
    const QString question = deletionQuestion(_document->sourceName.value());
    if (!co_await notifications.confirm(deletionTitle(std::move(numbers)), question))
        co_return;
    const std::function<Task<>()> work = [this, chosen] { return _document->deletePages(pagesOf(chosen)); };
    const Failure failure{QStringLiteral("Failed to delete pages from page manager."),
        QStringLiteral("Deletion failed"), errorMessage("deleting pages")};
    co_await edit(commandDeletePages, failure, work);
}

void PageManagerVM::rotatePages(const RotatePagesRequest& request)
{
    const auto work = [this, request] { return _document->rotatePages(pagesOf(request.pages), request.direction); };
    edit(commandRotatePages,
        {QStringLiteral("Failed to rotate pages from page manager."), QStringLiteral("Rotation failed"),
            errorMessage("rotating pages")},
        work)
        .forget();
}

void PageManagerVM::duplicatePages(const Thumbs& chosen)
{
    const auto work = [this, chosen] { return _document->duplicatePages(pagesOf(chosen)); };
    edit(commandDuplicatePages,
        {QStringLiteral("Failed to duplicate pages from page manager."), QStringLiteral("Duplication failed"),
            errorMessage("duplicating pages")},
        work)
        .forget();
}

Task<> PageManagerVM::clearAnnotations(Thumbs chosen)
{
    const auto self = sharedFrom(this);
    if (chosen.empty())
        co_return;
    const Page page = pageOf(chosen.front());
    const int number = chosen.front()->pageNumber();
    const bool isConfirmed = co_await _presentation.context.notifications().confirm(
        QStringLiteral("Clear annotations on page %1").arg(number),
        QStringLiteral("This action will remove all annotations on this page of “%1”. Are you sure?")
            .arg(_document->sourceName.value()),
        QStringLiteral("Clear All"), QStringLiteral("Cancel"));
    if (!isConfirmed)
        co_return;
    const std::function<Task<>()> work = [this, page] { return _document->clearAnnotations(page); };
    const Failure failure{QStringLiteral("Failed to clear annotations on page %1 from page manager").arg(number),
        QStringLiteral("Clearing failed"),
        errorMessage(QStringLiteral("clearing annotations on %1").arg(number).toUtf8().constData())};
    co_await edit(commandClearAnnots, failure, work);
}

Task<> PageManagerVM::flattenAnnotations(Thumbs chosen)
{
    const auto self = sharedFrom(this);
    if (chosen.empty())
        co_return;
    const Page page = pageOf(chosen.front());
    const int number = chosen.front()->pageNumber();
    const bool includeForms = _presentation.context.settings().flattenFormFields.value();
    const auto forms =
        includeForms ? QStringLiteral(" Form fields on this page can no longer be filled in.") : QString();
    const bool isConfirmed =
        co_await _presentation.context.notifications().confirm(QStringLiteral("Flattening page %1").arg(number),
            QStringLiteral("You have selected to flatten all annotations associated with page %1 of “%2”. If you "
                           "proceed, these annotations will become part of the page and will no longer be editable. "
                           "Notes attached to them are deleted.%3 This action cannot be undone, and neither can your "
                           "earlier changes.\n\nAre you sure?")
                .arg(QString::number(number), _document->sourceName.value(), forms));
    if (!isConfirmed)
        co_return;
    const std::function<Task<>()> work = [this, page, includeForms] {
        return _document->flattenAnnotations(page, includeForms);
    };
    const Failure failure{QStringLiteral("Failed to flatten annotations on page %1 from page manager").arg(number),
        QStringLiteral("Flattening failed"),
        errorMessage(QStringLiteral("flattening annotations on page %1").arg(number).toUtf8().constData())};
    co_await edit(commandFlattenAnnots, failure, work);
}

std::shared_ptr<IPdfPage> PageManagerVM::getPage(int pageNumber) const
{
    return isValidIndex(pages.items(), pageNumber - 1) ? pageOf(pages.at(pageNumber - 1)) : nullptr;
}

void PageManagerVM::beginInserting(const Thumb& page)
{
    _insertionPage = page;
    insertOptions()->commandReset.execute();
}

void PageManagerVM::importPages(const Thumb& neighbour)
{
    const int number = neighbour ? neighbour->pageNumber() : _delegate.getCurrentPage();
    const auto form = makeShared<ImportPagesFormViewModel>(_presentation.context, _document, number);
    const auto work = [this, form]() -> Task<> {
        const ScopedRelease disposal([form] { form->disposeAsync().forget(); });
        co_await _presentation.main.modal().enqueue(form);
    };
    runCommand(_presentation.context, *this, commandImportPages, QStringLiteral("Unable to copy pages"), work).forget();
}

void PageManagerVM::reorderPages(const ReorderPayload<IThumbVM>& payload)
{
    if (!payload.hasChange())
        return;
    const auto work = [this, order = pagesOf(payload.afterReorder())] { return _document->reorderPages(order); };
    edit(commandPageReorder,
        {QStringLiteral("Failed to reorder pages from page manager."), QStringLiteral("Reordering failed"),
            errorMessage("reordering pages")},
        work)
        .forget();
}

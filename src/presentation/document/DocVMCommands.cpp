#include <presentation/document/DocVM.h>

#include <context/INotification.h>
#include <document/ElementChangeArgs.h>
#include <framework/SafeName.h>
#include <framework/Texts.h>
#include <framework/UiEvents.h>
#include <presentation/RunCommand.h>
#include <services/SaveTarget.h>

namespace {

const auto xfdfFileType = QStringLiteral(".xfdf");

} // namespace

void DocVM::run(ICommand& command, const char* failureTitle, std::function<Task<>()> work)
{
    runCommand(_context, *this, command, QString::fromLatin1(failureTitle), std::move(work)).forget();
}

// Runs an undo or redo step, and scrolls to the change if it is not visible. Otherwise, a user who sees no effect would
// undo more than intended.
Task<> DocVM::stepAndShowChange(Task<> (DataEditor::*step)())
{
    const auto editor = getDataEditor();
    const auto editLock = co_await editor->lockEdits(); // so that all changes from now on are those of this step
    std::set<quint32> changed;
    const auto appearanceSubscription = contextDoc()->pageAppearanceChanged.subscribe(
        [&changed](const auto& pages) { changed.insert(pages.begin(), pages.end()); });
    const auto rotationSubscription =
        contextDoc()->docStructureChanged.subscribe([&changed](const StructureChangedArgs& args) {
            if (const auto& rotated = args.pagesRotateArgs)
                changed.insert(rotated->pageNumbers.begin(), rotated->pageNumbers.end());
        });
    const auto isPageVisible = [this](quint32 number) {
        const auto* const view = contextDoc()->view();
        const auto page = getPage(static_cast<int>(number));
        return view && page && view->isRegionVisible(number, page->cropBounds());
    };
    std::map<quint32, Rectangle2D> changedRegions; // by page number; only for pages that are at least partly visible
    std::vector<Subscription> regionSubscriptions;
    const auto watchRegions = [&](int number) {
        regionSubscriptions.push_back(subscribeOnUi(getPage(number)->annotationsChanged,
            [&region = changedRegions[number]](
                const auto&, const ElementChangeArgs& args) { region = region.unite(args.region()); }));
    };
    for (int number = _currentPage; isPageVisible(number); --number)
        watchRegions(number);
    for (int number = _currentPage + 1; isPageVisible(number); ++number)
        watchRegions(number);
    co_await (*editor.*step)();
    std::erase_if(changedRegions, [](const auto& change) { return !change.second.hasDimensions(); });
    auto* const view = contextDoc()->view();
    const auto isChangeVisible = [view](
                                     const auto& change) { return view->isRegionVisible(change.first, change.second); };
    if (view && !changed.empty() && std::ranges::none_of(changed, isPageVisible))
        changePageWithHistory(static_cast<int>(*changed.begin()));
    else if (view && !changedRegions.empty() && std::ranges::none_of(changedRegions, isChangeVisible)) {
        const auto& [number, region] = *changedRegions.begin();
        addToHistory({.pageNumber = static_cast<int>(number)});
        view->showRegion(number, region);
        reportNavigationState();
    }
}

Task<> DocVM::undo()
{
    const auto work = [this]() -> Task<> {
        auto* const view = contextDoc()->view();
        if ((view && view->cancelInteraction()) || _clipboard.cancelPending())
            co_return;
        co_await contextDoc()->openEditors.finish(); // text that is still being typed must be undone first
        co_await stepAndShowChange(&DataEditor::undoLocked);
    };
    co_await runReportingErrors(_context, *this, QStringLiteral("Unable to undo"), work);
}

Task<> DocVM::redo()
{
    const auto work = [this]() -> Task<> {
        co_await contextDoc()->openEditors.store(); // otherwise redo could replace text that the user is typing
        co_await stepAndShowChange(&DataEditor::redoLocked);
    };
    co_await runReportingErrors(_context, *this, QStringLiteral("Unable to redo"), work);
}

// Saves the document. The documents controller shows all questions and messages about that. If the user saves again
// meanwhile, there may be new changes, so the document is saved a second time. The second save starts immediately,
// because closing the document only waits for a save that is already running.
Task<> DocVM::save()
{
    _isSaveRequested = true;
    if (_saveLock.referenceCount() > 0)
        co_return;
    const auto work = [this]() -> Task<> {
        const auto lock = co_await _saveLock.lock();
        while (std::exchange(_isSaveRequested, false)) {
            const auto response = co_await _context.documents().saveDocument(contextDoc());
            if (!response.isSuccessful())
                _isSaveRequested = false; // otherwise, the user would see the same question or message again
        }
    };
    co_await runReportingErrors(_context, *this, QStringLiteral("Unable to save"), work);
}

Task<> DocVM::saveAndClose()
{
    const auto response = co_await _context.documents().saveDocument(contextDoc());
    if (response.isSuccessful())
        co_await close();
}

void DocVM::saveAs(SaveAsOptions options)
{
    trackEvent(QStringLiteral("Save As Document"));
    run(commandSaveAs, "Unable to save", [this, options]() -> Task<> {
        co_await saveCachedViewSettings(); // `saveDocumentAs` also copies them for the former file
        co_await _context.documents().saveDocumentAs(contextDoc(), options);
    });
}

void DocVM::share()
{
    trackEvent(QStringLiteral("Shared Document"));
    _appDelegate.shareRequested();
}

Task<> DocVM::close()
{
    co_await _context.documents().removeContextDoc(contextDoc());
}

Task<> DocVM::deleteSelectedElements()
{
    const auto self = sharedFrom(this);
    const auto elements = selectedElements.items();
    if (elements.empty())
        co_return;
    selectedElements.clear();
    try {
        co_await getDataEditor()->deleteElements(elements);
    } catch (...) {
        selectedElements.addRange(elements); // the document still has them
        throw;
    }
}

Task<> DocVM::deleteSelectedReportingErrors()
{
    const auto self = sharedFrom(this);
    const auto work = [this] { return deleteSelectedElements(); };
    co_await runReportingErrors(_context, *this, QStringLiteral("Unable to delete the selection"), work);
}

Task<> DocVM::selectText()
{
    const auto self = sharedFrom(this);
    const auto page = targetPage();
    if (!page)
        co_return;
    const auto work = [&]() -> Task<> {
        co_await toPool();
        const auto text = page->extractText();
        auto all = text->createSelection(
            {text->caretStart(), text->caretEnd()}, TextElementType::Line, TextElementType::Character);
        co_await toUi();
        select({});
        if (!all.isEmpty())
            selectedText.add(std::make_shared<const TextSelectionArgs>(std::move(all)));
    };
    co_await runReportingErrors(_context, *this, QStringLiteral("Unable to select the text"), work);
}

void DocVM::setPassword(const QString& password)
{
    if (!setProperty(_password, password, {"password"}))
        return;
    commandUnlock.setIsEnabled(!password.isEmpty() && !_isUnlocking);
    setIsPasswordOk(true);
}

Task<> DocVM::unlock()
{
    const auto self = sharedFrom(this);
    _isUnlocking = true;
    const QString tried = std::exchange(_password, QString());
    notify({"password"});
    commandUnlock.setIsEnabled(false);
    bool isUnlocked = false;
    const auto work = [&]() -> Task<> {
        const auto progress = _context.notifications().showProgress(QStringLiteral("Opening “%1”").arg(name()));
        isUnlocked = (co_await _context.documents().unlockDocument(contextDoc(), tried)).isSuccessful();
    };
    co_await runReportingErrors(_context, *this, QStringLiteral("Unable to open the document"), work);
    _isUnlocking = false;
    commandUnlock.setIsEnabled(!_password.isEmpty());
    setIsPasswordOk(isUnlocked);
}

Task<> DocVM::clearAnnotations()
{
    const bool isConfirmed =
        co_await _context.notifications().confirm(QStringLiteral("Clear annotations in current document"),
            QStringLiteral("Would you like to clear all annotations in “%1”?").arg(name()), QStringLiteral("Clear All"),
            QStringLiteral("Cancel"));
    const auto pageCount = static_cast<quint32>(getPageCount());
    if (!isConfirmed || pageCount == 0)
        co_return;
    const auto progress = _context.notifications().showProgress(QStringLiteral("Clearing annotations"));
    co_await getDataEditor()->clearAnnotations(Range<quint32>(1, pageCount));
    trackEvent(QStringLiteral("Clear Document Annotations"));
}

Task<> DocVM::flattenAnnotations()
{
    const bool includeForms = _context.settings().flattenFormFields.value();
    const auto message = QStringLiteral(
        "You have selected to flatten all annotations associated with “%1”. If you proceed these annotations "
        "will become part of the document and will no longer be editable. %2 This cannot be undone, and neither can "
        "your earlier changes. Are you sure you wish to do this?");
    auto rest = QStringLiteral("Notes attached to them are deleted; separate notes stay.");
    rest += includeForms ? QStringLiteral(" Form fields can no longer be filled in.")
                         : QStringLiteral(" Form fields can still be filled in.");
    const bool isConfirmed = co_await _context.notifications().confirm(
        QStringLiteral("Do You Want To Flatten All Annotations?"), message.arg(name(), rest));
    if (!isConfirmed)
        co_return;
    const auto progress = _context.notifications().showProgress(QStringLiteral("Flattening annotations"));
    co_await getDataEditor()->flattenAnnotations(includeForms);
    trackEvent(QStringLiteral("Flatten Document Annotations"));
}

Task<> DocVM::importXfdf()
{
    const std::vector fileTypes{xfdfFileType};
    const auto file = co_await _presentation.storage->browseForFile(fileTypes);
    if (!file)
        co_return;
    auto progress = _context.notifications().showProgress(QStringLiteral("Importing annotations"));
    const auto content = co_await readBytes(file); // not `readText`, because the first line specifies the encoding
    int skippedCount = 0;
    try {
        skippedCount = co_await getDataEditor()->importXfdf(content);
    } catch (const ArgumentError&) {
        throw FormatError(QStringLiteral("“%1” is not an XFDF file that can be read. To bring annotations from another "
                                         "PDF, open that one and export them first.")
                .arg(file->name()));
    }
    trackEvent(QStringLiteral("Import XFDF"));
    progress.release();
    if (skippedCount == 0)
        co_return;
    const QString message =
        createCountLabel(skippedCount, {}, QStringLiteral("1 annotation is on a page that “%2” does not have."),
            QStringLiteral("%1 annotations are on pages that “%2” does not have."))
            .arg(name());
    co_await _context.notifications().alert(
        QStringLiteral("Some annotations were left out"), message, SeverityLevel::Information);
}

Task<> DocVM::exportXfdf()
{
    const std::vector fileTypes{FileTypeChoice{QStringLiteral("XFDF Document"), {xfdfFileType}}};
    const auto file = co_await _presentation.storage->browseForSave(
        fileTypes, withoutPdfExtension(name()) + xfdfFileType, contextDoc()->folder());
    if (!file)
        co_return;
    const auto progress = _context.notifications().showProgress(QStringLiteral("Exporting annotations"));
    const std::function<Task<>()> write = [&, name = name()]() -> Task<> {
        co_await contextDoc()->openEditors.finish();
        co_await toPool();
        co_await file->writeText(_docDelegate->getPdf()->exportXfdf(name));
    };
    co_await writeOrRemove(file, write);
    trackEvent(QStringLiteral("Export XFDF"));
}

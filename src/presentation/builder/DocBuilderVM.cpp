#include <presentation/builder/DocBuilderVM.h>

#include <context/files/IFiles.h>
#include <context/INotification.h>
#include <framework/SafeName.h>
#include <framework/ScopedRelease.h>
#include <presentation/dialogs/DocBuilderProgressFormViewModel.h>
#include <presentation/RunCommand.h>
#include <services/SaveTarget.h>

namespace {

using Blocks = std::vector<DocBuilderArrangementVM::Pages>;

std::shared_ptr<DocBuilderPageVM> asBuilderPage(const std::shared_ptr<IThumbVM>& thumb)
{
    return std::static_pointer_cast<DocBuilderPageVM>(thumb);
}

// Groups consecutive pages that have the same source.
Blocks computeRuns(const std::vector<std::shared_ptr<IThumbVM>>& pages)
{
    Blocks runs;
    for (const auto& thumb : pages) {
        const auto page = asBuilderPage(thumb);
        if (runs.empty() || runs.back().front()->source != page->source)
            runs.emplace_back();
        runs.back().push_back(page);
    }
    return runs;
}

} // namespace

DocBuilderVM::DocBuilderVM(Presentation& presentation) : _presentation(presentation), _sources(presentation)
{
    _arrangementsChanged = arrangements.changed.subscribe([this](const auto&) {
        notify({"hasArrangement"});
        commandBuildDocument.setIsEnabled(hasArrangement());
    });
}

Task<> DocBuilderVM::onDispose()
{
    reset();
    return completedTask();
}

void DocBuilderVM::pickFile()
{
    const auto work = [this]() -> Task<> { co_await addFiles(co_await _presentation.context.files().pickFiles()); };
    runCommand(_presentation.context, *this, commandPickFile, QStringLiteral("Unable to add files"), work).forget();
}

Task<> DocBuilderVM::addFiles(Files files)
{
    const auto self = sharedFrom(this);
    const int resetsBefore = _resets;
    ++_runningOpens;
    ScopedRelease opening([this] {
        --_runningOpens;
        closeUnusedSources();
    });
    std::vector<Task<DocBuilderSourceManager::Source>> openings;
    for (const auto& file : files)
        openings.push_back(_sources.getOrOpen(file));
    QStringList failures;
    for (std::size_t i = 0; i < files.size(); ++i) {
        DocBuilderSourceManager::Source source;
        try {
            source = co_await openings[i];
        } catch (...) {
            Logger::write(std::current_exception(), true, QStringLiteral("Error adding source to doc builder"));
            failures.push_back(QStringLiteral("“%1”: %2").arg(files[i]->name(), textForUser(std::current_exception())));
        }
        if (!source || _resets != resetsBefore)
            continue;
        DocBuilderArrangementVM::Pages added;
        for (quint32 number = 1; number <= source->pdf->pageCount(); ++number)
            added.push_back(makeShared<DocBuilderPageVM>(source, number));
        pages.addRange({added.begin(), added.end()});
        arrangements.add(createArrangement(std::move(added)));
    }
    opening.release();
    if (!failures.isEmpty())
        co_await _presentation.context.notifications().alert(
            QStringLiteral("Some files cannot be added"), failures.join(u'\n'), SeverityLevel::Error);
}

Task<> DocBuilderVM::addCopy(std::shared_ptr<IFile> copy, const std::shared_ptr<ContextDoc>& tab)
{
    _sources.linkCopyToTab(*copy, tab);
    return addFiles({std::move(copy)});
}

Task<> DocBuilderVM::refresh()
{
    const auto self = sharedFrom(this);
    ++_runningOpens;
    const ScopedRelease refreshing([this] {
        --_runningOpens;
        closeUnusedSources();
    });
    std::exception_ptr failure;
    const auto sources = usedSources();
    for (const Source& known : sources) {
        if (!usedSources().contains(known)) // its pages were removed meanwhile
            continue;
        Source newer;
        try {
            newer = co_await _sources.getOrOpen(known->file);
        } catch (const StorageError&) { // its pages keep the old version
            failure = std::current_exception();
            continue;
        }
        if (!newer) // the user has not entered the password
            throw CanceledError();
        if (newer != known)
            replaceSource(known, newer);
    }
    if (failure)
        std::rethrow_exception(failure);
}

// Replaces a source by a newer version of the same file. Pages keep their numbers and rotations. If all pages of
// the older version were included, all pages of the newer version are included afterwards. Otherwise, pages that the
// newer version does not have any more are still taken from the older one.
void DocBuilderVM::replaceSource(const Source& older, const Source& newer)
{
    const int olderCount = static_cast<int>(older->pdf->pageCount());
    const int count = static_cast<int>(newer->pdf->pageCount());
    std::set<int> numbers;
    Thumbs removed;
    int end = 0;
    for (int index = 0; index < pages.count(); ++index) {
        const auto page = asBuilderPage(pages.at(index));
        if (page->source != older)
            continue;
        numbers.insert(page->pageNumber());
        end = index + 1;
        if (page->pageNumber() <= count)
            page->replaceSource(newer);
        else
            removed.push_back(page);
    }
    for (const Arrangement& block : arrangements)
        if (block->source == older)
            block->replaceSource(newer);
    if (static_cast<int>(numbers.size()) == olderCount) {
        for (int number = olderCount + 1; number <= count; ++number)
            pages.insert(end++, makeShared<DocBuilderPageVM>(newer, static_cast<quint32>(number)));
        pages.removeAll(removed);
    }
    if (count != olderCount)
        rebuildArrangements();
}

DocBuilderVM::Arrangement DocBuilderVM::createArrangement(DocBuilderArrangementVM::Pages blockPages)
{
    auto block = makeShared<DocBuilderArrangementVM>(_presentation, std::move(blockPages));
    _filterChanges[block.get()] =
        block->filterChanged.subscribe([this, changed = block.get()] { showFilteredPages(*changed); });
    return block;
}

// Replaces the pages of a block in `pages`, after the user has selected other ones.
void DocBuilderVM::showFilteredPages(const DocBuilderArrangementVM& changed)
{
    int before = 0;
    int others = 0;
    for (const Arrangement& block : arrangements) {
        if (block.get() == &changed)
            before = others;
        else
            others += static_cast<int>(block->filteredPages().size());
    }
    pages.removeRange(before, pages.count() - others);
    pages.insert(before, {changed.filteredPages().begin(), changed.filteredPages().end()});
}

void DocBuilderVM::arrangePages()
{
    Thumbs order;
    for (const Arrangement& block : arrangements)
        order.insert(order.end(), block->filteredPages().begin(), block->filteredPages().end());
    ReorderPayload<IThumbVM>(pages.items(), std::move(order)).reorder(pages);
}

// Groups `pages` into `arrangements` again. Reuses existing blocks, because their thumbnails would flicker otherwise.
void DocBuilderVM::rebuildArrangements()
{
    const auto runs = computeRuns(pages.items());
    const int count = static_cast<int>(runs.size());
    for (int index = 0; index < count; ++index) {
        int known = index;
        while (known < arrangements.count() && arrangements.at(known)->source != runs[index].front()->source)
            ++known;
        if (known == arrangements.count()) {
            arrangements.insert(index, {createArrangement(runs[index])});
            continue;
        }
        arrangements.move(known, index);
        arrangements.at(index)->setFilteredPages(runs[index]);
    }
    for (int index = count; index < arrangements.count(); ++index)
        _filterChanges.erase(arrangements.at(index).get());
    arrangements.removeRange(count, arrangements.count() - count);
    closeUnusedSources();
}

std::set<DocBuilderVM::Source> DocBuilderVM::usedSources() const
{
    std::set<Source> used;
    for (const Arrangement& block : arrangements)
        used.insert(block->source);
    return used;
}

void DocBuilderVM::closeUnusedSources()
{
    if (_runningOpens == 0)
        _sources.closeAllExcept(usedSources());
}

void DocBuilderVM::rotatePages(const RotatePagesRequest& request)
{
    for (const Thumb& page : request.pages)
        asBuilderPage(page)->rotateTo(rotate(page->rotation(), PageRotation::Clockwise90, request.direction));
}

// Inserts the copies after the last chosen page, in the order of the document.
void DocBuilderVM::duplicatePages(const Thumbs& chosen)
{
    const std::set<Thumb> originals(chosen.begin(), chosen.end());
    Thumbs copies;
    int insertIndex = 0;
    for (int index = 0; index < pages.count(); ++index) {
        if (!originals.contains(pages.at(index)))
            continue;
        copies.push_back(asBuilderPage(pages.at(index))->copy());
        insertIndex = index + 1;
    }
    pages.insert(insertIndex, std::move(copies));
    rebuildArrangements();
}

void DocBuilderVM::discardPages(const Thumbs& chosen)
{
    pages.removeAll(chosen);
    rebuildArrangements();
}

void DocBuilderVM::deleteArrangement(const Arrangement& block)
{
    if (!arrangements.contains(block))
        return;
    pages.removeAll({block->filteredPages().begin(), block->filteredPages().end()});
    _filterChanges.erase(block.get());
    arrangements.remove(block);
    closeUnusedSources();
}

Task<> DocBuilderVM::buildDocument()
{
    const auto self = sharedFrom(this);
    const auto work = [this] { return buildAndOpen(); };
    co_await runCommand(
        _presentation.context, *this, commandBuildDocument, QStringLiteral("Unable to create the document"), work);
    commandBuildDocument.setIsEnabled(hasArrangement());
}

// Includes the latest edits of the source files. If a file cannot be read, asks the user whether to create the document
// without its latest edits. Returns false if the user declines.
Task<bool> DocBuilderVM::refreshOrAsk()
{
    QString reason;
    try {
        co_await refresh();
        co_return true;
    } catch (const StorageError&) {
        reason = textForUser(std::current_exception());
    }
    const auto question =
        QStringLiteral("%1\n\nChanges that you have made there since you chose its pages will be missing. "
                       "Would you like to create the document anyway?");
    co_return co_await _presentation.context.notifications().confirm(
        QStringLiteral("Create without your changes?"), question.arg(reason));
}

Task<> DocBuilderVM::buildAndOpen()
{
    // The user may have left the document builder meanwhile, which discards all pages.
    if (!co_await refreshOrAsk() || !hasArrangement())
        co_return;
    const QString name = newDocumentTitle().trimmed().isEmpty() ? suggestedFileName() : newDocumentTitle();
    const bool hasTitle = name != suggestedFileName();
    const std::vector<FileTypeChoice> fileTypes{{QStringLiteral("Documents"), {QStringLiteral(".pdf")}}};
    const auto target = co_await _presentation.storage->browseForSave(fileTypes, name);
    if (!target)
        co_return;
    const auto progress = makeShared<DocBuilderProgressFormViewModel>(
        _presentation.context, hasTitle ? name : withoutPdfExtension(target->name()), target, buildData());
    const std::function<Task<>()> build = [&] { return _presentation.main.modal().enqueue(progress); };
    co_await writeOrRemove(target, build);
    reset();
    if ((co_await _presentation.context.files().open(UserFile::create(target))).isSuccessful())
        _presentation.main.commandShowWorkspace.execute();
}

BuildDocumentsData DocBuilderVM::buildData() const
{
    BuildDocumentsData data;
    for (const auto& run : computeRuns(pages.items())) {
        data.runs.push_back({run.front()->source->pdf, {}});
        for (const auto& page : run)
            data.runs.back().pages.push_back({static_cast<quint32>(page->pageNumber()), page->rotation()});
    }
    return data;
}

Task<bool> DocBuilderVM::confirmDiscard()
{
    return discard(QStringLiteral("Start a new arrangement?"),
        QStringLiteral("The document builder still has pages that you arranged earlier. They will be discarded.\n\n"
                       "Are you sure?"));
}

Task<bool> DocBuilderVM::discard(QString title, QString question)
{
    const auto self = sharedFrom(this);
    const bool isConfirmed = !hasArrangement()
        || co_await _presentation.context.notifications().confirm(std::move(title), std::move(question));
    if (isConfirmed)
        reset();
    co_return isConfirmed;
}

Task<> DocBuilderVM::exit()
{
    const auto self = sharedFrom(this);
    const auto work = [this]() -> Task<> {
        const auto title = QStringLiteral("Exiting Document Builder");
        const auto question =
            QStringLiteral("Closing Document Builder will discard your new document arrangement.\n\nAre you sure?");
        if (co_await discard(title, question))
            _presentation.main.commandShowExplorer.execute();
    };
    co_await runCommand(
        _presentation.context, *this, commandExit, QStringLiteral("Unable to leave the document builder"), work);
}

void DocBuilderVM::reset()
{
    setNewDocumentTitle(suggestedFileName());
    pages.clear();
    _filterChanges.clear();
    arrangements.clear();
    ++_resets;
    closeUnusedSources();
}

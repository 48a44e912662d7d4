#include <context/documents/DocumentsController.h>

#include <context/files/IFiles.h>
#include <context/INotification.h>
#include <context/settings/ISettings.h>
#include <framework/Delay.h>
#include <framework/ObservableWaits.h>
#include <framework/Steps.h>
#include <framework/Texts.h>
#include <services/IFileService.h>

namespace {

ContextDocStub readStub(const QJsonObject& record)
{
    const ContextDocStub defaults;
    return {.isSelected = record[u"IsSelected"].toBool(defaults.isSelected),
        .isTemporary = record[u"IsTemporary"].toBool(defaults.isTemporary),
        .isModified = record[u"IsModified"].toBool(defaults.isModified),
        .sourceKey = record[u"SourceKey"].toString(),
        .fileName = record[u"Name"].toString()};
}

QJsonObject toRecord(const ContextDocStub& stub)
{
    return {{"SourceKey", stub.sourceKey}, {"IsTemporary", stub.isTemporary}, {"IsModified", stub.isModified},
        {"IsSelected", stub.isSelected}, {"Name", stub.fileName}};
}

// Time limit for finding a file at the start, because disks may be slow, and network mounts may not respond for hours.
constexpr std::chrono::seconds searchTimeout(5);
// Time limit for closing tabs at the end of the program. Closing a tab selects the next one, which may take long to
// open.
constexpr std::chrono::seconds closingTimeout(2);

// Returns the file, or null if it does not exist. Does not finish while the disk does not respond, so call it with a
// time limit. Also reads an attribute, because a disconnected network mount may still report from its cache that the
// file exists.
Task<std::shared_ptr<IFile>> findResponsiveFile(std::shared_ptr<IFileService> files, QString key)
{
    const auto file = co_await files->getFile(key);
    co_await toPool();
    if (file)
        (void)file->dateCreated();
    co_return file;
}

} // namespace

Task<> DocumentsController::onInitialize()
{
    const auto storage = serviceFactory().localStorage();
    _scratchDirectory = co_await storage->createOrOpenDirectory("Scratch");
    _tabFile.emplace(storage, "ActiveDocuments.json");
    co_await restoreTabs();

    const auto selected = std::ranges::find_if(_tabs, [](const Doc& doc) { return doc->isSelected; });
    if (selected != _tabs.end())
        co_await selectDocument((*selected)->docId);
    while (!_selectedContextDoc.value()) {
        const auto next = std::ranges::find_if(_tabs, [](const Doc& doc) { return !doc->mayHaveCausedCrash(); });
        if (next == _tabs.end())
            break;
        co_await selectDocument((*next)->docId); // removes the tab if it cannot be opened
    }

    const auto applyMaxHistoryStates = [this](quint32, quint32 max) {
        for (const Doc& doc : _tabs)
            doc->setMaxHistoryCount(max).forget();
    };
    _maxHistoryStatesChanged = context().settings().maxHistoryStates.changed.subscribe(applyMaxHistoryStates);
}

Task<> DocumentsController::restoreTabs()
{
    const auto lock = co_await _tabFileLock.lock(); // prevents writing the file before it is completely read
    std::vector<Task<Doc>> restorations;
    QStringList notRestored;
    QStringList withMissingFile;
    QStringList unresponsive;
    std::set<QString> keys;
    const auto restore = [&](const std::vector<ContextDocStub>& stubs) {
        for (const ContextDocStub& stub : stubs)
            if (!stub.sourceKey.isEmpty() && keys.insert(stub.sourceKey).second)
                restorations.push_back(restoreTab(stub, notRestored, withMissingFile, unresponsive));
    };
    const auto workingCopies = co_await findWorkingCopies();
    restore(co_await readStubs());
    restore(workingCopies); // also if the tab file does not list them, because they may contain unsaved edits

    auto docs = co_await all(std::move(restorations));
    std::erase(docs, nullptr);
    if (!notRestored.isEmpty())
        alertNotRestored(notRestored);
    if (!withMissingFile.isEmpty())
        alertMissingFiles(withMissingFile);
    if (!unresponsive.isEmpty())
        alertUnresponsiveFiles(unresponsive);
    bool isOneSelected = false;
    for (const Doc& doc : docs)
        doc->isSelected = doc->isSelected && !doc->mayHaveCausedCrash() && !std::exchange(isOneSelected, true);
    addTabs(docs);
}

Task<std::vector<ContextDocStub>> DocumentsController::readStubs()
{
    std::vector<ContextDocStub> stubs;
    try {
        const auto records = co_await _tabFile->read();
        for (const QJsonObject& record : records.value_or(std::vector<QJsonObject>()))
            stubs.push_back(readStub(record));
    } catch (...) {
        Logger::write(std::current_exception(), true, QStringLiteral("Failed to parse ActiveDocuments.json."));
    }
    co_return stubs;
}

// Returns all working copies. Those that are not in the tab file may contain unsaved edits.
Task<std::vector<ContextDocStub>> DocumentsController::findWorkingCopies()
{
    std::vector<ContextDocStub> stubs;
    try {
        for (const auto& item : co_await _scratchDirectory->getItems())
            if (co_await _scratchDirectory->exists(item->name() + u'/' + DocumentScratch::fileName))
                stubs.push_back({.isTemporary = false, .sourceKey = item->name()});
    } catch (...) {
        Logger::write(std::current_exception(), true);
    }
    co_return stubs;
}

// Restores a tab. Its PDF is usually opened later, when the tab is shown. Returns null if the tab cannot be restored,
// but keeps the working copy for the next start.
Task<DocumentsController::Doc> DocumentsController::restoreTab(
    ContextDocStub stub, QStringList& notRestored, QStringList& withMissingFile, QStringList& unresponsive)
{
    try {
        std::shared_ptr<UserPdfFile> source;
        if (!stub.isTemporary)
            source = co_await findSource(stub.sourceKey, stub.isSourceUnresponsive);
        const bool isFileMissing = !source && !stub.isTemporary;
        stub.isTemporary = !source;
        const auto scratchLock = co_await _scratchLock.lock(stub.sourceKey);
        const auto doc = co_await ContextDoc::restore(*this, stub, source,
            context().settings().maxHistoryStates.value(), _scratchDirectory, serviceFactory().createPdfService());
        // A document without a name is missing from the tab file, maybe because an earlier start failed to open it. So
        // its PDF is opened now. If that fails again, no tab is restored.
        const bool isNotInTabFile = stub.fileName.isEmpty();
        if (isNotInTabFile && !doc->mayHaveCausedCrash())
            co_await doc->ensurePdfDocIsReady();
        if (isFileMissing && !isNotInTabFile && doc->hasUnsavedChanges.value())
            withMissingFile << stub.fileName;
        if (source && stub.isSourceUnresponsive)
            unresponsive << doc->sourceName.value();
        co_return doc;
    } catch (...) {
        Logger::write(std::current_exception(), true, QStringLiteral("Failed to restore the tab ") + stub.sourceKey);
    }
    co_await toUi();
    if (!stub.fileName.isEmpty()) // without a name, an earlier start has already reported the failure
        notRestored << stub.fileName;
    co_return nullptr;
}

// Opens the PDF of a restored tab. On failure, removes the tab and returns false.
Task<bool> DocumentsController::openRestored(Doc doc)
{
    try {
        co_await doc->ensurePdfDocIsReady();
        co_return true;
    } catch (...) {
        Logger::write(std::current_exception(), true);
    }
    co_await toUi();
    _changeSubscriptions.erase(doc->docId);
    _tabs.remove(doc);
    saveTabs().forget();
    alertNotRestored({doc->sourceName.value()});
    co_return false;
}

void DocumentsController::alertNotRestored(const QStringList& names)
{
    const auto message =
        QStringLiteral("%1\n\nYour unsaved changes are safe. Quillmark will try again the next time it starts.");
    context().notifications().showAlert(
        QStringLiteral("Some documents could not be reopened"), message.arg(names.join(u'\n')), SeverityLevel::Error);
}

void DocumentsController::alertMissingFiles(const QStringList& names)
{
    const auto message = QStringLiteral(
        "%1\n\nYour unsaved changes are open as separate documents. Save each one under a name to keep it.");
    context().notifications().showAlert(QStringLiteral("Some files were moved, renamed or deleted"),
        message.arg(names.join(u'\n')), SeverityLevel::Information);
}

void DocumentsController::alertUnresponsiveFiles(const QStringList& names)
{
    const auto message =
        QStringLiteral("%1\n\nYou see the latest copies that Quillmark has. You can keep working, and save when "
                       "the disk or network is available again.");
    context().notifications().showAlert(
        QStringLiteral("Some files are not available"), message.arg(names.join(u'\n')), SeverityLevel::Information);
}

Task<std::shared_ptr<UserPdfFile>> DocumentsController::findSource(QString key, bool& isUnresponsive)
{
    const auto recent = co_await context().files().getRecent(key);
    const auto files = serviceFactory().createFileService();
    const auto finding = findResponsiveFile(files, key);
    isUnresponsive = !co_await isDoneWithin(searchTimeout, finding);
    auto file = isUnresponsive ? nullptr : co_await finding;
    if (!file)
        file = files->getRememberedFile(key); // the disk is disconnected, or does not respond
    if (!file)
        co_return nullptr;
    if (recent.isSuccessful())
        co_return recent.result;
    const auto source = UserPdfFile::create(file);
    source->key = key;
    co_return source;
}

// Writes the list of tabs to the tab file. Does nothing if the list is the same as in the file, because this function
// is also called after each edit.
Task<> DocumentsController::saveTabs()
{
    const auto lock = co_await _tabFileLock.lock();
    if (!_tabFile) // the initialization has failed before the file was opened
        co_return;
    try {
        std::vector<QJsonObject> records;
        for (const Doc& doc : _tabs)
            records.push_back(toRecord(doc->stub()));
        if (_savedRecords == records || !(co_await DataLock::findTakeover(dataLock())).isEmpty())
            co_return;
        co_await _tabFile->write(records);
        _savedRecords = std::move(records);
    } catch (...) {
        Logger::write(std::current_exception(), true); // the next change tries again
    }
}

DocumentsController::Doc DocumentsController::findTab(const QString& path) const
{
    const auto isOpenIn = [&](const Doc& tab) { return tab->sourcePath.value() == path; };
    const auto found = std::ranges::find_if(_tabs, isOpenIn);
    return found == _tabs.end() ? nullptr : *found;
}

std::vector<QString> DocumentsController::getTabbedDocScratchDirNames() const
{
    std::vector<QString> names;
    for (const Doc& doc : _tabs)
        names.push_back(doc->sourceKey());
    return names;
}

void DocumentsController::addTabs(const std::vector<Doc>& docs)
{
    for (const Doc& doc : docs)
        _changeSubscriptions[doc->docId] = doc->docDataChanged.subscribe([this] { saveTabs().forget(); });
    _tabs.addRange(docs);
    saveTabs().forget();
}

Task<ContextResponse> DocumentsController::tabDocument(Doc doc)
{
    Guard::isNotNull(doc, "doc");
    co_await doc->ensurePdfDocIsReady();
    if (_tabs.contains(doc))
        co_return ContextResponseType::AlreadyExists;
    addTabs({doc});
    co_return ContextResponseType::Successful;
}

Task<ContextResponse> DocumentsController::selectDocument(std::optional<QUuid> documentId)
{
    _pendingSelection.request_stop();
    _pendingSelection = std::stop_source();
    const auto token = _pendingSelection.get_token();
    const auto lock = co_await _selectLock.lock();
    if (token.stop_requested())
        co_return ContextResponseType::Canceled;

    const Doc current = _selectedContextDoc.value();
    Doc doc;
    if (documentId) {
        const int index = findIndex(_tabs, [&](const Doc& tab) { return tab->docId == *documentId; });
        Guard::isTrue(index >= 0, QStringLiteral("Invalid document id. Id must be a currently tabbed document"));
        doc = _tabs.at(index);
        if (doc == current)
            co_return ContextResponseType::AlreadyExists;
        if (doc->loadingState.value() == DocLoadingState::Closed && !co_await openRestored(doc))
            co_return ContextResponseType::Failed;
    }
    if (current)
        current->isSelected = false;
    if (doc) {
        doc->setMaxHistoryCount(context().settings().maxHistoryStates.value()).forget();
        doc->isSelected = true;
        const auto state = co_await whileIs(doc->loadingState, DocLoadingState::Opening);
        const bool isClosed = state == DocLoadingState::Closed || !_tabs.contains(doc);
        if (isClosed || token.stop_requested())
            co_return ContextResponseType::Canceled;
    }
    _selectedContextDoc.set(doc);
    saveTabs().forget();
    co_return ContextResponseType::Successful;
}

Task<> DocumentsController::selectNeighbour(int step)
{
    std::optional<QUuid> next;
    if (const Doc current = _selectedContextDoc.value(); !_tabs.isEmpty())
        next = cyclicFind(_tabs.items(), current ? _tabs.indexOf(current) + step : 0)->docId;
    co_await selectDocument(next);
}

Task<ContextResponse> DocumentsController::unlockDocument(Doc document, QString password)
{
    Guard::isNotNull(document, "document");
    const auto checkIsLocked = [&] {
        Guard::isTrue(document->loadingState.value() == DocLoadingState::PasswordRequired,
            QStringLiteral("Document is already unlocked."), "document");
    };
    checkIsLocked();
    const auto lock = co_await document->activationLocker.lock();
    checkIsLocked(); // another call may have unlocked it meanwhile
    document->setLoadingState(DocLoadingState::Opening);
    bool isUnlocked = false;
    try {
        isUnlocked = co_await document->unlock(password);
    } catch (...) {
        document->setLoadingState(DocLoadingState::PasswordRequired);
        throw;
    }
    if (isUnlocked)
        co_return ContextResponseType::Successful;
    document->setLoadingState(DocLoadingState::PasswordRequired);
    co_return ContextResponseType::Unauthorized;
}

// Commits text that is still being typed. On failure, notifies the user and returns false, so that the documents stay
// open.
Task<bool> DocumentsController::finishOpenEditors(std::vector<Doc> docs)
{
    std::vector<Task<>> texts;
    for (const Doc& doc : docs)
        texts.push_back(doc->openEditors.finish());
    const auto failures = co_await failuresOf(std::move(texts));
    if (failures.empty())
        co_return true;
    Logger::write(failures.front(), true);
    co_await context().notifications().alert(
        QStringLiteral("Unable to save what you typed"), textForUser(failures.front()), SeverityLevel::Error);
    co_return false;
}

// Waits for running saves and edits, and returns the documents with unsaved changes. If there are none, rejects further
// edits of all these documents.
Task<std::vector<DocumentsController::Doc>> DocumentsController::endEditing(std::vector<Doc> docs)
{
    for (const Doc& doc : docs) {
        if (doc->savingState.value() != LoadingState::Loading) // during a save, the file may be missing for a moment
            co_await doc->detachIfFileIsMissing();
        co_await doc->untilSaved();
    }
    std::vector<ScopedRelease> editLocks;
    for (const Doc& doc : docs)
        editLocks.push_back(co_await doc->lockEdits());
    std::vector<Doc> modified;
    std::ranges::copy_if(
        docs, std::back_inserter(modified), [](const Doc& doc) { return doc->hasUnsavedChanges.value(); });
    if (modified.empty())
        std::ranges::for_each(docs, [](const Doc& doc) { doc->closeEditor(); });
    co_return modified;
}

Task<ContextResponse> DocumentsController::removeContextDoc(Doc document, bool forceClose)
{
    Guard::isNotNull(document, "document");
    const std::vector documents{document};
    const auto closing = document->beginClosing();
    while (!forceClose) {
        if (!co_await finishOpenEditors(documents))
            co_return ContextResponseType::Failed;
        const auto modified = co_await endEditing(documents);
        if (modified.empty())
            break;
        const bool isFileMissing = document->isTemporary() && document->scratch()->isSavedInTempFolder();
        const auto reason = isFileMissing ? QStringLiteral("“%1” is no longer where you saved it.")
                                          : QStringLiteral("There are unsaved changes in “%1”.");
        const auto isSaved = co_await context().notifications().confirm(QStringLiteral("Save Changes?"),
            reason.arg(document->sourceName.value()) + QStringLiteral(" Would you like to save this document?"),
            context().settings().isForceSaveAs.value() ? QStringLiteral("Save As") : QStringLiteral("Save"),
            QStringLiteral("Discard Changes"), QStringLiteral("Cancel"), Enter::Saves);
        if (!isSaved)
            co_return ContextResponseType::Canceled;
        if (!*isSaved)
            break;
        const auto response = co_await saveDocument(document);
        if (!response.isSuccessful())
            co_return response;
    }
    co_await closeTabs(documents);
    co_return ContextResponseType::Successful;
}

// Removes the tabs and closes their documents. Ignores documents without a tab, which are already closed.
Task<> DocumentsController::closeTabs(std::vector<Doc> docs)
{
    for (const Doc& doc : docs) {
        doc->closeEditor(); // the user can still see the document until the next one is ready, but must not edit it
        co_await doc->untilSaved(); // a save may have started just before; no other one can start now
    }
    const auto closing = co_await _closingLock.lockRead();
    std::erase_if(docs, [this](const Doc& doc) { return !_tabs.contains(doc); });
    const int shownIndex = _tabs.indexOf(_selectedContextDoc.value());
    for (const Doc& doc : docs)
        _changeSubscriptions.erase(doc->docId);
    _tabs.removeAll(docs);
    std::vector<ScopedRelease> scratchLocks; // so that reopening one of the files waits until it is closed
    for (const Doc& doc : docs)
        scratchLocks.push_back(co_await _scratchLock.lock(doc->sourceKey()));

    const auto isShown = [&] { return std::ranges::find(docs, _selectedContextDoc.value()) != docs.end(); };
    if (isShown()) {
        std::optional<QUuid> neighbour;
        for (int i = 0; i < _tabs.count(); ++i)
            if (!_tabs.at(i)->mayHaveCausedCrash() && (!neighbour || i <= shownIndex))
                neighbour = _tabs.at(i)->docId;
        co_await selectDocument(neighbour);
    }
    if (isShown()) // the next document is not ready yet
        _selectedContextDoc.set(nullptr);

    co_await saveTabs();
    std::vector<Task<>> closings;
    for (const Doc& doc : docs)
        closings.push_back(doc->dispose());
    co_await all(std::move(closings));
}

Task<ContextResponse> DocumentsController::removeAllContextDocs()
{
    std::vector<ScopedRelease> closings;
    for (const Doc& doc : _tabs)
        closings.push_back(doc->beginClosing());
    while (true) {
        if (!co_await finishOpenEditors(_tabs.items()))
            co_return ContextResponseType::Failed;
        const auto modified = co_await endEditing(_tabs.items());
        if (modified.empty())
            break;
        const auto label =
            createCountLabel(qint64(modified.size()), {}, QStringLiteral("1 document"), QStringLiteral("%1 documents"));
        const auto areSaved = co_await context().notifications().confirm(QStringLiteral("Save Changes?"),
            QStringLiteral("There are unsaved changes in %1. Would you like to save?").arg(label),
            QStringLiteral("Save All"), QStringLiteral("Discard Changes"), QStringLiteral("Cancel"), Enter::Saves);
        if (!areSaved)
            co_return ContextResponseType::Canceled;
        if (!*areSaved)
            break;
        // Saves the documents one after the other, so that the user is asked for one name at a time.
        bool areAllSaved = true;
        for (const Doc& doc : modified)
            areAllSaved &= (co_await saveDocument(doc)).isSuccessful();
        if (!areAllSaved)
            co_return ContextResponseType::Canceled;
    }
    co_await closeTabs(_tabs.items());
    co_return ContextResponseType::Successful;
}

Task<> DocumentsController::untilClosed(QString sourceKey, std::stop_token token)
{
    (void)co_await _scratchLock.lock(sourceKey, token);
}

Task<> DocumentsController::onSuspend()
{
    (void)co_await isDoneWithin(closingTimeout, _closingLock.lockWrite());
    const auto docs = _tabs.items();
    std::vector<Task<>> savings;
    for (const Doc& doc : docs)
        savings.push_back(storeEdits(doc));
    const auto failures = co_await failuresOf(std::move(savings));
    for (const Doc& doc : docs) {
        co_await doc->untilSaved();
        co_await doc->onRendered();
    }
    co_await saveTabs();
    QStringList reasons;
    for (const auto& failure : failures)
        reasons << textForUser(failure);
    if (!reasons.isEmpty())
        throw StorageError(reasons.join(QStringLiteral("\n\n")));
}

// Writes all edits to the working copy, from which the next start restores them.
Task<> DocumentsController::storeEdits(Doc doc)
{
    co_await withLoggedFailure(doc->openEditors.finish()); // if this fails, the other edits are still written
    try {
        const auto editLock = co_await doc->lockEdits(); // waits for running edits
        co_await doc->saveScratch();
    } catch (...) {
        Logger::write(std::current_exception(), true);
        throw StorageError(QStringLiteral("The latest changes to “%1” could not be written to the disk: %2")
                .arg(doc->sourceName.value(), textForUser(std::current_exception())));
    }
}

QString DocumentsController::getCurrentAuthor() const
{
    return context().settings().currentAuthor();
}

void DocumentsController::alertScratchNotSaved(const QString& sourceName, const QString& reason, bool isTakenOver)
{
    const auto message = QStringLiteral("The latest changes to “%1” could not be written to the disk:\n\n%2\n\n%3");
    const auto advice = isTakenOver
        ? QStringLiteral("Save the document, close Quillmark here, and start it again.")
        : QStringLiteral("Leave the document open. Quillmark will write the changes as soon as it can.");
    context().notifications().showAlert(
        QStringLiteral("Unable to keep changes"), message.arg(sourceName, reason, advice), SeverityLevel::Error);
}

void DocumentsController::alertEditsLost(const QString& sourceName, const QString& damagedCopy)
{
    const auto message =
        QStringLiteral("The unsaved changes to “%1” were damaged on the disk. You see the document as it was last "
                       "saved. What is left of the changes is in “%2”.");
    context().notifications().showAlert(
        QStringLiteral("Changes were lost"), message.arg(sourceName, damagedCopy), SeverityLevel::Error);
}

void DocumentsController::alertNewVersion(const QString& sourceName)
{
    const auto message =
        QStringLiteral("Another application has changed “%1”. Your unsaved changes are now in a separate document. "
                       "Save it under another name to keep both versions.");
    context().notifications().showAlert(
        QStringLiteral("File has changed"), message.arg(sourceName), SeverityLevel::Information);
}

void DocumentsController::alertSourceDamaged(const QString& sourceName)
{
    const auto message =
        QStringLiteral("“%1” is empty or incomplete on the disk, or is still being copied. You see the "
                       "previous version. Save it under another name to keep it.");
    context().notifications().showAlert(
        QStringLiteral("File is damaged"), message.arg(sourceName), SeverityLevel::Error);
}

// Opens the old version as a separate document. It is restored at each start until the user closes it.
Task<> DocumentsController::openOldVersion(std::shared_ptr<IFile> oldVersion, Doc newVersion)
{
    const ContextDocStub stub{
        .sourceKey = QUuid::createUuid().toString(QUuid::WithoutBraces), .fileName = newVersion->sourceName.value()};
    const auto source = newVersion->sourceFile();
    const auto folder = co_await _scratchDirectory->createOrOpenDirectory(stub.sourceKey);
    DocumentScratch scratch(folder, serviceFactory().createPdfService());
    co_await scratch.moveIn(oldVersion);
    const auto tab = co_await ContextDoc::restore(*this, stub, nullptr, context().settings().maxHistoryStates.value(),
        _scratchDirectory, serviceFactory().createPdfService());
    tab->setFormerFile(source);
    addTabs({tab});

    co_await userActivity().untilIdle();
    const auto message =
        QStringLiteral("Another application has replaced “%1” with a version without your annotations. "
                       "The old version, which still has them, is open beside the new one.");
    const bool isDiscarded = !tab->isClosed()
        && co_await context().notifications().confirm(QStringLiteral("Discard old?"), message.arg(stub.fileName),
            QStringLiteral("Discard old"), QStringLiteral("Keep old"));
    if (isDiscarded)
        co_await removeContextDoc(tab, /*forceClose=*/true);
}
